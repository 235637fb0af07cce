import type { PriceSource } from '../../enums.ts'
import { formatMoney, round2, round4, toNumber } from '../number.ts'
import { isSameContent } from '../sameContent.ts'

export const USUAL_TAX_RATE = 13

type Decimal = number | string | null | undefined

/** A line of a receipt, delivery or return while it is being entered. */
export interface TradeLine {
  materialId?: number | null
  materialLabel?: string
  unit?: string
  batchEnabled: number
  serialEnabled: number
  /** In the base unit. */
  qty?: number | null
  /** Tax included. */
  price?: number | null
  taxRate: number | null
  /** Of a price that was looked up. */
  priceSource?: PriceSource | null
  /** Null for the document's own warehouse. */
  warehouseId: number | null
  locationId: number | null
  batchNo?: string
  /** The key of the stock slot that the goods are taken from. */
  slot?: string
  slotLabel?: string
  available?: number
  /** Joined by commas. */
  serialNos?: string
}

export function createTradeLine(): TradeLine {
  return {
    materialId: undefined,
    materialLabel: undefined,
    unit: undefined,
    batchEnabled: 0,
    serialEnabled: 0,
    qty: undefined,
    price: null,
    taxRate: USUAL_TAX_RATE,
    priceSource: null,
    warehouseId: null,
    locationId: null,
    batchNo: undefined,
    slot: undefined,
    slotLabel: undefined,
    available: undefined,
    serialNos: undefined,
  }
}

interface OrderedLine {
  orderItemId?: number | null
  /** What may still be delivered or returned of the order's line. */
  limit?: number
}

/**
 * What was entered stays in the lines. The given fields, which tell what the order has for them, become those of now; answers
 * whether these are as they were.
 */
export function showOpenLines<Line extends OrderedLine>(
  lines: readonly Line[],
  now: readonly Line[],
  fields: readonly (keyof Line)[],
): boolean {
  const open = new Map(now.map((line) => [line.orderItemId, line]))
  let isAsBefore = true
  for (const line of lines.filter(({ orderItemId }) => orderItemId)) {
    const fresh = open.get(line.orderItemId) ?? { ...line, limit: 0 }
    for (const field of fields) {
      if (isSameContent(line[field], fresh[field])) continue
      line[field] = fresh[field]
      isAsBefore = false
    }
  }
  return isAsBefore
}

/** Without a currency symbol. */
export function formatAmount(amount: Decimal): string {
  return formatMoney(amount)
}

/** Tax included, as the price is. */
export function calcLineAmount(qty: Decimal, price: Decimal): number {
  return round2(toNumber(qty) * toNumber(price))
}

/** What a part of a document's line is worth: with its discounts in it, the line's price has too few decimals to tell. */
export function calcPartAmount(line: { qty: Decimal; amount: Decimal }, qty: Decimal): number {
  const whole = toNumber(line.qty)
  return whole ? round2((toNumber(line.amount) * toNumber(qty)) / whole) : 0
}

export function calcIncludedTax(amount: number, taxRate: Decimal): number {
  const rate = toNumber(taxRate)
  return round2((amount * rate) / (100 + rate))
}

/** The price of the highest tier that the quantity reaches, in whatever order the tiers have come. */
export function tierPrice(
  { price, tiers }: { price: Decimal; tiers?: readonly { minQty: Decimal; price: Decimal }[] | null },
  qty: number,
): number {
  const reached = (tiers ?? []).filter((tier) => tier.price != null && toNumber(tier.minQty) <= qty)
  const [highest] = reached.toSorted((a, b) => toNumber(b.minQty) - toNumber(a.minQty))
  return toNumber(highest?.price ?? price)
}

/** What the receiver has kept, and so the most that can go back. */
export function calcNetDoneQty({ doneQty, returnQty }: { doneQty?: Decimal; returnQty?: Decimal }): number {
  return round4(toNumber(doneQty) - toNumber(returnQty))
}

/** What is still to be received or shipped: a return opens its quantity again only when it is to be replaced. */
export function calcOpenQty(line: {
  qty: number | string
  doneQty?: Decimal
  replenishQty?: Decimal
}): number {
  return Math.max(0, round4(toNumber(line.qty) - toNumber(line.doneQty) + toNumber(line.replenishQty)))
}

/** In the order in which the shelves are walked. */
export const inWalkingOrder = <Pick extends { locationCode?: string | null; deliveryItemId: number }>(
  picks: Pick[],
): Pick[] =>
  picks.toSorted(
    (a, b) =>
      (a.locationCode ?? '').localeCompare(b.locationCode ?? '') || a.deliveryItemId - b.deliveryItemId,
  )
