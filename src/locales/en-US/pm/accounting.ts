/**
 * Words project accounting and its monthly close. Revenue follows progress, so a contract of
 * 100,000 without tax at 40% shows 40,000. The close tip says that amounts already posted are left
 * out, which is why the close vouchers must be deleted before closing again.
 */
export default {
  tip: 'Revenue by percentage of completion: contract (excl. tax) × progress; cost = labor cost of approved timesheets + expenses (incl. material issues)',
  closeTip:
    'Generates unapproved vouchers per project: labor cost of approved timesheets and approved expenses go to contract fulfillment cost; projects with a contract amount recognize revenue by progress (contract liability → main business revenue) and carry over cost. Only unposted amounts are processed; delete the close vouchers to close again.',
  closeDone: '{count} project vouchers generated (unapproved)',
  closeNothing: 'No timesheets, expenses or revenue to post',
  close: 'Monthly Close',
  exclTax: 'Excl. tax',
  view: 'Accounting',
  closePeriod: 'Close period:',
  billedReceived: 'Billed / Received',
}
