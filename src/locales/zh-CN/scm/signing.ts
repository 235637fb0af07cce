/**
 * Purchase contract texts, from generating and signing to replacing order lines with the
 * contract's.
 */
export default {
  generateContract: '生成采购合同',
  generated: '合同已生成并关联当前订单',
  publicTitle: '合同在线签署',
  loadFailed: '合同加载失败，请稍后重试。',
  consentRequired: '请阅读并确认签署声明',
  replaceTitle: '按合同替换订单明细？',
  replaceContent: '将带入所选合同的物料、价格和剩余可下单数量，请确认替换现有明细。',
}
