/*
 * Builds the quality screen's charts: the daily pass rate, gauges by inspection type, defects with
 * their cumulative share, and suppliers ranked by pass rate. Dictionary codes are turned into
 * labels before drawing. Apart from the daily trend, a chart without data is replaced by a centred
 * message. Rates arrive ready in percent; only the cumulative share is calculated here.
 */
import type { QualityScreenData } from '@/api/bi/screen'
import type { ChartOption } from '@/utils/chart'
import { translate } from '@/utils/i18n'
import { sumBy, toNumber } from '@/utils/number'
import { SCREEN_COLORS } from '@/utils/screen/screens'
import {
  BAR_FILLS,
  bars,
  categoryAxis,
  COUNT_AXIS,
  curve,
  emptyChart,
  legendStyle,
  percentAxis,
  rankingChart,
  tooltipStyle,
  TRACK_COLOR,
  TWO_AXES_PLOT,
} from '../chartStyle'
import { shareOf, shortDate, withDictLabels, yieldColor } from '../format'

const { cyan, green, orange, red, text } = SCREEN_COLORS
/**
 * Shared by the gauge parts that are switched off, leaving just the arc and its figure.
 */
const HIDDEN = { show: false }

/**
 * Lots are read on the left axis and the rate on the right. Days without a rate are bridged by the
 * curve, unlike the factory's yield curve, which breaks there.
 */
export function passRateChart({ trend }: QualityScreenData): ChartOption {
  const days = trend ?? []
  const rates = days.map(({ rate }) => rate)
  return {
    grid: TWO_AXES_PLOT,
    tooltip: tooltipStyle(),
    legend: legendStyle(),
    xAxis: categoryAxis(days.map(({ day }) => shortDate(day))),
    yAxis: [COUNT_AXIS, percentAxis()],
    series: [
      bars(
        translate('screen.quality.lots'),
        days.map(({ total }) => total),
        cyan,
      ),
      { ...curve(translate('screen.quality.rate'), rates, green), yAxisIndex: 1, connectNulls: true },
    ],
  }
}

export function typeGauges({ byType }: QualityScreenData): ChartOption {
  // Cut to four because the gauges share one row; the centres and radius below depend on the
  // number that is left.
  const types = withDictLabels(byType, 'mes_qc_type', 'type', 'label').slice(0, 4)
  if (!types.length) return emptyChart(translate('screen.quality.noInspectionMonth'))
  // Each gauge sits in the middle of an equal part of the width: four are centred at 12.5, 37.5,
  // 62.5 and 87.5 %, a single one at 50 %. The name carries the lot count on a second line, hence
  // the title's line height.
  return {
    series: types.map(({ label, rate, total }, index) => ({
      type: 'gauge',
      center: [`${((index + 0.5) * 100) / types.length}%`, '55%'],
      // Four of the usual size would touch each other.
      radius: types.length > 3 ? '54%' : types.length > 2 ? '62%' : '70%',
      startAngle: 220,
      endAngle: -40,
      min: 0,
      max: 100,
      progress: { show: true, width: 10, itemStyle: { color: yieldColor(rate) } },
      axisLine: { lineStyle: { width: 10, color: [[1, TRACK_COLOR]] } },
      axisTick: HIDDEN,
      splitLine: HIDDEN,
      axisLabel: HIDDEN,
      pointer: HIDDEN,
      detail: {
        offsetCenter: [0, 0],
        fontSize: 24,
        fontWeight: 'bold',
        color: yieldColor(rate),
        // Reads the original rate and not the gauge's value, which has been made a number. That
        // keeps a missing rate as '-' instead of a false 0%.
        formatter: () => (rate == null ? '-' : `${rate}%`),
      },
      title: { offsetCenter: [0, '100%'], color: text, fontSize: 15, lineHeight: 22 },
      data: [{ value: toNumber(rate), name: `${label}\n${translate('screen.quality.lotsN', { n: total })}` }],
    })),
  }
}

export function paretoChart({ defects }: QualityScreenData): ChartOption {
  const rows = withDictLabels(defects, 'mes_defect_type', 'value', 'label')
  if (!rows.length) return emptyChart(translate('screen.quality.noDefect'))
  // The whole against which each cumulative share is measured, taken from the same rows that are
  // drawn.
  const total = sumBy(rows, 'times')
  // Each share is calculated from summed counts, not by adding rounded percentages, so rounding
  // errors don't pile up: 5, 3 and 2 give 50, 80 and 100. The rows are used in the order received,
  // so the curve flattens only if they come with the most frequent first.
  const shares = rows.map((_, index) => shareOf(sumBy(rows.slice(0, index + 1), 'times'), total) ?? 0)
  // Each label is shown, and they are tilted once there are more than five. There is no legend, so
  // the plot can begin higher.
  return {
    grid: { ...TWO_AXES_PLOT, top: 20 },
    tooltip: tooltipStyle(),
    xAxis: categoryAxis(
      rows.map(({ label }) => label),
      { interval: 0, rotate: rows.length > 5 ? 30 : 0, width: 84, overflow: 'break' },
    ),
    yAxis: [COUNT_AXIS, percentAxis()],
    series: [
      bars(
        translate('screen.quality.times'),
        rows.map(({ times }) => times),
        orange,
        20,
      ),
      { ...curve(translate('screen.quality.cumulative'), shares, red), yAxisIndex: 1 },
    ],
  }
}

export function supplierChart({ suppliers }: QualityScreenData): ChartOption {
  if (!suppliers?.length) return emptyChart(translate('screen.quality.noIqc'))
  // The limits match those of yieldColor but choose gradients: 98 is good, 97.9 a warning, 94.9
  // danger. Suppliers keep the order they arrive in, the first on top.
  const rows = suppliers.map(({ name, rate, total, fail }) => ({
    name,
    value: rate,
    fill: rate >= 98 ? BAR_FILLS.good : rate >= 95 ? BAR_FILLS.warn : BAR_FILLS.danger,
    label: `${rate}%`,
    tip: [name, translate('screen.quality.supplierTip', { rate, total, fail })],
  }))
  // The fixed end makes bar length an absolute rate; otherwise the best supplier would fill the
  // width even at 60 %.
  return rankingChart(rows, { max: 100 })
}
