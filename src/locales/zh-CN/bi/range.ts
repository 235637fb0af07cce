/**
 * Names the date ranges, from this month to the last 12 months or a custom one.
 */
export default {
  thisMonth: '本月',
  thisQuarter: '本季度',
  thisYear: '本年',
  last12m: '近 12 个月',
  custom: '自定义',
}
