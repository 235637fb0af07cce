/*
 * Builds the chart options for an income trend, with revenue and cost as bars and the two profits
 * as smoothed lines. Every series takes one field from the same points in the same order, which
 * matches the values to the months on the axis by position.
 */
import type { IncomeTrendPoint } from '@/api/fin/report'
import type { ChartOption } from '@/utils/chart'
import { formatYuan } from '@/utils/number'
import { text } from './statement'

export function trendOption(points: IncomeTrendPoint[]): ChartOption {
  const series = (name: string, field: keyof IncomeTrendPoint) => ({
    name: text(name),
    data: points.map((point) => point[field]),
  })
  // A period is a number such as 202603; its remainder by 100 is the month, here 3.
  return {
    tooltip: { trigger: 'axis', valueFormatter: (value: unknown) => formatYuan(value as number) },
    legend: { top: 0, type: 'scroll' },
    grid: { left: 60, right: 20, top: 36, bottom: 28 },
    xAxis: { type: 'category', data: points.map(({ period }) => text('monthLabel', { m: period % 100 })) },
    yAxis: { type: 'value' },
    series: [
      { ...series('revenue', 'revenue'), type: 'bar', barMaxWidth: 28 },
      { ...series('cost', 'cost'), type: 'bar', barMaxWidth: 28 },
      { ...series('operatingProfit', 'operating'), type: 'line', smooth: true },
      { ...series('netProfit', 'net'), type: 'line', smooth: true },
    ],
  }
}
