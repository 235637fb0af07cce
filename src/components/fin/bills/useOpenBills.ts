import { computed, shallowReactive, type ComputedRef } from 'vue'
import { listUnsettledBills, type Bill, type BillAllocation, type BillKind } from '@/api/fin/bill'
import { lookAtDecided } from '@/composables/lookAt'
import { loadAll, useLoader } from '@/composables/useLoader'
import { freeAmount, type Promised } from '@/utils/fin/bill'
import { round2, toNumber } from '@/utils/number'
import { amountsInApproval } from './inApproval'

/** A bill with what the user enters for it, in its own currency. */
export interface OpenBill extends Bill, Promised {
  settle: number | null
  discount: number | null
}

export interface OpenBills {
  /** Empty from the moment the partner changes until that partner's bills are there. */
  bills: ComputedRef<OpenBill[]>
  loading: ComputedRef<boolean>
  /** Set after a failure. */
  retry: ComputedRef<(() => Promise<void>) | undefined>
  /**
   * For a form's `recheck`: reads the chosen bills again, by default those that get something. Somebody else may have entered the same
   * money, which the server can't tell as long as they have some left.
   */
  areAsShown: (chosen?: readonly OpenBill[]) => Promise<boolean>
}

/** A partner's open bills, or those of them that `keep` accepts. */
export function useOpenBills(
  whose: () => { kind: BillKind; partnerId?: number | null } | null | undefined | false,
  keep: (bill: Bill) => boolean = () => true,
): OpenBills {
  const loader = useLoader(
    async ({ kind, partnerId }: { kind: BillKind; partnerId: number }) => {
      const [open, taken] = await loadAll([
        listUnsettledBills(kind, partnerId),
        amountsInApproval(kind, partnerId),
      ])
      return open.filter(keep).map((bill) => {
        const inApproval = taken.get(bill.id) ?? 0
        return shallowReactive<OpenBill>({ ...bill, inApproval, settle: null, discount: null })
      })
    },
    () => {
      const { kind, partnerId } = whose() || {}
      return kind && partnerId ? { kind, partnerId } : null
    },
    { shared: withEntries },
  )
  const none: OpenBill[] = []
  const bills = computed(() => loader.data.value ?? none)
  return {
    bills,
    loading: loader.loading,
    retry: computed(() => (loader.failed.value ? loader.reload : undefined)),
    async areAsShown(chosen = bills.value.filter(({ settle }) => settle)) {
      return !chosen.length || (await lookAtDecided(chosen).again()) === 'same'
    },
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

export const isOverdrawn = (bill: OpenBill): boolean =>
  Math.abs(round2(toNumber(bill.settle) + toNumber(bill.discount))) > Math.abs(freeAmount(bill))

export const allocationOf = (bills: readonly OpenBill[]): BillAllocation[] =>
  bills.flatMap(({ id, settle }) => (settle ? { billId: id, amount: settle } : []))

/** Bills that get nothing are emptied. */
export function enterAmounts(bills: readonly OpenBill[], amounts: ReadonlyMap<number, number>): void {
  for (const bill of bills) bill.settle = amounts.get(bill.id) || null
}
