/**
 * Words the partner search box, with one prompt for customers and one for suppliers.
 */
export default {
  searchCustomer: 'Search customer code or name',
  searchSupplier: 'Search supplier code or name',
}
