import type { OrderLine } from '@/api/scm/order'
import type { TableColumn } from '@/composables/useTable'
import { translate } from '@/utils/i18n'
import { calcNetDoneQty } from '@/utils/scm/lines'
import { formatQty } from '@/utils/wms/helpers'

export const qtyText = (qty: number | null | undefined, unit?: string | null): string =>
  `${formatQty(qty)} ${unit ?? ''}`.trim()

export const hasOtherUnit = ({ unitName, unitRatio }: OrderLine): boolean =>
  Boolean(unitName) && Number(unitRatio) > 0

/** "2 box (24 pcs)" for a line that was entered in another unit. */
export function orderedQtyText(line: OrderLine): string {
  const base = qtyText(line.qty, line.unit)
  if (!hasOtherUnit(line)) return base
  return translate('scm.order.unitQty', {
    qty: formatQty(line.qty / line.unitRatio!),
    unit: line.unitName,
    base,
  })
}

export const progressPercent = (line: OrderLine): number =>
  Math.min(100, Math.round((calcNetDoneQty(line) / line.qty) * 100) || 0)

export function materialColumn<Row extends { materialCode: string; materialName: string; spec?: string }>(
  width: number,
  title = translate('scm.order.material'),
): TableColumn<Row> {
  return {
    title,
    key: 'material',
    width,
    render: (_, { materialCode, materialName }) => `${materialCode} ${materialName}`,
    below: ({ spec }) => spec,
  }
}
