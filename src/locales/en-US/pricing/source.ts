/**
 * Names where a suggested price came from, keyed by upper-case code, as in
 * pricing.source.LAST_PRICE.
 */
export default {
  CUSTOMER_PRICE: 'Customer price',
  PRICE_LIST: 'Price list',
  PRICE_LEVEL: 'Level price',
  RETAIL: 'Retail',
  CONTRACT_PRICE: 'Contract price',
  SUPPLIER_PRICE: 'Supply price',
  LAST_PRICE: 'Last price',
  REF_COST: 'Ref. cost',
}
