/**
 * Holds the wording shared by HR screens: genders, personnel changes, interview kinds, periods,
 * durations and tax deduction hints. The upper-case codes are part of the message keys, as in
 * hr.common.change.LEAVE. The amounts in the hints are plain text, so editing them changes what
 * users read and not a calculation.
 */
export default {
  male: 'Male',
  female: 'Female',
  change: {
    REGULAR: 'Confirmation',
    TRANSFER: 'Transfer',
    SALARY: 'Salary Adjustment',
    LEAVE: 'Resignation',
  },
  interview: { ONSITE: 'On-site', VIDEO: 'Video', PHONE: 'Phone' },
  periodType: { MONTH: 'Monthly', QUARTER: 'Quarterly', YEAR: 'Annual' },
  daysHours: '{days} d ({hours} h)',
  hours: '{hours} h',
  periodText: '{year}-{mm}',
  deductionHint: {
    CHILD_EDU: 'CNY 2,000 a month per child; one parent deducts all of it, or each deducts 50%',
    CONTINUING_EDU:
      'CNY 400 a month for degree studies, for up to 48 months; CNY 3,600 once in the year a professional certificate is earned',
    HOUSING_LOAN: 'CNY 1,000 a month for the loan on a first home, for up to 240 months',
    HOUSING_RENT:
      'CNY 1,500 in municipalities and provincial capitals; 1,100 in cities of over a million registered residents; 800 elsewhere',
    ELDERLY: 'CNY 3,000 a month for an only child; siblings share it, at most 1,500 each',
    INFANT: 'CNY 2,000 a month per child under 3',
  },
}
