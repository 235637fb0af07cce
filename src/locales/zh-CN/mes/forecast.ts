/**
 * Demand forecast texts; a material has one forecast a month, so `replace` asks before overwriting
 * it.
 */
export default {
  title: '需求预测',
  tip: '每个物料每月一条，重复保存会覆盖；MRP 运算时可纳入',
  materialKeyword: '物料编码 / 名称',
  add: '新增预测',
  month: '月份',
  material: '物料',
  qty: '预测数量',
  required: '请填写物料、月份和数量',
  replace: '该物料 {period} 已有预测 {qty}，确定覆盖？',
  confirmDelete: '确定删除这条预测？',
}
