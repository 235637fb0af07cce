/*
 * Turns a fund plan into four summary figures and a chart. Both read the same periods, but the
 * figures also cope with a plan that hasn't arrived, while the chart needs one.
 */
import type { FundPlan } from '@/api/fin/fundPlan'
import type { Figure } from '@/components/common/FigureCard.vue'
import type { ChartOption } from '@/utils/chart'
import { translate } from '@/utils/i18n'
import { formatMoney, sumBy, toNumber } from '@/utils/number'

export function planFigures(plan?: FundPlan): Figure[] {
  const { opening = 0, periods = [] } = plan ?? {}
  // The opening balance counts too: 100 with closings of 40 and -20 gives -20, and without periods
  // it is the opening balance itself.
  const lowest = Math.min(opening, ...periods.map(({ closing }) => toNumber(closing)))
  const short = periods.filter(({ shortage }) => shortage)
  // The note names the first short period in the order given, and how many there are.
  const note = short[0]
    ? translate('fin.fundPlan.shortageSummary', { n: short.length, first: short[0].label })
    : translate('fin.fundPlan.sufficient')
  // Without a plan the value stays undefined, so that a missing plan isn't shown as a balance of
  // zero.
  const figure = (label: string, amount: number, tone?: Figure['tone']): Figure => ({
    label: translate(label),
    prefix: '¥',
    value: plan && formatMoney(amount),
    tone,
  })
  return [
    figure('fin.fundPlan.currentBalance', opening),
    figure('fin.fundPlan.periodIn', sumBy(periods, 'totalIn'), 'success'),
    figure('fin.fundPlan.periodOut', sumBy(periods, 'totalOut'), 'error'),
    { ...figure('fin.fundPlan.minBalance', lowest, lowest < 0 ? 'error' : undefined), note: plan && note },
  ]
}

/**
 * The bars use the left axis and the closing line the right one, as balances may have another
 * scale. The dashed line belongs to the closing series, so it marks zero on the balance axis.
 */
export const planChart = ({ periods }: FundPlan): ChartOption => ({
  tooltip: { trigger: 'axis' },
  legend: { type: 'scroll', top: 0 },
  grid: { left: 60, right: 60, top: 40, bottom: 30 },
  xAxis: { type: 'category', data: periods.map(({ label }) => label) },
  yAxis: [
    // The names stay clear of the legend above them.
    { type: 'value', name: translate('fin.fundPlan.inOut'), nameGap: 6 },
    { type: 'value', name: translate('fin.fundPlan.balance'), nameGap: 6, splitLine: { show: false } },
  ],
  series: [
    {
      type: 'bar',
      name: translate('fin.fundPlan.expectedIn'),
      color: '#52c41a',
      data: periods.map(({ totalIn }) => totalIn),
    },
    {
      type: 'bar',
      name: translate('fin.fundPlan.expectedOut'),
      color: '#ff7875',
      data: periods.map(({ totalOut }) => totalOut),
    },
    {
      type: 'line',
      name: translate('fin.fundPlan.closing'),
      smooth: true,
      yAxisIndex: 1,
      data: periods.map(({ closing }) => closing),
      markLine: {
        silent: true,
        symbol: 'none',
        label: { show: false },
        lineStyle: { type: 'dashed', color: '#d03b3b' },
        data: [{ yAxis: 0 }],
      },
    },
  ],
})
