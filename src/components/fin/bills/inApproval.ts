import { failureKind, showRequestError } from '@/api/client'
import type { Bill, BillKind } from '@/api/fin/bill'
import { getSettlement, listSettlements, type SettlementKind } from '@/api/fin/settlement'
import { isForeignCurrency } from '@/composables/fin/useCurrencies'
import { loadAll } from '@/composables/useLoader'
import { allPages } from '@/composables/useTable'
import { useUserStore } from '@/stores/user'
import type { Promised } from '@/utils/fin/bill'
import { round2, toNumber } from '@/utils/number'

/**
 * What payments, receipts and refunds will take off a partner's bills once they are approved, by the bills' ids and in their
 * currency.
 */
export async function amountsInApproval(kind: BillKind, partnerId: number): Promise<Map<number, number>> {
  const amounts = new Map<number, number>()
  const settlementKind = kind === 'ar' ? 'receipt' : 'payment'
  if (!useUserStore().hasPerm(`fin:${settlementKind}:list`)) return amounts
  const settlements = await allPages(async (page) => {
    const [answer] = await loadAll([listSettlements(settlementKind, { partnerId, ...page })])
    return answer
  })
  const waiting = settlements.filter(({ status }) => status === 'APPROVING')
  for (const { currency, items } of await loadAll(waiting.map(({ id }) => readItems(settlementKind, id))))
    for (const { billId, amount, amountFc, discount, discountFc } of items) {
      const taken = isForeignCurrency(currency) ? [amountFc, discountFc] : [amount, discount]
      amounts.set(billId, round2(toNumber(amounts.get(billId)) + toNumber(taken[0]) + toNumber(taken[1])))
    }
  return amounts
}

export async function promisedOf(
  kind: BillKind,
  { id, partnerId }: Pick<Bill, 'id' | 'partnerId'>,
): Promise<Promised> {
  return { inApproval: (await amountsInApproval(kind, partnerId)).get(id) ?? 0 }
}

/** One that the server won't show, such as that of a deleted bill, must not keep the partner's other bills from being settled. */
async function readItems(kind: SettlementKind, id: number) {
  try {
    return await getSettlement(kind, id, { silent: true })
  } catch (error) {
    if (!['refused', 'missing'].includes(failureKind(error))) {
      showRequestError((error as Error).message)
      throw error
    }
    return { currency: null, items: [] }
  }
}
