/**
 * Words the purchase report; its tip defines net as receipts minus returns, without tax.
 */
export default {
  title: 'Purchase report',
  tip: 'Purchase and net amounts exclude tax (amount incl. tax − tax); net = purchase receipts − purchase returns, in the base currency. Data is limited to your data scope. Click a row to see the details and a document number to open the document.',
}
