/**
 * Brand and price column texts; the `level` group repeats wording from `pricing/level.ts`, so keep
 * both in step.
 */
export default {
  goods: {
    brand: '品牌',
  },
  level: {
    title: '价格列设置',
    tip: '设置零售价、批发价的显示名称；停用的价格列在物料表单、列表、导入导出和价格选择中隐藏，已填写的价格保留。',
    level: '价格列',
    name: '显示名称',
    enabled: '启用',
    nameRequired: '请填写价格列名称',
    saved: '价格列设置已保存',
    prices: '销售价格',
  },
}
