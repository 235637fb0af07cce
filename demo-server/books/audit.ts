// Whether the company adds up. A module's tests end with `expect(auditBooks(db)).toEqual([])`.
import { piecesFor } from '../../src/utils/mes/wo.ts'
import { periodOf } from '../clock.ts'
import { tradeLines } from '../modules/bi/tradeLines.ts'
import { costRuns } from '../modules/fin/costing/costRuns.ts'
import { woDocs, workOrders } from '../modules/mes/workOrderBook.ts'
import { chargesOf, closesOf } from '../modules/pm/accounting.ts'
import { projects } from '../modules/pm/projectBook.ts'
import { orders } from '../modules/scm/orderBook.ts'
import { tradeDocs, TRADES } from '../modules/scm/tradeBook.ts'
import { materials } from '../modules/wms/catalogue.ts'
import { stockDocs } from '../modules/wms/docBook.ts'
import { round2, round4, sumOf } from '../money.ts'
import type { Database } from '../state.ts'
import { accountFor } from './accounts.ts'
import { bills, writeOffs } from './bills.ts'
import { partnerDifferences } from './partnerBalances.ts'
import { isPeriodOpen } from './periods.ts'
import { changesValue, holds, movements, serials, stock, stockValues, type Slot } from './stockTables.ts'
import { openingBalances, vouchers } from './vouchers.ts'

/** Everything that is wrong, in words. */
export const auditBooks = (db: Database): string[] => [
  ...auditStock(db),
  ...auditOrders(db),
  ...auditBills(db),
  ...auditLedger(db),
  ...auditPartners(db),
  ...auditProjects(db),
  ...auditMargins(db),
  ...auditProduction(db),
]

/**
 * Checks stock against four independent records: movements for the quantity, holds for the frozen
 * part, serial numbers for single pieces and movement costs for the value.
 */
function auditStock(db: Database): string[] {
  // The text is both the key that joins the two sides and the words of the message. A missing
  // location or batch is written as null on both sides, so such slots still match.
  const slot = ({ materialId, warehouseId, locationId, batchNo }: Slot) =>
    `material ${materialId} at ${warehouseId}/${locationId}/${batchNo}`
  const { rows } = db(stock)
  const tracked = rows.filter(({ materialId }) => db(materials).find(materialId)?.serialEnabled)
  // Each piece in stock counts as 1 at its own slot, so a piece recorded in the wrong place gives
  // two differences: one too many here and one too few there. Pieces are not limited to tracked
  // materials, so one that belongs to an untracked material is reported too.
  const pieces = db(serials).rows.filter(({ status }) => status === 'IN_STOCK')
  // Movements that leave the value alone are dropped, since their cost would otherwise be counted
  // against a total that never included it.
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

/** What orders count as done and returned is what was moved for them, and what is held for a draft can still leave by it. */
function auditOrders(db: Database): string[] {
  // Deliveries and returns get separate keys because they are separate counters on the line. With
  // 4 delivered and 1 returned, doneQty must be 4 and returnQty 1, not a net 3.
  const key = (id: number | null, returns: boolean) => `order line ${id}${returns ? ', returned' : ''}`
  // Goods that come back without an order went out before the books knew of it.
  const placed = Object.values(orders).flatMap((table) =>
    db(table).rows.filter((order) => order.source !== 'DIRECT'),
  )
  // DIRECT documents are dropped here as DIRECT orders are above; leaving them on one side only
  // would report each of them.
  const docs = db(tradeDocs).rows.filter(({ orderSource }) => orderSource !== 'DIRECT')
  // Holds the numbers of documents not yet done. Finished ones add a harmless false, because a
  // hold is looked up only when its releasedTo is set. A deleted document is missing from the set
  // and so counts as gone.
  const open = new Set(db(stockDocs).rows.map(({ status, docNo }) => status !== 'DONE' && docNo))
  return [
    ...compare(
      'quantity and documents',
      placed.flatMap(({ items }) =>
        items.flatMap((line): Amounts => [
          [key(line.id, false), line.doneQty],
          [key(line.id, true), line.returnQty],
        ]),
      ),
      docs.flatMap(({ kind, items }) =>
        items.map((item): Amounts[number] => [key(item.orderItemId, TRADES[kind].returns), item.qty]),
      ),
    ),
    ...db(holds)
      .rows.filter(({ qty, releasedTo }) => qty && releasedTo && !open.has(releasedTo))
      .map(({ id, releasedTo }) => `hold ${id} waits for ${releasedTo}, which is booked or gone`),
  ]
}

/**
 * Recomputes the running totals that a bill carries from its write-offs. With 95 paid and 5
 * discount, settledAmount must be 100 and discountAmount 5. Both currencies are compared, since
 * each is rounded on its own. The ratio at the end works for either sign: a red bill of -30
 * settled by -10 gives 0.33, while +10 gives a negative ratio and is reported. raiseBill refuses
 * an amount of 0, so the division holds.
 */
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
  // The opening balances are treated as one more voucher, because they have to balance as well.
  const sheets = [{ voucherNo: 'opening balances', entries: db(openingBalances).rows }, ...db(vouchers).rows]
  // Each sheet is judged alone, so opposite errors in two vouchers cannot cancel out. A balanced
  // one returns an empty array, which flatMap drops.
  return sheets.flatMap(({ voucherNo, entries }) => {
    const difference = sumOf<{ debit: number; credit: number }>(
      entries,
      ({ debit, credit }) => debit - credit,
    )
    return difference ? `${voucherNo}: debit and credit differ by ${difference}` : []
  })
}

const auditPartners = (db: Database): string[] =>
  partnerDifferences(db).map(
    ({ kind, partnerId, amount }) => `${kind} of partner ${partnerId}: bills and ledger differ by ${amount}`,
  )

/** However a project's customer is charged, it is for one contract, and that is earned once. */
const auditProjects = (db: Database): string[] =>
  db(projects).rows.flatMap((project) => {
    // Both tests are upper limits only: a project that is charged or earned in part is in order.
    // Without a contract amount there is no limit to test, and the project is skipped.
    const { ofPlan, ofOrder, delivered, contractNet } = chargesOf(db, project)
    // Charges by plan and by order share one limit. For a contract of 100, 60 by plan and 50 by
    // order are reported as 110.
    const charged = sumOf([...ofPlan, ...ofOrder], ({ amount }) => amount)
    const earned = delivered + sumOf(closesOf(db, project.id), ({ revenue }) => revenue)
    const { code, contractAmount } = project
    if (!contractAmount) return []
    return [
      ...(charged > contractAmount ? [`${code}: ${charged} charged of a contract of ${contractAmount}`] : []),
      ...(round2(earned) > contractNet ? [`${code}: more earned than the contract`] : []),
    ]
  })

/** What was sold in the months that are costed and closed: as the sales pages count it, and by the ledger. */
function auditMargins(db: Database): string[] {
  // A month must be both closed and costed. Before that its cost of sales may not be in the ledger
  // yet, and the two sides could differ without a mistake.
  const isClosed = (date: string) => !isPeriodOpen(db, date) && db(costRuns).find(periodOf(date))
  const lines = tradeLines(db, 'sales').filter(({ bizDate }) => isClosed(bizDate))
  const sales = db(bills).rows.filter(
    ({ sourceType, billDate }) => sourceType.startsWith('SALES') && isClosed(billDate),
  )
  // The account can depend on the category, and several categories may share one; the set keeps an
  // entry from being counted twice.
  const accountIds = new Set(
    db(materials).rows.map(({ category }) => accountFor(db, 'SALES_COST', category).id),
  )
  const booked = db(vouchers).rows.filter(
    ({ sourceType, voucherDate }) => sourceType === 'COST' && isClosed(voucherDate),
  )
  // All such months go into just two totals, so a message names revenue or cost of sales but not
  // the month. Tax is taken off the bills to make them comparable.
  return compare(
    'sales pages and ledger',
    lines.flatMap(({ amount, cost }): Amounts => [
      ['revenue', amount],
      ['cost of sales', cost],
    ]),
    [
      ...sales.map(({ amount, taxAmount }): Amounts[number] => ['revenue', amount - taxAmount]),
      ...booked
        .flatMap(({ entries }) => entries.filter(({ accountId }) => accountIds.has(accountId)))
        .map(({ debit, credit }): Amounts[number] => ['cost of sales', debit - credit]),
    ],
  )
}

/** What scrap took away on the way never comes into stock as a product. */
function auditProduction(db: Database): string[] {
  const { rows } = db(workOrders)
  const name = (id: number) => `work order ${id}`
  // Only finish documents bring products in, so other kinds must not count towards finishedQty.
  const finished = db(woDocs).rows.filter(({ kind }) => kind === 'FINISH')
  return [
    ...compare(
      'finished quantity and receipts',
      rows.map(({ id, finishedQty }) => [name(id), finishedQty]),
      finished.map(({ woId, totalQty }) => [name(woId), totalQty]),
    ),
    ...rows
      .filter((order) => order.finishedQty > piecesFor(order))
      .map(({ id }) => `${name(id)} has more products than pieces`),
  ]
}

/**
 * Keys may repeat: compare adds up whatever stands under the same one.
 */
type Amounts = [key: string, amount: number][]

/**
 * Adds what the records state, subtracts what was counted and reports the keys that do not come to
 * zero. A slot that states 5 with movements of 10 and -4 gives 5 - 6 = -1, so a negative number
 * means that too little is stated. A key found on one side only is reported with its whole amount.
 * Rounding to four places hides the tails that adding fractions leaves.
 */
function compare(what: string, stated: Amounts, counted: Amounts): string[] {
  const differences = new Map<string, number>()
  for (const [key, amount] of stated) differences.set(key, (differences.get(key) ?? 0) + amount)
  for (const [key, amount] of counted) differences.set(key, (differences.get(key) ?? 0) - amount)
  return [...differences]
    .filter(([, difference]) => round4(difference) !== 0)
    .map(([key, difference]) => `${key}: ${what} differ by ${round4(difference)}`)
}
