/*
 * Prepares a project's accounting for display, as a row of figures and as a bar chart of earned
 * value. Both take the same record and only translate, format and colour what it holds; the one
 * amount worked out here is the balance still to be received. Amounts are turned into numbers
 * before they are compared.
 */
import type { ProjectAccounting } from '@/api/pm/accounting'
import type { Figure } from '@/components/common/FigureCard.vue'
import { isOverBudget, labelled } from '@/components/pm/cells'
import { formatCompactNumber, type ChartOption } from '@/utils/chart'
import { translate } from '@/utils/i18n'
import { formatMoney, round2, toNumber } from '@/utils/number'

const money = (labelKey: string, amount: number): Figure => ({
  label: translate(labelKey),
  value: formatMoney(amount),
})

/**
 * A tone marks what needs attention: progress behind plan, cost over budget or a negative profit.
 * The receivable balance appears only once something is billed: with 100 billed and 30 received it
 * is 70.
 */
export function keyFigures(of: ProjectAccounting): Figure[] {
  const [progress, planned] = [toNumber(of.progress), toNumber(of.plannedRate)]
  return [
    {
      label: translate('pm.detail.progressVsPlan'),
      value: `${progress}% / ${planned}%`,
      tone: progress < planned ? 'warning' : undefined,
    },
    { ...money('pm.acc.revenue', of.revenue), note: labelled('pm.acc.contractNet', of.contractNet) },
    {
      ...money('pm.acc.actualCost', of.actualCost),
      note: `${labelled('pm.common.labor', of.laborCost)} · ${labelled('pm.common.expense', of.expenseCost)}`,
      tone: isOverBudget(of.actualCost, of.budget) ? 'error' : undefined,
    },
    {
      ...money('pm.acc.profitMargin', of.grossProfit),
      note: of.grossMargin == null ? '-' : `${translate('pm.acc.margin')} ${of.grossMargin}%`,
      tone: toNumber(of.grossProfit) < 0 ? 'error' : undefined,
    },
    money('pm.acc.costBudget', of.budget),
    money('pm.project.contractAmountTax', of.contractAmount),
    money('pm.acc.billed', of.billed),
    {
      ...money('pm.common.received', of.received),
      note: toNumber(of.billed)
        ? labelled('pm.acc.arBalance', round2(of.billed - toNumber(of.received)))
        : undefined,
    },
  ]
}

/**
 * The cost bar turns red when more was spent than earned, so 120 against 100 is red, while equal
 * amounts are not.
 */
export function earnedValueChart({ budget, pv, ev, actualCost }: ProjectAccounting): ChartOption {
  // Axis labels and bars are both read from this list, so their order can't drift apart.
  const bars = [
    ['pm.acc.bac', budget, '#8c8c8c'],
    ['pm.acc.pv', pv, '#1677ff'],
    ['pm.acc.ev', ev, '#52c41a'],
    ['pm.acc.ac', actualCost, toNumber(actualCost) > toNumber(ev) ? '#f5222d' : '#faad14'],
  ] as const
  return {
    grid: { left: 56, right: 16, top: 28, bottom: 28 },
    tooltip: {
      trigger: 'axis',
      axisPointer: { type: 'shadow' },
      // The tooltip gives the full amount, as the axis and the bar labels shorten theirs.
      valueFormatter: (value) => formatMoney(value),
    },
    xAxis: {
      type: 'category',
      data: bars.map(([key]) => translate(key)),
      axisLabel: { interval: 0, fontSize: 11 },
    },
    yAxis: { type: 'value', axisLabel: { formatter: formatCompactNumber } },
    series: {
      type: 'bar',
      barMaxWidth: 36,
      label: { show: true, position: 'top', formatter: ({ value }) => formatCompactNumber(value) },
      data: bars.map(([, value, color]) => ({ value: toNumber(value), itemStyle: { color } })),
    },
  }
}
