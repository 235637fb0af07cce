/*
 * Computes a work center's daily hours and converts its working days between stored text, numbers
 * and names.
 */
import { translate } from '@/utils/i18n'
import { roundTo } from '@/utils/number'

interface WorkTime {
  dailyHours?: number | string | null
  resources?: number | null
}

export const MONDAY_TO_FRIDAY = [1, 2, 3, 4, 5] as const

/**
 * Only null and undefined take the defaults; 0 hours remain 0. Hours may arrive as text.
 */
export const workTimeOf = ({ dailyHours, resources }: WorkTime) => ({
  dailyHours: Number(dailyHours ?? 8),
  resources: Number(resources ?? 1),
})

export function dailyCapacityHours(center: WorkTime): number {
  const { dailyHours, resources } = workTimeOf(center)
  return roundTo(dailyHours * resources, 2)
}

export const weekDayNames = () => translate('mes.workCenter.weekDays').split(',')

/**
 * Empty parts go before the conversion, which would turn them into day 0.
 */
export const parseWorkDays = (text?: string | null) => (text ?? '').split(',').filter(Boolean).map(Number)

/**
 * Sorts a copy, leaving the caller's array as it was.
 */
export const joinWorkDays = (days: number[]) => days.toSorted((a, b) => a - b).join(',')

export function formatWorkDays(text?: string | null): string {
  const names = weekDayNames()
  const days = parseWorkDays(text)
  // Days count from 1 and names from 0, so day 1 takes the first name.
  return days.length ? days.map((day) => names[day - 1] ?? '').join(translate('mes.workCenter.sep')) : '-'
}
