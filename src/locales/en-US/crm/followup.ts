/**
 * Labels the list that gathers follow-ups from customers, leads and opportunities, where they are
 * added.
 */
export default {
  target: 'Target',
  followBy: 'Logged By',
  tip: 'Follow-ups are added in customers, leads and opportunities; all records are listed here',
  confirmDelete: 'Delete this follow-up?',
  content: 'Content',
  method: 'Method',
}
