/*
 * Turns the picks of a delivery notice into editable rows grouped by line, checks them and turns
 * them back into a payload. `toPickedLines` starts the path, `addPickRow` and `chooseSlot` change
 * the rows in place, and `pickFault` should find nothing before `toPickPayload` is used.
 */
import type { DeliveryItem, DeliveryNotice, DeliveryPickPayload } from '@/api/scm/delivery'
import { generateRowKey } from '@/composables/useLineItems'
import { translate } from '@/utils/i18n'
import { round4, sumBy } from '@/utils/number'
import { stockSlotKey, stockSlotLabel, type StockSlot } from '@/utils/scm/stockSlots'
import { formatQty, materialText, splitSerials } from '@/utils/wms/helpers'

export interface PickRow {
  key: string
  locationId: number | null
  locationCode?: string | null
  batchNo: string | null
  expiryDate?: string | null
  /** Empty on an added row until a slot is chosen. */
  slot?: string
  slotLabel?: string
  qty: number | null
  serialNos?: string | null
  /** Known once the slot has been chosen here. */
  available?: number
}

/** A line of the notice with the places that it is picked from. */
export interface PickedLine {
  item: DeliveryItem
  rows: PickRow[]
}

/**
 * Lines without picks stay, with no rows, so that places can be added to them.
 */
export const toPickedLines = ({ items, picks }: Pick<DeliveryNotice, 'items' | 'picks'>): PickedLine[] =>
  items.map((item) => ({
    item,
    rows: picks
      .filter(({ deliveryItemId }) => deliveryItemId === item.id)
      .map((pick) => ({
        ...pick,
        key: `pick-${pick.id}`,
        qty: Number(pick.qty),
        slot: stockSlotKey(pick),
        slotLabel: stockSlotLabel(pick),
      })),
  }))

export const pickedQty = ({ rows }: PickedLine): number => sumBy(rows, 'qty', round4)

export const isMismatch = (line: PickedLine): boolean => pickedQty(line) !== round4(line.item.qty)

/** Proposes what the line still lacks. */
export function addPickRow(line: PickedLine): void {
  // A line of 10 with 7 picked proposes 3; a line that is complete or over its quantity proposes
  // nothing.
  const rest = round4(line.item.qty - pickedQty(line))
  line.rows.push({ key: generateRowKey(), locationId: null, batchNo: '', qty: rest > 0 ? rest : null })
}

/**
 * Serial numbers are cleared because they were entered for the previous slot. `slot` itself is not
 * set here, and `pickFault` refuses the row as long as it is empty.
 */
export function chooseSlot(row: PickRow, { locationId, locationCode, batchNo, label, qty }: StockSlot): void {
  Object.assign(row, { locationId, locationCode, batchNo, slotLabel: label, available: qty, serialNos: null })
}

/** Why the line can't be confirmed, if anything keeps it from that. */
export function pickFault(line: PickedLine): string | undefined {
  const { item, rows } = line
  const name = materialText(item)
  if (rows.some(({ slot }) => !slot)) return translate('scm.delivery.errSlot', { name })
  // Null and zero are caught here as well as negative numbers, which could otherwise cancel out in
  // the sum checked next.
  if (rows.some(({ qty }) => !qty || qty < 0)) return translate('scm.delivery.errQty', { name })
  if (isMismatch(line)) {
    return translate('scm.delivery.errMismatch', {
      name,
      picked: formatQty(pickedQty(line)),
      qty: formatQty(item.qty),
    })
  }
  // Compared row by row and not over the line, so a surplus of serial numbers at one place can't
  // make up for a lack at another.
  const lacksSerials =
    item.serialEnabled === 1 && rows.some((row) => splitSerials(row.serialNos).length !== row.qty)
  return lacksSerials ? translate('scm.delivery.errSerial', { name }) : undefined
}

/**
 * Expects lines that passed `pickFault`, since `qty` is taken as not null. An empty batch, as
 * `addPickRow` sets it, is sent as null.
 */
export const toPickPayload = (lines: PickedLine[]): DeliveryPickPayload[] =>
  lines.flatMap(({ item, rows }) =>
    rows.map((row) => ({
      deliveryItemId: item.id,
      locationId: row.locationId || null,
      batchNo: row.batchNo || null,
      qty: row.qty!,
      serialNos: row.serialNos || null,
    })),
  )
