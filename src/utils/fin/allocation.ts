import { round2, sumBy, toNumber } from '@/utils/number'

interface DatedBill {
  id: number
  billDate?: string | null
  dueDate?: string | null
}

/** By bill id; negative for a red bill. Bills that get nothing are left out. */
export type BillAmounts = Map<number, number>

/** Spreads an amount over the bills, oldest first; `left` is what they couldn't take. Red bills add to the amount. */
export function allocateToBills<Bill extends DatedBill>(
  bills: readonly Bill[],
  amount: unknown,
  openOf: (bill: Bill) => number,
): { amounts: BillAmounts; left: number } {
  const amounts = netRedBills(bills, openOf)
  let left = round2(toNumber(amount))
  for (const netted of amounts.values()) left = round2(left - netted)

  for (const bill of bills.filter((each) => openOf(each) > 0).toSorted(oldestFirst)) {
    if (left <= 0) break
    const taken = round2(Math.min(left, openOf(bill)))
    amounts.set(bill.id, taken)
    left = round2(left - taken)
  }
  return { amounts, left }
}

/** Every positive bill in full, and as much of the red ones as those absorb. */
export function settleAllBills<Bill extends DatedBill>(
  bills: readonly Bill[],
  openOf: (bill: Bill) => number,
): BillAmounts {
  const amounts = netRedBills(bills, openOf)
  for (const bill of bills) {
    if (openOf(bill) > 0) amounts.set(bill.id, round2(openOf(bill)))
  }
  return amounts
}

function netRedBills<Bill extends DatedBill>(
  bills: readonly Bill[],
  openOf: (bill: Bill) => number,
): BillAmounts {
  const amounts: BillAmounts = new Map()
  let pool = sumBy(bills, (bill) => Math.max(openOf(bill), 0))
  for (const bill of bills.filter((each) => openOf(each) < 0).toSorted(oldestFirst)) {
    if (pool <= 0) break
    const taken = round2(Math.min(pool, -openOf(bill)))
    amounts.set(bill.id, -taken)
    pool = round2(pool - taken)
  }
  return amounts
}

function oldestFirst(a: DatedBill, b: DatedBill): number {
  return compareDates(a.billDate, b.billDate) || compareDates(a.dueDate, b.dueDate) || a.id - b.id
}

function compareDates(a?: string | null, b?: string | null): number {
  const [first, second] = [a ?? '', b ?? '']
  return first === second ? 0 : first < second ? -1 : 1
}
