// The money that partners have paid and been paid, whether or not it has a voucher yet.
import type { Vouchered } from '../../books/vouchers.ts'
import { sumOf } from '../../money.ts'
import type { Database } from '../../state.ts'
import { advances } from './advanceBook.ts'
import { notes } from './notes.ts'
import type { Direction } from './partnerMoney.ts'
import { settlements } from './settlementBook.ts'

interface CashMove extends Vouchered {
  date: string
  kind: Direction
  amount: number
}

const NOTE_CASH: Record<string, Direction> = { COLLECT: 'RECEIPT', DISCOUNT: 'RECEIPT', PAY: 'PAYMENT' }

/** An advance that is the rest of a settlement came with that one's money. */
export const cashMoves = (db: Database): CashMove[] => [
  ...db(settlements)
    .rows.filter(
      ({ status, method, cancelTime }) => status === 'APPROVED' && method !== 'NOTE' && !cancelTime,
    )
    .map(({ settleDate: date, kind, amount, voucherId }) => ({ date, kind, amount, voucherId })),
  ...db(advances)
    .rows.filter(({ settleNo }) => !settleNo)
    .map(({ advanceDate: date, kind, amount, voucherId }) => ({ date, kind, amount, voucherId })),
  ...db(notes).rows.flatMap(({ logs }) =>
    logs.flatMap(({ action, actionDate: date, amount, interest, voucherId }) =>
      NOTE_CASH[action] ? { date, kind: NOTE_CASH[action], amount: amount - (interest ?? 0), voucherId } : [],
    ),
  ),
]

export const receivedAndPaid = (moves: CashMove[]) => ({
  receipt: sumOf(moves, ({ kind, amount }) => (kind === 'RECEIPT' ? amount : 0)),
  payment: sumOf(moves, ({ kind, amount }) => (kind === 'PAYMENT' ? amount : 0)),
})
