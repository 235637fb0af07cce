import { round2, toNumber } from '@/utils/number'

interface Amounts {
  currency?: string | null
  exchangeRate?: number | null
  amount: number
  amountFc?: number | null
  settledAmount?: number | null
  settledFc?: number | null
}

const BASE = 'CNY'

export const currencyOf = ({ currency }: Pick<Amounts, 'currency'>): string => currency || BASE

/** In the base currency; negative on a red bill. */
export const openAmount = ({ amount, settledAmount }: Amounts): number =>
  round2(toNumber(amount) - toNumber(settledAmount))

/** In the bill's own currency. */
export function openInCurrency(bill: Amounts): number {
  if (currencyOf(bill) === BASE) return openAmount(bill)
  return round2(toNumber(bill.amountFc) - toNumber(bill.settledFc))
}

/** What has been entered for a bill but waits for approval, in the bill's currency: until then the bill stays as open as before. */
export interface Promised {
  inApproval: number
}

/** What can still be settled, written off or refunded of a bill, in its own currency; negative on a red bill. */
export function freeAmount(bill: Amounts & Promised): number {
  const open = openInCurrency(bill)
  const free = round2(open - bill.inApproval)
  // More may wait than is open: then nothing is left, and nothing is owed back.
  return free * open > 0 ? free : 0
}

/** The same in the base currency. */
export const freeInBase = (bill: Amounts & Promised): number =>
  bill.inApproval ? round2(freeAmount(bill) * (toNumber(bill.exchangeRate) || 1)) : openAmount(bill)
