/*
 * Supplies the material columns, the forecast chart and the ABC chart of the decision views. The
 * forecast part splits history at the current month, taken from the clock: pastOf keeps the months
 * before it, and both monthsWithSales and the actual line of forecastChart build on that. The ABC
 * chart draws values and their cumulative share on two axes.
 */
import type { AbcAnalysis, AbcClass, MonthAmount, SalesForecast } from '@/api/bi/decision'
import type { TableColumn } from '@/composables/useTable'
import { axisChart, bars, compactMoney, line } from '@/utils/bi/charts'
import { formatCompactNumber, formatPercent, formatYearMonth, type ChartOption } from '@/utils/chart'
import { zonedDate } from '@/utils/date'
import { joinWords } from '@/utils/format'
import { translate } from '@/utils/i18n'
import { toNumber } from '@/utils/number'

export const CLASS_COLORS: Record<AbcClass, string> = { A: '#f5222d', B: '#fa8c16', C: '#8c8c8c' }

export const PAGES_OF_20 = { pageSize: 20, hideOnSinglePage: true, showSizeChanger: false }

/**
 * Rows must have a code and a name, because the name column shows both joined.
 */
export const materialColumns = <Row extends { code: string; name: string }>(): TableColumn<Row>[] => [
  {
    title: translate('bi.decision.material'),
    dataIndex: 'name',
    width: 240,
    render: (_, { code, name }) => joinWords(code, name),
  },
  {
    title: translate('bi.decision.category'),
    dataIndex: 'category',
    width: 130,
    dict: 'wms_material_category',
  },
]

/**
 * Year and month as one number sort correctly across years: 202312 is less than 202401.
 */
const currentPeriod = () => Number(zonedDate().format('YYYYMM'))
/**
 * The current month is left out, since its sales are still coming in.
 */
const pastOf = ({ history }: SalesForecast) => history.filter(({ period }) => period < currentPeriod())

/**
 * Months with a negative amount count too; only those at zero are passed over.
 */
export const monthsWithSales = (answer: SalesForecast): number =>
  pastOf(answer).filter(({ amount }) => toNumber(amount) !== 0).length

export function forecastChart(answer: SalesForecast): ChartOption {
  // A month in both history and forecast appears once, at its first place. Nothing sorts the
  // periods, so the axis relies on both lists coming in order.
  const periods = [...new Set([...answer.history, ...answer.forecast].map(({ period }) => Number(period)))]
  const past = pastOf(answer)
  // Fits amounts to the shared axis. A month without one gets null instead of 0, which would read
  // as no sales.
  const along = (months: MonthAmount[]) => {
    const amounts = new Map(months.map(({ period, amount }) => [Number(period), toNumber(amount)]))
    return periods.map((period) => amounts.get(period) ?? null)
  }
  // The predicted line starts at the last past month, so that it joins the actual one: in June
  // 2024, with history up to 202406 and a forecast from 202406, it starts at 202405. The mark uses
  // the same label format as the axis, by which it finds its month.
  return axisChart(periods.map(formatYearMonth), [
    line(translate('bi.decision.actual'), along(past)),
    line(translate('bi.decision.predicted'), along([...past.slice(-1), ...answer.forecast]), {
      lineStyle: { type: 'dashed' },
      markLine: {
        silent: true,
        symbol: 'none',
        lineStyle: { type: 'dotted' },
        label: { formatter: translate('bi.decision.thisMonth'), color: 'inherit' },
        data: [{ xAxis: formatYearMonth(currentPeriod()) }],
      },
    }),
  ])
}

export function abcChart({ rows }: AbcAnalysis, basis: string): ChartOption {
  // Bars, line and axis labels all come from this slice, so they stay aligned by index.
  const first = rows.slice(0, 30)
  // Each bar carries its own color; a class without one takes that of C.
  const values = first.map((row) => ({
    value: toNumber(row.value),
    itemStyle: { color: CLASS_COLORS[row.class] ?? CLASS_COLORS.C },
  }))
  const series = [
    bars(basis, [], {
      data: values,
      color: CLASS_COLORS.A,
      barMaxWidth: 24,
      tooltip: { valueFormatter: compactMoney },
    }),
    line(
      translate('bi.decision.cumulative'),
      first.map(({ cumulative }) => toNumber(cumulative)),
      {
        yAxisIndex: 1,
        tooltip: { valueFormatter: (share) => formatPercent(Number(share), 2) },
      },
    ),
  ]
  // The axes must follow the spread in order to replace those of axisChart. The line's yAxisIndex
  // of 1 means the second one, fixed at 0 to 100 for percentages.
  return {
    ...axisChart([], series),
    xAxis: {
      type: 'category',
      data: first.map(({ code }) => code),
      axisLabel: { rotate: 30, hideOverlap: true },
    },
    yAxis: [
      { type: 'value', axisLabel: { formatter: (value: number) => formatCompactNumber(value) } },
      { type: 'value', min: 0, max: 100, splitLine: { show: false }, axisLabel: { formatter: '{value}%' } },
    ],
  }
}
