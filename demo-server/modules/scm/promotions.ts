/*
 * Holds the promotions and works out what they take off an order. runningPromotions picks the
 * offers for a customer and a day, and promote applies them to the items, giving new prices,
 * gifts, notes and a record of each use. The amounts of the working lines go down step by step
 * through discounts, one reduction and the rebate, so the order of these steps decides the result.
 * The preview route runs the same two functions and stores nothing.
 */
import type {
  PromotionPayload,
  PromotionPreview,
  PromotionPreviewRequest,
} from '../../../src/api/scm/promotion.ts'
import { day } from '../../clock.ts'
import { defineModule } from '../../module.ts'
import { round2, round4, spread, sumOf } from '../../money.ts'
import { defineTable, type Database, type Row } from '../../state.ts'
import { materials } from '../wms/catalogue.ts'
import { customers } from './partners.ts'
import { materialByCode } from './pricing.ts'

/**
 * A status of 1 lets the promotion run; any other value keeps it out of runningPromotions.
 */
export type StoredPromotion = Row & PromotionPayload & { status: number }

export const promotions = defineTable<StoredPromotion>((db) => {
  // Null means no condition, or a term that this type doesn't use.
  const blank = {
    customerLevel: null,
    materialId: null,
    materialCategory: null,
    minQty: null,
    discountRate: null,
    thresholdAmount: null,
    reduceAmount: null,
    buyQty: null,
    giftMaterialId: null,
    giftQty: null,
    remark: null,
    status: 1,
  }
  const idOf = (code: string) => materialByCode(db, code).id
  const running = { ...blank, beginDate: day(-60), endDate: day(90) }
  return [
    {
      ...blank,
      name: '传感器推广季',
      promoType: 'DISCOUNT',
      beginDate: day(-300),
      endDate: day(-210),
      materialId: idOf('SEN-T01'),
      discountRate: 90,
    },
    {
      ...running,
      name: '温控器满 50 台九五折',
      promoType: 'DISCOUNT',
      materialId: idOf('THA-110'),
      minQty: 50,
      discountRate: 95,
    },
    {
      ...running,
      name: '重点客户满 5 万减 1000',
      promoType: 'REDUCE',
      customerLevel: 'VIP',
      materialCategory: 'FINISHED',
      thresholdAmount: 50_000,
      reduceAmount: 1000,
    },
    {
      ...running,
      name: '执行器买 20 送温控器',
      promoType: 'GIFT',
      materialId: idOf('VAC-020'),
      buyQty: 20,
      giftMaterialId: idOf('THA-100'),
      giftQty: 1,
    },
  ]
})

/** What one promotion gave to one order, in CNY. */
export interface PromotionUse extends Pick<PromotionPayload, 'name' | 'promoType'> {
  /**
   * Links the use to its promotion, for the usage list and the check before deletion.
   */
  promotionId: number
  discountAmount: number
  giftQty: number
}

export interface Promoted {
  /** One for each item, after the promotions and the rebate. What was taken off by percent goes on with the price. */
  lines: { price: number; byPercent: number; asSum: number; promotionName: string | null }[]
  gifts: { materialId: number; qty: number; promotionName: string }[]
  /**
   * Only promotions that gave something are listed. The rebate is not among them.
   */
  uses: PromotionUse[]
  notes: string[]
}

/**
 * Discounts come first, so a threshold is measured on the amount left after them. Gifts depend on
 * quantities alone.
 */
const ORDER_OF_USE = ['DISCOUNT', 'REDUCE', 'GIFT']

/** Compares promotions of one type. */
const worthOf = ({ promoType, discountRate, reduceAmount }: StoredPromotion): number =>
  promoType === 'DISCOUNT' ? 100 - (discountRate ?? 100) : (reduceAmount ?? 0)

/** The promotions that run for the customer on that day. */
export function runningPromotions(db: Database, customerId: number, date: string): StoredPromotion[] {
  const { level } = db(customers).get(customerId)
  return db(promotions)
    .rows.filter((row) => row.status === 1 && row.beginDate <= date && date <= row.endDate)
    .filter(({ customerLevel }) => !customerLevel || customerLevel === level)
}

/**
 * A line gets its best discount, then its share of the largest reduction that is reached, then of the rebate. All is
 * in CNY, as thresholds, reductions and rebates are.
 */
export function promote(
  db: Database,
  { items, rebateAmount }: Pick<PromotionPreviewRequest, 'items' | 'rebateAmount'>,
  offers: StoredPromotion[],
): Promoted {
  const lines = items.map((item) => {
    // `gross` stays as it is for comparison at the end, while `amount` shrinks with every step.
    const gross = round2(item.qty * item.price)
    return { ...item, gross, byPercent: 0, amount: gross, names: [] as string[] }
  })
  const result: Promoted = { lines: [], gifts: [], uses: [], notes: [] }

  // Takes an amount off the given lines, shared out by what each still costs, and returns what was
  // really taken. It never takes more than their sum. The lines are changed in place, so a
  // filtered list still updates the full one.
  function takeOff(from: typeof lines, amount: number) {
    const amounts = from.map((line) => line.amount)
    const shares = spread(Math.min(amount, sumOf(amounts, Number)), amounts)
    from.forEach((line, index) => (line.amount = round2(line.amount - shares[index]!)))
    return sumOf(shares, Number)
  }

  // Within a type the most generous offer comes first, so the first one that applies is the best.
  const inTurn = offers.toSorted(
    (a, b) =>
      ORDER_OF_USE.indexOf(a.promoType) - ORDER_OF_USE.indexOf(b.promoType) || worthOf(b) - worthOf(a),
  )
  let isReduced = false
  for (const offer of inTurn) {
    let covered = lines.filter(({ materialId }) => covers(db, offer, materialId))
    const { id: promotionId, name, promoType } = offer
    const use = { promotionId, name, promoType, discountAmount: 0, giftQty: 0 }
    // A function and not a value, because `covered` is narrowed below and must be summed afresh.
    const total = () => sumOf(covered, ({ amount }) => amount)
    if (offer.promoType === 'DISCOUNT') {
      // Names are filled only by discounts at this stage, so a named line already has its better
      // one. The minimum applies to each line by itself: two lines of 30 don't reach 50.
      covered = covered.filter(({ qty, names }) => !names.length && qty >= (offer.minQty ?? 0))
      // With 50 pieces at 100 and a rate of 95, 5000 × 0.05 takes 250 off.
      use.discountAmount = takeOff(covered, round2(total() * (1 - (offer.discountRate ?? 100) / 100)))
      // Noted before any reduction, so the percentage part can be told from the fixed sums later.
      for (const line of covered) line.byPercent = round2(line.gross - line.amount)
    } else if (offer.promoType === 'REDUCE' && !isReduced && total() >= (offer.thresholdAmount ?? 0)) {
      use.discountAmount = takeOff(covered, offer.reduceAmount ?? 0)
      // A reduction that took nothing leaves the way open for the next one.
      isReduced = use.discountAmount > 0
    } else if (offer.promoType === 'GIFT' && offer.buyQty && offer.giftMaterialId) {
      // Quantities are added up over all covered lines and only full sets count: 45 pieces at 20 a
      // set and one gift each give 2.
      use.giftQty = Math.floor(sumOf(covered, ({ qty }) => qty) / offer.buyQty) * (offer.giftQty ?? 0)
    }
    if (use.discountAmount) {
      for (const line of covered) line.names.push(offer.name)
      const amount = use.discountAmount.toLocaleString('en', { minimumFractionDigits: 2 })
      result.notes.push(`${offer.name}：-¥${amount}`)
    } else if (use.giftQty) {
      const { id: materialId, code, name } = db(materials).get(offer.giftMaterialId!)
      result.gifts.push({ materialId, qty: use.giftQty, promotionName: offer.name })
      result.notes.push(`${offer.name}：${code} ${name} × ${use.giftQty}`)
    } else continue
    // Reached only after a discount or a gift; other offers have already gone on to the next turn.
    result.uses.push(use)
  }
  // The rebate comes last and is spread over all lines, so it can't pull an order below a
  // threshold.
  takeOff(lines, rebateAmount ?? 0)

  // An untouched line keeps its price exactly. Otherwise the price is what is left per piece: 10
  // at 100 with a reduction of 60 leave 940, so the price is 94 and asSum is 60.
  result.lines = lines.map(({ qty, price, gross, byPercent, amount, names }) => ({
    price: amount === gross ? price : round4(amount / qty),
    byPercent,
    asSum: round2(gross - byPercent - amount),
    promotionName: names.join('、') || null,
  }))
  return result
}

function covers(db: Database, { materialId, materialCategory }: StoredPromotion, id: number): boolean {
  // A named material decides alone and the category is then ignored. With neither, the offer
  // covers everything.
  if (materialId) return materialId === id
  return !materialCategory || materialCategory === db(materials).get(id).category
}

/** What the lines of documents show of their material. */
export function lineMaterial(db: Database, materialId: number) {
  const { code, name, spec, unit, batchEnabled, serialEnabled } = db(materials).get(materialId)
  return { materialId, materialCode: code, materialName: name, spec, unit, batchEnabled, serialEnabled }
}

export default defineModule({
  name: 'scm',
  routes({ db, post }) {
    post<PromotionPreview, PromotionPreviewRequest>(
      '/scm/promotion/preview',
      ({ body }) => {
        const offers = runningPromotions(db, body.customerId, body.orderDate)
        // Lines come back one for each item in the same order, which the index below relies on. A
        // rebate lowers these prices but isn't part of discountAmount.
        const { lines, gifts, uses, notes } = promote(db, body, offers)
        return {
          lines: lines.map(({ price, promotionName }, index) => {
            // The original price is shown only where a promotion applied, not where the rebate
            // alone changed the price.
            return { price, promotionName, origPrice: promotionName ? body.items[index]!.price : null }
          }),
          gifts: gifts.map((gift) => ({ ...gift, ...lineMaterial(db, gift.materialId) })),
          discountAmount: sumOf(uses, (use) => use.discountAmount),
          notes,
        }
      },
      { perm: ['scm:sales:add', 'scm:sales:edit', 'scm:salesOut:add'] },
    )
  },
})
