// Customers by how recently, how often and for how much they bought.
import type { CrmRfm } from '../../../src/api/crm/analysis.ts'
import { userName } from '../../access.ts'
import { day, firstDayOf, period } from '../../clock.ts'
import { round2, sumOf } from '../../money.ts'
import type { Database } from '../../state.ts'
import { customers } from '../scm/partners.ts'
import { tradeDocs, TRADES } from '../scm/tradeBook.ts'

/** The deliveries and returns of this month and the eleven before it, in CNY; a return is negative. */
export function salesOfYear(db: Database) {
  const since = firstDayOf(period(-11))
  return db(tradeDocs)
    .rows.filter(({ kind, bizDate }) => TRADES[kind].orderKind === 'sales' && bizDate >= since)
    .map(({ kind, partnerId, orderId, bizDate, totalAmount }) => ({
      customerId: partnerId,
      orderId,
      bizDate,
      amount: TRADES[kind].returns ? -totalAmount : totalAmount,
    }))
}

const SEGMENTS = ['重要', '一般'].flatMap((worth) =>
  ['价值', '发展', '保持', '挽留'].map((habit) => `${worth}${habit}客户`),
)

export function rfmOf(db: Database): CrmRfm {
  const sales = salesOfYear(db)
  const buyers = db(customers).rows.flatMap(({ id, code, name, ownerId }) => {
    const own = sales.filter(({ customerId }) => customerId === id)
    const bought = own.filter(({ amount }) => amount > 0)
    if (!bought.length) return []
    const last = Math.max(...bought.map(({ bizDate }) => Date.parse(bizDate)))
    return {
      customerId: id,
      code,
      name,
      ownerName: userName(db, ownerId) || null,
      recency: Math.max(0, (Date.parse(day()) - last) / 86_400_000),
      frequency: new Set(bought.map(({ orderId }) => orderId)).size,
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
      const recent = buyer.recency <= avgRecency
      const frequent = buyer.frequency >= avgFrequency
      const valuable = buyer.monetary >= avgMonetary
      const segment = SEGMENTS[(valuable ? 0 : 4) + (recent ? 0 : 2) + (frequent ? 0 : 1)]!
      return { ...buyer, recent, frequent, valuable, segment }
    })
    .toSorted((a, b) => b.monetary - a.monetary)
  const segments = SEGMENTS.map((segment) => {
    const own = rows.filter((row) => row.segment === segment)
    return { segment, count: own.length, amount: sumOf(own, ({ monetary }) => monetary) }
  })
  return { segments, rows, avgRecency, avgFrequency, avgMonetary }
}
