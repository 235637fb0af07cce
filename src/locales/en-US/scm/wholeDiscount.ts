/**
 * Words the discount on a whole order. The hint explains the split by line amount: 10 off lines of
 * 60 and 40 takes 6 and 4. On 123.45, dropping decimals leaves 123 and dropping the units digit
 * 120.
 */
export default {
  aboveTotal: 'The discount cannot exceed the total',
  label: 'Order discount',
  total: 'Total',
  after: 'Total after discount',
  round: 'Round down',
  roundFen: 'Drop cents',
  roundJiao: 'Drop decimals',
  roundYuan: 'Drop units digit',
  clear: 'Clear discount',
  hint: 'Tax-inclusive amount, allocated to lines in proportion to line amounts on save (after promotions and rebates); receivables / payables use the discounted amount',
  value: 'Order discount {amount}',
}
