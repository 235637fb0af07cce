// What a material has been sold and bought for, from the deliveries and receipts.
import type {
  PriceComparisonRow,
  PriceHistoryRow,
  PriceReference,
  PurchaseQtyRow,
} from '../../../src/api/scm/pricing.ts'
import type { OrderKind } from '../../../src/utils/scm/kinds.ts'
import { seenBy } from '../../dataScope.ts'
import { defineModule, type Call } from '../../module.ts'
import { round4, sumOf } from '../../money.ts'
import { isFound } from '../../search.ts'
import { announce, defineSignal } from '../../signals.ts'
import { tradeDocs } from './tradeBook.ts'

/** The quotations' module adds its section to `reference`. */
export const priceReferenceAsked = defineSignal<{ call: Call; reference: PriceReference }>()

/**
 * The partner's id is there to filter and group by, as codes and names are only for show.
 */
type Deal = PriceHistoryRow & { partnerId: number }

/** The newest first. */
function dealsOf(call: Call, side: OrderKind): Deal[] {
  // Dates are compared as text. Without a start, the empty string lets every date pass; without an
  // end, '9' sorts after any year up to 8999. Reversing before the stable sort puts the later
  // entry first among deals of the same day. Gifts are left out, since they would distort the
  // prices.
  const { materialId, keyword, start, end } = call.query
  return seenBy(call)(tradeDocs)
    .rows.filter(({ kind }) => kind === (side === 'sales' ? 'salesOut' : 'purchaseIn'))
    .filter(({ bizDate }) => bizDate >= (start || '') && bizDate <= (end || '9'))
    .filter(({ partnerCode, partnerName }) => isFound(keyword, partnerCode, partnerName))
    .flatMap(({ items, partnerId, partnerCode, partnerName, bizDate, docNo, remark }) =>
      items
        .filter((line) => line.materialId === Number(materialId) && !line.gift)
        .map(({ qty, price, amount }) => {
          // The date, number and partner come from the document, the quantity and price from its
          // line, so a document may yield several deals.
          return { partnerId, partnerCode, partnerName, bizDate, docNo, remark, qty, price, amount }
        }),
    )
    .toReversed()
    .toSorted((a, b) => b.bizDate.localeCompare(a.bizDate))
}

/** The partner is one of the side that asks. */
const ofPartner = ({ query }: Call, side: OrderKind, deals: Deal[]) =>
  query.partnerId && query.kind?.toLowerCase() === side
    ? deals.filter(({ partnerId }) => partnerId === Number(query.partnerId))
    : deals

/**
 * A set keeps the order of first appearance, so the partner with the newest deal leads. Filtering
 * keeps each group newest first, and no group is empty; compare and total rely on both.
 */
const byPartner = (deals: Deal[]): Deal[][] =>
  [...new Set(deals.map(({ partnerId }) => partnerId))].map((id) =>
    deals.filter((deal) => deal.partnerId === id),
  )

/**
 * Expects the newest deal first. The sort is stable, so of several deals at the lowest price the
 * newest gives the date, but at the highest price the oldest does.
 */
function compare(deals: Deal[]): PriceComparisonRow {
  const { partnerCode, partnerName, bizDate: lastDate, price: lastPrice } = deals[0]!
  const byPrice = deals.toSorted((a, b) => a.price - b.price)
  const { bizDate: minDate, price: minPrice } = byPrice[0]!
  const { bizDate: maxDate, price: maxPrice } = byPrice.at(-1)!
  return { partnerCode, partnerName, lastDate, lastPrice, minDate, minPrice, maxDate, maxPrice }
}

/**
 * Counts documents, not lines, as times. The average is weighted by quantity: 10 pieces for 20 and
 * 30 pieces for 120 make 140 / 40 = 3.5, not the mean of 2 and 4.
 */
function total(deals: Deal[]): PurchaseQtyRow {
  const { partnerCode, partnerName, bizDate: lastDate } = deals[0]!
  const [qty, amount] = [sumOf(deals, (deal) => deal.qty), sumOf(deals, (deal) => deal.amount)]
  const times = new Set(deals.map(({ docNo }) => docNo)).size
  return { partnerCode, partnerName, lastDate, times, qty, amount, avgPrice: round4(amount / qty) }
}

export default defineModule({
  name: 'scm',
  routes({ get }) {
    get<PriceReference>('/scm/pricing/reference', (call) => {
      // A section the caller has no right to stays absent, which differs from an empty list.
      const reference: PriceReference = {}
      if (call.can('scm:salesOut:list') || call.can('scm:sales:list')) {
        const deals = dealsOf(call, 'sales')
        // Only the history is narrowed to the partner asked for; the comparison takes all deals,
        // or there would be nothing to compare.
        reference.sales = ofPartner(call, 'sales', deals)
        reference.customerCompare = byPartner(deals).map(compare)
      }
      if (call.can('scm:purchaseIn:list') || call.can('scm:purchase:list')) {
        const deals = dealsOf(call, 'purchase')
        reference.purchases = ofPartner(call, 'purchase', deals)
        reference.purchaseQty = byPartner(deals).map(total)
        reference.supplierCompare = byPartner(deals).map(compare)
      }
      // Stands last, so listeners find the sections above in place and add theirs to the same
      // object that is returned.
      announce(call, priceReferenceAsked, { call, reference })
      return reference
    })
  },
})
