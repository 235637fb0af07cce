export default {
  postedOnly: 'Posted only',
  journal: 'Journal',
  allAccounts: 'All cash and bank accounts',
  journalTip:
    'From vouchers, by default including unapproved and unposted ones; income is debit, expense is credit',
  daily: 'Daily Report',
  dailyTip:
    'Opening balance, income, expense and closing balance of each cash and bank account in the date range',
  voucherNo: 'Voucher No.',
  summary: 'Summary',
  account: 'Account',
  counterAccounts: 'Counter Accounts',
  income: 'Income',
  expense: 'Expense',
  balance: 'Balance',
  openBalance: 'Opening Balance',
  closeBalance: 'Closing Balance',
  inCount: 'Entries In',
  outCount: 'Entries Out',
  receipt: 'receipt',
  payment: 'payment',
  unvoucheredPart: '{n} {type}(s) ({amount})',
  sep: ' and ',
  unvouchered:
    '{parts} have no voucher yet and are not in the journal; generate their vouchers under Receipts and Payments',
}
