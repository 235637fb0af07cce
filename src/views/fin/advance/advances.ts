/*
 * Keeps the texts and partner kinds of receipts and payments apart, and does the sums of an
 * advance. What is available is worked out in the advance's own currency and can then be spread
 * over open bills, the earliest due first. The spreading writes its result into the bills it is
 * given and returns nothing.
 */
import type { Advance } from '@/api/fin/advance'
import type { OpenBill } from '@/components/fin/bills/useOpenBills'
import { formatForeignAmount, isForeignCurrency } from '@/composables/fin/useCurrencies'
import { freeAmount } from '@/utils/fin/bill'
import { round2, toNumber } from '@/utils/number'

/** What differs between the two kinds; the texts are message keys. */
export const KINDS = {
  RECEIPT: {
    partner: 'customer',
    bills: 'ar',
    name: 'fin.advance.receipt',
    partnerLabel: 'fin.advance.customer',
    allPartners: 'fin.advance.allCustomers',
    add: 'fin.advance.addReceipt',
    amount: 'fin.advance.receiptAmount',
    apply: 'fin.advance.applyReceipt',
    noBills: 'fin.advance.noArBills',
    tip: 'fin.advance.tipReceipt',
  },
  PAYMENT: {
    partner: 'supplier',
    bills: 'ap',
    name: 'fin.advance.payment',
    partnerLabel: 'fin.advance.supplier',
    allPartners: 'fin.advance.allSuppliers',
    add: 'fin.advance.addPayment',
    amount: 'fin.advance.paymentAmount',
    apply: 'fin.advance.applyPayment',
    noBills: 'fin.advance.noApBills',
    tip: 'fin.advance.tipPayment',
  },
} as const

/** In the advance's own currency. */
export function amountsOf(advance: Advance) {
  const isForeign = isForeignCurrency(advance.currency)
  // Both figures must come from the same pair of fields, or the difference would mix two
  // currencies.
  const whole = toNumber(isForeign ? advance.amountFc : advance.amount)
  const used = toNumber(isForeign ? advance.usedFc : advance.usedAmount)
  return { whole, used, available: round2(whole - used) }
}

export const foreignLine = ({ currency, amountFc, exchangeRate }: Advance): string =>
  isForeignCurrency(currency) ? formatForeignAmount(currency, amountFc, exchangeRate) : ''

export function fillByDueDate(bills: readonly OpenBill[], available: number): void {
  const due = ({ dueDate, billDate }: OpenBill) => dueDate || billDate
  let left = available
  // The sorted copy leaves the caller's list in its order, while the bills in it are the same
  // objects.
  for (const bill of bills.toSorted((a, b) => due(a).localeCompare(due(b)))) {
    // With 100 available and 60 and 70 free, the first bill gets 60, the second 40 and a third
    // null, because a settlement of 0 is turned into an empty field.
    bill.settle = round2(Math.min(left, freeAmount(bill))) || null
    left = round2(left - toNumber(bill.settle))
  }
}
