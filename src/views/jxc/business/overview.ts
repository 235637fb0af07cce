/*
 * Prepares the figures and charts of a business report from one API result. The figures sum up
 * sales and, where cash data is present, receipts and payments; the charts show the same data by
 * month, salesman and customer. Both parts take their labels from the same translation keys
 * through word and treat cash as optional.
 */
import type { JxcBusinessResult, JxcGroupRow } from '@/api/bi/jxc'
import type { Figure } from '@/components/common/FigureCard.vue'
import { axisChart, bars, line, rankingChart, ringChart } from '@/utils/bi/charts'
import { formatCompactNumber, formatMonthLabel } from '@/utils/chart'
import { translate } from '@/utils/i18n'
import { jxcGroupLabel, jxcPercent } from '@/components/jxc/jxc'
import { sumBy, toNumber } from '@/utils/number'

const word = (key: string) => translate(`jxc.business.${key}`)

/**
 * Only a critical figure turns to the error tone, and only below zero: a loss is highlighted, a
 * profit of exactly 0 is not.
 */
const money = (key: string, amount: number | null | undefined, isCritical = false): Figure => ({
  label: word(key),
  value: translate('jxc.common.yuan', { v: formatCompactNumber(amount) }),
  tone: isCritical && toNumber(amount) < 0 ? 'error' : undefined,
})

/**
 * The defaults let it run before any result is there: it then gives the three sales figures
 * without amounts.
 */
export function businessFigures({ total = {}, cash }: Partial<JxcBusinessResult> = {}): Figure[] {
  const sales = [
    money('netSales', total.netAmount),
    money('profit', total.profit, true),
    { label: word('margin'), value: jxcPercent(total.margin) },
  ]
  // Without cash data the three cash figures are left out, as sums of 0 would pass for real
  // amounts.
  if (!cash) return sales
  return [
    ...sales,
    money('receipt', sumBy(cash, 'receipt')),
    money('payment', sumBy(cash, 'payment')),
    money('netCash', sumBy(cash, 'net'), true),
  ]
}

/**
 * Tests for null, undefined and '' by name, so a key of 0 still counts as one.
 */
export const hasKey = ({ groupKey }: JxcGroupRow): boolean => groupKey != null && groupKey !== ''
/**
 * A row without a key collects the remaining customers and has no name of its own.
 */
export const customerName = (row: JxcGroupRow): string =>
  hasKey(row) ? jxcGroupLabel('CUSTOMER', row) : translate('jxc.common.others')

/**
 * Runs each value through toNumber, so that the charts get numbers whatever form the amounts come
 * in.
 */
const valuesOf = <Row>(rows: Row[], field: keyof Row) => rows.map((row) => toNumber(row[field]))

export function businessCharts({ trend, cash, salesmen, customers }: JxcBusinessResult) {
  // Takes the first ten in the order they arrive; nothing is sorted here, and a shorter list is
  // used whole.
  const leaders = salesmen.slice(0, 10)
  // The cash chart stays undefined or null when there is no cash data, so the caller has to allow
  // for its absence. The customer ring takes only amounts above zero, because a slice cannot show
  // a negative share; a customer with more returns than sales is therefore missing from it.
  return {
    trend: axisChart(
      trend.map(({ groupKey }) => formatMonthLabel(groupKey)),
      [bars(word('netSales'), valuesOf(trend, 'netAmount')), line(word('profit'), valuesOf(trend, 'profit'))],
    ),
    cash:
      cash &&
      axisChart(
        cash.map(({ period }) => formatMonthLabel(period)),
        [
          bars(word('receipt'), valuesOf(cash, 'receipt'), { color: '#52c41a' }),
          bars(word('payment'), valuesOf(cash, 'payment'), { color: '#faad14' }),
          line(word('netCash'), valuesOf(cash, 'net')),
        ],
      ),
    salesmen: rankingChart(
      leaders.map((row) => jxcGroupLabel('SALESMAN', row)),
      [
        bars(word('netSales'), valuesOf(leaders, 'netAmount')),
        bars(word('profit'), valuesOf(leaders, 'profit')),
      ],
    ),
    customers: ringChart(
      customers
        .filter(({ netAmount }) => netAmount > 0)
        .map((row) => ({
          name: customerName(row),
          value: toNumber(row.netAmount),
          // The colours go round after ten, so the last slice would look like the first beside it.
          ...(!hasKey(row) && { itemStyle: { color: '#8c8c8c' } }),
        })),
      { legendBeside: true },
    ),
  }
}
