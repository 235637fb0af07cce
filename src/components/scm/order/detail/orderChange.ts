import type { Order, OrderLine } from '@/api/scm/order'
import type { OrderChangeLinePayload, OrderChangePayload } from '@/api/scm/orderChange'
import { OrderChangeAction } from '@/enums'
import { translate } from '@/utils/i18n'
import { round2, round4, sumBy, toNumber } from '@/utils/number'
import { calcLineAmount } from '@/utils/scm/lines'
import { formatQty } from '@/utils/wms/helpers'

const { ADD, MODIFY, REMOVE } = OrderChangeAction

/** What has been entered about a line of the order; what is left out stays as it is. */
export interface LineEdit {
  newQty?: number | null
  newPrice?: number | null
  newDeliveryDate?: string | null
  remove?: boolean
}

/** A line as the order has it now, with what has been entered. */
export interface EditedLine extends OrderLine, Required<LineEdit> {
  /** The price before the line's share of the whole discount. */
  grossPrice: number
}

export interface AddedLine {
  key: string
  materialId?: number | null
  materialLabel?: string
  unit?: string
  serialEnabled?: number
  qty?: number | null
  price?: number | null
  taxRate: number | null
  deliveryDate?: string | null
}

export interface ChangeForm {
  reason: string
  wholeDiscount: number | null
  /** By the ids of the order's lines. */
  edits: Record<number, LineEdit>
  added: AddedLine[]
}

export interface EditedOrder extends ChangeForm {
  oldWholeDiscount: number
  lines: EditedLine[]
}

type ChangedOrder = Pick<Order, 'items' | 'wholeDiscount'>

export const toChangeForm = (order?: ChangedOrder): ChangeForm => ({
  reason: '',
  wholeDiscount: toNumber(order?.wholeDiscount),
  edits: Object.fromEntries((order?.items ?? []).map(({ id }) => [id, {}])),
  added: [],
})

export const editedOrder = ({ items, wholeDiscount }: ChangedOrder, form: ChangeForm): EditedOrder => ({
  ...form,
  oldWholeDiscount: toNumber(wholeDiscount),
  lines: items.map((line) => editedLine(line, form.edits[line.id])),
})

export function editedLine(line: OrderLine, edit?: LineEdit): EditedLine {
  const qty = toNumber(line.qty)
  const grossPrice = priceBeforeDiscount(line)
  const terms = { newQty: qty, newPrice: grossPrice, newDeliveryDate: line.deliveryDate || null }
  return { ...line, ...terms, qty, grossPrice, remove: false, ...edit }
}

/** The agreed one, unless the amount has something else in it, such as a promotion. */
function priceBeforeDiscount({ qty, price, origPrice, amount, discountShare }: OrderLine): number {
  if (!toNumber(discountShare) || !toNumber(qty)) return toNumber(price)
  const gross = round2(toNumber(amount) + toNumber(discountShare))
  const isAgreed = origPrice != null && calcLineAmount(qty, origPrice) === gross
  return isAgreed ? toNumber(origPrice) : round4(gross / toNumber(qty))
}

/** Done, and not to be done again. */
export const leastQty = ({ doneQty, replenishQty }: OrderLine): number =>
  Math.max(0, round4(toNumber(doneQty) - toNumber(replenishQty)))

export const isRemovable = ({ doneQty, returnQty }: OrderLine): boolean =>
  !toNumber(doneQty) && !toNumber(returnQty)

const isRepriced = (line: EditedLine) =>
  toNumber(line.newQty) !== toNumber(line.qty) || toNumber(line.newPrice) !== toNumber(line.grossPrice)

export function actionOf(line: EditedLine): OrderChangeAction | undefined {
  if (line.remove) return REMOVE
  return isRepriced(line) || (line.newDeliveryDate || null) !== (line.deliveryDate || null)
    ? MODIFY
    : undefined
}

const isDiscountChanged = (change: EditedOrder) =>
  round2(toNumber(change.wholeDiscount)) !== round2(change.oldWholeDiscount)

/** Prices are then edited as they are before the discount. */
export const hasDiscount = ({ wholeDiscount, oldWholeDiscount, lines }: EditedOrder): boolean =>
  Boolean(toNumber(wholeDiscount) || oldWholeDiscount || lines.some((line) => toNumber(line.discountShare)))

/** What has been carried out keeps its amount; only the open quantity gets the new price. */
export function estimateTotal(change: EditedOrder): number {
  const { lines, added } = change
  const isSame =
    !isDiscountChanged(change) && !added.length && !lines.some((line) => line.remove || isRepriced(line))
  if (isSame) return sumBy(lines, 'amount')

  const discounted = hasDiscount(change)
  function grossAmount(line: EditedLine): number {
    if (line.remove) return 0
    const open = Math.max(0, round4(toNumber(line.newQty) - leastQty(line)))
    if (!isRepriced(line) && (!discounted || !open))
      return toNumber(line.amount) + toNumber(line.discountShare)
    return toNumber(line.doneAmount) + toNumber(line.doneShare) + calcLineAmount(open, line.newPrice)
  }
  const addedAmount = sumBy(added, ({ qty, price }) => calcLineAmount(qty, price))
  return round2(sumBy(lines, grossAmount) + addedAmount - toNumber(change.wholeDiscount))
}

/** The first thing that keeps the change from being sent. */
export function changeFault(change: EditedOrder): string | undefined {
  const { reason, lines, added } = change
  if (!reason.trim()) return translate('scm.orderChange.inputReason')
  for (const line of lines.filter((each) => actionOf(each) === MODIFY)) {
    const [code, qty, least] = [line.materialCode, toNumber(line.newQty), leastQty(line)]
    if (qty <= 0) return translate('scm.orderChange.qtyPositive', { code })
    if (qty < least) return translate('scm.orderChange.qtyBelowDone', { code, qty: formatQty(least) })
    if (line.newPrice == null) return translate('scm.orderChange.inputPrice', { code })
  }
  const index = added.findIndex(
    ({ materialId, qty, price }) => !materialId || toNumber(qty) <= 0 || price == null,
  )
  if (index >= 0) return translate('scm.orderChange.incompleteAdd', { n: index + 1 })
  if (added.length) return undefined
  if (!lines.some(actionOf) && !isDiscountChanged(change)) return translate('scm.orderChange.noChange')
  return lines.every(({ remove }) => remove) ? translate('scm.orderChange.cannotRemoveAll') : undefined
}

export function toChangePayload(change: EditedOrder): OrderChangePayload {
  const edited = change.lines.filter(actionOf).map((line): OrderChangeLinePayload => {
    const { id: orderItemId, materialId, taxRate, newQty, newPrice, newDeliveryDate } = line
    if (line.remove) return { action: REMOVE, orderItemId }
    const terms = { qty: newQty!, price: newPrice!, deliveryDate: newDeliveryDate || null }
    return { action: MODIFY, orderItemId, materialId, taxRate, ...terms }
  })
  const added = change.added.map(({ materialId, qty, price, taxRate, deliveryDate }) => ({
    action: ADD,
    materialId: materialId!,
    qty: qty!,
    price: price!,
    taxRate: taxRate ?? 0,
    deliveryDate: deliveryDate || null,
  }))
  return {
    reason: change.reason.trim(),
    lines: [...edited, ...added],
    wholeDiscount: isDiscountChanged(change) ? toNumber(change.wholeDiscount) : null,
  }
}
