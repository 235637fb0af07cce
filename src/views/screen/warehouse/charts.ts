/*
 * Builds the options of three warehouse charts: daily quantities in and out, stock per warehouse,
 * and two rings that split movements by business type. Rows keep the order they arrive in, and
 * missing lists count as empty. Colours tie the charts together: cyan is in and green is out, both
 * in the daily bars and in the titles of the rings.
 */
import type { WarehouseScreenData } from '@/api/bi/screen'
import type { ChartOption } from '@/utils/chart'
import { translate } from '@/utils/i18n'
import { SCREEN_COLORS, SCREEN_SERIES_COLORS } from '@/utils/screen/screens'
import {
  BAR_FILLS,
  bars,
  categoryAxis,
  itemTooltip,
  legendStyle,
  PLOT,
  rankingChart,
  ring,
  SLICE_GAP_COLOR,
  tooltipStyle,
  VALUE_AXIS,
} from '../chartStyle'
import { formatScreenNumber, shortDate, withDictLabels } from '../format'
import { TYPE_DICTS } from './figures'

const { cyan, green, text } = SCREEN_COLORS

export function flowChart({ trend }: WarehouseScreenData): ChartOption {
  const days = trend ?? []
  return {
    grid: PLOT,
    tooltip: tooltipStyle(),
    legend: legendStyle(),
    xAxis: categoryAxis(days.map(({ day }) => shortDate(day))),
    yAxis: VALUE_AXIS,
    series: [
      bars(
        translate('screen.warehouse.in'),
        days.map(({ inQty }) => inQty),
        cyan,
        12,
      ),
      bars(
        translate('screen.warehouse.out'),
        days.map(({ outQty }) => outQty),
        green,
        12,
      ),
    ],
  }
}

/**
 * Takes the first ten rows without sorting. The label beside a bar is short, so the tooltip
 * repeats the quantity with up to two decimals and adds the number of SKUs.
 */
export function stockChart({ warehouses }: WarehouseScreenData): ChartOption {
  const rows = (warehouses ?? []).slice(0, 10).map(({ name, qty, skus }) => ({
    name,
    value: qty,
    fill: BAR_FILLS.normal,
    label: formatScreenNumber(qty),
    tip: [
      name,
      translate('screen.warehouse.warehouseTip', {
        qty: formatScreenNumber(qty, 2),
        skus: formatScreenNumber(skus),
      }),
    ],
  }))
  return rankingChart(rows, { width: 14, right: 80 })
}

export function mixChart({ byType }: WarehouseScreenData): ChartOption {
  // The kind of each row picks its dictionary, because types in and types out are coded in
  // separate ones.
  const types = withDictLabels(byType, ({ kind }) => TYPE_DICTS[kind], 'value', 'label')
  // `left` is where the half of each ring starts, in percent of the chart. Adding 25 gives the
  // middle of that half, so the titles sit at 25% and 75%, inside their rings.
  const rings = [
    { kind: 'IN', name: translate('screen.warehouse.in'), left: 0, color: cyan },
    { kind: 'OUT', name: translate('screen.warehouse.out'), left: 50, color: green },
  ]
  // A kind without rows gives a ring without slices; its title is still shown.
  const slicesOf = (wanted: string) =>
    types.filter(({ kind }) => kind === wanted).map(({ label, qty }) => ({ name: label, value: qty }))
  // Each ring is a series of its own, so a percentage is the share of its direction, not of all
  // movements. The `top` of the titles has to match the second value of `center`, or they slip out
  // of the middle.
  return {
    color: SCREEN_SERIES_COLORS,
    title: rings.map(({ name, left, color }) => ({
      text: name,
      left: `${left + 25}%`,
      top: '52%',
      padding: 0,
      textAlign: 'center',
      textVerticalAlign: 'middle',
      textStyle: { color, fontSize: 14 },
    })),
    tooltip: itemTooltip(({ seriesName = '', name, value, percent }) => [
      seriesName,
      `${name} ${formatScreenNumber(value, 2)}（${percent}%）`,
    ]),
    series: rings.map(({ kind, name, left }) => ({
      // Small enough for four characters on both sides; longer labels break within their ring's half.
      ...ring(slicesOf(kind), ['32%', '43%']),
      name,
      left: `${left}%`,
      width: '50%',
      center: ['50%', '52%'],
      itemStyle: { borderColor: SLICE_GAP_COLOR, borderWidth: 2 },
      minShowLabelAngle: 18,
      label: {
        color: text,
        fontSize: 13,
        formatter: '{b}\n{d}%',
        overflow: 'break',
        bleedMargin: 0,
        distanceToLabelLine: 2,
      },
      labelLine: { length: 15, length2: 0 },
    })),
  }
}
