// What a line costs: the price that applies and the limits that it must keep.
import type { PriceControlPayload } from '../../../src/api/scm/priceControl.ts'
import type { PriceListEntryPayload } from '../../../src/api/scm/priceList.ts'
import type { DefaultPrice } from '../../../src/api/scm/pricing.ts'
import type { PriceLevelField } from '../../../src/api/wms/material.ts'
import type { OrderKind } from '../../../src/utils/scm/kinds.ts'
import { Forbidden, Refusal } from '../../answers.ts'
import { day } from '../../clock.ts'
import { defineModule, type Call } from '../../module.ts'
import { round2, round4 } from '../../money.ts'
import { dealerCustomerId } from '../../people.ts'
import { defineTable, type Database, type Row } from '../../state.ts'
import { materials, type StoredMaterial } from '../wms/catalogue.ts'
import { customers } from './partners.ts'
import { customerPrices, supplierPrices } from './prices.ts'
import { frameworkFor } from './purchaseContracts.ts'

/**
 * The code must exist: the assertion hides an undefined result, and callers that read a field from
 * it at once would throw.
 */
export const materialByCode = (db: Database, code: string): StoredMaterial =>
  db(materials).rows.find((material) => material.code === code)!

/**
 * Sample entries priced as a part of the retail price, rounded to whole yuan.
 */
export const priceList = defineTable<Row & PriceListEntryPayload>((db) => {
  const entry = (code: string, part: number, more: Partial<PriceListEntryPayload>) => {
    const { id, retailPrice } = materialByCode(db, code)
    // Null or 0 leaves a condition open, so an entry applies to everyone, at any quantity and
    // date, until `more` narrows it. That is why `more` is spread last.
    const forAll = { customerId: null, customerLevel: null, minQty: 0, validFrom: null, validTo: null }
    return {
      ...forAll,
      materialId: id,
      price: Math.round(retailPrice! * part),
      taxRate: 13,
      remark: null,
      ...more,
    }
  }
  return [
    ...['THA-100', 'THA-110', 'VAC-020', 'VAC-025'].flatMap((code) => [
      entry(code, 0.69, { minQty: 100, remark: '批量价' }),
      entry(code, 0.66, { minQty: 500, remark: '批量价' }),
    ]),
    ...['GTW-300', 'GTW-500'].map((code) => entry(code, 0.68, { customerLevel: 'VIP' })),
    ...['RLM-404', 'RLM-808'].map((code) =>
      entry(code, 0.72, { customerId: dealerCustomerId, validFrom: day(-120), validTo: day(245) }),
    ),
  ]
})

/**
 * Each material gets a limit on one side only: finished goods a lowest sales price, everything
 * else a highest purchase price.
 */
export const priceControls = defineTable<Row & PriceControlPayload>((db) => {
  const limit = (code: string, controlMode: 'WARN' | 'BLOCK') => {
    const { id: materialId, category, refCost } = materialByCode(db, code)
    // The bound is 1.3 times the reference cost, so a cost of 10 gives 13. The category decides
    // which of the two limits it becomes.
    const [bound, isSold] = [round2(refCost! * 1.3), category === 'FINISHED']
    const prices = { minSalePrice: isSold ? bound : null, maxPurchasePrice: isSold ? null : bound }
    return { materialId, ...prices, controlMode, remark: null }
  }
  return [
    ...['THA-100', 'THB-200', 'VAC-020', 'MCU-001', 'MOT-001'].map((code) => limit(code, 'WARN')),
    ...['GTW-500', 'DDC-032', 'LCD-004'].map((code) => limit(code, 'BLOCK')),
  ]
})

export interface PriceQuestion {
  /**
   * A customer's id for sales, a supplier's for purchases.
   */
  partnerId: number
  materialId: number
  /** 1 and today unless given. */
  qty?: number
  /**
   * Compared as text with the validity dates, so it must have the same year-first format as day()
   * gives.
   */
  date?: string
}

/**
 * The material is left out because defaultPrice adds it to whatever the lookup returns.
 */
type FoundPrice = Omit<DefaultPrice, 'materialId'>

/**
 * Both end days count. A null bound leaves that side open: '9' sorts after any date whose year
 * starts with a lower digit.
 */
export const holdsOn = (date: string, row: { validFrom: string | null; validTo: string | null }) =>
  (row.validFrom ?? '') <= date && date <= (row.validTo ?? '9')

/** In CNY per base unit, tax included. */
export function defaultPrice(db: Database, kind: OrderKind, question: PriceQuestion): DefaultPrice {
  // The defaults replace undefined only. The route relies on this when it passes fewer quantities
  // than materials.
  const { partnerId, materialId, qty = 1, date = day() } = question
  const find = kind === 'sales' ? salesPrice : purchasePrice
  return { materialId, ...find(db, { partnerId, materialId, qty, date }) }
}

/** The customer's own price, else the closest entry of the price list, else their level's, else retail. */
function salesPrice(db: Database, { partnerId, materialId, qty, date }: Required<PriceQuestion>): FoundPrice {
  // The customer may be missing; then no level matches and the search can still end at the entries
  // for all or at retail.
  const [material, customer] = [db(materials).get(materialId), db(customers).find(partnerId)]
  // An agreed price ends the search whatever the quantity or date, even if the price list has a
  // lower one.
  const agreed = db(customerPrices).rows.find(
    (row) => row.customerId === partnerId && row.materialId === materialId,
  )
  if (agreed) return { price: agreed.price, taxRate: agreed.taxRate, source: 'CUSTOMER_PRICE' }

  // An entry for one customer ranks above one for a level, and that above one for all.
  const closeness = (row: PriceListEntryPayload) => (row.customerId ? 2 : row.customerLevel ? 1 : 0)
  // Closeness is compared before quantity, so a customer's own entry from 0 pieces beats a general
  // one from 500. Among equally close entries the highest reached minimum wins: for 600 pieces of
  // THA-110 both the 100 and the 500 steps pass the filter, and the one from 500 is used.
  const [listed] = db(priceList)
    .rows.filter(
      (row) =>
        row.materialId === materialId &&
        row.minQty <= qty &&
        holdsOn(date, row) &&
        (!row.customerId || row.customerId === partnerId) &&
        (!row.customerLevel || row.customerLevel === customer?.level),
    )
    .toSorted((a, b) => closeness(b) - closeness(a) || b.minQty - a.minQty)
  if (listed) return { price: listed.price, taxRate: listed.taxRate, source: 'PRICE_LIST' }

  const level = customer?.priceLevel
  // The level number completes the field name, so level 2 reads wholesalePrice2. Without a level,
  // or with no price in that field, the retail price follows.
  const price = level ? material[`wholesalePrice${level}` as PriceLevelField] : null
  if (price != null) return { price, taxRate: null, source: 'PRICE_LEVEL' }
  const { retailPrice } = material
  // With no retail price either, price and source are both null, which tells the caller that
  // nothing was found.
  return { price: retailPrice, taxRate: null, source: retailPrice == null ? null : 'RETAIL' }
}

/** The framework contract in force, else the supplier's agreement, else what the material usually costs. */
function purchasePrice(
  db: Database,
  { partnerId, materialId, qty, date }: Required<PriceQuestion>,
): FoundPrice {
  // Comes first, so a contract line hides the supplier's agreement even when that is cheaper.
  const covered = frameworkFor(db, partnerId, materialId, date)?.line
  if (covered) return { price: covered.price, taxRate: covered.taxRate, source: 'CONTRACT_PRICE' }

  const agreed = db(supplierPrices).rows.find(
    (row) => row.supplierId === partnerId && row.materialId === materialId && holdsOn(date, row),
  )
  if (agreed) {
    // Tiers without a price are skipped, and one without a minimum counts from 0.
    const reached = agreed.tiers.filter((tier) => tier.price != null && (tier.minQty ?? 0) <= qty)
    // Takes the highest tier reached, not the cheapest. With tiers from 100 and 500, 300 pieces
    // get the first one, and 50 pieces fall back to the agreement's basic price.
    const best = reached.toSorted((a, b) => (b.minQty ?? 0) - (a.minQty ?? 0))[0]
    return { price: best?.price ?? agreed.price, taxRate: agreed.taxRate, source: 'SUPPLIER_PRICE' }
  }
  const { refCost } = db(materials).get(materialId)
  if (refCost == null) return { price: null, taxRate: null, source: null }
  // The reference cost is before tax while the answer includes it, hence the 1.13: 1.1 becomes
  // 1.243.
  return { price: round4(refCost * 1.13), taxRate: 13, source: 'REF_COST' }
}

/** Refuses a price in CNY that is beyond a blocking limit. */
export function checkPriceLimit(db: Database, kind: OrderKind, materialId: number, price: number): void {
  const control = db(priceControls).rows.find((row) => row.materialId === materialId)
  // A WARN limit, or none at all, passes here without a word; only BLOCK can refuse.
  if (control?.controlMode !== 'BLOCK') return
  const { minSalePrice: least, maxPurchasePrice: most } = control
  const { code } = db(materials).get(materialId)
  // Rounding to four places keeps a tiny calculation error from refusing a price that equals the
  // limit, which is still allowed.
  if (kind === 'sales' && least != null && round4(price) < least) {
    throw new Refusal(
      `${code} 低于最低销售价 ¥${least}`,
      `${code} is below the minimum sales price ¥${least}`,
    )
  }
  if (kind === 'purchase' && most != null && round4(price) > most) {
    throw new Refusal(
      `${code} 高于最高采购价 ¥${most}`,
      `${code} is above the maximum purchase price ¥${most}`,
    )
  }
}

/** Whose forms take their prices from here. */
const PRICING: Record<OrderKind, string[]> = {
  purchase: ['scm:purchase:add', 'scm:purchase:edit', 'scm:purchaseIn:add', 'scm:purchaseReturn:add'],
  sales: [
    'scm:sales:add',
    'scm:sales:edit',
    'scm:salesOut:add',
    'scm:salesReturn:add',
    'scm:quotation:add',
    'scm:quotation:edit',
  ],
}

/** The side whose prices the query asks for. */
export function pricedSide({ query, can }: Call): OrderKind {
  // Anything other than purchase, in upper or lower case, means sales, including a missing kind.
  const kind = query.kind?.toLowerCase() === 'purchase' ? 'purchase' : 'sales'
  // One permission of that side is enough, but a permission of the other side doesn't count.
  if (!PRICING[kind].some(can)) throw new Forbidden()
  return kind
}

export default defineModule({
  name: 'scm',
  routes({ db, get }) {
    // Turns a comma-separated query value into numbers. A missing or empty value gives an empty
    // list, since empty pieces are dropped before Number could turn them into 0.
    const numbers = (text = '') => text.split(',').filter(Boolean).map(Number)

    get<DefaultPrice[]>('/scm/pricing/default', (call) => {
      const { query } = call
      const kind = pricedSide(call)
      const [partnerId, date, qtys] = [Number(query.partnerId), query.date || day(), numbers(query.qtys)]
      // Materials and quantities are paired by position, and the answers keep the order of the ids
      // asked for.
      return numbers(query.materialIds).map((materialId, index) =>
        defaultPrice(db, kind, { partnerId, materialId, qty: qtys[index], date }),
      )
    })
    get<PriceControlPayload[]>(
      '/scm/price-list/control/of',
      ({ query, can }) => {
        const wanted = numbers(query.materialIds)
        const controls = db(priceControls).rows.filter(({ materialId }) => wanted.includes(materialId))
        // Answers with copies, so hiding a limit leaves the table untouched. Users who may enter
        // only sales forms get null for the purchase limit, and the other way round.
        return controls.map((control) => ({
          ...control,
          minSalePrice: PRICING.sales.some(can) ? control.minSalePrice : null,
          maxPurchasePrice: PRICING.purchase.some(can) ? control.maxPurchasePrice : null,
        }))
      },
      { perm: Object.values(PRICING).flat() },
    )
  },
})
