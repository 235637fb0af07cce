/*
 * Turns the cockpit's data into what is shown: kpiCards makes the cards with their values, routes
 * and tags, and cockpitCharts makes the options of six charts. Neither keeps state. Texts are
 * translated during the call, so both must be called again when the data or the language changes.
 */
import type { CockpitData, CockpitMonth, NamedAmount } from '@/api/bi/cockpit'
import type { DictItem } from '@/api/system/dict'
import { findDictItem } from '@/composables/useDict'
import { axisChart, bars, compactMoney, line, rankingChart, ringChart } from '@/utils/bi/charts'
import { formatMonthLabel, formatPercent, formatTrend } from '@/utils/chart'
import { translate } from '@/utils/i18n'
import { toNumber } from '@/utils/number'

interface Card {
  label: string
  value: string
  route?: string
  tags: { label: string; text?: string; color?: string }[]
}

type Value = number | null | undefined

/**
 * n is passed along for plain words too, and a missing number is worded as 0.
 */
const word = (key: string, n?: Value) => translate(`bi.cockpit.${key}`, { n: n ?? 0 })
const count = (n: Value) => word('countN', n)
/**
 * The fields of formatTrend are spread into the tag, so they have to fit those of a card's tags.
 */
const change = (key: string, percent: Value) => ({ label: word(key), ...formatTrend(percent) })
/**
 * Without a text the label is the whole tag, as for openSales and pipeline.
 */
const plain = (key: string, text?: string) => ({ label: word(key), text })
/**
 * Red only above zero: 3 late work orders give a red tag, 0 leaves the color unset. The caller
 * brings the formatter, so one function serves both money and counts.
 */
const worry = (key: string, value: Value, text: (value: Value) => string) => ({
  ...plain(key, text(value)),
  color: toNumber(value) > 0 ? 'red' : undefined,
})
/**
 * The route is a required argument although it may be undefined, because the tags follow it as
 * rest arguments.
 */
const card = (key: string, value: string, route: string | undefined, ...tags: Card['tags']): Card => ({
  label: word(key),
  value,
  route,
  tags,
})

/**
 * The default covers data without figures: the same cards are built in the same order, with their
 * formatters given undefined.
 */
export const kpiCards = (kpi: CockpitData['kpi'] = {}): Card[] => [
  card(
    'monthSales',
    compactMoney(kpi.monthSales),
    '/bi/olap',
    change('mom', kpi.monthSalesMom),
    change('yoy', kpi.monthSalesYoy),
  ),
  card(
    'monthProfit',
    compactMoney(kpi.monthProfit),
    undefined,
    plain('margin', formatPercent(kpi.monthMargin)),
  ),
  card(
    'yearSales',
    compactMoney(kpi.yearSales),
    undefined,
    change('yoy', kpi.yearSalesYoy),
    plain('margin', formatPercent(kpi.yearMargin)),
  ),
  card('arBalance', compactMoney(kpi.arBalance), '/fin/ar', worry('overdue', kpi.arOverdue, compactMoney)),
  card(
    'apBalance',
    compactMoney(kpi.apBalance),
    '/fin/ap',
    plain('monthPurchase', compactMoney(kpi.monthPurchase)),
  ),
  card('openSales', compactMoney(kpi.openSalesAmount), '/scm/sales', plain('unshippedAmount')),
  card('openWo', count(kpi.openWorkOrders), '/mes/wo', worry('late', kpi.lateWorkOrders, count)),
  card(
    'activeProjects',
    count(kpi.activeProjects),
    '/pm/project',
    plain('avgProgress', formatPercent(kpi.projectProgress)),
  ),
  card('headcount', word('peopleN', kpi.headcount), '/hr/employee'),
  card('pipeline', compactMoney(kpi.pipeline), '/crm/opportunity', plain('pipelineAmount')),
  card('tickets', count(kpi.openTickets), '/crm/ticket', worry('overtime', kpi.overdueTickets, count)),
]

export function cockpitCharts(
  { trend, topCustomers, topMaterials, inventory }: CockpitData,
  categories: DictItem[],
) {
  // The labels and the output of values both follow the order of trend, so a point finds its month
  // by index alone. Filtering or sorting one without the other would shift the chart.
  const months = trend.map(({ period }) => formatMonthLabel(period))
  const values = (field: keyof CockpitMonth) => trend.map((month) => toNumber(month[field]))
  // Keeps the rows in the order given; nothing is ranked here.
  const ranking = (rows: NamedAmount[]) =>
    rankingChart(
      rows.map(({ name }) => name),
      [
        bars(
          word('sales'),
          rows.map(({ amount }) => toNumber(amount)),
          { barMaxWidth: 18 },
        ),
      ],
    )
  // In the inventory ring a category is named by its dictionary label, else by its code, else as
  // uncategorized. The || also passes over an empty label or code, which ?? would keep.
  return {
    sales: axisChart(months, [
      bars(word('sales'), values('sales')),
      line(word('profitName'), values('profit')),
    ]),
    profit: axisChart(months, [
      line(word('revenue'), values('revenue')),
      line(word('expense'), values('expense')),
      bars(word('netProfit'), values('netProfit'), { barMaxWidth: 24 }),
    ]),
    purchase: axisChart(months, [bars(word('purchase'), values('purchase'), { color: '#13c2c2' })]),
    customers: ranking(topCustomers),
    products: ranking(topMaterials),
    inventory: ringChart(
      inventory.map(({ category, amount }) => ({
        name: findDictItem(categories, category)?.label || category || word('uncategorized'),
        value: toNumber(amount),
      })),
    ),
  }
}
