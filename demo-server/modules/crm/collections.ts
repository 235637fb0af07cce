import type { CollectionPlan, CollectionPlanPayload } from '../../../src/api/crm/contract.ts'
import { bills, writeOffs, type WriteOff } from '../../books/bills.ts'
import { day } from '../../clock.ts'
import { round2, sumOf } from '../../money.ts'
import type { Database } from '../../state.ts'
import { orderedAmount, type StoredOrder } from '../scm/orderBook.ts'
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

/** What was ordered under a contract and came back, or was given up: nobody pays that, unless it is ordered anew. */
export function givenUpAmount({ amount }: { amount: number }, placed: StoredOrder[]): number {
  const ordered = sumOf(placed, ({ items }) => sumOf(items, (line) => line.amount))
  return Math.max(0, round2(Math.min(amount, ordered) - orderedAmount(placed)))
}

/** The earliest installment is paid first, and the last ones go without what isn't `due` any more. */
export function allocateToPlans(
  plans: CollectionPlanPayload[],
  collected: number,
  due: number,
): CollectionPlan[] {
  let [left, expected] = [Math.max(collected, 0), due]
  return plans
    .toSorted((a, b) => a.planDate.localeCompare(b.planDate))
    .map((plan, index) => {
      const [receivedAmount, dueAmount] = [Math.min(left, plan.amount), Math.min(expected, plan.amount)]
      left = round2(left - receivedAmount)
      expected = round2(expected - dueAmount)
      const collectStatus = statusOf({ ...plan, amount: dueAmount }, receivedAmount)
      return { ...plan, seq: index + 1, receivedAmount, collectStatus }
    })
}

function statusOf({ amount, planDate }: CollectionPlanPayload, received: number) {
  if (received >= amount) return 'RECEIVED'
  if (planDate < day()) return 'OVERDUE'
  return received ? 'PARTIAL' : 'PENDING'
}
