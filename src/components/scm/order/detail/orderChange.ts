import type { Order, OrderLine } from '@/api/scm/order'
import type { OrderChangeLinePayload, OrderChangePayload } from '@/api/scm/orderChange'
import { OrderChangeAction } from '@/enums'
import { translate } from '@/utils/i18n'
import { round2, round4, sumBy, toNumber } from '@/utils/number'
import { calcLineAmount } from '@/utils/scm/lines'
import { formatQty } from '@/utils/wms/helpers'

const { ADD, MODIFY, REMOVE } = OrderChangeAction

export interface EditedLine extends OrderLine {
  key: string
  /** The price before the line's share of the whole discount. */
  grossPrice: number
  newQty: number | null
  newPrice: number | null
  newDeliveryDate: string | null
  remove: boolean
}

export interface AddedLine {
  key: string
  materialId?: number | null
  materialLabel?: string
  unit?: string
  qty?: number | null
  price?: number | null
  taxRate: number | null
  deliveryDate?: string | null
}

export interface ChangeForm {
  reason: string
  wholeDiscount: number | null
  oldWholeDiscount: number
  lines: EditedLine[]
  added: AddedLine[]
}

export function toChangeForm(order?: Pick<Order, 'items' | 'wholeDiscount'>): ChangeForm {
  const wholeDiscount = toNumber(order?.wholeDiscount)
  const lines = (order?.items ?? []).map((line): EditedLine => {
    const qty = toNumber(line.qty)
    const grossPrice = priceBeforeDiscount(line)
    const terms = { newQty: qty, newPrice: grossPrice, newDeliveryDate: line.deliveryDate || null }
    return { ...line, ...terms, qty, grossPrice, key: `item-${line.id}`, remove: false }
  })
  return { reason: '', wholeDiscount, oldWholeDiscount: wholeDiscount, lines, added: [] }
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

const isRepriced = (line: EditedLine) => line.newQty !== line.qty || line.newPrice !== line.grossPrice

export function actionOf(line: EditedLine): OrderChangeAction | undefined {
  if (line.remove) return REMOVE
  return isRepriced(line) || (line.newDeliveryDate || null) !== (line.deliveryDate || null)
    ? MODIFY
    : undefined
}

const isDiscountChanged = (form: ChangeForm) =>
  round2(toNumber(form.wholeDiscount)) !== round2(form.oldWholeDiscount)

/** Prices are then edited as they are before the discount. */
export const hasDiscount = ({ wholeDiscount, oldWholeDiscount, lines }: ChangeForm): boolean =>
  Boolean(toNumber(wholeDiscount) || oldWholeDiscount || lines.some((line) => toNumber(line.discountShare)))

/** What has been carried out keeps its amount; only the open quantity gets the new price. */
export function estimateTotal(form: ChangeForm): number {
  const { lines, added } = form
  const isSame =
    !isDiscountChanged(form) && !added.length && !lines.some((line) => line.remove || isRepriced(line))
  if (isSame) return sumBy(lines, 'amount')

  const discounted = hasDiscount(form)
  function grossAmount(line: EditedLine): number {
    if (line.remove) return 0
    const open = Math.max(0, round4(toNumber(line.newQty) - leastQty(line)))
    if (!isRepriced(line) && (!discounted || !open))
      return toNumber(line.amount) + toNumber(line.discountShare)
    return toNumber(line.doneAmount) + toNumber(line.doneShare) + calcLineAmount(open, line.newPrice)
  }
  const addedAmount = sumBy(added, ({ qty, price }) => calcLineAmount(qty, price))
  return round2(sumBy(lines, grossAmount) + addedAmount - toNumber(form.wholeDiscount))
}

/** The first thing that keeps the change from being sent. */
export function changeFault(form: ChangeForm): string | undefined {
  const { reason, lines, added } = form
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
  if (!lines.some(actionOf) && !isDiscountChanged(form)) return translate('scm.orderChange.noChange')
  return lines.every(({ remove }) => remove) ? translate('scm.orderChange.cannotRemoveAll') : undefined
}

export function toChangePayload(form: ChangeForm): OrderChangePayload {
  const edited = form.lines.filter(actionOf).map((line): OrderChangeLinePayload => {
    const { id: orderItemId, materialId, taxRate, newQty, newPrice, newDeliveryDate } = line
    if (line.remove) return { action: REMOVE, orderItemId }
    const terms = { qty: newQty!, price: newPrice!, deliveryDate: newDeliveryDate || null }
    return { action: MODIFY, orderItemId, materialId, taxRate, ...terms }
  })
  const added = form.added.map(({ materialId, qty, price, taxRate, deliveryDate }) => ({
    action: ADD,
    materialId: materialId!,
    qty: qty!,
    price: price!,
    taxRate: taxRate ?? 0,
    deliveryDate: deliveryDate || null,
  }))
  return {
    reason: form.reason.trim(),
    lines: [...edited, ...added],
    wholeDiscount: isDiscountChanged(form) ? toNumber(form.wholeDiscount) : null,
  }
}
