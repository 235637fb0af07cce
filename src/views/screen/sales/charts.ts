/*
 * Turns sales data into chart options for monthly amounts, a top-ten ranking, amounts per salesman
 * and open orders by status. Each builder maps its rows to plain points and leaves the look to the
 * shared helpers of `chartStyle`. A missing list counts as an empty one, so a chart can be built
 * before there is data. Nothing is sorted or kept between calls: the order of the rows is the
 * order on the screen.
 */
import type { NamedAmount, SalesScreenData } from '@/api/bi/screen'
import { formatCompactNumber, type ChartOption } from '@/utils/chart'
import { translate } from '@/utils/i18n'
import { round2, sumBy } from '@/utils/number'
import { SCREEN_COLORS } from '@/utils/screen/screens'
import {
  AXIS_STYLE,
  bars,
  categoryAxis,
  curve,
  horizontalGradient,
  itemTooltip,
  legendStyle,
  PLOT,
  rankingChart,
  ring,
  sideLegend,
  tooltipStyle,
  VALUE_AXIS,
  verticalGradient,
} from '../chartStyle'
import { amountText, fixedMoneyScale, formatScreenNumber, moneyScale, withDictLabels } from '../format'

const { cyan, green, orange, purple, sub, text } = SCREEN_COLORS

const docsText = (n: unknown) => translate('screen.common.docsN', { n })

/**
 * One fixed scale, chosen without looking at the data, serves the bars, the dashed curve and the
 * tooltip's unit, so the three series can be compared on one axis.
 */
export function monthlyChart({ monthly }: SalesScreenData): ChartOption {
  const months = monthly ?? []
  const { divisor, unit } = fixedMoneyScale()
  // A month without an amount stays null and is drawn as a gap; turning it into 0 would claim that
  // nothing was sold. With a divisor of 10,000, for example, 123,456 becomes 12.35.
  const scaled = (field: 'orders' | 'shipped' | 'lastYear') =>
    months.map(({ [field]: amount }) => (amount == null ? null : round2(amount / divisor)))
  return {
    grid: PLOT,
    tooltip: tooltipStyle({ valueFormatter: (value) => (value == null ? '-' : `${String(value)} ${unit}`) }),
    legend: legendStyle(),
    xAxis: categoryAxis(months.map(({ month }) => translate(`screen.month.${Number(month)}`))),
    yAxis: VALUE_AXIS,
    series: [
      bars(translate('screen.sales.order'), scaled('orders'), cyan),
      bars(translate('screen.sales.shipped'), scaled('shipped'), green),
      {
        ...curve(translate('screen.sales.lastYear'), scaled('lastYear'), orange),
        lineStyle: { type: 'dashed' },
      },
    ],
  }
}

/**
 * The rank is the position in the list, so callers must pass it sorted. `color` has to be a
 * six-digit hex colour, because `33` is appended as its alpha (51 of 255, or 20%) for the pale end
 * of the gradient. The tooltip gets the name without its rank.
 */
export function topTenChart(list: NamedAmount[] | null | undefined, color: string): ChartOption {
  const rows = (list ?? []).slice(0, 10).map(({ name, amount }, index) => ({
    name: `${index + 1}. ${name}`,
    value: amount,
    fill: horizontalGradient(`${color}33`, color),
    label: amountText(amount),
    tip: [name, amountText(amount)],
  }))
  return rankingChart(rows, { track: false, right: 96 })
}

/**
 * Bars and axis keep the full amounts; only the labels are divided, by the scale of the largest
 * one. The extra 0 in `Math.max` matters for an empty list, which would otherwise give -Infinity.
 */
export function salesmenChart({ salesmen }: SalesScreenData): ChartOption {
  const rows = salesmen ?? []
  // The labels name no unit, so they must all have the same.
  const { divisor } = moneyScale(Math.max(0, ...rows.map(({ amount }) => amount)))
  return {
    grid: { ...PLOT, left: 64, top: 28 },
    tooltip: itemTooltip(({ name, value, dataIndex }) => [
      name,
      `${amountText(value)}\u3000${docsText(rows[dataIndex]?.orders)}`,
    ]),
    xAxis: categoryAxis(
      rows.map(({ name }) => name),
      { color: text },
    ),
    yAxis: { ...VALUE_AXIS, axisLabel: { ...AXIS_STYLE.axisLabel, formatter: formatCompactNumber } },
    series: {
      type: 'bar',
      data: rows.map(({ amount }) => amount),
      barWidth: 22,
      itemStyle: { color: verticalGradient(purple, 0.2), borderRadius: [4, 4, 0, 0] },
      label: {
        show: true,
        position: 'top',
        color: text,
        fontSize: 13,
        // `value` is still undivided here: 123,456 with a divisor of 10,000 is formatted from
        // 12.3456.
        formatter: ({ value }) => formatScreenNumber(Number(value) / divisor, 2),
      },
    },
  }
}

/**
 * Slices and legend are joined by label, as a legend entry passes on nothing else. Two statuses
 * with the same label would both show the count of the first.
 */
export function openOrdersChart({ orderStatus }: SalesScreenData): ChartOption {
  const slices = withDictLabels(orderStatus, 'scm_order_status', 'status', 'label').map(
    ({ label, orders }) => ({
      name: label,
      value: orders,
    }),
  )
  // The palette goes by the position of a slice, not by its status, so the order of `orderStatus`
  // decides the colours.
  return {
    color: [sub, orange, cyan, green],
    // A title, since a ring without slices has no label.
    title: {
      text: `${sumBy(slices, 'value')}\n${translate('screen.unit.order')}`,
      left: '34%',
      top: '52%',
      padding: 0,
      textAlign: 'center',
      textVerticalAlign: 'middle',
      textStyle: { color: text, fontSize: 24, fontWeight: 'bold', lineHeight: 30 },
    },
    tooltip: itemTooltip(({ name, value, percent }) => [name, `${docsText(value)} (${percent}%)`]),
    legend: sideLegend((label) => docsText(slices.find(({ name }) => name === label)?.value ?? 0)),
    series: ring(slices, ['46%', '70%']),
  }
}
