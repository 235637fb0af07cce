/**
 * Settlement texts; 120 settled against a payment of 100 calls for `short` with 20, and 80 for
 * `over` with 20.
 */
export default {
  auto: '自动核销',
  autoTip:
    '用本次收付款冲抵勾选的应收或应付单据（核销）。按单据日期从早到晚分配，红字单据（退货、冲账）优先冲抵。',
  settledTotal: '核销合计',
  discountTotal: '折让合计',
  discount: '折让 / 抹零',
  discountPh: '0',
  discountForeign: '外币单据按原币填写，按单据记账汇率折算本位币',
  checkedN: '已勾选 {n} 张，未核销合计 {amount}',
  short: '核销合计比本次金额多 {amount}，请调整核销金额或本次金额',
  over: '本次金额比核销合计多 {amount}',
}
