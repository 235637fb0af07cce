/**
 * Dictionary labels grouped by dictionary type, then keyed by the stored value.
 */
export default {
  hr_candidate_stage: {
    OFFER: 'Offer 阶段',
  },
}
