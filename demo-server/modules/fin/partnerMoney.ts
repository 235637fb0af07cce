// What receipts, payments and advances have in common.
import { Refusal } from '../../answers.ts'
import { isMoneyAccount } from '../../books/accounts.ts'
import { credit, debit, type AccountRef, type EntryExtras, type EntryInput } from '../../books/vouchers.ts'
import { round2 } from '../../money.ts'
import type { Database } from '../../state.ts'

export type Direction = 'RECEIPT' | 'PAYMENT'

/**
 * What each direction books against, with the sign that turns an amount written for a receipt into
 * one for that direction.
 */
export const SIDES = {
  RECEIPT: { bills: 'AR', sign: 1, advance: 'ADVANCE_RECEIPT', discount: 'RECEIPT_DISCOUNT' },
  PAYMENT: { bills: 'AP', sign: -1, advance: 'ADVANCE_PAYMENT', discount: 'PAYMENT_DISCOUNT' },
} as const

/**
 * A positive amount is a debit in a receipt and a credit in a payment, a negative one the reverse.
 */
export type Posting = [account: AccountRef, debitOfReceipt: number, extras?: EntryExtras]

/** A payment mirrors a receipt. What the postings leave over is the gain or loss on exchange. */
export function entriesOf(direction: Direction, postings: Posting[]): EntryInput[] {
  // Exchange closes the sum to zero: 710 received for a bill of 700 leaves -10 here, so a receipt
  // credits FX with 10.
  const exchange: Posting = ['FX', -postings.reduce((sum, [, amount]) => sum + amount, 0)]
  const entries = [...postings, exchange].flatMap(([account, amount, extras]) => {
    // An amount that rounds to zero makes no entry, so without a difference there is no FX line.
    const signed = round2(amount * SIDES[direction].sign)
    return signed ? (signed > 0 ? debit : credit)(account, Math.abs(signed), extras) : []
  })
  return [...entries.filter((entry) => entry.debit), ...entries.filter((entry) => entry.credit)]
}

export function checkMoneyAccount(db: Database, accountId: number): void {
  if (!isMoneyAccount(db, accountId)) {
    throw new Refusal('请选择现金或银行账户', 'Choose a cash or bank account')
  }
}

export function soundRate(currency: string, rate: number | null | undefined): number {
  if (currency === 'CNY') return 1
  // The negated test catches NaN as well as null, undefined, zero and negative rates.
  if (!(Number(rate) > 0)) throw new Refusal(`请填写 ${currency} 的汇率`, `Enter the rate of ${currency}`)
  return Number(rate)
}
