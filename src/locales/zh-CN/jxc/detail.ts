/**
 * Titles for sales and purchase details, with or without a name.
 */
export default {
  title: '{name} · 明细',
  titleAll: '明细',
  salesName: '销售明细',
  purchaseName: '进货明细',
}
