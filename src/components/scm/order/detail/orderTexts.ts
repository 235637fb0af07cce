/*
 * Words a line's quantity and material for the order's detail and its print.
 */
import type { OrderLine } from '@/api/scm/order'
import type { TableColumn } from '@/composables/useTable'
import { translate } from '@/utils/i18n'
import { formatQty, materialText, qtyText } from '@/utils/wms/helpers'

/**
 * The ratio must be above 0 because orderedQtyText divides by it.
 */
export const hasOtherUnit = ({ unitName, unitRatio }: OrderLine): boolean =>
  Boolean(unitName) && Number(unitRatio) > 0

/** "2 box (24 pcs)" for a line that was entered in another unit. */
export function orderedQtyText(line: OrderLine): string {
  const base = qtyText(line.qty, line.unit)
  if (!hasOtherUnit(line)) return base
  // The quantity is held in the base unit, so 24 pcs at a ratio of 12 gives 24 / 12 = 2 of the
  // other unit.
  return translate('scm.order.unitQty', {
    qty: formatQty(line.qty / line.unitRatio!),
    unit: line.unitName,
    base,
  })
}

export function materialColumn<Row extends { materialCode: string; materialName: string; spec?: string }>(
  width: number,
  title = translate('scm.order.material'),
): TableColumn<Row> {
  return {
    title,
    key: 'material',
    width,
    render: (_, line) => materialText(line),
    below: ({ spec }) => spec,
  }
}
