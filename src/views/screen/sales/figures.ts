/*
 * Builds the eight tiles of the sales screen from one record of figures. Seven are amounts made by
 * `money`, some with a line below added by spreading its result; the last one counts overdue
 * orders and takes its colour from `alarm`. Tiles are found by position, for instance by the
 * tests, so their order matters.
 */
import type { SalesScreenData } from '@/api/bi/screen'
import { translate } from '@/utils/i18n'
import { toNumber } from '@/utils/number'
import { SCREEN_COLORS } from '@/utils/screen/screens'
import { alarm, amountText, formatScreenNumber, moneyScale } from '../format'
import type { Kpi } from '../widgets/kpi'

type Figures = NonNullable<SalesScreenData['kpi']>

const { blue, green, purple, orange } = SCREEN_COLORS

export function salesKpis(kpi: Figures): Kpi[] {
  return [
    {
      ...money('screen.sales.todayOrders', kpi.todayOrderAmount),
      sub: translate('screen.sales.todaySub', {
        n: formatScreenNumber(kpi.todayOrders),
        shipped: amountText(kpi.todayShipped),
      }),
    },
    money('screen.sales.monthOrders', kpi.monthOrderAmount),
    money('screen.sales.yearOrders', kpi.yearOrderAmount, blue),
    money('screen.sales.monthShipped', kpi.monthShipped, green),
    { ...money('screen.sales.yearShipped', kpi.yearShipped, green), ...yearOnYear(kpi) },
    {
      ...money('screen.sales.monthReceipt', kpi.monthReceipt, purple),
      sub: translate('screen.sales.yearN', { amount: amountText(kpi.yearReceipt) }),
    },
    money('screen.sales.receivable', kpi.receivable, orange),
    {
      label: translate('screen.sales.overdueOrders'),
      value: kpi.overdueOrders,
      unit: translate('screen.unit.order'),
      color: alarm(kpi.overdueOrders).color,
      sub: translate('screen.sales.newCustomers', { n: formatScreenNumber(kpi.newCustomers) }),
    },
  ]
}

/**
 * Each amount picks its own scale, so two tiles side by side can differ in unit. Only divided
 * amounts get decimals: 123,456 over 10,000 gives 12.3456 with 2 digits, while 9,999 stays whole
 * with 0.
 */
function money(labelKey: string, amount: unknown, color?: string): Kpi {
  const { divisor, unit } = moneyScale(amount)
  return {
    label: translate(labelKey),
    value: toNumber(amount) / divisor,
    digits: divisor > 1 ? 2 : 0,
    unit,
    color,
  }
}

/**
 * The change is a percentage of last year's amount: 90 after 100 gives (90 - 100) * 100 / 100,
 * shown as -10.0 and marked `down`. No change counts as `up` and reads +0.0.
 */
function yearOnYear({ yearShipped, lastYearShipped }: Figures): Pick<Kpi, 'sub' | 'subClass'> {
  const before = toNumber(lastYearShipped)
  // Zero can't be a base for a percentage; the division below would give Infinity or NaN.
  if (!before) return { sub: translate('screen.sales.noLastYear') }
  const change = ((toNumber(yearShipped) - before) * 100) / before
  return {
    sub: translate('screen.sales.yoy', { rate: `${change >= 0 ? '+' : ''}${change.toFixed(1)}` }),
    subClass: change >= 0 ? 'up' : 'down',
  }
}
