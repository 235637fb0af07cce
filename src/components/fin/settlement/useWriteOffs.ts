/*
 * Keeps the state of a receipt or payment while it is entered. `settle` and `discount` live on the
 * bill objects themselves, and the totals and the payload are derived from them. New bills pass
 * through a watcher to `tick`, which changes `openTotal`, and that in turn sets `amount` until the
 * user types one. `spread` divides the amount over the bills, whereas `fillAll` fills the bills
 * and takes the amount from them.
 */
import { computed, ref, shallowRef, watch, type Ref } from 'vue'
import { BASE_CURRENCY } from '@/composables/fin/useCurrencies'
import { allocateToBills, settleAllBills } from '@/utils/fin/allocation'
import { currencyOf, freeAmount } from '@/utils/fin/bill'
import { idsOf } from '@/utils/idsOf'
import { round2, sumBy, toNumber } from '@/utils/number'
import { enterAmounts, type OpenBill } from '../bills/useOpenBills'

/**
 * The limit for `settle`: 100 free with a discount of 10 leaves 90.
 */
export const discountedOpen = (bill: OpenBill): number => round2(freeAmount(bill) - toNumber(bill.discount))

/**
 * The counterpart for the discount: 100 free with 90 settled leaves 10.
 */
export const leftForDiscount = (bill: OpenBill): number => round2(freeAmount(bill) - toNumber(bill.settle))

/** The money of a receipt or payment, and what it writes off the ticked bills, all of one currency. */
export function useWriteOffs(bills: Readonly<Ref<OpenBill[]>>) {
  // Shallow, so the array has to be replaced as a whole for a change to be noticed.
  const ticked = shallowRef<OpenBill[]>([])
  const amount = ref<number | null>(0)
  const toAdvance = ref(false)
  /** By `performance.now()`; nothing for a sum of bills. */
  let typedAt: number | undefined

  const currencies = computed(() => [...new Set(bills.value.map(currencyOf))])
  const currency = computed(() => {
    if (ticked.value[0]) return currencyOf(ticked.value[0])
    return currencies.value.length === 1 ? currencies.value[0]! : BASE_CURRENCY
  })
  const openTotal = computed(() => sumBy(ticked.value, freeAmount))
  const settledTotal = computed(() => sumBy(ticked.value, 'settle'))
  const discountTotal = computed(() => sumBy(ticked.value, 'discount'))
  // Rounded, so that a tiny float rest can't keep `isBalanced` from seeing 0.
  const difference = computed(() => round2(toNumber(amount.value) - settledTotal.value))
  // Money that falls short never balances. A settled total of 0 can, when red bills offset the
  // others.
  const isBalanced = computed(
    () =>
      ticked.value.some(({ settle, discount }) => settle || discount) &&
      settledTotal.value >= 0 &&
      (difference.value === 0 || (difference.value > 0 && toAdvance.value)),
  )

  /** Of bills in several currencies, those in the first one's are taken. */
  function tick(ids: readonly (string | number)[]): void {
    const wanted = new Set(ids)
    const chosen = bills.value.filter(({ id }) => wanted.has(id))
    // `chosen[0]` is read only inside the callback, so an empty choice does no harm.
    const kept = new Set(chosen.filter((bill) => currencyOf(bill) === currencyOf(chosen[0]!)))
    // Bills that lose their tick are emptied, or their old entries would come back with a later
    // tick.
    for (const bill of ticked.value)
      if (!kept.has(bill)) Object.assign(bill, { settle: null, discount: null })
    ticked.value = [...kept]
  }

  function typeAmount(typed: number | null): void {
    typedAt = performance.now()
    amount.value = typed
  }

  function spread(): void {
    enterAmounts(ticked.value, allocateToBills(ticked.value, amount.value, discountedOpen).amounts)
  }

  function fillAll(): void {
    enterAmounts(ticked.value, settleAllBills(ticked.value, discountedOpen))
    // Must follow `enterAmounts`, as the total is computed from the entries just made.
    amount.value = settledTotal.value
    typedAt = undefined
  }

  // A bill with a discount alone is sent with amount 0; `toAdvance` is sent only if money is left
  // over.
  const payload = () => ({
    items: ticked.value
      .filter(({ settle, discount }) => settle || discount)
      .map(({ id, settle, discount }) => ({
        billId: id,
        amount: toNumber(settle),
        discount: discount || null,
      })),
    totalAmount: toNumber(amount.value),
    toAdvance: difference.value > 0 && toAdvance.value,
  })

  /** For another partner; an amount that was typed since they were chosen is theirs. */
  function restart(chosenAt = Infinity): void {
    toAdvance.value = false
    if (typedAt !== undefined && typedAt >= chosenAt) return
    typedAt = undefined
    amount.value = 0
  }

  // Runs synchronously so that `amount` is right as soon as `tick` returns. Where red bills
  // outweigh the others, the amount is 0 rather than negative.
  watch(
    openTotal,
    (total) => {
      if (typedAt === undefined) amount.value = Math.max(0, total)
    },
    { flush: 'sync' },
  )
  watch(
    bills,
    (loaded, before = []) => {
      // `useOpenBills` puts fresh values into the known objects, so one shared object means a mere
      // renewal, which keeps the ticks. Otherwise the whole list is offered to `tick`.
      const isSamePartner = loaded.some((bill) => before.includes(bill))
      const wanted = isSamePartner ? loaded.filter((bill) => ticked.value.includes(bill)) : loaded
      tick(idsOf(wanted))
    },
    { immediate: true },
  )

  return {
    ticked,
    amount,
    toAdvance,
    currencies,
    currency,
    openTotal,
    settledTotal,
    discountTotal,
    difference,
    isBalanced,
    tick,
    typeAmount,
    spread,
    fillAll,
    restart,
    payload,
  }
}

export type WriteOffs = ReturnType<typeof useWriteOffs>
