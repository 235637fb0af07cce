// Whether the company adds up. A module's tests end with `expect(auditBooks(db)).toEqual([])`.
import { materials } from '../modules/wms/catalogue.ts'
import { round4, sumOf } from '../money.ts'
import type { Database } from '../state.ts'
import { bills, writeOffs } from './bills.ts'
import { changesValue, holds, movements, serials, stock, stockValues, type Slot } from './stockTables.ts'
import { openingBalances, vouchers } from './vouchers.ts'

/** Everything that is wrong, in words. */
export const auditBooks = (db: Database): string[] => [
  ...auditStock(db),
  ...auditBills(db),
  ...auditLedger(db),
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

type Amounts = [key: string, amount: number][]

function compare(what: string, stated: Amounts, counted: Amounts): string[] {
  const differences = new Map<string, number>()
  for (const [key, amount] of stated) differences.set(key, (differences.get(key) ?? 0) + amount)
  for (const [key, amount] of counted) differences.set(key, (differences.get(key) ?? 0) - amount)
  return [...differences]
    .filter(([, difference]) => round4(difference) !== 0)
    .map(([key, difference]) => `${key}: ${what} differ by ${round4(difference)}`)
}
