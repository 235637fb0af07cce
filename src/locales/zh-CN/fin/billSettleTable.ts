/**
 * Texts for settling open receivables and payables in yuan, where credit documents count as
 * negative amounts.
 */
export default {
  "titleAr": "未核销的应收单（人民币，红字为负数）",
  "titleAp": "未核销的应付单（人民币，红字为负数）",
  "allocate": "按金额自动分配",
  "total": "核销合计",
  "shouldBe": "应为 ¥{amount}",
  "billNo": "单号",
  "source": "来源",
  "billDate": "单据日期",
  "dueDate": "到期日",
  "remaining": "未核销",
  "settle": "本次核销",
  "noBills": "没有未核销的人民币单据",
  "selectPartner": "请先选择往来单位"
}
