import type { BillKind } from '@/api/fin/bill'
import { getSettlement, listSettlements } from '@/api/fin/settlement'
import { isForeignCurrency } from '@/composables/fin/useCurrencies'
import { loadAll } from '@/composables/useLoader'
import { useUserStore } from '@/stores/user'
import { round2, toNumber } from '@/utils/number'

/**
 * What payments, receipts and refunds will take off a partner's bills once they are approved, by the bills' ids and in their
 * currency: until then the bills stay as open as before.
 */
export async function amountsInApproval(kind: BillKind, partnerId: number): Promise<Map<number, number>> {
  const amounts = new Map<number, number>()
  const settlementKind = kind === 'ar' ? 'receipt' : 'payment'
  if (!useUserStore().hasPerm(`fin:${settlementKind}:list`)) return amounts
  const [{ records }] = await loadAll([listSettlements(settlementKind, { partnerId, current: 1, size: 100 })])
  const waiting = records.filter(({ status }) => status === 'APPROVING')
  for (const { currency, items } of await loadAll(waiting.map(({ id }) => getSettlement(settlementKind, id))))
    for (const { billId, amount, amountFc, discount, discountFc } of items) {
      const taken = isForeignCurrency(currency) ? [amountFc, discountFc] : [amount, discount]
      amounts.set(billId, round2(toNumber(amounts.get(billId)) + toNumber(taken[0]) + toNumber(taken[1])))
    }
  return amounts
}
