/*
 * Prepares the receipt of a shipping notice and turns what was entered into the request.
 * toReceiptFields fills in the lines as if everything shipped had arrived, and toReceipt keeps
 * just what the server needs of them.
 */
import type { Asn, AsnReceipt } from '@/api/scm/asn'
import { getTodayDate } from '@/utils/date'
import { materialText } from '@/utils/wms/helpers'

export interface ReceiptLine {
  key: string
  asnItemId: number
  label: string
  unit: string | null | undefined
  batchNo: string
  /** The supplier's batch stands; without one the receiver may have to enter it. */
  hasSupplierBatch: boolean
  needsBatch: boolean
  shippedQty: number
  /**
   * Starts at shippedQty; null while the input is empty.
   */
  qty: number | null
  locationId: number | null
}

export interface ReceiptFields {
  asnNo: string
  warehouseId: number | null
  bizDate: string
  lines: ReceiptLine[]
}

/**
 * A batch number of blanks counts as none: it leaves batchNo empty and hasSupplierBatch false.
 */
export const toReceiptFields = ({ asnNo, warehouseId, items }: Asn): ReceiptFields => ({
  asnNo,
  warehouseId,
  bizDate: getTodayDate(),
  lines: items.map((line) => ({
    key: String(line.id),
    asnItemId: line.id,
    label: materialText(line),
    unit: line.unit,
    batchNo: line.batchNo?.trim() ?? '',
    hasSupplierBatch: Boolean(line.batchNo?.trim()),
    needsBatch: line.batchEnabled === 1,
    shippedQty: Number(line.qty),
    qty: Number(line.qty),
    locationId: null,
  })),
})

/**
 * A warehouse must have been chosen before the call, since the assertion checks nothing at run
 * time. A cleared quantity is sent as 0 and a blank batch number as null.
 */
export const toReceipt = ({ warehouseId, bizDate, lines }: ReceiptFields): AsnReceipt => ({
  warehouseId: warehouseId!,
  bizDate,
  lines: lines.map(({ asnItemId, qty, locationId, batchNo }) => ({
    asnItemId,
    qty: qty ?? 0,
    locationId: locationId ?? null,
    batchNo: batchNo.trim() || null,
  })),
})
