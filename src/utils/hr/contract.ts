import { LaborContractStatus } from '@/enums'
import { dateSpan } from '@/utils/format'
import { zonedDate } from '../date'
import { translate } from '../i18n'

export const EXPIRING_DAYS = 30
export const OPEN_ENDED = 'OPEN'

const USUAL_YEARS = 3
const DAY = 'YYYY-MM-DD'

interface Term {
  startDate: string
  endDate: string | null
}

export const contractTerm = ({ startDate, endDate }: Term): string =>
  dateSpan(startDate, endDate ?? translate('hr.contract.openEnded'))

export const terminationText = (contract: {
  terminateDate?: string | null
  terminateReason?: string | null
}): string =>
  contract.terminateDate ? `${contract.terminateDate} ${contract.terminateReason ?? ''}`.trim() : ''

/** How urgently a running contract needs attention; nothing when it doesn't. */
export function expiryTone({ status, daysLeft }: { status: string; daysLeft: number | null }) {
  if (status !== LaborContractStatus.ACTIVE || daysLeft == null || daysLeft > EXPIRING_DAYS) return undefined
  return daysLeft < 0 ? 'danger' : 'warning'
}

export function termEnd(startDate: string, years = USUAL_YEARS): string {
  const start = zonedDate(startDate)
  const end = start.add(years, 'year')
  // Where there is no 29 February, the years have ended with the 28th.
  return (end.date() === start.date() ? end.subtract(1, 'day') : end).format(DAY)
}

/** Follows the old term at once, for as many whole years. */
export function renewedTerm(old: Term & { contractType: string }): Term {
  const start = old.endDate ? zonedDate(old.endDate).add(1, 'day') : zonedDate()
  const years = old.endDate ? Math.max(1, start.diff(zonedDate(old.startDate), 'year')) : USUAL_YEARS
  const startDate = start.format(DAY)
  return { startDate, endDate: old.contractType === OPEN_ENDED ? null : termEnd(startDate, years) }
}
