/**
 * Stock slot texts; `frozen` has its own brackets, so it can follow `available`.
 */
export default {
  selectSlot: '选择库位 / 批次',
  selectWarehouseFirst: '请先选择仓库',
  noStock: '该仓库没有此物料的库存',
  available: '可用 {qty}',
  frozen: '（冻结 {qty}）',
  unspecified: '未指定',
  location: '库位 {loc}',
}
