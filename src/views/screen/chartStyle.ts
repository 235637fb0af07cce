/*
 * Holds the shared look of the screen charts: colours, margins, axes, tooltips, legends and
 * gradients, plus builders for bars, curves, rankings and rings. Chart modules combine these
 * pieces into ECharts options and add only their data and wording. The pieces build on each other,
 * so a change to the base axis style or the tooltip reaches every piece that spreads it. The
 * helpers that take overrides merge them one level deep.
 */
import type { BarSeriesOption, LineSeriesOption, PieSeriesOption } from 'echarts/charts'
import type { LegendComponentOption, TooltipComponentOption } from 'echarts/components'
import type { ChartOption } from '@/utils/chart'
import { SCREEN_COLORS } from '@/utils/screen/screens'

const { text, sub, cyan, green, orange, red } = SCREEN_COLORS

export const TRACK_COLOR = 'rgba(64, 158, 255, 0.12)'
/**
 * Drawn as the slices' border in the ring, so it reads as a gap only while it matches the
 * background behind the chart.
 */
export const SLICE_GAP_COLOR = '#071a38'

export const AXIS_STYLE = {
  axisLabel: { color: sub, fontSize: 13 },
  axisLine: { lineStyle: { color: 'rgba(80, 160, 255, 0.3)' } },
  splitLine: { lineStyle: { color: 'rgba(80, 160, 255, 0.12)' } },
}

export const PLOT = { left: 50, right: 16, top: 36, bottom: 26 }
/**
 * The wider right margin makes room for the labels of a second value axis.
 */
export const TWO_AXES_PLOT = { ...PLOT, right: 46 }

/**
 * The merge is shallow: an override of textStyle replaces the whole object, so it has to repeat
 * the colour if that should stay.
 */
export const tooltipStyle = (overrides?: TooltipComponentOption): TooltipComponentOption => ({
  trigger: 'axis',
  backgroundColor: 'rgba(6, 22, 48, 0.92)',
  borderColor: 'rgba(0, 228, 255, 0.4)',
  textStyle: { color: text },
  ...overrides,
})

export const legendStyle = (overrides?: LegendComponentOption): LegendComponentOption => ({
  top: 0,
  right: 0,
  textStyle: { color: sub, fontSize: 13 },
  itemWidth: 14,
  itemHeight: 8,
  ...overrides,
})

/**
 * The end point is a fraction of the filled shape, not pixels: (0, 1) runs from top to bottom and
 * (1, 0) from left to right. Each bar therefore shows the full gradient whatever its length.
 */
const gradient = (from: string, to: string, x2: number, y2: number) => ({
  type: 'linear' as const,
  x: 0,
  y: 0,
  x2,
  y2,
  colorStops: [
    { offset: 0, color: from },
    { offset: 1, color: to },
  ],
})

/** The colour is a hash and six digits. */
export function verticalGradient(color: string, alpha = 0.15) {
  // Turns the opacity into the two hex digits appended to the colour: 0.15 × 255 = 38.25, so 38,
  // which is 26. The padding is needed below 16: 0.05 gives 13, or d, and without the 0 the colour
  // would have seven digits and be invalid.
  const opacity = Math.round(alpha * 255).toString(16)
  return gradient(color, color + opacity.padStart(2, '0'), 0, 1)
}

export const horizontalGradient = (from: string, to: string) => gradient(from, to, 1, 0)

export const BAR_FILLS = {
  normal: horizontalGradient('#0a7cff', cyan),
  good: horizontalGradient('#0a9f6b', green),
  warn: horizontalGradient('#ff8a00', orange),
  danger: horizontalGradient('#d4380d', red),
}

/**
 * Label settings are merged with the shared ones, so a caller can add a rotation and keep the
 * colour and size.
 */
export const categoryAxis = (data: string[], axisLabel?: object) => ({
  ...AXIS_STYLE,
  type: 'category' as const,
  data,
  axisLabel: { ...AXIS_STYLE.axisLabel, ...axisLabel },
})

export const VALUE_AXIS = { ...AXIS_STYLE, type: 'value' as const }
/**
 * Keeps ticks at least 1 apart, so small counts don't get ticks such as 0.5.
 */
export const COUNT_AXIS = { ...VALUE_AXIS, minInterval: 1 }

/**
 * A higher min spreads out rates that lie close to 100. The split lines are off so that they don't
 * cross those of the value axis on the other side.
 */
export const percentAxis = (min = 0) => ({
  ...VALUE_AXIS,
  min,
  max: 100,
  axisLabel: { ...AXIS_STYLE.axisLabel, formatter: '{value}%' },
  splitLine: { show: false },
})

type Values = (number | null)[]

/**
 * With no gap, bars of different series in one category stand side by side and touch. The rounded
 * corners are the top ones only.
 */
export const bars = (name: string, data: Values, color: string, barWidth = 14): BarSeriesOption => ({
  type: 'bar',
  name,
  data,
  barWidth,
  barGap: 0,
  itemStyle: { color: verticalGradient(color, 0.2), borderRadius: [2, 2, 0, 0] },
})

/**
 * The colour is set on the series and not just on the line, so the points and the legend entry
 * share it.
 */
export const curve = (name: string, data: Values, color: string): LineSeriesOption => ({
  type: 'line',
  name,
  data,
  color,
  smooth: true,
  // Else the curve swings beyond 100 % between two points.
  smoothMonotone: 'x',
  symbolSize: 6,
})

export const emptyChart = (title: string): ChartOption => ({
  title: {
    text: title,
    left: 'center',
    top: 'middle',
    textStyle: { color: sub, fontSize: 15, fontWeight: 'normal' },
  },
})

export interface HoveredItem {
  dataIndex: number
  name: string
  seriesName?: string
  value: unknown
  percent?: number
}

/** The tooltip of the bar or slice under the pointer; its lines are shown as text. */
export const itemTooltip = (lines: (item: HoveredItem) => string[]) =>
  tooltipStyle({ trigger: 'item', formatter: (item) => lines(item as HoveredItem).join('\n') })

/**
 * One row of the ranking. The label and tip are ready-made texts, so the chart itself does no
 * formatting.
 */
export interface RankedBar {
  name: string
  value: number
  fill: ReturnType<typeof gradient>
  /** At the bar's end. */
  label: string
  tip: string[]
}

/** Horizontal bars, the first at the top. */
export function rankingChart(
  rows: RankedBar[],
  { max, width = 12, track = true, left = 132, right = 60 }: RankingLook = {},
): ChartOption {
  // The bars, labels and tooltips are matched by position in rows, so the array must not be
  // reordered after the chart is built. Category axes start at the bottom, hence inverse to put
  // the first row on top.
  return {
    grid: { left, right, top: 8, bottom: 8, outerBoundsMode: 'none' },
    tooltip: itemTooltip(({ dataIndex }) => rows[dataIndex]?.tip ?? []),
    xAxis: { type: 'value', show: false, min: 0, max: max ?? 'dataMax' },
    yAxis: {
      type: 'category',
      data: rows.map(({ name }) => name),
      inverse: true,
      axisLine: { show: false },
      axisTick: { show: false },
      axisLabel: {
        color: text,
        fontSize: 14,
        interval: 0,
        width: left - 12,
        overflow: 'truncate',
        align: 'left',
        margin: left - 6,
      },
    },
    series: {
      type: 'bar',
      data: rows.map(({ value, fill }) => ({ value, itemStyle: { color: fill } })),
      barWidth: width,
      itemStyle: { borderRadius: width / 2 },
      showBackground: track,
      backgroundStyle: { color: TRACK_COLOR, borderRadius: width / 2 },
      label: {
        show: true,
        position: 'right',
        color: text,
        fontSize: 13,
        // The label is looked up by index because the bar's data holds only the value and its
        // fill.
        formatter: ({ dataIndex }) => rows[dataIndex]?.label ?? '',
      },
    },
  }
}

interface RankingLook {
  /**
   * The value of a full-length bar. Without it the largest value fills the width, so bars then
   * compare only with each other.
   */
  max?: number
  width?: number
  /**
   * Draws the faint full-length background behind each bar.
   */
  track?: boolean
  /**
   * Space for the names in pixels, from which their width and offset follow. With 132, a name
   * starts 6 from the edge, may be 120 wide and ends 6 before the bars; longer names are cut off.
   */
  left?: number
  /**
   * Must leave room for the label that follows a bar of full length.
   */
  right?: number
}

/** A ring that leaves room for `sideLegend`. */
export const ring = (data: { name: string; value: number }[], radius: string[]): PieSeriesOption => ({
  type: 'pie',
  data,
  radius,
  center: ['34%', '52%'],
  label: { show: false },
  itemStyle: { borderColor: SLICE_GAP_COLOR, borderWidth: 3 },
  emptyCircleStyle: { color: TRACK_COLOR },
})

/**
 * ECharts passes a legend formatter only the name, so the caller looks up the figure by it. The
 * names must therefore be distinct within a chart.
 */
export const sideLegend = (figureOf: (name: string) => string) =>
  legendStyle({
    orient: 'vertical',
    right: 10,
    top: 'middle',
    itemGap: 16,
    formatter: (name) => `${name}  ${figureOf(name)}`,
  })
