/**
 * Price column texts; level 0 is retail and 1 to 8 are wholesale, and disabling a column hides its
 * prices without deleting them.
 */
export default {
  title: '价格列设置',
  tip: '设置零售价、批发价的显示名称；停用的价格列在物料表单、列表、导入导出和价格选择中隐藏，已填写的价格保留。',
  level: '价格列',
  name: '显示名称',
  enabled: '启用',
  nameRequired: '请填写价格列名称',
  nameTaken: '启用的价格列不能重名：{name}',
  saved: '价格列设置已保存',
  prices: '销售价格',
  priceLevel: '价格等级',
  priceLevelImport: '价格等级（0 零售价，1-8 批发价）',
  priceLevelExtra: '开单时没有客户执行价、价目价时按此价格列带出单价',
}
