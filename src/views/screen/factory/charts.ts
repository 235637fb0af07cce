/*
 * Turns the factory screen's data into three charts: daily output with its yield, load by work
 * centre, and downtime by reason. Each builder reads its own part of the data and accepts its
 * absence. Derived percentages go through the shared share helper, which gives null where there is
 * nothing to divide by. The look comes from the shared style module.
 */
import type { FactoryScreenData } from '@/api/bi/screen'
import type { ChartOption } from '@/utils/chart'
import { translate } from '@/utils/i18n'
import { toNumber } from '@/utils/number'
import { SCREEN_COLORS, SCREEN_SERIES_COLORS } from '@/utils/screen/screens'
import {
  BAR_FILLS,
  bars,
  categoryAxis,
  curve,
  emptyChart,
  itemTooltip,
  legendStyle,
  percentAxis,
  rankingChart,
  ring,
  sideLegend,
  tooltipStyle,
  TWO_AXES_PLOT,
  VALUE_AXIS,
} from '../chartStyle'
import { formatScreenNumber, shareOf, shortDate, withDictLabels } from '../format'

const { cyan, orange, green } = SCREEN_COLORS

export function outputChart({ trend }: FactoryScreenData): ChartOption {
  const days = trend ?? []
  // A day without output has a null yield, which leaves a break in the curve instead of a drop to
  // 0.
  const yields = days.map(({ good, scrap }) => shareOf(good, toNumber(good) + toNumber(scrap)))
  // Nulls must be filtered out, since Math.min would read them as 0 and pull the axis down to the
  // bottom. The 100 covers a list without any yield. The axis then starts about two points lower:
  // 93.4 gives floor(91.4) = 91.
  const lowest = Math.min(100, ...yields.filter((rate) => rate !== null))
  return {
    grid: TWO_AXES_PLOT,
    tooltip: tooltipStyle(),
    legend: legendStyle(),
    xAxis: categoryAxis(days.map(({ day }) => shortDate(day))),
    yAxis: [VALUE_AXIS, percentAxis(Math.max(0, Math.floor(lowest - 2)))],
    series: [
      bars(
        translate('screen.factory.good'),
        days.map(({ good }) => good),
        cyan,
      ),
      bars(
        translate('screen.factory.scrap'),
        days.map(({ scrap }) => scrap),
        orange,
      ),
      { ...curve(translate('screen.factory.yield'), yields, green), yAxisIndex: 1 },
    ],
  }
}

/**
 * Load in percent to one decimal: 45 hours of 40 give 112.5. Without capacity it is 0, so the
 * result can be compared and drawn without a null check.
 */
export const workCenterLoad = ({ hours, capacity }: { hours: number; capacity: number }): number =>
  shareOf(hours, capacity) ?? 0

export function loadChart({ workCenters }: FactoryScreenData): ChartOption {
  // Takes the first ten in the order received; nothing is sorted here, so the order of the data
  // decides which centres appear.
  const rows = (workCenters ?? []).slice(0, 10).map((center) => {
    const load = workCenterLoad(center)
    const figures = translate('screen.factory.loadTip', {
      load,
      hours: formatScreenNumber(center.hours, 1),
      capacity: formatScreenNumber(center.capacity, 1),
      good: formatScreenNumber(center.good),
      scrap: formatScreenNumber(center.scrap),
    })
    // Exactly 100 is still a warning; only a load above capacity is shown as danger. The warning
    // starts at 80.
    const fill = load > 100 ? BAR_FILLS.danger : load >= 80 ? BAR_FILLS.warn : BAR_FILLS.normal
    return { name: center.name, value: load, fill, label: `${load}%`, tip: [center.name, figures] }
  })
  // The axis ends at 100 or beyond, so light loads look light instead of filling the width. An
  // overload stretches it: 112.5 gives 113.
  const max = Math.ceil(Math.max(100, ...rows.map(({ value }) => value)))
  return rankingChart(rows, { max, width: 14, left: 110 })
}

export function stopChart({ stopReasons }: FactoryScreenData): ChartOption {
  // The label becomes the slice's name, and the legend finds its figure again by that name.
  const slices = withDictLabels(stopReasons, 'mes_stop_reason', 'value', 'label').map(({ label, hours }) => ({
    name: label,
    value: toNumber(hours),
  }))
  if (!slices.length) return emptyChart(translate('screen.factory.noStop'))
  // The tooltip's percent is worked out by ECharts from the slices' sum, whereas the hours are the
  // slice's own value. If two reasons had the same label, the legend would show the hours of the
  // first.
  return {
    color: SCREEN_SERIES_COLORS,
    tooltip: itemTooltip(({ name, value, percent }) => [
      name,
      translate('screen.factory.stopTip', { hours: value, percent }),
    ]),
    legend: sideLegend(
      (label) => `${formatScreenNumber(slices.find(({ name }) => name === label)?.value, 1)} h`,
    ),
    series: ring(slices, ['48%', '72%']),
  }
}
