/**
 * Labels the preset date ranges, plus a custom one for dates the user picks.
 */
export default {
  thisMonth: 'This Month',
  thisQuarter: 'This Quarter',
  thisYear: 'This Year',
  last12m: 'Last 12 Months',
  custom: 'Custom',
}
