import { isRefusal, showRequestError } from '@/api/client'
import type { Bill, BillKind } from '@/api/fin/bill'
import { getSettlement, listSettlements, type Settlement, type SettlementKind } from '@/api/fin/settlement'
import { isForeignCurrency } from '@/composables/fin/useCurrencies'
import { loadAll } from '@/composables/useLoader'
import { allPages } from '@/composables/listAnswer'
import { useUserStore } from '@/stores/user'
import { message } from '@/ui'
import type { Promised } from '@/utils/fin/bill'
import { translate } from '@/utils/i18n'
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
  for (const { currency, items, refund } of await loadAll(
    waiting.map((each) => readItems(settlementKind, each)),
  ))
    for (const { billId, amount, amountFc, discount, discountFc } of items) {
      const taken = isForeignCurrency(currency) ? [amountFc, discountFc] : [amount, discount]
      const sum = toNumber(taken[0]) + toNumber(taken[1])
      // A refund's amounts come with or without their minus sign.
      amounts.set(billId, round2(toNumber(amounts.get(billId)) + (refund ? -Math.abs(sum) : sum)))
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
async function readItems(kind: SettlementKind, { id, settleNo, refund }: Settlement) {
  try {
    return { ...(await getSettlement(kind, id, { silent: true })), refund }
  } catch (error) {
    // Whatever the server says about this one leaves the others as they are; without an answer nothing is known.
    if (!isRefusal(error) && (error as { isAxiosError?: boolean }).isAxiosError) {
      showRequestError(translate('layout.requestFailed'))
      throw error
    }
    message.warning(translate('fin.billSettleTable.unread', { no: settleNo }))
    return { currency: null, items: [], refund }
  }
}
