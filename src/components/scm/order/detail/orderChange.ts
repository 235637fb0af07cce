import type { Order, OrderLine } from '@/api/scm/order'
import type { OrderChangeLinePayload, OrderChangePayload } from '@/api/scm/orderChange'
import { OrderChangeAction } from '@/enums'
import { translate } from '@/utils/i18n'
import { round2, round4, sumBy, toNumber } from '@/utils/number'
import { calcLineAmount } from '@/utils/scm/lines'
import { openPrice, partsOf } from '@/utils/scm/openPart'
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
  /** The price of what is open, before the line's share of the discounts. */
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
  /** Until somebody types it, it is the order's, or as much of that as the changed order still takes. */
  wholeDiscount?: number | null
  /** By the ids of the order's lines. */
  edits: Record<number, LineEdit>
  added: AddedLine[]
}

export interface EditedOrder extends ChangeForm {
  wholeDiscount: number | null
  oldWholeDiscount: number
  lines: EditedLine[]
}

type ChangedOrder = Pick<Order, 'items' | 'wholeDiscount'>

export const toChangeForm = (order?: ChangedOrder): ChangeForm => ({
  reason: '',
  edits: Object.fromEntries((order?.items ?? []).map(({ id }) => [id, {}])),
  added: [],
})

export function editedOrder({ items, wholeDiscount }: ChangedOrder, form: ChangeForm): EditedOrder {
  const lines = items.map((line) => editedLine(line, form.edits[line.id]))
  const oldWholeDiscount = toNumber(wholeDiscount)
  const excess = round2(sumBy(lines, 'discountShare') - mostDiscount({ ...form, lines }))
  const fitting = excess > 0 ? Math.max(0, round2(oldWholeDiscount - excess)) : oldWholeDiscount
  const { wholeDiscount: typed } = form
  return { ...form, lines, oldWholeDiscount, wholeDiscount: typed === undefined ? fitting : typed }
}

export function editedLine(line: OrderLine, edit?: LineEdit): EditedLine {
  const qty = toNumber(line.qty)
  const grossPrice = openPrice(line)
  const terms = { newQty: qty, newPrice: grossPrice, newDeliveryDate: line.deliveryDate || null }
  return { ...line, ...terms, qty, grossPrice, remove: false, ...edit }
}

/** Done, and not to be done again. */
export const leastQty = (line: OrderLine): number => Math.max(0, partsOf(line).done.qty)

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

/** Only the open quantity gets the new price. */
function openAmount(line: EditedLine): number {
  const { amount, share } = partsOf(line).open
  if (!isRepriced(line)) return amount + share
  return calcLineAmount(Math.max(0, round4(toNumber(line.newQty) - leastQty(line))), line.newPrice)
}

/** Before discounts that are taken off as a sum. */
export function grossAmount(line: EditedLine): number {
  const { amount, share } = partsOf(line).done
  return round2(amount + share + openAmount(line))
}

const keptLines = ({ lines }: Pick<EditedOrder, 'lines'>) => lines.filter(({ remove }) => !remove)

const addedAmount = ({ added }: Pick<EditedOrder, 'added'>) =>
  sumBy(added, ({ qty, price }) => calcLineAmount(qty, price))

/** What has been carried out keeps its discounts, and what is open can't cost less than nothing. */
const mostDiscount = (change: Pick<EditedOrder, 'lines' | 'added'>): number =>
  sumBy(keptLines(change), (line) => partsOf(line).done.share + Math.max(0, openAmount(line))) +
  addedAmount(change)

/** What was taken off as a sum, be it a discount, a rebate or a promotion, stays that sum as long as there is enough to pay. */
export function estimateTotal(change: EditedOrder): number {
  const { lines, oldWholeDiscount } = change
  const wholeDiscount = toNumber(change.wholeDiscount)
  const discount = sumBy(lines, 'discountShare') + wholeDiscount - oldWholeDiscount
  const taken = Math.min(discount, Math.max(wholeDiscount, mostDiscount(change)))
  return round2(sumBy(keptLines(change), grossAmount) + addedAmount(change) - taken)
}

/** The first thing that keeps the change from being sent. */
export function changeFault(change: EditedOrder): string | undefined {
  const { reason, lines, added } = change
  if (!reason.trim()) return translate('scm.orderChange.inputReason')
  for (const line of lines.filter((each) => actionOf(each) === MODIFY)) {
    const [code, qty, least] = [line.materialCode, toNumber(line.newQty), leastQty(line)]
    // What all came back can't be deleted: its documents name it.
    if (line.newQty == null || qty < 0 || (!qty && isRemovable(line)))
      return translate('scm.orderChange.qtyPositive', { code })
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
