// Quotations are drafted, approved, turned into orders and lost here and nowhere else.
import type {
  QuotationLine,
  QuotationLinePayload,
  QuotationPayload,
  QuotationRow,
} from '../../../src/api/scm/quotation.ts'
import type { QuotationStatus } from '../../../src/enums.ts'
import { madeBy, type Actor } from '../../access.ts'
import { Refusal } from '../../answers.ts'
import { day, isDate, now } from '../../clock.ts'
import { ownedBy } from '../../dataScope.ts'
import { round2, round4, spread, sumOf } from '../../money.ts'
import { nextNo } from '../../numbers.ts'
import { announce, defineSignal } from '../../signals.ts'
import { defineTable, type Database } from '../../state.ts'
import { materials } from '../wms/catalogue.ts'
import { listed, startApproval } from '../workflow/start.ts'
import { expectPartiesOn, placeOrder, type OrderInput, type StoredOrder } from './orderBook.ts'
import { includedTax, lineText } from './orderLines.ts'
import { customers } from './partners.ts'
import { checkPriceLimit, defaultPrice } from './pricing.ts'

/**
 * A stored line is the caller's payload plus what `lineOf` works out, with an `id` that `termsOf`
 * numbers from 1.
 */
type StoredLine = QuotationLinePayload & Pick<QuotationLine, 'id' | 'listPrice' | 'amount'>

export interface StoredQuotation extends Omit<QuotationRow, 'flowInstanceId'> {
  flowInstanceId: number | null
  items: StoredLine[]
}

export const quotations = defineTable<StoredQuotation>()

// A quotation belongs to its creator and to the owner of its customer. A customer that is not
// found gives undefined for the second, so the lookup does not throw.
ownedBy(quotations, ({ createBy, customerId }, db) => [createBy, db(customers).find(customerId)?.ownerId])

/**
 * Announced by `noteOrder` once the quotation already carries the order's id and number.
 */
export const quotationOrdered = defineSignal<{ quotation: StoredQuotation; order: StoredOrder }>()

type LineInput = Partial<QuotationLinePayload> & Pick<QuotationLinePayload, 'materialId' | 'qty'>

/** The date is today and a line's price the default one, unless they are given. */
export interface QuotationInput extends Partial<Omit<QuotationPayload, 'items'>> {
  customerId: number
  items: LineInput[]
}

/**
 * The terms and the parties are checked before `nextNo` is called, so a refused draft takes no
 * quotation number.
 */
export function draftQuotation(by: Actor, input: QuotationInput): StoredQuotation {
  const terms = termsOf(by.db, input)
  expectPartiesOn(by.db, 'sales', dealOf(terms))
  return by.db(quotations).insert({
    ...terms,
    quoteNo: nextNo(by.db, 'scm_quotation', terms.quoteDate),
    status: 'DRAFT',
    lostReason: null,
    orderId: null,
    orderNo: null,
    flowInstanceId: null,
    ...madeBy(by),
  })
}

/**
 * Both checks run before `Object.assign`, so a refused edit leaves the quotation as it was. The
 * old deal is passed along with the new one. The number stays the same even when the quote date
 * changes.
 */
export function editQuotation({ db }: Actor, quotation: StoredQuotation, input: QuotationInput): void {
  expect(quotation, ['DRAFT'], '只有草稿可以修改', 'Only a draft can be edited')
  const terms = termsOf(db, input)
  expectPartiesOn(db, 'sales', dealOf(terms), dealOf(quotation))
  Object.assign(quotation, terms)
}

export function removeQuotation({ db }: Actor, quotation: StoredQuotation): void {
  expect(quotation, ['DRAFT'], '只有草稿可以删除', 'Only a draft can be deleted')
  db(quotations).remove([quotation.id])
}

/** Answers whether it went to approval; else it is approved. */
export function submitQuotation(by: Actor, quotation: StoredQuotation): boolean {
  // The parties are checked again here, because time may have passed since the draft was saved.
  expect(quotation, ['DRAFT'], '只有草稿可以提交', 'Only a draft can be submitted')
  expectPartiesOn(by.db, 'sales', dealOf(quotation))
  const isSent = startApproval(by.db, {
    kind: 'scm_quotation',
    record: quotation,
    documentNo: quotation.quoteNo,
    link: `/scm/quotation?id=${quotation.id}`,
    userId: by.user.id,
    details: [
      listed(
        quotation.items.map((line) => {
          // Approvers see the list price beside a line quoted below it: price 90 against a list
          // price of 100 gets the note, 100 against 100 does not. A line with no list price never
          // gets one.
          const { price, listPrice } = line
          return lineText(by.db, line) + (listPrice && price < listPrice ? `（价目价 ${listPrice}）` : '')
        }),
      ),
    ],
    // Runs when the approval ends. `last` is the actor passed in then, and that user is recorded
    // as the approver. Any result but APPROVED makes the quotation a draft again, so it can be
    // edited and submitted anew.
    ended({ status }, last) {
      if (status === 'APPROVED') approve(last, quotation)
      else quotation.status = 'DRAFT'
    },
  })
  // With no approval started, the submitter is recorded as the approver.
  if (!isSent) approve(by, quotation)
  return isSent
}

/** The order is a draft at the quoted prices, which no promotion lowers again. */
export function orderQuotation(
  by: Actor,
  quotation: StoredQuotation,
  delivery: Pick<OrderInput, 'warehouseId' | 'deliveryDate'> = {},
): StoredOrder {
  expect(quotation, ['APPROVED'], '只有已审核的报价单可以转订单', 'Only an approved quotation can be ordered')
  const { customerId: partnerId, validTo, wholeDiscount, remark, items } = quotation
  // The last day still counts: a quotation valid to today can be ordered, one valid to yesterday
  // cannot. Without an end date it does not expire.
  if (validTo && validTo < day()) throw new Refusal('报价已过有效期', 'The quotation has expired')
  const terms = { partnerId, wholeDiscount, remark, items }
  // `source` comes last, so nothing in `delivery` can replace it.
  const order = placeOrder(by, 'sales', { ...terms, ...delivery, source: 'QUOTATION' })
  noteOrder(by, quotation, order)
  return order
}

/**
 * Does not check the status itself; `orderQuotation` does that before calling. The fields are set
 * before the signal, so listeners see the quotation as ORDERED.
 */
export function noteOrder(by: Actor, quotation: StoredQuotation, order: StoredOrder): void {
  Object.assign(quotation, { status: 'ORDERED', orderId: order.id, orderNo: order.orderNo })
  announce(by, quotationOrdered, { quotation, order })
}

/**
 * An ordered quotation cannot be lost, because its status is ORDERED by then. An empty reason is
 * stored as null.
 */
export function loseQuotation(quotation: StoredQuotation, reason?: string): void {
  expect(quotation, ['DRAFT', 'APPROVED'], '当前状态不能标记丢单', 'It cannot be marked as lost now')
  Object.assign(quotation, { status: 'LOST', lostReason: reason || null })
}

function approve({ user: { id, nickname } }: Actor, quotation: StoredQuotation): void {
  Object.assign(quotation, { status: 'APPROVED', approveBy: id, approveByName: nickname, approveTime: now() })
}

function expect({ status, quoteNo }: StoredQuotation, statuses: QuotationStatus[], zh: string, en: string) {
  if (!statuses.includes(status)) throw new Refusal(`${quoteNo}：${zh}`, `${quoteNo}: ${en}`)
}

/**
 * Renames `customerId` to `partnerId`, the name the order book uses.
 */
const dealOf = ({ customerId: partnerId, items }: Pick<StoredQuotation, 'customerId' | 'items'>) => ({
  partnerId,
  items,
})

/**
 * Builds everything a draft or an edit stores from the input. It writes nothing itself, so
 * throwing from here changes no record.
 */
function termsOf(db: Database, input: QuotationInput) {
  const { customerId, quoteDate = day(), validTo = null } = input
  const { name } = db(customers).get(customerId)
  if (!isDate(quoteDate)) throw new Refusal('报价日期无效', 'The quote date is not valid')
  if (validTo && !(isDate(validTo) && validTo >= quoteDate)) {
    throw new Refusal('有效期不能早于报价日期', 'The quotation cannot end before its date')
  }
  if (!input.items?.length) throw new Refusal('请至少添加一行明细', 'Add at least one line')

  // Line ids follow the position in the input, so an edit renumbers them.
  const items = input.items.map((item, index) => ({
    ...lineOf(db, customerId, quoteDate, item),
    id: index + 1,
  }))
  const amounts = items.map(({ amount }) => amount)
  const discount = round2(input.wholeDiscount ?? 0)
  // Written as a negated range so that NaN is refused too, since each comparison with NaN is
  // false.
  if (!(discount >= 0 && discount <= sumOf(amounts, Number))) {
    throw new Refusal('整单优惠不能超过报价金额', 'The discount cannot exceed the quoted amount')
  }
  const shares = spread(discount, amounts)
  // The lines keep their amounts before the discount; only the totals are net. Amounts of 600 and
  // 400 with shares of 60 and 40 count as 540 and 360, so `totalAmount` is 900, and each line's
  // tax is taken from its reduced amount.
  const net = items.map(({ amount, taxRate }, index) => ({ taxRate, amount: amount - shares[index]! }))
  return {
    customerId,
    customerName: name,
    opportunityId: input.opportunityId ?? null,
    quoteDate,
    validTo,
    remark: input.remark || null,
    wholeDiscount: discount || null,
    items,
    totalAmount: sumOf(net, ({ amount }) => amount),
    taxAmount: sumOf(net, ({ amount, taxRate }) => includedTax(amount, taxRate)),
  }
}

function lineOf(db: Database, partnerId: number, date: string, item: LineInput): Omit<StoredLine, 'id'> {
  const { id: materialId, code } = db(materials).get(item.materialId)
  // Asked for the quote date, not for today, so a backdated quotation gets the price of its own
  // date.
  const usual = defaultPrice(db, 'sales', { partnerId, materialId, qty: item.qty, date })
  // `??` keeps a given price of 0. With neither a given nor a default price the value is NaN,
  // which fails the price check below.
  const [qty, price] = [round4(item.qty), round4(item.price ?? usual.price ?? Number.NaN)]
  const taxRate = item.taxRate ?? usual.taxRate ?? 13
  if (!(qty > 0)) throw new Refusal(`${code} 的数量必须大于 0`, `The quantity of ${code} must be above 0`)
  if (!(price >= 0 && taxRate >= 0 && taxRate <= 100)) {
    throw new Refusal(`${code} 的单价或税率无效`, `The price or tax rate of ${code} is not valid`)
  }
  checkPriceLimit(db, 'sales', materialId, price)
  // Kept only when the default came from a price list, even if the line has its own price;
  // `submitQuotation` compares the two.
  const listPrice = usual.source === 'PRICE_LIST' ? usual.price : null
  return {
    materialId,
    qty,
    price,
    taxRate,
    listPrice,
    amount: round2(qty * price),
    remark: item.remark ?? null,
  }
}
