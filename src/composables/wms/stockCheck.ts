import type { StockCheckLine, StockCheckLinePayload } from '@/api/wms/check'
import { round2, round4, toNumber } from '@/utils/number'

type Counted = Pick<StockCheckLine, 'actualQty' | 'bookQty'>

export const isFrozen = ({ freeze }: { freeze?: boolean | number | null }): boolean =>
  freeze === true || freeze === 1

/** Names a line across saves, which give it a new id. */
export const slotKey = (line: Partial<StockCheckLinePayload>): string =>
  `${line.locationId || 0}|${line.materialId}|${line.batchNo || ''}`

/** Null for a line that is not counted. */
export const countDifference = ({ actualQty, bookQty }: Counted): number | null =>
  actualQty == null ? null : round4(Number(actualQty) - toNumber(bookQty))

/** What the difference will be worth, as long as it isn't booked. */
export function estimateDiffAmount(
  line: Counted & Pick<StockCheckLine, 'avgCost' | 'costPrice'>,
): number | null {
  const difference = countDifference(line)
  if (!difference || line.avgCost == null) return null
  return round2(difference * (difference > 0 ? (line.costPrice ?? line.avgCost) : line.avgCost))
}

export const toLinePayload = (line: Partial<StockCheckLinePayload>): StockCheckLinePayload => ({
  materialId: line.materialId!,
  locationId: line.locationId || null,
  batchNo: line.batchNo || null,
  actualQty: line.actualQty ?? null,
  serialNos: line.serialNos || null,
  remark: line.remark || null,
  costPrice: line.costPrice ?? null,
})
