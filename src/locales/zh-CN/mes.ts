/**
 * Inspection states: a draft waits for confirmation, then counts as confirmed.
 */
export default {
  inspection: {
    draft: '待确认',
    confirmed: '已确认',
  },
}
