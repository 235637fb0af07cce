/**
 * Names for where a price came from, keyed by source code.
 */
export default {
  CUSTOMER_PRICE: '客户执行价',
  PRICE_LIST: '价目表',
  PRICE_LEVEL: '等级价',
  RETAIL: '零售价',
  CONTRACT_PRICE: '合同价',
  SUPPLIER_PRICE: '供货价',
  LAST_PRICE: '最近价',
  REF_COST: '参考成本',
}
