/**
 * Names of the report dimensions, keyed by upper-case dimension code.
 */
export default {
  CATEGORY: '类别',
  BRAND: '品牌',
  REGION: '区域',
  CUSTOMER: '客户',
  SALESMAN: '业务员',
  SUPPLIER: '供货商',
  MATERIAL: '商品',
  DAY: '日',
  MONTH: '月',
}
