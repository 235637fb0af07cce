/**
 * Price hint texts; `{n}` comes without its percent sign.
 */
export default {
  listPrice: '价目价 {price}',
  discount: '折扣 {n}%',
}
