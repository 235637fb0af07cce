/**
 * Words the dialog that reverses a voucher. It tells the user that accounts and sides stay as they
 * are while the amounts turn negative, and that the chosen date decides the period.
 */
export default {
  title: 'Reversal {no}',
  tip: 'Creates a reversal voucher (unapproved) with the same accounts and sides but negative amounts, and marks the original voucher as reversed. After the reversal voucher is deleted, the original can be reversed again.',
  date: 'Reversal Date',
  dateExtra: 'The reversal voucher is recorded in the period of this date, which must not be closed',
  success: 'Reversal voucher created (unapproved)',
}
