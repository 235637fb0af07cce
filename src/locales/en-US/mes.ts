/**
 * Names the two inspection states, unconfirmed and confirmed, under mes.inspection.
 */
export default {
  inspection: {
    draft: 'To be confirmed',
    confirmed: 'Confirmed',
  },
}
