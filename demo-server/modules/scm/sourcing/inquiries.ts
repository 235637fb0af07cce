/*
 * Asks several suppliers for prices on the same lines and turns the winning quotes into purchase
 * orders. An inquiry starts as QUOTING, and editing, quoting, awarding, closing and removing all
 * demand that status. Quotes point to lines by id, which is why the lines can't be edited once
 * there are quotes. Awarding links each chosen line to its quote, can update the supplier's price
 * list, and can place one order for each supplier. When such an order is removed, the lines forget
 * it.
 */
import type {
  InquiryAward,
  InquiryPayload,
  InquiryQuoteLine,
  InquiryQuotePayload,
  InquiryRow,
} from '../../../../src/api/scm/inquiry.ts'
import { madeBy, type Actor } from '../../../access.ts'
import { expectDate, Refusal } from '../../../answers.ts'
import { day } from '../../../clock.ts'
import { defineModule } from '../../../module.ts'
import { round4 } from '../../../money.ts'
import { codeRule, nextNo } from '../../../numbers.ts'
import { defineTable, type Database } from '../../../state.ts'
import { materials } from '../../wms/catalogue.ts'
import { warehouseIds } from '../../wms/places.ts'
import { orderRemoved, type StoredOrder } from '../orderBook.ts'
import { suppliers } from '../partners.ts'
import { supplierPrices } from '../prices.ts'
import { holdsOn } from '../pricing.ts'
import {
  demandLines,
  editingButtons,
  expectPrice,
  expectStatus,
  forgetOrder,
  nextLineId,
  orderBySupplier,
  purchasingMenu,
  seeThrough,
  UNORDERED,
  usualLots,
  withMaterial,
  type Demand,
  type DemandLine,
  type Ordered,
} from './documents.ts'

/**
 * One supplier's price for one line of the inquiry, whose id is itemId. A supplier who quotes
 * three lines has three of these.
 */
type StoredQuote = InquiryQuoteLine & { id: number; supplierId: number }

/**
 * The two counts are left out because they follow from items and quotes, and are worked out when a
 * row is shown.
 */
export interface StoredInquiry extends Omit<InquiryRow, 'itemCount' | 'supplierCount'> {
  items: (DemandLine & Ordered & { selectedQuoteId: number | null })[]
  quotes: StoredQuote[]
}

export const inquiries = defineTable<StoredInquiry>()

type InquiryInput = Partial<Omit<InquiryPayload, 'items'>> & { items: Demand[] }

/**
 * Serves both a new inquiry and an edit. It builds new lines with new ids each time, so whatever
 * pointed to the old lines would lose its target.
 */
function contentsOf(db: Database, { inquiryDate = day(), deadline, remark, items }: InquiryInput) {
  expectDate(inquiryDate)
  if (deadline) expectDate(deadline)
  const lines = demandLines(db, items).map((line) => ({ ...line, ...UNORDERED, selectedQuoteId: null }))
  return { inquiryDate, deadline: deadline || null, remark: remark || null, items: lines }
}

/**
 * The contents are checked before the number is drawn, so refused input uses up no number.
 */
export function startInquiry(by: Actor, input: InquiryInput): StoredInquiry {
  const contents = contentsOf(by.db, input)
  const inquiryNo = nextNo(by.db, 'scm_inquiry', contents.inquiryDate)
  return by.db(inquiries).insert({ ...contents, inquiryNo, status: 'QUOTING', quotes: [], ...madeBy(by) })
}

/** Replaces the supplier's earlier quote, in its place among the others. */
export function saveQuote(db: Database, inquiry: StoredInquiry, input: InquiryQuotePayload): void {
  expectStatus(inquiry, 'QUOTING')
  const supplierId = db(suppliers).get(input.supplierId).id
  if (!input.lines?.length) throw new Refusal('请至少填写一项报价', 'Quote at least one material')
  // The lines are all checked and built before the inquiry is touched, so one bad line leaves the
  // supplier's earlier quote whole. New ids are given even when nothing has changed.
  const quotes = input.lines.map(({ itemId, price, taxRate, leadDays = null, remark = null }) => {
    if (!inquiry.items.some(({ id }) => id === itemId)) {
      throw new Refusal('询价明细不存在', 'The inquiry has no such line')
    }
    expectPrice(price, taxRate)
    return { id: nextLineId(db), supplierId, itemId, price: round4(price), taxRate, leadDays, remark }
  })
  const others = inquiry.quotes.filter((quote) => quote.supplierId !== supplierId)
  const place = inquiry.quotes.findIndex((quote) => quote.supplierId === supplierId)
  // With quotes A A B B C C and a new one from B, the others are A A C C and the place is 2, which
  // gives A A B B C C again. The index stays right because nothing before the supplier's first
  // line was filtered out. A supplier without an earlier quote goes to the end.
  inquiry.quotes = others.toSpliced(place < 0 ? others.length : place, 0, ...quotes)
}

/**
 * Makes the quote the supplier's listed price for the material, changing the existing row if there
 * is one.
 */
function agreePrice(db: Database, materialId: number, quote: StoredQuote): void {
  const { supplierId, price, taxRate, leadDays } = quote
  const table = db(supplierPrices)
  const old = table.rows.find((row) => row.supplierId === supplierId && row.materialId === materialId)
  // A quote without lead days keeps those agreed before, or 0 if there were none. Both validity
  // dates are cleared.
  const terms = { price, taxRate, leadDays: leadDays ?? old?.leadDays ?? 0, validFrom: null, validTo: null }
  // Tiers are discounts; those that the new price has overtaken, or that held on other days, go.
  const tiers = old && holdsOn(day(), old) ? old.tiers.filter((tier) => Number(tier.price) < price) : []
  // An existing row keeps its default mark, minimum quantity and remark. A new row isn't the
  // default, so winning an inquiry doesn't by itself make someone the usual supplier.
  if (old) Object.assign(old, terms, { tiers })
  else table.insert({ ...terms, supplierId, materialId, minQty: null, isDefault: 0, remark: null, tiers: [] })
}

/**
 * The selections map a line id to the id of the quote that won it. Answers the orders placed,
 * which are none if the award didn't ask for them.
 */
export function awardInquiry(by: Actor, inquiry: StoredInquiry, award: InquiryAward): StoredOrder[] {
  expectStatus(inquiry, 'QUOTING')
  const purchases = inquiry.items.flatMap((line) => {
    // A line without a selection is passed over and stays unordered, though the whole inquiry
    // finishes.
    const chosen = award.selections?.[line.id]
    if (!chosen) return []
    // The quote must belong to this very line. Since quoting again gives new ids, a selection made
    // before the change finds nothing and is refused, so nobody awards a price they haven't seen.
    const quote = inquiry.quotes.find(({ id, itemId }) => id === chosen && itemId === line.id)
    if (!quote)
      throw new Refusal('报价已变更，请刷新后重试', 'The quotes have changed; refresh and try again')
    line.selectedQuoteId = quote.id
    if (award.updatePrice) agreePrice(by.db, line.materialId, quote)
    // The spread hands over the supplier, price, tax rate and lead days, which orderBySupplier
    // then uses for the order.
    return { line, ...quote }
  })
  if (!purchases.length) throw new Refusal('请选择中标报价', 'Select the winning quotes')
  inquiry.status = 'FINISHED'
  if (!award.createOrder) return []
  const remark = `询价单 ${inquiry.inquiryNo}`
  return orderBySupplier(by, { source: 'INQUIRY', remark, warehouseId: award.warehouseId }, purchases)
}

/** For seeds: each supplier is the cheapest for some of the lines. */
export function quoteAll(db: Database, inquiry: StoredInquiry, supplierIds: number[]): void {
  supplierIds.forEach((supplierId, turn) => {
    const lines = inquiry.items.map(({ id, materialId }, index) => ({
      itemId: id,
      price: (db(materials).get(materialId).refCost ?? 1) * (1.01 + ((turn + index) % 3) * 0.02),
      taxRate: 13,
      leadDays: 7 + turn * 3,
      remark: turn === 1 && index === 0 ? '含运费' : null,
    }))
    saveQuote(db, inquiry, { supplierId, lines })
  })
}

const needs = (action: string) => ({ perm: `scm:inquiry:${action}` })

export default defineModule({
  name: 'scm',
  menus: purchasingMenu({
    id: 5052,
    name: ['询价比价', 'Inquiries'],
    path: 'inquiry',
    component: 'scm/inquiry/index',
    icon: 'FileSearchOutlined',
    perms: 'scm:inquiry:list',
    buttons: editingButtons('inquiry'),
  }),
  codeRules: { scm_inquiry: codeRule(['询价单', 'Inquiry'], 'RFQ') },
  listeners: [
    orderRemoved.listen(({ db }, { order }) => {
      // Only the link to the order goes; the inquiry stays FINISHED.
      if (order.source === 'INQUIRY') for (const { items } of db(inquiries).rows) forgetOrder(items, order)
    }),
  ],

  history(story) {
    const { db, on } = story
    const ask = (by: Actor, remark: string, codes: string[]) =>
      startInquiry(by, { remark, deadline: day(7), items: usualLots(db, codes, day(20)) })
    on(-40, 'buy', 'buyer', (by) => {
      const inquiry = ask(by, '主控芯片第二货源', ['MCU-003'])
      quoteAll(db, inquiry, [10, 17])
      // There is one line, so the first quote is that of the first supplier, at factor 1.01
      // against 1.03 for the second: the cheaper one wins.
      const [{ itemId, id }] = inquiry.quotes as [StoredQuote]
      const options = { updatePrice: true, createOrder: true, warehouseId: warehouseIds.raw }
      for (const order of awardInquiry(by, inquiry, { selections: { [itemId]: id }, ...options })) {
        seeThrough(story, by, order)
      }
    })
    on(-5, 'buy', 'buyer', (by) => ask(by, '电机年度询价', ['MOT-001', 'MOT-002']))
    on(-2, 'buy', 'buyer', (by) =>
      quoteAll(db, ask(by, '芯片季度比价', ['MCU-001', 'MCU-002', 'MCU-003']), [1, 10, 17]),
    )
  },

  routes({ db, post, put, del, resource }) {
    const table = db(inquiries)
    resource<StoredInquiry, InquiryRow>('/scm/inquiry', inquiries, {
      only: ['list', 'get', 'remove'],
      perms: 'scm:inquiry',
      search: ['inquiryNo', 'remark'],
      // Counts distinct suppliers and not quotes: two suppliers who each quote three lines leave
      // six quotes but count as 2.
      show: ({ items, quotes, ...fields }) => ({
        ...fields,
        itemCount: items.length,
        supplierCount: new Set(quotes.map(({ supplierId }) => supplierId)).size,
      }),
      detail: ({ items, quotes }) => ({
        items: items.map((line) => withMaterial(db, line)),
        quotes: quotes.map((quote) => {
          const { name, level } = db(suppliers).get(quote.supplierId)
          return { ...quote, supplierName: name, supplierLevel: level }
        }),
      }),
      removing: (row) => expectStatus(row, 'QUOTING'),
      actions: {
        close(row) {
          expectStatus(row, 'QUOTING')
          row.status = 'CLOSED'
        },
      },
    })
    post<number, InquiryPayload>('/scm/inquiry', (call) => startInquiry(call, call.body).id, needs('add'))
    put<void, InquiryPayload>(
      '/scm/inquiry/:id',
      ({ id, body }) => {
        const inquiry = table.get(id)
        expectStatus(inquiry, 'QUOTING')
        // An edit gives the lines new ids, and existing quotes would then point to lines that are
        // gone.
        if (inquiry.quotes.length)
          throw new Refusal('已有报价，不能修改', 'It has quotes and cannot be edited')
        // Replaces the dates, remark and lines. The inquiry keeps its number, even if its date
        // moves.
        Object.assign(inquiry, contentsOf(db, body))
      },
      needs('edit'),
    )
    post<void, InquiryQuotePayload>(
      '/scm/inquiry/:id/quote',
      ({ id, body }) => saveQuote(db, table.get(id), body),
      needs('edit'),
    )
    del(
      '/scm/inquiry/:id/quote/:supplierId',
      ({ id, params }) => {
        const inquiry = table.get(id)
        expectStatus(inquiry, 'QUOTING')
        // The id in the path is text, hence Number. If the supplier has no quote, nothing changes.
        inquiry.quotes = inquiry.quotes.filter(({ supplierId }) => supplierId !== Number(params.supplierId))
      },
      needs('edit'),
    )
    post<number[], InquiryAward>(
      '/scm/inquiry/:id/finish',
      (call) => awardInquiry(call, table.get(call.id), call.body).map(({ id }) => id),
      needs('edit'),
    )
  },
})
