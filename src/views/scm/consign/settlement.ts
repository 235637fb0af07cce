/*
 * Holds the logic for settling consignment stock, for goods lying with customers and for goods of
 * suppliers. toSettleLines makes editable lines of the stock rows, and withEntries carries the
 * entries over when the stock is loaded again. lineFault then checks a line before
 * toSettlementLine turns it into the request. MODES supplies the warehouse type, order kind and
 * texts of either side.
 */
import type { ConsignSettlementLine } from '@/api/scm/consignment'
import type { StockRow } from '@/api/wms/stock'
import { WarehouseType } from '@/enums'
import { translate } from '@/utils/i18n'
import { calcAvailableQty, formatQty, splitSerials } from '@/utils/wms/helpers'

export const SETTLE_PERM = 'scm:consign:settle'

/** What tells the two kinds of consignment apart; texts are message keys. */
export const MODES = {
  customer: {
    warehouseType: WarehouseType.CONSIGN_OUT,
    orderKind: 'sales',
    warehouse: 'scm.consign.customerWarehouse',
    qty: 'scm.consign.soldQty',
    price: 'scm.consign.pricePriceList',
    order: 'scm.consign.salesOrder',
    settle: 'scm.consign.settleSold',
    tip: 'scm.consign.customerTip',
  },
  supplier: {
    warehouseType: WarehouseType.CONSIGN_IN,
    orderKind: 'purchase',
    warehouse: 'scm.consign.supplierWarehouse',
    qty: 'scm.consign.usedQty',
    price: 'scm.consign.priceSupply',
    order: 'scm.consign.purchaseOrder',
    settle: 'scm.consign.settleUsed',
    tip: 'scm.consign.supplierTip',
  },
} as const

export type ConsignMode = keyof typeof MODES

export interface SettleLine extends StockRow {
  key: string
  available: number
  settleQty?: number | null
  price?: number | null
  taxRate?: number | null
  serialNos?: string
}

/**
 * Rows without available stock are left out, as nothing of them could be settled.
 */
export const toSettleLines = (stock: readonly StockRow[]): SettleLine[] =>
  stock
    .map((row) => ({ ...row, key: `stock-${row.id}`, available: calcAvailableQty(row) }))
    .filter(({ available }) => available > 0)

/** What was entered stays with its line, also where others have taken the stock away. */
export function withEntries(fresh: SettleLine[], shown: SettleLine[]): SettleLine[] {
  // Lines are matched by the id of their stock row. Those still in this map after the loop are no
  // longer in stock.
  const known = new Map(shown.map((line) => [line.id, line]))
  const lines = fresh.map((line) => {
    // Entries come from the shown line, everything else, above all available, from the fresh one.
    // A row that wasn't shown before keeps its own values.
    const { settleQty, price, taxRate, serialNos } = known.get(line.id) ?? line
    known.delete(line.id)
    return { ...line, settleQty, price, taxRate, serialNos }
  })
  // A vanished line without entries disappears. One with entries stays with nothing available, so
  // that lineFault reports it: 3 entered against 0 is over stock.
  return [...lines, ...[...known.values()].filter(isEntered).map((line) => ({ ...line, available: 0 }))]
}

/** Serial numbers without a quantity count, so that nobody takes them for settled. */
export const isEntered = ({ settleQty, serialNos }: SettleLine): boolean =>
  Number(settleQty) > 0 || splitSerials(serialNos).length > 0

/**
 * Answers the first fault as a message, or undefined for a line that can be settled. An empty or
 * zero quantity is reported first, so the later checks have a number to compare.
 */
export function lineFault({
  materialCode: code,
  settleQty,
  available,
  serialEnabled,
  serialNos,
}: SettleLine): string | undefined {
  if (!settleQty) return translate('scm.consign.needQty', { code })
  if (settleQty > available) return translate('scm.consign.overStock', { code })
  // The count must match exactly: a quantity of 3 needs three serial numbers, and neither two nor
  // four will do.
  const lacksSerials = serialEnabled === 1 && splitSerials(serialNos).length !== settleQty
  return lacksSerials ? translate('scm.consign.needSerials', { code, n: formatQty(settleQty) }) : undefined
}

/**
 * Expects a line that lineFault has passed, since settleQty is asserted and not checked. A price
 * of 0 is kept, while an empty one goes out as null. Serial numbers are sent only for a material
 * that tracks them, even if some were entered.
 */
export const toSettlementLine = (line: SettleLine): ConsignSettlementLine => ({
  materialId: line.materialId,
  qty: line.settleQty!,
  price: line.price ?? null,
  taxRate: line.taxRate ?? null,
  locationId: line.locationId || null,
  batchNo: line.batchNo || null,
  serialNos: (line.serialEnabled === 1 && line.serialNos) || null,
})
