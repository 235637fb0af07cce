import type { PromotionGift } from '@/api/scm/promotion'
import type { StockRow } from '@/api/wms/stock'
import { stockAt } from '@/composables/wms/stockAt'
import { isPastDay } from '@/utils/date'
import { round4, sumBy } from '@/utils/number'
import { stockSlotOptions } from '@/utils/scm/stockSlots'
import { newTradeLine, type TradeFormLine } from './tradeForm'

/** One gift per material. */
export function mergeGifts(gifts: readonly PromotionGift[]): PromotionGift[] {
  const merged = new Map<number, PromotionGift>()
  for (const gift of gifts) {
    const first = merged.get(gift.materialId)
    merged.set(gift.materialId, { ...(first ?? gift), qty: round4((first?.qty ?? 0) + Number(gift.qty)) })
  }
  return [...merged.values()]
}

export const linesOfGift = (
  lines: readonly TradeFormLine[],
  { materialId }: { materialId?: number | null },
) => lines.filter((line) => line.gift && line.materialId === materialId)

/** However the user has split or placed them, the lines add up to the gift. */
export const isCovered = (lines: readonly TradeFormLine[], gift: PromotionGift): boolean =>
  sumBy(linesOfGift(lines, gift), 'qty', round4) === gift.qty

/** Takes the gift from what expires first; what the stock can't cover is left to the user, like serial numbers. */
export async function allocateGift(
  gift: PromotionGift,
  warehouseId?: number | null,
): Promise<TradeFormLine[]> {
  const giftLine = (values: Partial<TradeFormLine>) =>
    newTradeLine({
      ...gift,
      gift: true,
      giftQty: gift.qty,
      materialLabel: gift.materialName,
      price: 0,
      ...values,
    })
  const stock = warehouseId && gift.serialEnabled !== 1 ? await usableStock(warehouseId, gift.materialId) : []
  const lines: TradeFormLine[] = []
  let left = gift.qty
  for (const { value, slot } of stockSlotOptions(stock)) {
    const qty = Math.min(left, slot.qty)
    if (qty <= 0) continue
    const { locationId, batchNo, label } = slot
    lines.push(giftLine({ qty, slot: value, slotLabel: label, locationId, batchNo, available: slot.qty }))
    left = round4(left - qty)
  }
  return left > 0 ? [...lines, giftLine({ qty: left })] : lines
}

async function usableStock(warehouseId: number, materialId: number): Promise<StockRow[]> {
  // The failure has been shown; the user places the gift.
  const stock = await stockAt({ warehouseId, materialId }).catch(() => undefined)
  return stock?.filter(({ expiryDate }) => !isPastDay(expiryDate)) ?? []
}
