/**
 * Holds the field labels and validation messages for recording a follow-up. The nextAfter message
 * says "later than", so it describes a strict comparison: a next time equal to this follow-up's
 * time is also refused by its wording.
 */
export default {
  method: 'Method',
  followTime: 'Follow-up Time',
  content: 'Content',
  contentPh: 'What was discussed, customer feedback, conclusions',
  nextTime: 'Next Follow-up Time',
  nextPlan: 'Next Plan',
  methodRequired: 'Please select a method',
  contentRequired: 'Please enter the content',
  nextAfter: 'Next follow-up must be later than this follow-up',
  saved: 'Follow-up recorded',
}
