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
}
