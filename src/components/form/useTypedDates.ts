import { computed, shallowRef, type ComputedRef, type ShallowRef } from 'vue'
import type { ZonedDate } from '@/utils/date'
import { translate } from '@/utils/i18n'

/** One, or the two ends of a range. */
export type Dates = (ZonedDate | null)[]

/** What the user has done to a date since the page last gave or got it. */
interface Change {
  /** As it was typed, until it is taken; what can't be taken stays. */
  text?: string
  /** What the calendar shows for it. */
  date?: ZonedDate | null
  /** Who gave the date; it may also have moved along with the other end of its range. */
  by?: 'keyboard' | 'calendar'
  fault?: string
}

interface Options {
  isRange: boolean
  stored: () => Dates
  hasTime: () => boolean
  /** Null for an empty text, nothing for one that can't be read. */
  read: (text: string, end: number) => ZonedDate | null | undefined
  reasonAgainst: (date: ZonedDate | null | undefined) => string | undefined
  /** Whether one end of a range may be missing. */
  mayLack: (end: number) => boolean
  /** Gets only whole dates, and only new ones. */
  give: (dates: Dates) => void
}

interface TypedDates {
  changes: ShallowRef<Change[]>
  dates: ComputedRef<Dates>
  fault: ComputedRef<string | undefined>
  isTouched: () => boolean
  type: (text: string, end: number) => void
  choose: (dates: Dates, end?: number) => void
  /** The calendar's dates count, whatever stands in the fields. */
  dropTexts: () => void
  /** Reads what was typed, when the user goes on within the picker. */
  settle: () => void
  /** Gives the page what stands in the fields, when the user leaves them. */
  finish: () => void
  drop: () => void
}

/** The dates that a picker's fields and calendar hold until the page gets them. */
export function useTypedDates(options: Options): TypedDates {
  const { isRange, stored, hasTime, read, reasonAgainst, mayLack, give } = options
  const untouched: Change[] = isRange ? [{}, {}] : [{}]
  const changes = shallowRef(untouched)
  const dates = computed<Dates>(() =>
    changes.value.map(({ date }, end) => (date === undefined ? (stored()[end] ?? null) : date)),
  )
  const fault = computed(() => changes.value.find((change) => change.fault)?.fault)
  const drop = () => (changes.value = untouched)

  /** A fault that lies between the two dates goes as soon as either changes. */
  function change(changed: number, to: Change): void {
    changes.value = changes.value.map((old, end) =>
      end === changed ? to : old.text === undefined ? { ...old, fault: undefined } : old,
    )
  }

  function type(text: string, end: number): void {
    const date = read(text, end)
    change(end, { text, date: date === undefined ? changes.value[end]!.date : date })
  }

  function choose(chosen: Dates, only?: number): void {
    if (only !== undefined) return change(only, { date: chosen[only] ?? null, by: 'calendar' })
    changes.value = changes.value.map(({ by }, end) => ({ date: chosen[end] ?? null, by }))
  }

  function settle(): void {
    for (const [end, { text }] of changes.value.entries()) {
      if (text === undefined) continue
      const date = read(text, end)
      const reason = reasonAgainst(date)
      change(end, reason ? { text, fault: reason } : { date, by: 'keyboard' })
      if (!reason) moveOtherEnd(end)
    }
  }

  function isReversed(): boolean {
    const [start, end] = dates.value
    return Boolean(start && end && start.isAfter(end))
  }

  /**
   * The kit brings a range into order by swapping its ends, so that whoever moves the start behind the old end gets days
   * that nobody chose. Here the end that was given stays, and the other one moves along.
   */
  function moveOtherEnd(given: number): void {
    const other = 1 - given
    if (!isReversed() || changes.value[other]!.by || changes.value[other]!.text !== undefined) return
    const [start, end] = stored()
    const length = start && end ? end.diff(start) : 0
    change(other, { date: dates.value[given]!.add(given ? -length : length) })
  }

  function checkRange(): void {
    const [start = null, end = null] = dates.value
    if (!start !== !end) {
      const empty = start ? 1 : 0
      const name = translate(empty ? 'common.field.endDate' : 'common.field.beginDate')
      const reason = mayLack(empty) ? undefined : translate('common.rule.requiredSelect', { name })
      change(empty, { ...changes.value[empty], fault: reason })
    } else if (isReversed()) {
      // Two days can be clicked in any order; a time before the other one is no such thing.
      if (!hasTime() && changes.value.every(({ by }) => by === 'calendar')) choose([end, start])
      else change(1, { ...changes.value[1], fault: translate('common.rule.endBeforeStart') })
    }
  }

  function finish(): void {
    if (changes.value === untouched) return
    settle()
    if (isRange && !fault.value) checkRange()
    if (fault.value) return
    const given = dates.value
    const isNew = given.some((date, end) => date?.valueOf() !== stored()[end]?.valueOf())
    drop()
    if (isNew) give(given)
  }

  return {
    changes,
    dates,
    fault,
    isTouched: () => changes.value !== untouched,
    type,
    choose,
    dropTexts: () => (changes.value = changes.value.map(({ date, by }) => ({ date, by }))),
    settle,
    finish,
    drop,
  }
}
