import { computed, shallowReactive, type ComputedRef } from 'vue'
import { listUnsettledBills, type Bill, type BillAllocation, type BillKind } from '@/api/fin/bill'
import { useLoader } from '@/composables/useLoader'

/** A bill with what the user enters for it, in its own currency. */
export interface OpenBill extends Bill {
  settle: number | null
  discount: number | null
}

export interface OpenBills {
  /** Empty from the moment the partner changes until that partner's bills are there. */
  bills: ComputedRef<OpenBill[]>
  loading: ComputedRef<boolean>
  /** Set after a failure. */
  retry: ComputedRef<(() => Promise<void>) | undefined>
}

/** A partner's open bills, or those of them that `keep` accepts. */
export function useOpenBills(
  whose: () => { kind: BillKind; partnerId?: number | null } | null | undefined | false,
  keep: (bill: Bill) => boolean = () => true,
): OpenBills {
  const loader = useLoader(
    async ({ kind, partnerId }: { kind: BillKind; partnerId: number }) =>
      (await listUnsettledBills(kind, partnerId))
        .filter(keep)
        .map((bill) => shallowReactive<OpenBill>({ ...bill, settle: null, discount: null })),
    () => {
      const { kind, partnerId } = whose() || {}
      return kind && partnerId ? { kind, partnerId } : null
    },
    { shared: withEntries },
  )
  const none: OpenBill[] = []
  return {
    bills: computed(() => loader.data.value ?? none),
    loading: loader.loading,
    retry: computed(() => (loader.failed.value ? loader.reload : undefined)),
  }
}

/** What was entered stays with its bill, whatever else has changed about it. */
function withEntries(fresh: OpenBill[], shown: OpenBill[]): OpenBill[] {
  const known = new Map(shown.map((bill) => [bill.id, bill]))
  return fresh.map((bill) => {
    const own = known.get(bill.id)
    return own ? Object.assign(own, { ...bill, settle: own.settle, discount: own.discount }) : bill
  })
}

export const allocationOf = (bills: readonly OpenBill[]): BillAllocation[] =>
  bills.flatMap(({ id, settle }) => (settle ? { billId: id, amount: settle } : []))

/** Bills that get nothing are emptied. */
export function enterAmounts(bills: readonly OpenBill[], amounts: ReadonlyMap<number, number>): void {
  for (const bill of bills) bill.settle = amounts.get(bill.id) || null
}
