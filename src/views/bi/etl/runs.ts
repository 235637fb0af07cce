/*
 * Prepares an ETL run for display, splitting its counts text into labelled numbers and working out
 * how long it took.
 */
import type { EtlRun, FactSet } from '@/api/bi/etl'
import { zonedDate } from '@/utils/date'
import { translate } from '@/utils/i18n'

export const FACT_SETS: FactSet[] = [
  'sales',
  'purchase',
  'inventory',
  'production',
  'finance',
  'hr',
  'crm',
  'project',
]

/**
 * 'sales=12,x=3' gives a translated label with '12' and the bare key x with '3'; empty text gives
 * no entries.
 */
export const countsOf = (text: string | null | undefined) =>
  (text ? text.split(',') : []).map((pair) => {
    const [key = '', n = ''] = pair.split('=')
    return { label: FACT_SETS.includes(key as FactSet) ? translate(`bi.etl.factShort.${key}`) : key, n }
  })

/**
 * A run without an end shows '-', 999 ms shows as less than a second, and 1500 ms as 1.5.
 */
export function durationOf({ startTime, endTime }: EtlRun): string {
  if (!endTime) return '-'
  const milliseconds = zonedDate(endTime).diff(zonedDate(startTime))
  if (milliseconds < 1000) return translate('bi.etl.lessThanSecond')
  return translate('bi.etl.seconds', { n: (milliseconds / 1000).toFixed(1) })
}
