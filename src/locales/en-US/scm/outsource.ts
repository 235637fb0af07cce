/**
 * Words outsourcing: issuing components to a subcontractor, taking them back and consuming them
 * when finished items arrive. The balance is issued minus returned minus consumed, so 100 issued,
 * 10 returned and 70 consumed leave 20. Receiving before issuing is allowed, which is why one
 * message warns of missing {parts} beforehand and another asks to issue them afterwards. issued
 * and issuedMsg read alike in English but are separate keys, so another language can word them
 * differently.
 */
export default {
  atSupplier: 'Subcontractor Balance',
  batchNo: 'Batch No.',
  component: 'Component',
  consumed: 'Consumed',
  empty: 'No outsourced items in the order (materials marked as outsourced with a default BOM)',
  issue: 'Outsourcing Issue',
  issueLate:
    'The finished items have arrived, but the components that they took were not all issued: {parts}. Please issue them now.',
  issued: 'Issued',
  issuedMsg: 'Issued',
  leftAtSupplier:
    'The subcontractor has components that are not needed any more: {parts}. Please take them back.',
  nextIssue:
    'Issue the components to the subcontractor first. Create a purchase receipt when the finished items arrive.',
  noBalance: 'No material balance at the subcontractor',
  notMaterial: '{code} is not an outsourcing material',
  overConsumed: 'Over-consumed (consumed more than issued)',
  pickStock: 'Select Stock',
  product: 'Outsourced Item',
  required: 'Required',
  return: 'Outsourcing Return',
  returnFirst: 'Return Components',
  returned: 'Returned',
  returnedMsg: 'Returned',
  selectRequired: 'Select a warehouse and materials',
  shortForReceipt:
    'The components issued to the subcontractor are not enough for these items. Missing: {parts}. You can receive the items now and issue the components afterwards.',
  tip: 'Balance at subcontractor = issued − returned − consumed. When outsourced items are received, materials are consumed automatically by unit usage, and cost accounting transfers the consumed component cost to the outsourced item.',
  unitQty: 'Unit Usage',
}
