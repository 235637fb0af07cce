import type { CodeFormat } from '@/api/system/codeRule'
import { zonedDate } from '@/utils/date'
import { translate } from '@/utils/i18n'

/** `precision` is what the date part still tells apart: 0 the day, 1 the month, 2 the year, 3 nothing. */
export const CODE_DATE_FORMATS = [
  { value: 'YYYYMMDD', nameKey: 'system.codeRule.fmtYmd', sample: '20261015', precision: 0 },
  { value: 'YYMMDD', nameKey: 'system.codeRule.fmtShortYmd', sample: '261015', precision: 0 },
  { value: 'YYYYMM', nameKey: 'system.codeRule.fmtYm', sample: '202610', precision: 1 },
  { value: 'YYMM', nameKey: 'system.codeRule.fmtShortYm', sample: '2610', precision: 1 },
  { value: 'YYYY', nameKey: 'system.codeRule.fmtY', sample: '2026', precision: 2 },
  { value: 'NONE', nameKey: 'system.codeRule.fmtNone', sample: '', precision: 3 },
]

/** From the shortest to the longest, so that a cycle's position compares with a precision. */
export const CODE_RESET_CYCLES = [
  { value: 'DAY', nameKey: 'system.codeRule.cycleDay' },
  { value: 'MONTH', nameKey: 'system.codeRule.cycleMonth' },
  { value: 'YEAR', nameKey: 'system.codeRule.cycleYear' },
  { value: 'NEVER', nameKey: 'system.codeRule.cycleNever' },
]

export function nameIn(choices: { value: string; nameKey: string }[], value: string): string {
  const choice = choices.find((each) => each.value === value)
  return choice ? translate(choice.nameKey) : value
}

const dateFormOf = (dateFormat: string) => CODE_DATE_FORMATS.find(({ value }) => value === dateFormat)

export function firstCodeOfToday({ prefix, dateFormat, seqLength }: CodeFormat): string {
  const date = dateFormOf(dateFormat)?.sample ? zonedDate().format(dateFormat) : ''
  return (prefix ?? '').toUpperCase() + date + '1'.padStart(seqLength || 4, '0')
}

/** Whether the sequence starts again more often than the date part changes. */
export function mayRepeat({
  dateFormat,
  resetCycle,
}: Pick<CodeFormat, 'dateFormat' | 'resetCycle'>): boolean {
  const order = CODE_RESET_CYCLES.findIndex(({ value }) => value === resetCycle)
  return order >= 0 && (dateFormOf(dateFormat)?.precision ?? 0) > order
}
