import type { BarSeriesOption, LineSeriesOption } from 'echarts/charts'
import { formatCompactNumber, type ChartOption } from '../chart'

export type Series = BarSeriesOption | LineSeriesOption
type Format = (value: unknown) => string

export const compactMoney: Format = (amount) => `¥ ${formatCompactNumber(amount)}`

const orDash =
  (format: Format): Format =>
  (value) =>
    value == null || value === '-' ? '-' : format(value)

export const bars = (name: string, data: (number | null)[], more?: BarSeriesOption): Series => ({
  type: 'bar',
  name,
  data,
  barMaxWidth: 28,
  ...more,
})

export const line = (name: string, data: (number | null)[], more?: LineSeriesOption): Series => ({
  type: 'line',
  name,
  data,
  smooth: true,
  ...more,
})

interface Looks {
  /** Of the values in the tooltip, and of the value axis. */
  format?: Format
  tick?: Format
  /** The categories are names, which can't be guessed from their neighbours' as months can. */
  named?: boolean
}

function frame(series: Series[], { format = compactMoney, tick = formatCompactNumber }: Looks) {
  const hasLegend = series.length > 1
  const option: ChartOption = {
    tooltip: { trigger: 'axis', axisPointer: { type: 'shadow' }, valueFormatter: orDash(format) },
    legend: { show: hasLegend, type: 'scroll', top: 0 },
    grid: { left: 16, right: 16, bottom: 8, top: hasLegend ? 36 : 16, outerBoundsMode: 'same' },
    series,
  }
  return {
    option,
    values: {
      type: 'value' as const,
      axisLabel: { formatter: (value: number) => tick(value), hideOverlap: true },
    },
  }
}

/** More bars or points would lie closer than people can tell them apart, and take seconds to draw. */
const MOST_MARKS = 600

/** Begins with the first categories; a slider below leads to the others. */
function narrowed({ grid }: ChartOption, categories: number, series: number): ChartOption | undefined {
  if (categories * series <= MOST_MARKS) return undefined
  const endValue = Math.max(1, Math.floor(MOST_MARKS / series)) - 1
  return {
    grid: { ...grid, bottom: 40 },
    dataZoom: { type: 'slider', startValue: 0, endValue, bottom: 8, height: 20, brushSelect: false },
  }
}

const shortName = (name: string) => (name.length > 10 ? `${name.slice(0, 10)}…` : name)

/** Side by side in short lines, or slanted where they have no room for that; on phones upright and small. */
const wholeNames = (count: number): ChartOption['media'] => [
  {
    query: { minWidth: 70 + count * 68 },
    option: { xAxis: { axisLabel: { rotate: 0, width: 64, overflow: 'break', fontSize: 12 } } },
  },
  {
    query: { maxWidth: 80 + count * 18 },
    option: { xAxis: { axisLabel: { rotate: 90, overflow: 'none', fontSize: 10 } } },
  },
  { option: { xAxis: { axisLabel: { rotate: 45, overflow: 'none', fontSize: 12 } } } },
]

/** Bars and lines over a row of categories, such as months. */
export function axisChart(categories: string[], series: Series[], looks: Looks = {}): ChartOption {
  const { option, values } = frame(series, looks)
  const axisLabel = { hideOverlap: true, ...(looks.named && { interval: 0, formatter: shortName }) }
  return {
    ...option,
    ...narrowed(option, categories.length, series.length),
    ...(looks.named && { media: wholeNames(categories.length) }),
    xAxis: { type: 'category', data: categories, axisLabel },
    yAxis: values,
  }
}

/** Lying bars, the first at the top. */
export function rankingChart(names: string[], series: Series[]): ChartOption {
  const { option, values } = frame(series, {})
  return {
    ...option,
    xAxis: { ...values, splitNumber: 3 },
    yAxis: { type: 'category', data: names, inverse: true, axisLabel: { formatter: shortName } },
  }
}

/** The names beside a ring end where the chart does. */
const nameWidth = (minWidth: number, width: number) => ({
  query: { minWidth },
  option: { legend: { textStyle: { width } } },
})

/** The names keep off the legend. */
const namesBeside = (show: boolean): ChartOption => ({
  series: [
    {
      type: 'pie',
      label: { show },
      labelLine: { show },
      labelLayout: { hideOverlap: true },
      bottom: show ? 36 : 0,
      center: ['50%', show ? '50%' : '45%'],
    },
  ],
})

/** More slices have names on several pages of the legend. */
const MOST_NAMES_BELOW = 10

/** The legend names the slices; where there are many, a wide chart has room for their names beside the ring, too. */
export function ringChart(
  data: { name: string; value?: number; itemStyle?: { color: string } }[],
  {
    name,
    format = compactMoney,
    legendBeside,
  }: Pick<Looks, 'format'> & { name?: string; legendBeside?: boolean } = {},
): ChartOption {
  return {
    tooltip: { trigger: 'item', valueFormatter: orDash(format) },
    legend: legendBeside
      ? {
          type: 'scroll',
          orient: 'vertical',
          left: '55%',
          top: 'middle',
          textStyle: { overflow: 'truncate' },
        }
      : { type: 'scroll', bottom: 0 },
    ...(legendBeside && { media: [nameWidth(0, 110), nameWidth(480, 180), nameWidth(560, 215)] }),
    ...(!legendBeside &&
      data.length > MOST_NAMES_BELOW && {
        media: [
          { query: { minWidth: 560, minAspectRatio: 1.4 }, option: namesBeside(true) },
          { option: namesBeside(false) },
        ],
      }),
    series: [
      {
        type: 'pie',
        name,
        data,
        radius: ['40%', '68%'],
        center: legendBeside ? ['28%', '50%'] : ['50%', '45%'],
        label: { show: false },
      },
    ],
  }
}
