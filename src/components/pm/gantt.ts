/*
 * Works out where each task sits on a day grid, without drawing anything. layOutGantt flattens the
 * task tree, derives the range from the planned dates and gives each dated task a mark in pixels.
 * calendarOf then takes that range and returns only the days and months for the part in view, so a
 * very long range stays cheap. Positions count from firstDay, a day number since 1970, and are
 * meaningful only together with it.
 */
import type { ProjectTask } from '@/api/pm/task'
import { ProjectTaskStatus } from '@/enums'
import { translate } from '@/utils/i18n'
import { flattenTree } from '@/utils/pm/planning'

export const DAY_WIDTH = 24
export const ROW_HEIGHT = 32

const DAY = 86_400_000

// Days are counted on the calendar alone, so that no zone or clock change can shift them.
const dayNumber = (date: string) => Date.parse(`${date.slice(0, 10)}T00:00:00Z`) / DAY
/**
 * Gives midnight in UTC, so read it with the UTC getters only.
 */
const dateOf = (day: number) => new Date(day * DAY)

export interface GanttRow extends ProjectTask {
  level: number
  isParent: boolean
  /** None without planned dates. */
  mark?: { shape: 'bar' | 'diamond'; left: number; width?: number; tone?: 'summary' | 'overdue' | 'done' }
}

export interface Gantt {
  rows: GanttRow[]
  firstDay: number
  dayCount: number
  /** -1 outside the range. */
  todayIndex: number
}

export function layOutGantt(tasks: readonly ProjectTask[], today: string): Gantt {
  const flat = flattenTree(tasks)
  // Tasks without both dates keep their row, but have no mark and don't affect the range.
  const dated = flat.filter(({ planStart, planEnd }) => planStart && planEnd)
  const starts = dated.map(({ planStart }) => dayNumber(planStart!))
  const ends = dated.map(({ planEnd }) => dayNumber(planEnd!))
  const firstDay = (dated.length ? Math.min(...starts) : dayNumber(today)) - 2
  // Leaves 5 days after the last finish. The first start takes part as well, so a finish before it
  // can't shrink the range; without any dates it is 2 + 5 + 1 = 8 days around today.
  const dayCount = Math.max(firstDay + 2, ...ends) + 5 - firstDay + 1
  const todayIndex = dayNumber(today) - firstDay

  return {
    rows: flat.map((task) => {
      const isParent = Boolean(task.children?.length)
      return { ...task, isParent, mark: markOf(task, isParent, firstDay) }
    }),
    firstDay,
    dayCount,
    todayIndex: todayIndex >= 0 && todayIndex < dayCount ? todayIndex : -1,
  }
}

function markOf(task: ProjectTask, isParent: boolean, firstDay: number): GanttRow['mark'] {
  if (!task.planStart || !task.planEnd) return undefined
  const [start, end] = [dayNumber(task.planStart) - firstDay, dayNumber(task.planEnd) - firstDay]
  const state = task.overdue ? 'overdue' : task.status === ProjectTaskStatus.DONE ? 'done' : undefined
  // A milestone stands on its finish day. One with children is drawn as a bar instead.
  if (task.milestone === 1 && !isParent) return { shape: 'diamond', left: end * DAY_WIDTH + 5, tone: state }
  // A gap of 2 on each side leaves 20 of 24 for one day. The minimum of 6 keeps a bar visible when
  // the finish lies before the start.
  const width = Math.max((end - start + 1) * DAY_WIDTH - 4, 6)
  return { shape: 'bar', left: start * DAY_WIDTH + 2, width, tone: isParent ? 'summary' : state }
}

/** The days with these indexes, and the months that they touch, each as far as it lies in the range. */
export function calendarOf({ firstDay, dayCount }: Gantt, from: number, to: number) {
  const days: { index: number; number: number; isWeekend: boolean }[] = []
  const months: { index: number; days: number; date: string }[] = []
  for (let index = Math.max(from, 0); index < Math.min(to, dayCount); index++) {
    const date = dateOf(firstDay + index)
    const number = date.getUTCDate()
    // Sunday is 0 and Saturday 6, and both leave 0.
    days.push({ index, number, isWeekend: date.getUTCDay() % 6 === 0 })
    // A month is added on its first day, and for the first day in view, whatever its number.
    if (number > 1 && months.length) continue
    // Goes back to the first of the month even if that is out of view, but not beyond the range.
    const start = Math.max(index - number + 1, 0)
    // Month 12 rolls over to January of the next year.
    const next = Date.UTC(date.getUTCFullYear(), date.getUTCMonth() + 1) / DAY - firstDay
    months.push({
      index: start,
      days: Math.min(next, dayCount) - start,
      date: date.toISOString().slice(0, 10),
    })
  }
  return { days, months }
}

export function tipOf({ name, planStart, planEnd, progress, overdue, predecessorName }: ProjectTask): string {
  return (
    translate('pm.gantt.tip', { name, start: planStart, end: planEnd, progress }) +
    (overdue ? translate('pm.gantt.tipOverdue') : '') +
    (predecessorName ? translate('pm.gantt.tipPredecessor', { name: predecessorName }) : '')
  )
}
