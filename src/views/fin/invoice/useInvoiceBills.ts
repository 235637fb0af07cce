/*
 * Loads a partner's open bills and keeps the user's ticks and amounts for them. Loaded bills
 * become editable lines, the ticked ids select among them, and totals and allocations are computed
 * from that selection. A reload rebuilds the lines but carries typed amounts over.
 */
import { computed, shallowReactive, shallowRef, watch } from 'vue'
import type { Bill, BillAllocation } from '@/api/fin/bill'
import { listInvoiceOpenBills } from '@/api/fin/invoice'
import { useLoader } from '@/composables/useLoader'
import type { InvoiceKind } from '@/enums'
import { message } from '@/ui'
import { translate } from '@/utils/i18n'
import { sumBy, toNumber } from '@/utils/number'
import { billUninvoiced } from './invoice'

export interface InvoiceBill extends Bill {
  /** What the invoice is to cover of it. */
  apply: number | null
}

interface BillSource {
  kind: InvoiceKind
  partnerId: number
}

export type InvoiceBills = ReturnType<typeof useInvoiceBills>

/**
 * A partner's bills that are open for invoicing, and the user's choice among them. The first one with just the wanted amount
 * uninvoiced is ticked at the start.
 */
export function useInvoiceBills(source: () => BillSource | null, wanted?: () => number) {
  const loader = useLoader(
    ({ kind, partnerId }: BillSource) => listInvoiceOpenBills(kind, partnerId),
    source,
    { shared: true },
  )
  // Vue passes the getter its previous value, which is where amounts from before a reload are
  // found.
  const bills = computed((before?: InvoiceBill[]): InvoiceBill[] =>
    (loader.data.value ?? []).map((bill) => {
      const open = billUninvoiced(bill)
      const own = before?.find(({ id }) => id === bill.id)
      // The old line still has its old invoiced amount, so an amount other than what was open then
      // must have been changed by the user. Comparing with the new open amount would take every
      // outdated proposal for a typed one.
      const isTyped = own && own.apply !== billUninvoiced(own)
      // Shallow reactivity lets an edit of `apply` reach the totals.
      return shallowReactive<InvoiceBill>({ ...bill, apply: isTyped ? own.apply : open })
    }),
  )
  const checkedBills = shallowRef<number[]>([])
  const selectedBills = computed(() => {
    const checked = new Set(checkedBills.value)
    return bills.value.filter(({ id }) => checked.has(id))
  })
  const itemTotal = computed(() => sumBy(selectedBills.value, 'apply'))
  const itemTax = computed(() => sumBy(selectedBills.value, taxShare))
  // Ticked bills with an empty or zero amount are left out.
  const billItems = computed<BillAllocation[]>(() =>
    selectedBills.value.flatMap(({ id, apply }) => (apply ? { billId: id, amount: apply } : [])),
  )

  // Runs synchronously, so that no one sees new bills with the ticks of the old ones.
  watch(
    bills,
    (loaded, before) => {
      const isKnown = (id: number) => before.some((bill) => bill.id === id)
      // One familiar bill means that the same list was renewed, so the ticks stay.
      if (loaded.some(({ id }) => isKnown(id))) return
      const fitting = wanted && loaded.find((bill) => bill.apply === wanted())
      checkedBills.value = fitting ? [fitting.id] : []
    },
    { flush: 'sync' },
  )

  function onCheckBills(ids: (string | number)[]): void {
    const [before, now] = [new Set(checkedBills.value), new Set(ids)]
    for (const bill of bills.value) {
      // Only a newly ticked bill without an amount gets the open one; a typed amount is kept.
      if (now.has(bill.id) && !before.has(bill.id)) bill.apply ||= billUninvoiced(bill)
    }
    checkedBills.value = ids as number[]
  }

  /** Tells the user when there are none. */
  function hasItems(): boolean {
    if (!billItems.value.length) message.warning(translate('fin.invoice.selectBills'))
    return billItems.value.length > 0
  }

  return { loader, bills, checkedBills, selectedBills, itemTotal, itemTax, billItems, onCheckBills, hasItems }
}

/**
 * Tax in proportion to the covered part: 565 of a bill of 1130 with 130 tax gives 65. A zero
 * amount ends early, before the division.
 */
const taxShare = ({ amount, taxAmount, apply }: InvoiceBill) =>
  toNumber(amount) && (toNumber(taxAmount) * toNumber(apply)) / toNumber(amount)
