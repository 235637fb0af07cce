/*
 * Builds the eight tiles of the warehouse screen and holds the names of the dictionaries that the
 * charts use for business types. The figures go into the tiles as they are, while numbers inside a
 * line of text are formatted first. The small helpers within `warehouseKpis` cover the tiles that
 * count documents or orders.
 */
import type { WarehouseScreenData } from '@/api/bi/screen'
import { translate } from '@/utils/i18n'
import { toNumber } from '@/utils/number'
import { SCREEN_COLORS } from '@/utils/screen/screens'
import { alarm, formatScreenNumber } from '../format'
import type { Kpi } from '../widgets/kpi'

const { green, orange, blue, purple } = SCREEN_COLORS

/** The dictionaries of the business types, by the kind of movement. */
export const TYPE_DICTS: Record<string, string> = { IN: 'wms_in_type', OUT: 'wms_out_type' }

export function warehouseKpis(kpi: NonNullable<WarehouseScreenData['kpi']>): Kpi[] {
  const docs = (n: unknown) => translate('screen.common.docsN', { n: formatScreenNumber(n) })
  // Without a `subKey` the tile has no second line, as `sub` stays undefined.
  const orders = (labelKey: string, value: Kpi['value'], color: string, subKey?: string): Kpi => ({
    label: translate(labelKey),
    value,
    unit: translate('screen.unit.order'),
    color,
    sub: subKey && translate(subKey),
  })
  // Converting before adding lets a missing count be 0 and keeps counts that arrive as text from
  // being joined: 3 and 2 make 5, not 32.
  const alerts = toNumber(kpi.lowStock) + toNumber(kpi.expiring)
  // The order here is the order on the screen. In the last tile `alarm` is spread at the end, so
  // whatever it returns for the total wins over the fields above it.
  return [
    { label: translate('screen.warehouse.todayIn'), value: kpi.todayInQty, sub: docs(kpi.todayInDocs) },
    {
      label: translate('screen.warehouse.todayOut'),
      value: kpi.todayOutQty,
      color: green,
      sub: docs(kpi.todayOutDocs),
    },
    orders('screen.warehouse.pendingPick', kpi.pendingPick, orange, 'screen.warehouse.pendingPickSub'),
    orders('screen.warehouse.pendingShip', kpi.pendingShip, orange, 'screen.warehouse.pendingShipSub'),
    orders('screen.warehouse.shippedToday', kpi.shippedToday, green),
    orders('screen.warehouse.transit', kpi.transit, blue, 'screen.warehouse.transitSub'),
    {
      label: translate('screen.warehouse.skus'),
      value: kpi.skus,
      unit: translate('screen.unit.kind'),
      color: purple,
      sub: translate('screen.common.totalN', { n: formatScreenNumber(kpi.stockQty) }),
    },
    {
      label: translate('screen.warehouse.alerts'),
      value: alerts,
      unit: translate('screen.unit.item'),
      sub: translate('screen.warehouse.alertSub', {
        low: formatScreenNumber(kpi.lowStock),
        expiring: formatScreenNumber(kpi.expiring),
      }),
      ...alarm(alerts),
    },
  ]
}
