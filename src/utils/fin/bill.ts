import { round2, toNumber } from '@/utils/number'

interface Amounts {
  currency?: string | null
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
