import type { ZonedDate } from '@/utils/date'
import { translate } from '@/utils/i18n'
import type { DateKind } from './dateText'

/** Tells the dates that can't be chosen. */
export type IsClosed = (date: ZonedDate, info: { type: string }) => boolean

const DOUBLINGS = 15

/** How far one choice is from the next. */
export const stepOf = (kind: DateKind) => (kind === 'month' || kind === 'year' ? kind : 'day')

/** What the kit calls the kind, when it asks whether a date is closed. */
export const typeOf = (kind: DateKind) => (kind === 'datetime' ? 'date' : kind)

/** Why a date can't be chosen, if so: the page only tells which can't, and the first one that can says the rest. */
export function reasonAgainst(date: ZonedDate, isClosed: IsClosed, kind: DateKind): string | undefined {
  const type = typeOf(kind)
  if (!isClosed(date, { type })) return undefined
  const unit = stepOf(kind)
  const isOpen = (distance: number) => !isClosed(date.add(distance, unit), { type })

  function nearestOpen(direction: 1 | -1): string | undefined {
    let open = 1
    for (let doubling = 0; !isOpen(open * direction); doubling++) {
      if (doubling === DOUBLINGS) return undefined
      open *= 2
    }
    let closed = Math.floor(open / 2)
    while (open - closed > 1) {
      const middle = Math.floor((open + closed) / 2)
      if (isOpen(middle * direction)) open = middle
      else closed = middle
    }
    const format = { day: 'YYYY-MM-DD', month: 'YYYY-MM', year: 'YYYY' }[unit]
    return date.add(open * direction, unit).format(format)
  }

  const [before, after] = [nearestOpen(-1), nearestOpen(1)]
  if (after && !before) return translate('common.rule.notBefore', { date: after })
  if (before && !after) return translate('common.rule.notAfter', { date: before })
  return translate('common.rule.dateClosed')
}
