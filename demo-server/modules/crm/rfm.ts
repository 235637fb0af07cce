// Customers by how recently, how often and for how much they bought.
import type { CrmRfm } from '../../../src/api/crm/analysis.ts'
import { userName, type Actor } from '../../access.ts'
import { day, firstDayOf, period } from '../../clock.ts'
import { coversUser } from '../../dataScope.ts'
import { round2, sumOf } from '../../money.ts'
import type { Database } from '../../state.ts'
import { tradeLines, type TradeLine } from '../bi/tradeLines.ts'
import { customers, type StoredCustomer } from '../scm/partners.ts'

/** What was delivered and taken back in this month and the eleven before it: sales as the reports count them. */
export function salesOfYear(db: Database): TradeLine[] {
  // Starts on the first day of the month eleven back, so the current month is the twelfth and
  // usually incomplete.
  const since = firstDayOf(period(-11))
  return tradeLines(db, 'sales').filter(({ bizDate }) => bizDate >= since)
}

/**
 * The order matters, as rfmOf computes an index into it: four high-value segments, then four
 * ordinary ones. Within each four come recent and frequent, recent only, frequent only, and
 * neither.
 */
const SEGMENTS = ['重要', '一般'].flatMap((worth) =>
  ['价值', '发展', '保持', '挽留'].map((habit) => `${worth}${habit}客户`),
)

/** The customers whose owner is in somebody's data scope, each with all that it has bought. */
export const customersFor = (by: Actor): StoredCustomer[] =>
  by.db(customers).rows.filter(({ ownerId }) => coversUser(by, ownerId))

/**
 * Scores each buyer in the caller's scope, then compares it with the averages of those same
 * buyers. The same customer can thus land in another segment for a user with a different scope.
 */
export function rfmOf(by: Actor): CrmRfm {
  const { db } = by
  const sales = salesOfYear(db)
  const buyers = customersFor(by).flatMap(({ id, code, name, ownerId }) => {
    const own = sales.filter(({ partnerId }) => partnerId === id)
    // Returns are left out of recency and frequency, but their amounts do enter the monetary sum,
    // which is taken over all lines.
    const bought = own.filter(({ isReturn }) => !isReturn)
    // Customers without a purchase would pull the averages, and leave Math.max without a value.
    if (!bought.length) return []
    const last = Math.max(...bought.map(({ bizDate }) => Date.parse(bizDate)))
    // Recency is in days, with a sale dated ahead counted as 0. Several lines of one document
    // count as one purchase.
    return {
      customerId: id,
      code,
      name,
      ownerName: userName(db, ownerId) || null,
      recency: Math.max(0, (Date.parse(day()) - last) / 86_400_000),
      frequency: new Set(bought.map(({ docId }) => docId)).size,
      monetary: sumOf(own, ({ amount }) => amount),
    }
  })
  const average = (field: 'recency' | 'frequency' | 'monetary') =>
    round2(sumOf(buyers, (buyer) => buyer[field]) / (buyers.length || 1))
  const [avgRecency, avgFrequency, avgMonetary] = [
    average('recency'),
    average('frequency'),
    average('monetary'),
  ]

  const rows = buyers
    .map((buyer) => {
      // Fewer days are better here, whereas the next two want more. A value equal to the average
      // counts as good.
      const recent = buyer.recency <= avgRecency
      const frequent = buyer.frequency >= avgFrequency
      const valuable = buyer.monetary >= avgMonetary
      // A valuable and frequent buyer who has not bought recently gets 0 + 2 + 0 = 2, the third
      // segment.
      const segment = SEGMENTS[(valuable ? 0 : 4) + (recent ? 0 : 2) + (frequent ? 0 : 1)]!
      return { ...buyer, recent, frequent, valuable, segment }
    })
    .toSorted((a, b) => b.monetary - a.monetary)
  // Segments without customers are kept, with a count and amount of 0.
  const segments = SEGMENTS.map((segment) => {
    const own = rows.filter((row) => row.segment === segment)
    return { segment, count: own.length, amount: sumOf(own, ({ monetary }) => monetary) }
  })
  return { segments, rows, avgRecency, avgFrequency, avgMonetary }
}
