import type { RebateAgreement } from '../../../src/api/scm/rebate.ts'
import { actor, madeBy } from '../../access.ts'
import { Refusal } from '../../answers.ts'
import { day, moment } from '../../clock.ts'
import { defineModule } from '../../module.ts'
import { round2, sumOf } from '../../money.ts'
import { dealerCustomerId } from '../../people.ts'
import { defineTable, type Database } from '../../state.ts'
import { orders, orderSaved } from './orderBook.ts'

export type StoredRebate = Omit<RebateAgreement, 'customerName'>

export const rebates = defineTable<StoredRebate>((db) =>
  [dealerCustomerId, 1].map((customerId, index) => {
    const salesAmount = 268_000 + index * 57_000
    return {
      rebateNo: `RB${day(-500).replaceAll('-', '')}000${index + 1}`,
      customerId,
      beginDate: day(-500),
      endDate: day(-430),
      settleMode: 'NEXT_ORDER',
      remark: null,
      tiers: [
        { id: index * 2 + 1, minAmount: 100_000, rate: 1 },
        { id: index * 2 + 2, minAmount: 250_000, rate: 1.5 },
      ],
      status: 'SETTLED',
      salesAmount,
      rate: 1.5,
      rebateAmount: round2(salesAmount * 0.015),
      settleDate: day(-425),
      billNo: null,
      ...madeBy(actor(db, 'zhouming')),
      createTime: moment(-500),
    }
  }),
)

/** In CNY: what was settled against later orders, less what orders have set off. */
export function rebateBalance(db: Database, customerId: number, excludeOrderId?: number): number {
  const earned = db(rebates).rows.filter(
    (row) => row.customerId === customerId && row.status === 'SETTLED' && row.settleMode === 'NEXT_ORDER',
  )
  const placed = db(orders.sales).rows.filter(
    ({ id, partnerId }) => partnerId === customerId && id !== excludeOrderId,
  )
  const amountOf = ({ rebateAmount }: { rebateAmount: number | null }) => rebateAmount ?? 0
  return round2(sumOf(earned, amountOf) - sumOf(placed, amountOf))
}

export default defineModule({
  name: 'scm',
  listeners: [
    orderSaved.listen(({ db }, { order }) => {
      if (!order.rebateAmount) return
      const balance = rebateBalance(db, order.partnerId, order.id)
      if (order.rebateAmount > balance) {
        throw new Refusal(`可用返利余额只有 ¥${balance}`, `The rebate balance is only ¥${balance}`)
      }
    }),
  ],
  routes({ db, get }) {
    get<number>(
      '/scm/rebate/balance',
      ({ query }) => rebateBalance(db, Number(query.customerId), Number(query.excludeOrderId)),
      { perm: ['scm:sales:add', 'scm:sales:edit', 'scm:rebate:list'] },
    )
  },
})
