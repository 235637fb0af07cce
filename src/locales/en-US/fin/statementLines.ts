/**
 * Labels the columns of statement lines and their document count, which needs {n}.
 */
export default {
  billNo: 'Payable No.',
  amount: 'Amount incl. Tax',
  tax: 'Tax',
  totalCount: 'Total: {n} documents',
}
