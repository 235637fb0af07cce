/**
 * Sales contract texts; fixed contracts bring in the remaining quantity, framework contracts ask
 * for one.
 */
export default {
  view: '查看销售合同',
  fromOrder: '生成销售合同',
  fromOrderConfirm: '根据当前订单生成草稿合同并自动绑定？物料分行、币种、优惠和金额将保持一致。',
  title: '销售合同',
  orderHelp: '选择生效合同后带入合同物料、单价和税率；固定合同带入剩余数量，框架合同填写本次数量。',
  unavailable: '已到期或不可用的合同',
  replaceTitle: '替换订单明细？',
  replaceBody: '将按所选合同替换现有物料明细、币种及价格，取消后保留当前明细。',
  exhausted: '该合同已无剩余可下单数量',
}
