/*
 * Prepares the reserving of stock for an order: toReserveLines works out what each line still
 * needs, fillFreeStock asks the warehouses and proposes quantities, and reserveFault checks the
 * result before it is sent. The lines are shared, mutable objects, and fillFreeStock writes the
 * free stock and the quantity straight into them.
 */
import type { OrderLine } from '@/api/scm/order'
import type { OrderReservation } from '@/api/scm/reservation'
import { getFreeQtys } from '@/api/wms/reservation'
import { translate } from '@/utils/i18n'
import { round4, sumBy, toNumber } from '@/utils/number'
import { calcOpenQty } from '@/utils/scm/lines'
import { formatQty, materialText } from '@/utils/wms/helpers'

type Material = Pick<
  OrderLine,
  'materialId' | 'materialCode' | 'materialName' | 'spec' | 'unit' | 'serialEnabled'
>

export interface ReserveLine extends Material {
  key: string
  orderItemId: number
  reserved: number
  need: number
  warehouseId: number | null
  /** Unknown until the warehouse has answered. */
  free?: number
  qty?: number | null
}

export function toReserveLines(
  { items, warehouseId }: { items: OrderLine[]; warehouseId: number | null },
  reservations: readonly Pick<OrderReservation, 'sourceItemId' | 'qty'>[],
): ReserveLine[] {
  // Lines that need nothing more are dropped, so the result can be shorter than the order.
  return items.flatMap((line) => {
    const reserved = sumBy(
      reservations,
      ({ sourceItemId, qty }) => (sourceItemId === line.id ? qty : 0),
      round4,
    )
    // With 10 still open and 4 reserved, 6 are needed; with 10 reserved the line disappears.
    const need = round4(calcOpenQty(line) - reserved)
    return need > 0
      ? { ...line, key: `item-${line.id}`, orderItemId: line.id, reserved, need, warehouseId, qty: null }
      : []
  })
}

/** What all these lines take of the stock that this one is to take from. */
const takenWith = (line: ReserveLine, lines: readonly ReserveLine[]): number =>
  sumBy(
    lines.filter(
      ({ materialId, warehouseId }) => materialId === line.materialId && warehouseId === line.warehouseId,
    ),
    'qty',
    round4,
  )

/**
 * Proposes to the lines without a quantity what is free and no other line takes. A line that has moved to another warehouse is
 * left alone.
 */
export async function fillFreeStock(lines: readonly ReserveLine[], all = lines): Promise<void> {
  // Lines without a warehouse fall out here, because flatMap flattens the empty array away.
  const warehouseIds = new Set(lines.flatMap(({ warehouseId }) => warehouseId ?? []))
  const linesIn = (id: number) => lines.filter(({ warehouseId }) => warehouseId === id)
  await Promise.all(
    [...warehouseIds].map(async (id) => {
      const materialIds = new Set(linesIn(id).map(({ materialId }) => materialId))
      const free = await getFreeQtys(id, [...materialIds]).catch(() => undefined)
      // A failed request leaves its lines untouched and doesn't stop the other warehouses.
      if (free === undefined) return
      // Filtering again after the wait is what leaves out a moved line. Lines are served in turn:
      // with 10 free and two empty lines needing 6 each, the first gets 6 and the second 4. A
      // proposal of 0 is stored as null, and a quantity already entered is kept.
      for (const line of linesIn(id)) {
        line.free = toNumber(free?.[line.materialId])
        line.qty ??= Math.max(0, Math.min(line.need, round4(line.free - takenWith(line, all)))) || null
      }
    }),
  )
}

export const wantedLines = (lines: readonly ReserveLine[]) => lines.filter(({ qty }) => toNumber(qty) > 0)

export function reserveFault(lines: readonly ReserveLine[]): string | undefined {
  const wanted = wantedLines(lines)
  if (!wanted.length) return translate('scm.reservation.inputQty')
  if (wanted.some(({ warehouseId }) => !warehouseId)) return translate('scm.reservation.selectWarehouse')
  // Lines for the same material and warehouse are judged together: two of 6 against 10 free fail,
  // as 10 < 12, and the first is named. Lines whose free stock is unknown pass.
  const short = wanted.find((line) => line.free !== undefined && line.free < takenWith(line, wanted))
  if (!short) return undefined
  const material = materialText(short)
  return translate('scm.reservation.overFree', { material, qty: formatQty(short.free) })
}
