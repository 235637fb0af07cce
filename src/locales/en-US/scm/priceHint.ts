/**
 * Words the price hint; {n} stands before a percent sign, so pass 15, not 0.15.
 */
export default {
  listPrice: 'List price {price}',
  discount: 'Discount {n}%',
}
