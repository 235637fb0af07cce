/**
 * Names the report dimensions; the upper-case codes are part of the keys, as in jxc.dim.DAY.
 */
export default {
  CATEGORY: 'Category',
  BRAND: 'Brand',
  REGION: 'Region',
  CUSTOMER: 'Customer',
  SALESMAN: 'Salesperson',
  SUPPLIER: 'Supplier',
  MATERIAL: 'Product',
  DAY: 'Day',
  MONTH: 'Month',
}
