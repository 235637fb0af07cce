/*
 * Builds the row of figures at the top of the factory screen from its KPI record. Values are
 * passed on raw with their digits and unit, while the small lines beneath are formatted here into
 * finished text. Colours either are fixed or follow the figure, through the shared rules for
 * yields and for counts that should be zero. The order of the array is the order of the tiles.
 */
import type { FactoryScreenData } from '@/api/bi/screen'
import { translate } from '@/utils/i18n'
import { toNumber } from '@/utils/number'
import { SCREEN_COLORS } from '@/utils/screen/screens'
import { alarm, formatOneDecimal, formatScreenNumber, yieldColor } from '../format'
import type { Kpi } from '../widgets/kpi'

const { green, blue, purple } = SCREEN_COLORS

export function factoryKpis(kpi: NonNullable<FactoryScreenData['kpi']>): Kpi[] {
  const unit = translate('screen.unit.order')
  // Keeps the day's and the month's yield alike in digits, unit and colour rule. A missing rate
  // keeps its tile with the neutral colour.
  const yieldOf = (rate?: number | null) => ({ value: rate, digits: 1, unit: '%', color: yieldColor(rate) })
  // The fourth tile depends on the data: the day's finished receipts if that figure is present,
  // else the month's yield, so the number of tiles stays the same. A receipt of 0 counts as
  // present because only null and undefined are tested. The overdue tile changes text and colour
  // together: 0 reads as all on time in green, 3 as past due in red.
  return [
    {
      label: translate('screen.factory.todayGood'),
      value: kpi.todayGood,
      sub: translate('screen.factory.scrapN', { n: formatScreenNumber(kpi.todayScrap) }),
    },
    {
      label: translate('screen.factory.todayYield'),
      ...yieldOf(kpi.todayYield),
      sub: translate('screen.factory.monthRate', { rate: formatOneDecimal(kpi.monthYield) }),
    },
    { label: translate('screen.factory.monthGood'), value: kpi.monthGood, color: green },
    kpi.todayFinishedIn == null
      ? { label: translate('screen.factory.monthYield'), ...yieldOf(kpi.monthYield) }
      : { label: translate('screen.factory.todayFinishedIn'), value: kpi.todayFinishedIn, color: green },
    {
      label: translate('screen.factory.todayHours'),
      value: kpi.todayHours,
      digits: 1,
      unit: translate('screen.unit.hour'),
      color: blue,
    },
    {
      label: translate('screen.factory.activeOrders'),
      value: kpi.activeOrders,
      unit,
      sub: translate('screen.factory.completedToday', { n: formatScreenNumber(kpi.completedOrders) }),
    },
    {
      label: translate('screen.factory.overdueOrders'),
      value: kpi.overdueOrders,
      unit,
      sub: translate(toNumber(kpi.overdueOrders) ? 'screen.factory.pastDue' : 'screen.factory.allOnTime'),
      ...alarm(kpi.overdueOrders),
    },
    {
      label: translate('screen.factory.runningRate'),
      value: kpi.runningRate,
      digits: 1,
      unit: '%',
      color: purple,
      sub: translate('screen.factory.runningN', {
        n: formatScreenNumber(kpi.runningEquipments),
        total: formatScreenNumber(kpi.equipments),
      }),
    },
  ]
}
