/*
 * Builds the options of the two control charts, one for the means and one for their spread, from
 * one analysis result. controlCharts picks the texts by chart type and calls controlChart for both
 * fields. That reads the limits of its field, drops points without a value and marks those beyond
 * a limit. rule draws the limit lines, and spcAxisRange fits the axis around values and limits
 * together.
 */
import type { SpcFigure, SpcPoint, SpcResult } from '@/api/qms/analysis'
import type { ChartOption } from '@/utils/chart'
import { translate } from '@/utils/i18n'
import { numberOrNull, roundTo } from '@/utils/number'

const RED = '#f5222d'
const GREEN = '#52c41a'
/** Beyond so many points their dots melt into a band and only take time: just those out of control keep one. */
const MOST_DOTS = 1000

/**
 * Title and value label as message keys, by chart type and then by field. A new chart type needs
 * an entry here, as controlCharts looks it up without a fallback.
 */
const TEXTS = {
  I_MR: {
    mean: ['qms.spc.chart.individuals', 'qms.spc.individual'],
    spread: ['qms.spc.chart.movingRangeChart', 'qms.spc.chart.movingRange'],
  },
  XBAR_R: {
    mean: ['qms.spc.chart.xbar', 'qms.spc.average'],
    spread: ['qms.spc.chart.rangeChart', 'qms.spc.chart.range'],
  },
  XBAR_S: {
    mean: ['qms.spc.chart.xbar', 'qms.spc.average'],
    spread: ['qms.spc.chart.stdDevChart', 'qms.spc.chart.stdDev'],
  },
} as const

type Field = 'mean' | 'spread'

/** The chart of the means and that of their spread; none while the server has no centre line. */
export function controlCharts(result: SpcResult): { title: string; option: ChartOption }[] {
  if (numberOrNull(result.meanCenter) === null) return []
  return (['mean', 'spread'] as const).map((field) => {
    const [title, label] = TEXTS[result.chart][field]
    return { title: translate(title), option: controlChart(result, field, translate(label)) }
  })
}

function controlChart(result: SpcResult, field: Field, label: string): ChartOption {
  // Joins field and name to a property of the result: 'mean' and 'Ucl' give meanUcl.
  const lineAt = (name: 'Ucl' | 'Center' | 'Lcl'): SpcFigure | undefined => result[`${field}${name}`]
  const [ucl, center, lcl] = [
    numberOrNull(lineAt('Ucl')),
    numberOrNull(lineAt('Center')),
    numberOrNull(lineAt('Lcl')),
  ]
  // Data, dates and tooltip must all come from this filtered list: the tooltip finds its point by
  // the index in the series, which would be off after a gap in result.points.
  const points = result.points.filter((point) => numberOrNull(point[field]) !== null)
  const values = points.map((point) => Number(point[field]))
  // A value on the limit is still in control: with a limit of 2, 2 passes and 2.01 is out. A
  // missing limit becomes infinite, so nothing can exceed it.
  const isOut = (value: number) => value > (ucl ?? Infinity) || value < (lcl ?? -Infinity)
  const describe = ({ inspNo, date, [field]: value }: SpcPoint) =>
    [inspNo, date, translate('qms.spc.tooltip', { label, v: Number(value) })].join('\n')

  // The axis range includes both limits, so that their lines stay in view even when the values
  // keep far from them. A limit of null becomes an empty list, which flat removes.
  return {
    animation: false,
    grid: { left: 8, right: 92, top: 16, bottom: 8 },
    tooltip: { trigger: 'axis', formatter: (items) => describe(points[[items].flat()[0]!.dataIndex]!) },
    xAxis: { type: 'category', data: points.map(({ date }) => date) },
    yAxis: { type: 'value', ...spcAxisRange([...values, ucl ?? [], lcl ?? []].flat()) },
    series: {
      type: 'line',
      symbol: values.length > MOST_DOTS ? 'none' : 'circle',
      symbolSize: 6,
      showAllSymbol: true,
      lineStyle: { width: 1 },
      data: values.map((value) =>
        isOut(value) ? { value, symbol: 'circle', symbolSize: 9, itemStyle: { color: RED } } : value,
      ),
      markLine: {
        silent: true,
        symbol: 'none',
        precision: -1,
        data: [
          ...rule('UCL', ucl, RED, 'dashed'),
          ...rule('CL', center, GREEN, 'solid'),
          ...rule('LCL', lcl, RED, 'dashed'),
        ],
      },
    },
  }
}

/**
 * Answers a list so that the caller can spread it: a missing limit adds no line.
 */
function rule(name: string, yAxis: number | null, color: string, type: 'solid' | 'dashed') {
  if (yAxis === null) return []
  return [{ yAxis, lineStyle: { color, type }, label: { formatter: `${name} ${yAxis}`, color } }]
}

/** A tenth of the span above and below, in round figures. */
export function spcAxisRange(values: number[]): { min?: number; max?: number } {
  // An empty range leaves the scale to the chart.
  if (!values.length) return {}
  // reduce takes a list of any length, whereas Math.min(...values) could exceed the number of
  // arguments a call may have.
  const low = values.reduce((least, value) => Math.min(least, value))
  const high = values.reduce((most, value) => Math.max(most, value))
  // Equal values have no span, so the padding falls back to a hundredth of the value, and to 1 at
  // zero: 5 and 5 give 0.05, a lone 0 gives 1.
  const pad = (high - low) * 0.1 || Math.abs(high) * 0.01 || 1
  // The smaller the span, the more decimals: 0.1 gives 3, 1 gives 2, 250 gives 0. A span of zero
  // is taken as 1, since its logarithm would be infinite.
  const decimals = Math.max(0, 2 - Math.floor(Math.log10(high - low || 1)))
  return { min: roundTo(low - pad, decimals), max: roundTo(high + pad, decimals) }
}
