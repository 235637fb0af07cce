/*
 * Defines which charts and components an option may use, and turns raw figures into short texts
 * for axes, tags and tooltips. The formatters keep no state, but amounts and month names follow
 * the current language. Missing input gives a dash or an empty text, except for compact amounts,
 * where it becomes 0.
 */
import type {
  BarSeriesOption,
  FunnelSeriesOption,
  GaugeSeriesOption,
  LineSeriesOption,
  PieSeriesOption,
} from 'echarts/charts'
import type {
  DataZoomComponentOption,
  GridComponentOption,
  LegendComponentOption,
  TitleComponentOption,
  TooltipComponentOption,
} from 'echarts/components'
import type { ComposeOption } from 'echarts/core'
import { isZhLocale, translate } from './i18n'
import { formatNumber, toNumber } from './number'

export type ChartOption = ComposeOption<
  | BarSeriesOption
  | LineSeriesOption
  | PieSeriesOption
  | FunnelSeriesOption
  | GaugeSeriesOption
  | DataZoomComponentOption
  | GridComponentOption
  | LegendComponentOption
  | TitleComponentOption
  | TooltipComponentOption
>

/** Large amounts as people say them: 1.23 亿, 123.46 M. */
export function formatCompactNumber(value: unknown): string {
  const amount = toNumber(value)
  // Limits are compared without the sign, so -25,000 shortens like 25,000, to -2.5 万 or -25.0 K.
  const size = Math.abs(amount)
  if (isZhLocale()) {
    if (size >= 1e8) return translate('components.chart.yi', { n: (amount / 1e8).toFixed(2) })
    if (size >= 1e4) return translate('components.chart.wan', { n: (amount / 1e4).toFixed(1) })
  } else {
    if (size >= 1e9) return `${(amount / 1e9).toFixed(2)} B`
    if (size >= 1e6) return `${(amount / 1e6).toFixed(2)} M`
    // Thousands start only at 10,000: 9,999.5 stays written out, while 15,000 becomes 15.0 K.
    if (size >= 1e4) return `${(amount / 1e3).toFixed(1)} K`
  }
  return formatNumber(amount, { max: 2 })
}

export function formatPercent(value: number | string | null | undefined, decimals = 1): string {
  // The value is already a percentage, not a fraction: 12.345 with two decimals gives 12.35%. Zero
  // is a value, not a gap.
  return isMissing(value) ? '-' : `${Number(value).toFixed(decimals)}%`
}

/** 202405 as 2024-05. */
export function formatYearMonth(period: number | string | null | undefined): string {
  return period ? `${String(period).slice(0, 4)}-${String(period).slice(4)}` : ''
}

/** 202405 as 5月 or M5. */
export function formatMonthLabel(period: number | string | null | undefined): string {
  // Number drops the leading zero: 202405 leaves "05", which becomes 5.
  return period ? translate('components.chart.month', { n: Number(String(period).slice(4)) }) : ''
}

/** A change in percent, with the colour of its tag. */
export function formatTrend(percent: number | string | null | undefined) {
  if (isMissing(percent)) return { text: '-', color: 'default' }
  const change = Number(percent)
  // The size goes without a sign because the arrow shows the direction: -3.26 becomes ↓ 3.3%.
  const size = formatPercent(Math.abs(change))
  return change >= 0 ? { text: `↑ ${size}`, color: 'green' } : { text: `↓ ${size}`, color: 'red' }
}

function isMissing(value: unknown): value is null | undefined {
  return value === null || value === undefined
}
