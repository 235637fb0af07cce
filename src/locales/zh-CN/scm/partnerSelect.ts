/**
 * Search hints for the partner picker, separate for customers and suppliers.
 */
export default {
  searchCustomer: '搜索客户编码或名称',
  searchSupplier: '搜索供应商编码或名称',
}
