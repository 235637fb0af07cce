import { zonedDate } from '@/utils/date'

/** From the first of this month to today, for a range picker. */
export const monthSoFar = (): [begin: string, end: string] => [
  zonedDate().format('YYYY-MM-01'),
  zonedDate().format('YYYY-MM-DD'),
]
