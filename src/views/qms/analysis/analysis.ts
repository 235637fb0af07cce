/*
 * Turns rows of quality statistics into card figures, a supplier ranking and the options of two
 * charts. The percentages computed here come from one function, which gives null where nothing was
 * counted; its callers decide whether that drops a card, leaves a gap or becomes 0. Cards and
 * trend lines follow one fixed order of types, whatever the order of the rows.
 */
import type { DefectParetoRow, PassRateTrendRow, SupplierQualityRow } from '@/api/qms/analysis'
import { InspectionType } from '@/enums'
import type { ChartOption } from '@/utils/chart'
import { translate } from '@/utils/i18n'
import { sumBy, toNumber } from '@/utils/number'

/** Pass rates below this are marked. */
export const PASS_RATE_TARGET = 95

const TYPES = [InspectionType.IQC, InspectionType.IPQC, InspectionType.FQC, InspectionType.FAI]

type LabelOf = (code: string) => string | undefined

/**
 * Rounding the thousandths and then dividing by ten keeps one decimal: 37 of 39 is 948.7, rounded
 * 949, so 94.9.
 */
export const passRatePercent = (pass: number, total: number): number | null =>
  total ? Math.round((pass * 1000) / total) / 10 : null

export const passRateCards = (trend: PassRateTrendRow[]) =>
  TYPES.flatMap((type) => {
    const rows = trend.filter((row) => row.type === type)
    // The months are summed before the rate is taken, so a month with a larger total weighs more
    // than a small one.
    const [total, pass] = [sumBy(rows, 'total'), sumBy(rows, 'pass')]
    const rate = passRatePercent(pass, total)
    // flatMap drops the empty array, so a type without rows or with a total of 0 gets no card.
    return rate === null ? [] : { type, total, fail: total - pass, rate }
  })

/** The worst come first. */
export const rankSuppliers = (rows: SupplierQualityRow[]): SupplierQualityRow[] =>
  rows.toSorted((a, b) => (a.passRate ?? 100) - (b.passRate ?? 100) || b.totalCount - a.totalCount)

export function cumulativeShares(quantities: number[]): number[] {
  const total = quantities.reduce((sum, qty) => sum + qty, 0)
  let reached = 0
  // The quantity is added before the division, so a share includes its own item: 6, 3, 1 gives 60,
  // 90, 100.
  return quantities.map((qty) => passRatePercent((reached += qty), total) ?? 0)
}

const percentText = (value: unknown) => (value == null ? '-' : `${value}%`)
const PERCENT_AXIS = { type: 'value', max: 100, axisLabel: { formatter: '{value}%' } } as const
const GRID = { left: 8, right: 8, top: 56, bottom: 8 }

export function trendChart(trend: PassRateTrendRow[], labelOf: LabelOf): ChartOption {
  // Sorting as text is also sorting by time as long as months are written year first with two
  // digits, like 2026-02.
  const months = [...new Set(trend.map(({ month }) => month))].toSorted()
  const rateOf = (type: InspectionType, month: string) => {
    // Only the first match is read, so the rows must hold at most one per type and month.
    const row = trend.find((each) => each.type === type && each.month === month)
    return row ? passRatePercent(row.pass, row.total) : null
  }
  return {
    grid: GRID,
    legend: { type: 'scroll' },
    tooltip: { trigger: 'axis', valueFormatter: percentText },
    xAxis: { type: 'category', data: months },
    yAxis: PERCENT_AXIS,
    series: TYPES.filter((type) => trend.some((row) => row.type === type)).map((type) => ({
      type: 'line',
      name: labelOf(type) ?? type,
      connectNulls: true,
      data: months.map((month) => rateOf(type, month)),
    })),
  }
}

export function paretoChart(rows: DefectParetoRow[], labelOf: LabelOf): ChartOption {
  const nameOf = (code: string) =>
    labelOf(code) ?? (code === 'OTHER' ? translate('qms.analysis.other') : code)
  // The bars and the cumulative line share these numbers. The rows are not sorted here: the
  // caller's order is what the line adds up in.
  const quantities = rows.map(({ qty }) => toNumber(qty))
  const defectCount = translate('qms.analysis.defectCount')
  return {
    grid: GRID,
    legend: { type: 'scroll' },
    tooltip: { trigger: 'axis' },
    xAxis: {
      type: 'category',
      data: rows.map(({ defectType }) => nameOf(defectType)),
      axisLabel: { interval: 0, width: 72, overflow: 'break' },
    },
    yAxis: [
      { type: 'value', name: defectCount },
      { ...PERCENT_AXIS, name: translate('qms.analysis.cumulative'), splitLine: { show: false } },
    ],
    series: [
      { type: 'bar', name: defectCount, data: quantities, barMaxWidth: 48 },
      {
        type: 'line',
        name: translate('qms.analysis.cumulativePct'),
        yAxisIndex: 1,
        data: cumulativeShares(quantities),
        tooltip: { valueFormatter: percentText },
        markLine: {
          silent: true,
          symbol: 'none',
          label: { position: 'insideStartTop', formatter: '80%', color: 'inherit' },
          data: [{ yAxis: 80 }],
        },
      },
    ],
  }
}
