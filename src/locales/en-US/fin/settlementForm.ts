/**
 * Words the form that allocates an amount to open documents. The two mismatch messages take the
 * difference as a positive {amount}: write-offs of 120 against 100 give short with 20, and
 * write-offs of 80 give over with 20. In checkedN, {amount} is the open sum instead.
 */
export default {
  auto: 'Auto-allocate',
  autoTip:
    'Settles the ticked documents with this amount, from the earliest date on. Credit documents (returns, offsets) are netted first.',
  settledTotal: 'Total Write-off',
  discountTotal: 'Total discount',
  discount: 'Discount / Rounding',
  discountPh: '0',
  discountForeign: "Enter it in the document's currency; it is converted at the document's booking rate",
  checkedN: '{n} ticked, {amount} open',
  short: 'The write-offs exceed the amount by {amount}; change the write-offs or the amount',
  over: 'The amount exceeds the write-offs by {amount}',
}
