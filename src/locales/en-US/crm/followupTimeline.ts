/**
 * Provides the timeline texts. The plan text starts with a comma because it continues the next
 * follow-up text: "Next follow-up: 9:00" plus ", call back".
 */
export default {
  total: '{n} follow-ups',
  next: 'Next follow-up: {time}',
  nextPlan: ', {plan}',
  empty: 'No follow-ups yet',
}
