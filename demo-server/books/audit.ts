// Whether the company adds up. A module's tests end with `expect(auditBooks(db)).toEqual([])`.
import { materials } from '../modules/wms/catalogue.ts'
import { round4, sumOf } from '../money.ts'
import type { Database } from '../state.ts'
import { accountFor } from './accounts.ts'
import { bills, writeOffs, type WriteOff } from './bills.ts'
import { changesValue, holds, movements, serials, stock, stockValues, type Slot } from './stockTables.ts'
import { openingBalances, voucherOf, vouchers } from './vouchers.ts'

/** Everything that is wrong, in words. */
export const auditBooks = (db: Database): string[] => [
  ...auditStock(db),
  ...auditBills(db),
  ...auditLedger(db),
  ...auditPartners(db),
]

function auditStock(db: Database): string[] {
  const slot = ({ materialId, warehouseId, locationId, batchNo }: Slot) =>
    `material ${materialId} at ${warehouseId}/${locationId}/${batchNo}`
  const { rows } = db(stock)
  const tracked = rows.filter(({ materialId }) => db(materials).find(materialId)?.serialEnabled)
  const pieces = db(serials).rows.filter(({ status }) => status === 'IN_STOCK')
  const valued = db(movements).rows.filter((movement) => changesValue(db, movement))
  return [
    ...compare(
      'stock and movements',
      rows.map((row) => [slot(row), row.qty]),
      db(movements).rows.map((row) => [slot(row), row.qty]),
    ),
    ...compare(
      'frozen stock and holds',
      rows.map((row) => [slot(row), row.frozenQty]),
      db(holds).rows.map((row) => [slot(row), row.qty]),
    ),
    ...compare(
      'stock and serial numbers',
      tracked.map((row) => [slot(row), row.qty]),
      pieces.map((row) => [slot(row), 1]),
    ),
    ...compare(
      'stock value and movements',
      db(stockValues).rows.map(({ id, amount }) => [`material ${id}`, amount]),
      valued.map(({ materialId, costAmount }) => [`material ${materialId}`, costAmount]),
    ),
    ...rows.filter(({ qty, frozenQty }) => qty < frozenQty).map((row) => `${slot(row)} is overdrawn`),
  ]
}

function auditBills(db: Database): string[] {
  const [{ rows }, settled] = [db(bills), db(writeOffs).rows]
  return [
    ...compare(
      'settled amount and write-offs',
      rows.map(({ id, settledAmount }) => [`bill ${id}`, settledAmount]),
      settled.map(({ billId, amount, discount }) => [`bill ${billId}`, amount + discount]),
    ),
    ...compare(
      'settled amount and write-offs in its own currency',
      rows.map(({ id, settledFc }) => [`bill ${id}`, settledFc]),
      settled.map(({ billId, amountFc, discountFc }) => [`bill ${billId}`, amountFc + discountFc]),
    ),
    ...compare(
      'discount and write-offs',
      rows.map(({ id, discountAmount }) => [`bill ${id}`, discountAmount]),
      settled.map(({ billId, discount }) => [`bill ${billId}`, discount]),
    ),
    ...compare(
      'bad debt and write-offs',
      rows.map(({ id, badDebtAmount }) => [`bill ${id}`, badDebtAmount]),
      settled.map(({ billId, type, amount }) => [`bill ${billId}`, type === 'BAD_DEBT' ? amount : 0]),
    ),
    ...rows
      .filter(({ amountFc, settledFc }) => settledFc / amountFc < 0 || settledFc / amountFc > 1)
      .map(({ id }) => `bill ${id} is settled beyond its amount`),
  ]
}

function auditLedger(db: Database): string[] {
  const sheets = [{ voucherNo: 'opening balances', entries: db(openingBalances).rows }, ...db(vouchers).rows]
  return sheets.flatMap(({ voucherNo, entries }) => {
    const difference = sumOf<{ debit: number; credit: number }>(
      entries,
      ({ debit, credit }) => debit - credit,
    )
    return difference ? `${voucherNo}: debit and credit differ by ${difference}` : []
  })
}

/** What partners owe and are owed must be the same in the ledger, as far as vouchers have been made. */
function auditPartners(db: Database): string[] {
  const standing = db(vouchers).rows.filter(({ reversed, reversalOf }) => !reversed && !reversalOf)
  const numbers = new Set(standing.map(({ sourceNo }) => sourceNo))
  /** Receipts and payments get theirs later; what was lost or paid in advance is never without. */
  const isBooked = ({ type, docNo }: WriteOff) =>
    type === 'ADVANCE' || type === 'BAD_DEBT' || numbers.has(docNo)
  // Revaluations belong to no bill, and entries by hand are for people to compare.
  const booked = standing.filter(({ sourceType }) => sourceType !== 'MANUAL' && sourceType !== 'FX')
  return (['AR', 'AP'] as const).flatMap((kind) => {
    const account = accountFor(db, kind).id
    const sign = kind === 'AR' ? 1 : -1
    const key = (partnerId: number | null) => `${kind} of partner ${partnerId}`
    const raised = db(bills).rows.filter((bill) => bill.kind === kind && voucherOf(db, bill).voucherId)
    const paid = db(writeOffs).rows.filter((row) => row.kind === kind && isBooked(row))
    return compare(
      'bills and ledger',
      [
        ...raised.map(({ partnerId, amount }): Amounts[number] => [key(partnerId), amount]),
        ...paid.map((row): Amounts[number] => [key(row.partnerId), -row.amount - row.discount]),
      ],
      booked
        .flatMap(({ entries }) => entries.filter(({ accountId }) => accountId === account))
        .map((entry) => [key(entry.customerId ?? entry.supplierId), sign * (entry.debit - entry.credit)]),
    )
  })
}

type Amounts = [key: string, amount: number][]

function compare(what: string, stated: Amounts, counted: Amounts): string[] {
  const differences = new Map<string, number>()
  for (const [key, amount] of stated) differences.set(key, (differences.get(key) ?? 0) + amount)
  for (const [key, amount] of counted) differences.set(key, (differences.get(key) ?? 0) - amount)
  return [...differences]
    .filter(([, difference]) => round4(difference) !== 0)
    .map(([key, difference]) => `${key}: ${what} differ by ${round4(difference)}`)
}
