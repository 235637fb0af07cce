/**
 * Column labels and the document count for payables on statements.
 */
export default {
  billNo: '应付单号',
  amount: '价税合计',
  tax: '税额',
  totalCount: '合计 {n} 张',
}
