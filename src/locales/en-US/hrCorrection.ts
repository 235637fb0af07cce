/**
 * Words the states of a correction request; the code CANCELED is shown as "Withdrawn".
 */
export default {
  detailFailed: 'Could not load the request. Please retry.',
  status: {
    APPROVING: 'Awaiting approval',
    APPROVED: 'Approved',
    REJECTED: 'Rejected',
    CANCELED: 'Withdrawn',
  },
}
