/**
 * Accounting period text and auxiliary dimension names, keyed by dimension code.
 */
export default {
  periodText: '{year} 年 {month} 月',
  aux: { dept: '部门', customer: '客户', supplier: '供应商', project: '项目', material: '存货' },
}
