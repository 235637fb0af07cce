/**
 * Supplies the texts for sales contracts: drafting one from an order, signing it, filling order
 * items from it and closing it. The wording separates two types that must stay distinct in
 * translation: a fixed contract offers its remaining quantity, shown through {qty}, while a
 * framework contract has the quantity entered on each order. For the framework amount limit, 0
 * means unlimited, not that nothing may be ordered. Item prices are described as already including
 * the whole order discount, so the text must not suggest subtracting it again. The replace prompt
 * explains what Cancel does, because confirming overwrites items, currency and prices.
 */
export default {
  view: 'View sales contract',
  fromOrder: 'Generate sales contract',
  fromOrderConfirm:
    'Generate and bind a draft contract from this order, preserving item rows, currency, discounts and amounts?',
  title: 'Sales contract',
  orderHelp:
    'Select an active contract to fill materials, prices and tax rates. Fixed contracts use the remaining quantity; framework contracts require this order’s quantity.',
  unavailable: 'Expired or unavailable contract',
  replaceTitle: 'Replace order items?',
  replaceBody:
    'Replace current items, currency and prices with the selected contract? Cancel keeps the current items.',
  exhausted: 'No quantity remains available on this contract',
  items: 'Contract items',
  frameworkQty: 'Enter quantity on each order',
  remaining: '{qty} available to order',
  type: 'Contract type',
  fixed: 'Fixed quantity',
  framework: 'Framework',
  currency: 'Currency',
  company: 'Our company',
  terms: 'Contract terms',
  close: 'Close contract',
  closeConfirm: 'Close this contract and prevent further orders?',
  signingHelp:
    'After submission, sign on behalf of the company. The customer reads the PDF and signs without logging in. The contract becomes active after both signatures.',
  sourceLocked:
    'This contract preserves the source order’s items, currency, discounts and amounts. You can edit its name, term and terms.',
  lineRequired: 'Complete contract materials, quantities and prices',
  endRequired: 'Select the contract end date',
  endBeforeStart: 'The end date cannot be before the start date',
  orders: 'Linked sales orders',
  amountLimit: 'Framework amount limit (0 means unlimited)',
  wholeDiscount: 'Whole order discount',
  discountExceed: 'The discount cannot exceed the total of the items',
  signedPrice: 'Item prices include the whole order discount. Contract totals use the stored line amounts.',
  discount: 'Promotion discount',
  rebate: 'Rebate deduction',
}
