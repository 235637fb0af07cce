// What partners owe and are owed, by their bills and by the ledger.
import type { AuxNames } from '../../src/api/fin/voucher.ts'
import type { ArApKind } from '../../src/enums.ts'
import { periodOf } from '../clock.ts'
import { booksBegin } from '../history.ts'
import { round2 } from '../money.ts'
import type { Database } from '../state.ts'
import { accountFor } from './accounts.ts'
import { bills, partnerItem, partnerOf, writeOffs, type StoredBill, type WriteOff } from './bills.ts'
import { originOf, vouchers, type StoredEntry } from './vouchers.ts'

type Opening = Pick<StoredEntry, 'accountId' | 'debit' | 'credit'> & Partial<StoredEntry & AuxNames>

const isOpening = (db: Database, billDate: string) => billDate < db(booksBegin).date

/** What the accounts' opening balances hold of each partner: its bills from before the books began. */
export const openingEntries = (db: Database): Opening[] =>
  db(bills)
    .rows.filter(({ billDate }) => isOpening(db, billDate))
    .map((bill): Opening => {
      const { kind, amount } = bill
      const name = partnerOf(db, bill).name
      return {
        accountId: accountFor(db, kind).id,
        ...(kind === 'AR'
          ? { debit: amount, credit: 0, customerName: name }
          : { debit: 0, credit: amount, supplierName: name }),
        ...partnerItem(bill),
      }
    })

interface Difference {
  kind: ArApKind
  partnerId: number
  amount: number
}

/**
 * By how much a partner's bills exceed its account at the end of a month. Documents whose voucher is still to be made don't
 * count. Bills that were entered by hand have none: without `byHand`, they and vouchers by hand are left for people to compare.
 */
export function partnerDifferences(db: Database, { month = Infinity, byHand = false } = {}): Difference[] {
  const differences = new Map<string, Difference>()
  const add = (kind: ArApKind, partnerId: number | null | undefined, amount: number) => {
    const key = `${kind} ${partnerId}`
    const before = differences.get(key)?.amount ?? 0
    differences.set(key, { kind, partnerId: partnerId ?? 0, amount: round2(before + amount) })
  }
  const standing = db(vouchers).rows.filter(({ period }) => period <= month)
  const reversed = new Set(standing.map(({ reversalOf }) => reversalOf))
  const booked = standing.filter(({ id, reversalOf }) => !reversalOf && !reversed.has(id))
  const [ids, numbers] = [
    new Set(booked.map(({ id }) => id)),
    new Set(booked.map(({ sourceNo }) => sourceNo)),
  ]
  const isBooked = ({ sourceType, voucherId, billDate }: StoredBill) =>
    sourceType === 'MANUAL' ? byHand || isOpening(db, billDate) : ids.has(voucherId ?? 0)
  /** Receipts and payments get theirs later; what was lost or paid in advance is never without. */
  const isSettled = ({ type, docNo }: WriteOff) =>
    type === 'ADVANCE' || type === 'BAD_DEBT' || numbers.has(docNo)

  for (const bill of db(bills).rows)
    if (periodOf(bill.billDate) <= month && isBooked(bill)) add(bill.kind, bill.partnerId, bill.amount)
  for (const row of db(writeOffs).rows)
    if (periodOf(row.date) <= month && isSettled(row))
      add(row.kind, row.partnerId, -row.amount - row.discount)

  // Revaluations belong to no bill.
  const left = byHand ? ['FX'] : ['FX', 'MANUAL']
  const entries = standing.flatMap((voucher) => (left.includes(originOf(db, voucher)) ? [] : voucher.entries))
  const [receivable, payable] = [accountFor(db, 'AR').id, accountFor(db, 'AP').id]
  for (const { accountId, debit, credit, customerId, supplierId } of [...openingEntries(db), ...entries]) {
    if (accountId === receivable) add('AR', customerId, credit - debit)
    if (accountId === payable) add('AP', supplierId, debit - credit)
  }
  return [...differences.values()].filter(({ amount }) => amount)
}
