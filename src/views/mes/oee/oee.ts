/*
 * Works out OEE ratios from hours and quantities and turns them into texts, colours and a chart.
 * Ratios travel as unrounded fractions, with null for one that can't be computed; oeePercent does
 * the rounding for both the texts and the chart, so the two agree to a tenth of a percent.
 */
import type { OeeDetail, OeeRatios, OeeRow } from '@/api/mes/oee'
import type { ChartOption } from '@/utils/chart'
import { zonedDate, type DateInput } from '@/utils/date'
import { translate } from '@/utils/i18n'
import { formatNumber, round4, sumBy, toNumber } from '@/utils/number'

export const FACTORS = ['availability', 'performance', 'quality'] as const

type Amounts = Pick<OeeRow, 'runHours' | 'plannedHours' | 'idealHours' | 'goodQty' | 'scrapQty'>

/** Each row weighs by its hours and quantities; this is not the mean of the rows' ratios. */
export function oeeSummary(rows: readonly Partial<Amounts>[]): OeeRatios {
  // Each sum is rounded to four decimals before it is divided.
  const sum = (field: keyof Amounts) => sumBy(rows, field, round4)
  const availability = ratio(sum('runHours'), sum('plannedHours'))
  const performance = ratio(sum('idealHours'), sum('runHours'))
  const quality = ratio(sum('goodQty'), sum('goodQty') + sum('scrapQty'))
  // One unknown factor makes the product unknown, while the factors that are known are still
  // returned.
  const isKnown = availability !== null && performance !== null && quality !== null
  // With 8 of 10 planned hours run, 6 ideal hours, 90 good and 10 scrap: 0.8 × 0.75 × 0.9 = 0.54.
  return { availability, performance, quality, oee: isKnown ? availability * performance * quality : null }
}

/**
 * Without a positive whole there is no ratio: null, not 0, so that "no data" stays apart from a
 * real zero.
 */
const ratio = (part: number, whole: number) => (whole > 0 ? part / whole : null)

/**
 * Gives a percentage with one decimal: 0.8567 becomes 857 tenths, thus 85.7.
 */
export const oeePercent = (rate: number) => Math.round(rate * 1000) / 10

export const formatOeeRate = (rate: number | null | undefined) =>
  rate == null ? '—' : `${oeePercent(rate).toFixed(1)}%`

export function oeeRateColor(rate: number): string {
  // A rate exactly on a limit gets the better colour.
  if (rate >= 0.85) return '#52c41a'
  return rate >= 0.6 ? '#1677ff' : '#faad14'
}

export const formatHours = (hours: unknown) => `${formatNumber(toNumber(hours), { max: 2 })} h`

export const oeeFigures = (ratios: OeeRatios, oeeLabel: string) => [
  { label: oeeLabel, value: formatOeeRate(ratios.oee) },
  ...FACTORS.map((factor) => ({
    label: translate(`mes.oee.${factor}`),
    value: formatOeeRate(ratios[factor]),
  })),
]

export function oeeTrendOption(days: OeeDetail['days']): ChartOption {
  // A null stays null, so the day shows a gap and a "-" in the tooltip instead of 0%.
  const percents = (field: keyof OeeRatios) =>
    days.map(({ [field]: rate }) => (rate == null ? null : oeePercent(rate)))
  return {
    legend: { top: 0 },
    grid: { top: 56, right: 16, bottom: 32, left: 48 },
    tooltip: { trigger: 'axis', valueFormatter: (value) => (typeof value === 'number' ? `${value}%` : '-') },
    xAxis: { type: 'category', data: days.map(({ date }) => date.slice(5)) },
    yAxis: { type: 'value', axisLabel: { formatter: '{value}%' } },
    series: [
      { name: 'OEE', type: 'bar', data: percents('oee') },
      ...FACTORS.map((factor) => ({
        name: translate(`mes.oee.${factor}`),
        type: 'line' as const,
        smooth: true,
        data: percents(factor),
      })),
    ],
  }
}

/** What a new stop suggests. */
export function lastHour(now?: DateInput) {
  // Both ends derive from this one moment and lose their seconds: 14:37:52 gives 13:37:00 to
  // 14:37:00.
  const end = zonedDate(now)
  const minute = 'YYYY-MM-DD HH:mm:00'
  return { startTime: end.subtract(1, 'hour').format(minute), endTime: end.format(minute) }
}
