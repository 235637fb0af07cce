import type { AxiosRequestConfig } from 'axios'
import { getStockCheckSnapshot, type StockCheckLine, type StockCheckLinePayload } from '@/api/wms/check'
import { listStockSerials } from '@/api/wms/stock'
import { round2, round4, toNumber } from '@/utils/number'
import { splitSerials } from '@/utils/wms/helpers'

type Counted = Partial<Pick<StockCheckLine, 'actualQty' | 'bookQty'>>

export const isFrozen = ({ freeze }: { freeze?: boolean | number | null }): boolean =>
  freeze === true || freeze === 1

/** Names a line across saves, which give it a new id. */
export const slotKey = (line: Partial<StockCheckLinePayload>): string =>
  `${line.locationId || 0}|${line.materialId}|${line.batchNo || ''}`

/** Null for a line that is not counted. */
export const countDifference = ({ actualQty, bookQty }: Counted): number | null =>
  actualQty == null ? null : round4(Number(actualQty) - toNumber(bookQty))

/** A count whose stock has moved since: its difference to the books of now takes that back. */
export type MovedLine = Partial<StockCheckLine> & { bookBefore: number }

/** What is in the books of a warehouse now. A slot without stock isn't listed. */
export async function readBooks(
  warehouseId: number,
  config?: AxiosRequestConfig,
): Promise<(line: Partial<StockCheckLine>) => number> {
  const stock = await getStockCheckSnapshot({ warehouseId }, config)
  const books = new Map(stock.map((line) => [slotKey(line), toNumber(line.bookQty)]))
  return (line) => books.get(slotKey(line)) ?? 0
}

/** Of lines with the books by which they were counted, those that have others now. */
export async function movedSinceCount<Line extends Partial<StockCheckLine>>(
  warehouseId: number,
  lines: readonly Line[],
  config?: AxiosRequestConfig,
): Promise<(Line & MovedLine)[]> {
  const counted = lines.filter(({ actualQty, bookQty }) => actualQty != null && bookQty != null)
  if (!counted.length) return []
  const bookQtyOf = await readBooks(warehouseId, config)
  return counted
    .map((line) => ({ ...line, bookBefore: toNumber(line.bookQty), bookQty: bookQtyOf(line) }))
    .filter(({ bookBefore, bookQty }) => round4(bookQty - bookBefore))
}

/** A count by serial numbers that doesn't name the pieces in stock: its confirmation takes some out and others in. */
export type OtherPieces = Partial<StockCheckLine> & { missing: string[]; extra: string[] }

/** As many pieces may have come as have gone since the count, so the quantities don't tell. Nobody is told of a failure. */
export async function otherPieces(
  warehouseId: number,
  lines: readonly Partial<StockCheckLine>[],
): Promise<OtherPieces[]> {
  const counted = lines.filter(({ serialEnabled, actualQty }) => serialEnabled === 1 && actualQty != null)
  const compared = counted.map(async (line) => {
    const { materialId, locationId, batchNo } = line
    const slot = { warehouseId, materialId, locationId, batchNo }
    const booked = new Set(await listStockSerials(slot, { silent: true }))
    const found = new Set(splitSerials(line.serialNos))
    const missing = [...booked].filter((serial) => !found.has(serial))
    return { ...line, missing, extra: [...found].filter((serial) => !booked.has(serial)) }
  })
  return (await Promise.all(compared)).filter(({ missing, extra }) => missing.length || extra.length)
}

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
