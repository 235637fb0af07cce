import type { CollectionPlan, CollectionPlanPayload } from '../../../src/api/crm/contract.ts'
import { bills, writeOffs, type WriteOff } from '../../books/bills.ts'
import { day } from '../../clock.ts'
import { round2 } from '../../money.ts'
import type { Database } from '../../state.ts'
import type { StoredOrder } from '../scm/orderBook.ts'
import { tradeDocsOf } from '../scm/tradeBook.ts'

/** What was paid on the receivables of these sales orders; a debt that was given up is no collection. */
export function collectionsOf(db: Database, placed: StoredOrder[]): WriteOff[] {
  const sources = new Set<string | null>(
    placed.flatMap(({ id, orderNo }) => [orderNo, ...tradeDocsOf(db, 'sales', id).map(({ docNo }) => docNo)]),
  )
  if (!sources.size) return []
  const raised = db(bills).rows.filter(({ kind, sourceNo }) => kind === 'AR' && sources.has(sourceNo))
  const billIds = new Set(raised.map(({ id }) => id))
  return db(writeOffs).rows.filter(({ billId, type }) => billIds.has(billId) && type !== 'BAD_DEBT')
}

/** The earliest installment is paid first. */
export function allocateToPlans(plans: CollectionPlanPayload[], collected: number): CollectionPlan[] {
  let left = Math.max(collected, 0)
  return plans
    .toSorted((a, b) => a.planDate.localeCompare(b.planDate))
    .map((plan, index) => {
      const receivedAmount = Math.min(left, plan.amount)
      left = round2(left - receivedAmount)
      return { ...plan, seq: index + 1, receivedAmount, collectStatus: statusOf(plan, receivedAmount) }
    })
}

function statusOf({ amount, planDate }: CollectionPlanPayload, received: number) {
  if (received === amount) return 'RECEIVED'
  if (planDate < day()) return 'OVERDUE'
  return received ? 'PARTIAL' : 'PENDING'
}
