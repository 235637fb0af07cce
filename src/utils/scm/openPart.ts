import type { OrderLine } from '../../api/scm/order.ts'
import { round2, round4, toNumber } from '../number.ts'
import { calcLineAmount, calcOpenQty, calcPartAmount } from './lines.ts'

type Figure = number | string | null | undefined

type PartlyDone = Pick<
  OrderLine,
  | 'qty'
  | 'price'
  | 'origPrice'
  | 'amount'
  | 'promotionName'
  | 'discountShare'
  | 'doneQty'
  | 'replenishQty'
  | 'doneAmount'
  | 'doneShare'
>

interface Part {
  qty: number
  amount: number
  /** What was taken off as a sum. */
  share: number
}

/** After a change, what is open has a price of its own. A server may leave out what the rest was worth. */
export function partsOf(line: PartlyDone): Record<'done' | 'open', Part> {
  // More than was ordered may have come.
  const qty = round4(toNumber(line.doneQty) - toNumber(line.replenishQty))
  const ofDone = (whole: Figure, done: Figure) =>
    done == null ? calcPartAmount({ qty: line.qty, amount: whole }, qty) : toNumber(done)
  const amount = ofDone(line.amount, line.doneAmount)
  const share = ofDone(line.discountShare, line.doneShare)
  const open = {
    qty: calcOpenQty(line),
    amount: round2(toNumber(line.amount) - amount),
    share: round2(toNumber(line.discountShare) - share),
  }
  return { done: { qty, amount, share }, open }
}

/** The agreed price that gives the amount, but for cents that went to other parts of the line; else that of one piece. */
export function priceGiving({ qty, amount }: Omit<Part, 'share'>, ...agreed: Figure[]): number {
  const isGiving = (price: Figure) =>
    price != null && Math.abs(round2(calcLineAmount(qty, price) - amount)) <= 0.02
  return toNumber(agreed.find(isGiving) ?? round4(amount / qty))
}

/** What the open quantity costs before the discounts that are taken off as a sum; where nothing is open, the last such price. */
export function openPrice(line: PartlyDone): number {
  const { price, origPrice, promotionName } = line
  const { open } = partsOf(line)
  if (open.qty) {
    const agreed = open.share ? [origPrice, price] : [price, origPrice]
    return priceGiving({ qty: open.qty, amount: round2(open.amount + open.share) }, ...agreed)
  }
  // A promotion by percent isn't such a discount.
  if (origPrice != null && !promotionName) return toNumber(origPrice)
  if (!toNumber(line.discountShare)) return toNumber(price)
  const amount = round2(toNumber(line.amount) + toNumber(line.discountShare))
  return priceGiving({ qty: toNumber(line.qty), amount }, origPrice)
}
