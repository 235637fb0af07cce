/**
 * Provides the texts of the cash journal and the daily report. The notice on missing vouchers is
 * built in steps: each part is filled with a count, a type word and an amount, the parts are
 * joined with sep, and the result goes into {parts}. Three receipts of 500 and two payments of 80
 * read "3 receipts (500) and 2 payments (80) have no voucher yet…". The spaces around "and" belong
 * to sep, and the type words are in lower case for this use, unlike the column headings.
 */
export default {
  postedOnly: 'Posted only',
  journal: 'Journal',
  allAccounts: 'All cash and bank accounts',
  journalTip:
    'From vouchers, by default including unapproved and unposted ones; receipts are debits, payments are credits',
  daily: 'Daily Report',
  dailyTip:
    'Opening balance, receipts, payments and closing balance of each cash and bank account in the date range',
  voucherNo: 'Voucher No.',
  summary: 'Description',
  account: 'Account',
  counterAccounts: 'Offset Accounts',
  income: 'Receipts',
  expense: 'Payments',
  balance: 'Balance',
  openBalance: 'Opening Balance',
  closeBalance: 'Closing Balance',
  inCount: 'Receipt Count',
  outCount: 'Payment Count',
  receipt: 'receipts',
  payment: 'payments',
  unvoucheredPart: '{n} {type} ({amount})',
  sep: ' and ',
  unvouchered:
    '{parts} have no voucher yet and are not in the journal; generate their vouchers under Receipts and Payments',
}
