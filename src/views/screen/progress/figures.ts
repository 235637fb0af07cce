/*
 * Supplies the progress screen with its row of figures and its chart of output by hour. The
 * figures come from the KPI record, with colours and sub-lines that react to idle, late and
 * overdue orders. The chart turns sparse hourly rows into an unbroken run of hours with good and
 * scrap stacked. Both reuse the shared formats and chart pieces, and some of the factory screen's
 * texts.
 */
import type { ProgressScreenData } from '@/api/bi/screen'
import type { ChartOption } from '@/utils/chart'
import { translate } from '@/utils/i18n'
import { formatEta } from '@/utils/mes/board'
import { toNumber } from '@/utils/number'
import { SCREEN_COLORS } from '@/utils/screen/screens'
import { bars, categoryAxis, legendStyle, PLOT, tooltipStyle, VALUE_AXIS } from '../chartStyle'
import { alarm, formatScreenNumber, shortDate, yieldColor } from '../format'
import type { Kpi } from '../widgets/kpi'

const { cyan, blue, green, orange, purple } = SCREEN_COLORS

export function progressKpis(kpi: NonNullable<ProgressScreenData['kpi']>): Kpi[] {
  const unit = translate('screen.unit.order')
  // For texts with a single number, which is formatted before it goes into the message as n.
  const counted = (key: string, n: unknown, decimals = 0) =>
    translate(key, { n: formatScreenNumber(n, decimals) })
  // Decides both the text and the look of the running tile, so the two can't disagree.
  const isStalled = toNumber(kpi.idleOrders) !== 0
  // The headline of the risk tile is the sum, and its sub-line gives the two parts: 2 at risk and
  // 1 overdue show 3. The alarm colour follows the sum, so either part alone turns it red.
  const endangered = toNumber(kpi.atRiskOrders) + toNumber(kpi.overdueOrders)
  // Two tiles carry finished text instead of a number: the lines as "3 / 5", with 0 for a missing
  // count, and the finishing day cut to month and day. With no active orders the last tile says so
  // in place of an estimate and remaining hours.
  return [
    {
      label: translate('screen.progress.active'),
      value: kpi.activeOrders,
      unit,
      sub: counted('screen.progress.waitingN', kpi.waitingOrders),
    },
    {
      label: translate('screen.progress.running'),
      value: kpi.runningOrders,
      unit,
      color: blue,
      sub: isStalled ? counted('screen.progress.idleN', kpi.idleOrders) : translate('screen.progress.noIdle'),
      subClass: isStalled ? 'warn' : 'up',
    },
    {
      label: translate('screen.progress.lines'),
      value: `${kpi.runningLines ?? 0} / ${kpi.lines ?? 0}`,
      color: green,
      sub: translate('screen.progress.linesSub'),
    },
    {
      label: translate('screen.progress.todayGood'),
      value: kpi.todayGood,
      color: green,
      sub: counted('screen.factory.scrapN', kpi.todayScrap),
    },
    {
      label: translate('screen.progress.yield'),
      value: kpi.todayYield,
      digits: 1,
      unit: '%',
      color: yieldColor(kpi.todayYield),
      sub: counted('screen.progress.hoursN', kpi.todayHours, 1),
    },
    {
      label: translate('screen.progress.completed'),
      value: kpi.completedToday,
      unit,
      color: purple,
      sub: counted('screen.progress.toStockN', kpi.toStockOrders),
    },
    {
      label: translate('screen.progress.risk'),
      value: endangered,
      unit,
      sub: translate('screen.progress.riskSub', {
        late: formatScreenNumber(kpi.atRiskOrders),
        overdue: formatScreenNumber(kpi.overdueOrders),
      }),
      ...alarm(endangered),
    },
    {
      label: translate('screen.progress.allDone'),
      value: shortDate(kpi.allDoneDate),
      color: orange,
      sub: toNumber(kpi.activeOrders)
        ? `${formatEta(kpi.allDoneDate)} · ${counted('screen.progress.remainingH', kpi.remainingHours, 1)}`
        : translate('mes.board.noOrders'),
    },
  ]
}

/** The day shift's hours, and as many before and after as have output. */
export function hourlyChart({ hourly }: ProgressScreenData): ChartOption {
  // Keys are made numbers so that a row's hour given as text still matches the numeric hours
  // below. If an hour came twice, the later row would replace the earlier one.
  const byHour = new Map((hourly ?? []).map((row) => [Number(row.hour), row]))
  // The range is at least 8 to 18 and only grows: output at 6 and 20 gives 6 to 20. The fixed
  // bounds also cover an empty map, for which Math.min alone would return Infinity.
  const [first, last] = [Math.min(8, ...byHour.keys()), Math.max(18, ...byHour.keys())]
  // Both ends are included, hence the + 1: 8 to 18 makes 11 hours.
  const hours = Array.from({ length: last - first + 1 }, (_, index) => first + index)
  // Each series is built from the full list of hours, so its bars line up with the axis even where
  // the data has no row. The common stack name puts scrap on top of good; without it they would
  // stand side by side.
  const stacked = (field: 'good' | 'scrap', name: string, color: string) => ({
    ...bars(
      name,
      hours.map((hour) => toNumber(byHour.get(hour)?.[field])),
      color,
      16,
    ),
    stack: 'output',
  })
  // The labels use the same hours list as the series, which ties each bar to its hour. Padding
  // makes 8 read 08:00.
  return {
    grid: PLOT,
    tooltip: tooltipStyle(),
    legend: legendStyle(),
    xAxis: categoryAxis(hours.map((hour) => `${String(hour).padStart(2, '0')}:00`)),
    yAxis: VALUE_AXIS,
    series: [
      stacked('good', translate('screen.factory.good'), cyan),
      stacked('scrap', translate('screen.factory.scrap'), orange),
    ],
  }
}
