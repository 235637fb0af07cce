// The lines of an order and their amounts: as they are placed, as they are carried out and as they are changed.
import type { OrderLine, OrderLinePayload } from '../../../src/api/scm/order.ts'
import type { OrderChangePayload } from '../../../src/api/scm/orderChange.ts'
import type { LineMaterial, LineTracking } from '../../../src/api/scm/recordTypes.ts'
import { openPrice } from '../../../src/utils/scm/openPart.ts'
import { Refusal } from '../../answers.ts'
import { materialText } from '../../books/stockTables.ts'
import { isDate } from '../../clock.ts'
import { round2, round4, spread, sumOf } from '../../money.ts'
import { defineState, type Database } from '../../state.ts'
import { materials } from '../wms/catalogue.ts'

export type StoredLine = Omit<OrderLine, keyof LineMaterial | keyof LineTracking> & {
  materialId: number
  discountShare: number
  doneAmount: number
  doneShare: number
}

export type LineInput = Partial<OrderLinePayload & Pick<OrderLine, 'gift' | 'promotionName'>> &
  Pick<OrderLinePayload, 'materialId' | 'qty'>

const lineIds = defineState(() => ({ last: 0 }))

/** As approvers read it. */
export function lineText(
  db: Database,
  line: { materialId: number; qty?: number | null; price: number },
  currency = 'CNY',
): string {
  const { unit } = db(materials).get(line.materialId)
  const qty = line.qty ? ` × ${line.qty} ${unit ?? ''}`.trimEnd() : ''
  return `${materialText(db, line.materialId)}${qty}，单价 ${priceText(line.price, currency)}`
}

export const priceText = (price: number, currency: string): string =>
  currency === 'CNY' ? String(price) : `${currency} ${price}`

/** Still to be received or shipped. */
export const openQty = (line: StoredLine): number => Math.max(0, round4(line.qty - executedQty(line)))

/** Done and not to be done again; `doneAmount` and `doneShare` are of this quantity. */
export const executedQty = (line: StoredLine): number => round4(line.doneQty - line.replenishQty)

/** What came back for a refund is done, but counts as not supplied. */
export const suppliedQty = (line: StoredLine): number => round4(line.doneQty - line.returnQty)

interface Discounted {
  items: StoredLine[]
  wholeDiscount: number | null
}

/** The whole discount alone: a line's share has those of the rebate and of reductions in it, too. */
export const wholeShares = ({ items, wholeDiscount }: Discounted): number[] =>
  spread(
    wholeDiscount ?? 0,
    items.map(({ discountShare }) => discountShare),
  )

/** For a contract, which knows one price a line: the agreed one where it gives the amount. */
export const averagePrice = ({ qty, price, origPrice }: StoredLine, amount: number): number =>
  [origPrice, price].find((agreed) => agreed != null && round2(qty * agreed) === amount) ??
  round4(amount / qty)

export const includedTax = (amount: number, taxRate: number): number =>
  round2((amount * taxRate) / (100 + taxRate))

type OfMaterial = Pick<StoredLine, 'materialId'>

/** What is new must be on; a draft keeps what it had before that was switched off, until somebody submits it. */
export function expectOn(db: Database, lines: OfMaterial[], before: OfMaterial[] = []): void {
  for (const { materialId } of lines) {
    const { code, name, status } = db(materials).get(materialId)
    if (status !== 1 && !before.some((line) => line.materialId === materialId))
      throw new Refusal(`物料 ${code} ${name} 已停用`, `${code} ${name} is disabled`)
  }
}

export function newLine(db: Database, input: LineInput & { price: number }): StoredLine {
  const { materialId, qty, price, taxRate = 13, deliveryDate = null } = input
  const { code, isTemplate, units } = db(materials).get(materialId)
  if (isTemplate) throw new Refusal(`物料 ${code} 不能下单`, `${code} cannot be ordered`)
  checkTerms(db, { materialId, qty, price, taxRate, deliveryDate })
  const { unitName = null } = input
  const unitRatio = unitName
    ? input.unitRatio || units.find(({ unit }) => unit === unitName)?.ratio || null
    : null
  return {
    id: (db(lineIds).last += 1),
    materialId,
    contractItemId: input.contractItemId ?? null,
    salesContractItemId: input.salesContractItemId ?? null,
    qty: round4(qty),
    price: round4(price),
    origPrice: null,
    amount: round2(round4(qty) * round4(price)),
    unitName: unitRatio ? unitName : null,
    unitRatio,
    taxRate,
    deliveryDate,
    remark: input.remark ?? null,
    gift: input.gift ?? false,
    promotionName: input.promotionName ?? null,
    discountShare: 0,
    doneQty: 0,
    returnQty: 0,
    replenishQty: 0,
    doneAmount: 0,
    doneShare: 0,
  }
}

type Terms = Pick<StoredLine, 'materialId' | 'qty' | 'price' | 'taxRate' | 'deliveryDate'> &
  Partial<Pick<StoredLine, 'doneQty'>>

function checkTerms(db: Database, { materialId, qty, price, taxRate, deliveryDate, doneQty }: Terms): void {
  const { code, serialEnabled } = db(materials).get(materialId)
  // What has all come back stays as a line without a quantity, since its documents name it.
  if (!Number.isFinite(qty) || qty < 0 || (!qty && !doneQty)) {
    throw new Refusal(`${code} 的数量必须大于 0`, `The quantity of ${code} must be above 0`)
  }
  if (serialEnabled && !Number.isInteger(qty)) {
    throw new Refusal(`${code} 按序列号管理，数量必须是整数`, `${code} is ordered in whole pieces`)
  }
  if (!Number.isFinite(price) || price < 0 || !(taxRate >= 0 && taxRate <= 100)) {
    throw new Refusal(`${code} 的单价或税率无效`, `The price or tax rate of ${code} is not valid`)
  }
  if (deliveryDate && !isDate(deliveryDate)) {
    throw new Refusal(`${code} 的交货日期无效`, `The delivery date of ${code} is not valid`)
  }
}

/** A promotion by percent, which goes on with the price when that changes. */
export function lowerPrice(line: StoredLine, amount: number): void {
  if (!amount) return
  line.origPrice = line.price
  line.amount = round2(line.amount - amount)
  line.price = round4(line.amount / line.qty)
}

const openGross = (line: StoredLine) =>
  round2(line.amount + line.discountShare - line.doneAmount - line.doneShare)

/** Takes a sum off what is open, in place of the one before. The price follows, and the one that was entered is kept. */
export function takeOff(line: StoredLine, share: number): void {
  if (share === round2(line.discountShare - line.doneShare)) return
  const [gross, price, open] = [openGross(line), openPrice(line), openQty(line)]
  line.discountShare = round2(line.doneShare + share)
  line.amount = round2(line.doneAmount + gross - share)
  line.origPrice ??= price
  line.price = share ? round4((gross - share) / open) : price
  if (line.price === line.origPrice) line.origPrice = null
}

function expectDiscount(wholeDiscount: number, least: number, most: number): void {
  if (!(wholeDiscount >= least)) {
    throw new Refusal(`整单优惠不能小于 ${least}`, `The order discount cannot be less than ${least}`)
  }
  if (wholeDiscount > most) {
    throw new Refusal('整单优惠不能超过订单金额', 'The order discount cannot exceed the order amount')
  }
}

/** Of a new order, by what its lines cost after promotions and the rebate. */
export function takeWholeDiscount(lines: StoredLine[], wholeDiscount: number): void {
  const amounts = lines.map(({ amount }) => amount)
  expectDiscount(wholeDiscount, 0, sumOf(amounts, Number))
  const shares = spread(wholeDiscount, amounts)
  lines.forEach((line, index) => takeOff(line, round2(line.discountShare + shares[index]!)))
}

/**
 * What has been carried out keeps its share of the discount, the rebate and the reductions; the rest goes to the open quantities
 * by their amounts, as far as these pay for it.
 */
function shareAgain(lines: StoredLine[], wholeDiscount: number, others: number): void {
  const gross = lines.map(openGross)
  const [open, used] = [sumOf(gross, Number), sumOf(lines, ({ doneShare }) => doneShare)]
  expectDiscount(wholeDiscount, Math.max(0, round2(used - others)), round2(used + open))
  const shares = spread(Math.min(open, round2(wholeDiscount + others - used)), gross)
  lines.forEach((line, index) => takeOff(line, shares[index]!))
}

/** The rebate and the reductions, in the order's currency. */
export const otherDiscounts = ({ items, wholeDiscount }: Discounted): number =>
  round2(sumOf(items, ({ discountShare }) => discountShare) - (wholeDiscount ?? 0))

export type Revision = Pick<OrderChangePayload, 'lines' | 'wholeDiscount'>

/** The lines as a change would leave them; the order's own stay as they are. */
export function revisedLines(db: Database, order: Discounted, revision: Revision): StoredLine[] {
  let lines = order.items.map((line) => ({ ...line }))
  for (const change of revision.lines) {
    if (change.action === 'ADD') {
      expectOn(db, [change])
      lines.push(newLine(db, change))
      continue
    }
    const line = lines.find(({ id }) => id === change.orderItemId)
    if (!line) throw new Refusal('订单明细不存在', 'The order has no such line')
    if (change.action === 'MODIFY') modify(db, line, change)
    else if (line.doneQty || line.returnQty) {
      throw new Refusal('已执行的明细不能删除', 'A line that has been carried out cannot be removed')
    } else lines = lines.filter((each) => each !== line)
  }
  if (!lines.length) throw new Refusal('不能删除全部明细，请改为关闭订单', 'Close the order instead')
  const wholeDiscount = revision.wholeDiscount ?? order.wholeDiscount ?? 0
  const worth = (items: StoredLine[]) =>
    items.map(({ id, amount, discountShare }) => [id, amount, discountShare]).join()
  if (wholeDiscount !== (order.wholeDiscount ?? 0) || worth(lines) !== worth(order.items))
    shareAgain(lines, wholeDiscount, otherDiscounts(order))
  return lines
}

/** The new price is the one before discounts that were taken off as a sum, and holds for the open quantity. */
function modify(db: Database, line: StoredLine, { qty, price, deliveryDate }: Terms): void {
  checkTerms(db, { ...line, qty, price, deliveryDate })
  const least = executedQty(line)
  if (qty < least) {
    const { code } = db(materials).get(line.materialId)
    throw new Refusal(`${code} 的数量不能小于已完成数量 ${least}`, `${least} of ${code} are done already`)
  }
  line.deliveryDate = deliveryDate
  const oldPrice = openPrice(line)
  if (qty === line.qty && price === oldPrice) return
  const open = round4(qty - least)
  const entered = oldPrice ? round4((price * (line.origPrice ?? oldPrice)) / oldPrice) : price
  const amount = round2(line.doneAmount + round2(open * price))
  Object.assign(line, { qty, amount, discountShare: line.doneShare })
  if (open) Object.assign(line, { price, origPrice: entered === price ? null : entered })
}
