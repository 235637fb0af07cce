/*
 * Turns rows of the CRM analysis into chart options: two cartesian charts, two pies and a funnel.
 * Each builder is a pure function of its rows, and of a dictionary where codes need labels.
 * Figures pass through toNumber before they reach a series, and the pies and the funnel share one
 * tooltip helper. The options hold translated text, so they have to be built again for another
 * language.
 */
import type { CrmFunnelRow, CrmIndustryRow, CrmOverview, CrmRfm, CrmTrendRow } from '@/api/crm/analysis'
import type { DictItem } from '@/api/system/dict'
import { findDictItem } from '@/composables/useDict'
import { formatCompactNumber, formatMonthLabel, type ChartOption } from '@/utils/chart'
import { translate } from '@/utils/i18n'
import { formatMoney, toNumber } from '@/utils/number'
import { segmentTag } from './segments'

/**
 * A code that the dictionary lacks is shown as it is, so its slice or layer never goes nameless.
 */
const labelOf = (dict: DictItem[], code: string) => findDictItem(dict, code)?.label ?? code
const valuesOf = <Row>(rows: Row[], field: keyof Row) => rows.map((row) => toNumber(row[field]))

const GRID = { left: 8, right: 24, top: 40, bottom: 8 }
const AMOUNT_AXIS = {
  type: 'value',
  axisLabel: { formatter: formatCompactNumber, hideOverlap: true },
} as const

/** A tooltip whose text is made of the slice or layer under the pointer. */
const itemTooltip = (
  text: (item: { name: string; value: number; percent: number; dataIndex: number }) => string,
) => ({
  trigger: 'item' as const,
  // The chart library types this argument more loosely; with an item trigger on a single series it
  // is one object, not an array.
  formatter: (item: unknown) => text(item as Parameters<typeof text>[0]),
})

export const trendChart = (rows: CrmTrendRow[]): ChartOption => ({
  tooltip: { trigger: 'axis' },
  legend: { top: 0 },
  grid: GRID,
  xAxis: { type: 'category', data: rows.map(({ period }) => formatMonthLabel(period)) },
  yAxis: AMOUNT_AXIS,
  series: [
    { type: 'bar', name: translate('crm.analysis.sales'), barMaxWidth: 28, data: valuesOf(rows, 'sales') },
    {
      type: 'line',
      name: translate('crm.analysis.wonAmount'),
      smooth: true,
      data: valuesOf(rows, 'wonAmount'),
    },
  ],
})

/**
 * Slices are sized by customer count; the percentage in the tooltip is worked out by the chart
 * from these values.
 */
export const stageChart = (rows: CrmOverview['customerStages'], dict: DictItem[]): ChartOption => ({
  tooltip: itemTooltip(({ name, value, percent }) => `${name}：${value}（${percent}%）`),
  legend: { bottom: 0 },
  series: {
    type: 'pie',
    radius: ['45%', '70%'],
    center: ['50%', '46%'],
    label: { formatter: '{b}\n{c}' },
    labelLine: { length: 8, length2: 4 },
    data: rows.map(({ stage, count }) => ({ name: labelOf(dict, stage), value: toNumber(count) })),
  },
})

/**
 * Layers keep the order of the rows, since sorting is off: a stage with a larger number than the
 * one before it stays in its place. LOST is dropped because it is an exit, not a step on the way.
 */
export const funnelChart = (rows: CrmFunnelRow[], dict: DictItem[]): ChartOption => ({
  tooltip: itemTooltip(({ name, value }) => `${name}\n${translate('crm.analysis.reachedTip', { n: value })}`),
  series: {
    type: 'funnel',
    sort: 'none',
    left: '10%',
    width: '80%',
    top: 8,
    bottom: 8,
    minSize: '20%',
    gap: 2,
    label: {
      position: 'inside',
      formatter: '{b}  {c}',
      color: '#fff',
      textBorderColor: '#333',
      textBorderWidth: 2,
    },
    data: rows
      .filter(({ stage }) => stage !== 'LOST')
      .map(({ stage, reached }) => ({ name: labelOf(dict, stage), value: toNumber(reached) })),
  },
})

export function segmentChart(segments: CrmRfm['segments']): ChartOption {
  // A vertical category axis starts at the bottom, so the rows are reversed to put the first
  // segment on top. toReversed copies, which leaves the caller's array alone.
  const rows = segments.toReversed()
  // Counts and amounts differ too much in scale for one axis, so amounts use the second one
  // through xAxisIndex 1. It lies along the top edge, hence the larger top margin.
  return {
    tooltip: { trigger: 'axis' },
    legend: { top: 0 },
    grid: { ...GRID, top: 56 },
    xAxis: [
      { type: 'value', minInterval: 1 },
      { ...AMOUNT_AXIS, splitLine: { show: false } },
    ],
    yAxis: {
      type: 'category',
      data: rows.map(({ segment }) => segmentTag(segment).label),
      axisLabel: { interval: 0 },
    },
    series: [
      { type: 'bar', name: translate('crm.analysis.customers'), data: valuesOf(rows, 'count') },
      { type: 'bar', name: translate('crm.analysis.sales'), xAxisIndex: 1, data: valuesOf(rows, 'amount') },
    ],
  }
}

/**
 * The tooltip looks up the customer count by dataIndex, so the slices must match the rows one to
 * one: filtering or sorting the data alone would show another industry's count.
 */
export const industryChart = (rows: CrmIndustryRow[], dict: DictItem[]): ChartOption => ({
  tooltip: itemTooltip(({ name, value, dataIndex }) =>
    [
      name,
      translate('crm.analysis.industryTip', { amount: formatMoney(value) }),
      translate('crm.analysis.industryCustomers', { n: toNumber(rows[dataIndex]?.customers) }),
    ].join('\n'),
  ),
  legend: { type: 'scroll', bottom: 0 },
  series: {
    type: 'pie',
    radius: '62%',
    center: ['50%', '45%'],
    data: rows.map(({ industry, sales }) => ({
      name: industry === 'UNKNOWN' ? translate('crm.analysis.unset') : labelOf(dict, industry),
      value: toNumber(sales),
    })),
  },
})
