/*
 * Turns stock rows into sorted choices of a location and batch. Each option carries a key made of
 * the location id and the batch, and the same key can later be turned into a label without its
 * row. The rows are ranked and sorted before they are mapped, and the slot in each option holds
 * its row's values with the gaps filled.
 */
import { isPastDay } from '@/utils/date'
import { dotted } from '@/utils/format'
import { translate } from '@/utils/i18n'
import { round4, toNumber } from '@/utils/number'
import { calcAvailableQty, formatLocation, formatQty, getExpiryTag } from '@/utils/wms/helpers'

interface SlotPlace {
  locationId?: number | null
  locationCode?: string | null
  batchNo?: string | null
}

interface SlotStock extends SlotPlace {
  qty: number
  frozenQty: number
  expiryDate: string | null
}

/** One location and batch of a material in a warehouse. */
export interface StockSlot {
  locationId: number | null
  locationCode: string | null
  batchNo: string
  /** What may be taken from it. */
  qty: number
  label: string
}

export interface StockSlotOption {
  value: string
  label: string
  /** With the quantities and the expiry. */
  fullLabel: string
  slot: StockSlot
}

/**
 * A missing id counts as 0 and a missing batch as empty: location 5 with batch A1 gives `5|A1`,
 * neither gives `0|`.
 */
export const stockSlotKey = ({ locationId, batchNo }: SlotPlace) => `${locationId || 0}|${batchNo ?? ''}`

export const stockSlotLabel = ({ locationCode, batchNo }: SlotPlace) =>
  dotted(formatLocation(locationCode), batchNo)

/** For a slot of which only the key is known. */
export function labelOfSlotKey(key: string): string {
  // A batch may contain the separator itself: `5|A|B` gives location `5`, and joining the rest
  // restores `A|B`.
  const [loc, ...batch] = key.split('|')
  const place =
    loc === '0' ? translate('scm.stockSlot.unspecified') : translate('scm.stockSlot.location', { loc })
  return dotted(place, batch.join('|'))
}

/** The earliest expiry first, then what doesn't expire, and what has expired last. */
export function stockSlotOptions(rows: readonly SlotStock[], includeFrozen = false): StockSlotOption[] {
  return rows
    .map((row) => ({ row, rank: isPastDay(row.expiryDate) ? 2 : row.expiryDate ? 0 : 1 }))
    .sort((a, b) => a.rank - b.rank || (a.row.expiryDate ?? '').localeCompare(b.row.expiryDate ?? ''))
    .map(({ row }) => {
      const label = stockSlotLabel(row)
      const qty = round4(includeFrozen ? toNumber(row.qty) : calcAvailableQty(row))
      const available = translate('scm.stockSlot.available', { qty: formatQty(qty) })
      // This text is joined straight to the available one, so a separator between them has to come
      // from the translation.
      const frozen = toNumber(row.frozenQty)
        ? translate('scm.stockSlot.frozen', { qty: formatQty(row.frozenQty) })
        : ''
      return {
        value: stockSlotKey(row),
        label,
        fullLabel: dotted(label, available + frozen, getExpiryTag(row.expiryDate)?.text),
        slot: {
          locationId: row.locationId || null,
          locationCode: row.locationCode ?? null,
          batchNo: row.batchNo ?? '',
          qty,
          label,
        },
      }
    })
}
