// Carries a month's stock movements and production costs into the ledger. Purchases and their returns get there with
// their bills.
import type { Actor } from '../access.ts'
import { period as thisPeriod, periodOf } from '../clock.ts'
import { workInProgress } from '../modules/fin/costing/periodCosts.ts'
import { materials } from '../modules/wms/catalogue.ts'
import { round2, sumOf } from '../money.ts'
import type { Database } from '../state.ts'
import type { AccountRole } from './accountRules.ts'
import { accountFor, accounts, isLeaf } from './accounts.ts'
import { changesValue, movements, type Movement } from './stockTables.ts'
import { createVoucher, credit, debit, vouchers, type EntryInput, type StoredVoucher } from './vouchers.ts'

/** The other side of the inventory account by the kind of stock document; null where it is booked otherwise. */
const OTHER_SIDES: Record<string, AccountRole | null> = {
  OPENING: null,
  PURCHASE: 'OUTSOURCE',
  PURCHASE_RETURN: 'OUTSOURCE',
  CONSUME: null,
  SALES: 'SALES_COST',
  SALES_RETURN: 'SALES_COST',
  CONSIGN: 'SALES_COST',
  PRODUCTION: 'PRODUCTION_MATERIAL',
  PRODUCTION_RETURN: 'PRODUCTION_MATERIAL',
  SCRAP_IN: 'PRODUCTION_MATERIAL',
  ASSEMBLY: 'PRODUCTION_MATERIAL',
  OUTSOURCE: 'OUTSOURCE',
  OUTSOURCE_RETURN: 'OUTSOURCE',
  PROJECT: 'PROJECT_MATERIAL',
  SERVICE: 'SERVICE_EXPENSE',
  SCRAP: 'STOCK_DIFFERENCE',
}

function otherSide({ bizType, docBizType, docId }: Movement): AccountRole | null {
  if (bizType === 'CHECK') return 'STOCK_DIFFERENCE'
  // What has come without a document is owed to somebody; it is no gain.
  if (bizType === 'IN' && docBizType === 'OTHER' && !docId) return 'ESTIMATED_AP'
  const known = OTHER_SIDES[docBizType ?? '']
  if (known !== undefined) return known
  return bizType === 'IN' ? 'OTHER_IN' : 'OTHER_OUT'
}

const isBought = ({ docBizType }: Movement) => docBizType === 'PURCHASE' || docBizType === 'PURCHASE_RETURN'

const SUMMARY = '结转本月存货成本'
const OVERHEADS = '5101'

/** A draft for the costs that are in no such voucher of its month yet; none when that is nothing. */
export function makeCostVoucher(by: Actor, voucherDate: string): StoredVoucher | undefined {
  const entries = costsToBook(by.db, periodOf(voucherDate))
  if (!entries.length) return undefined
  return createVoucher(by, { voucherDate, sourceType: 'COST', summary: SUMMARY, entries })
}

/** What the month has moved and produced, less what its vouchers hold already. */
export function costsToBook(db: Database, period: number): EntryInput[] {
  const isOwn = (voucher: StoredVoucher) =>
    voucher.period === period && voucher.summary === SUMMARY && !voucher.reversed
  const debits: Debits = new Map()
  for (const movement of db(movements).rows) {
    const role = otherSide(movement)
    if (!role || periodOf(movement.bizDate) !== period || !changesValue(db, movement)) continue
    const { category } = db(materials).get(movement.materialId)
    const amount = isBought(movement) ? round2(movement.qty * movement.partsCost) : movement.costAmount
    add(debits, accountFor(db, 'INVENTORY', category).id, amount)
    add(debits, accountFor(db, role, role === 'SALES_COST' ? category : null).id, -amount)
  }
  const others = db(vouchers).rows.filter((voucher) => voucher.period <= period && !isOwn(voucher))
  if (
    period < thisPeriod() ||
    others.some((voucher) => voucher.period === period && paysProduction(db, voucher))
  )
    settleProduction(db, period, others, debits)
  for (const { entries } of db(vouchers).rows.filter(isOwn)) {
    for (const entry of entries) add(debits, entry.accountId, entry.credit - entry.debit)
  }
  return [...debits]
    .filter(([, amount]) => amount)
    .toSorted(([, a], [, b]) => b - a)
    .map(([id, amount]) => (amount > 0 ? debit(id, amount) : credit(id, -amount)))
}

type Debits = Map<number, number>

const add = (debits: Debits, accountId: number, amount: number) =>
  debits.set(accountId, round2((debits.get(accountId) ?? 0) + amount))

/** Until the month's wages are accrued, its production has only begun to cost. */
function paysProduction(db: Database, { sourceType, entries }: StoredVoucher): boolean {
  const { id } = accountFor(db, 'PRODUCTION_LABOR')
  return sourceType === 'SALARY' && entries.some((entry) => entry.accountId === id && entry.debit)
}

/** Production keeps what its unfinished orders hold. The other wages and overheads were spent on no product. */
function settleProduction(db: Database, period: number, booked: StoredVoucher[], debits: Debits): void {
  const held = workInProgress(db, period)
  const wanted = new Map([
    ...overheadAccounts(db).map((id) => [id, 0] as const),
    [accountFor(db, 'PRODUCTION_MATERIAL').id, held.materialCost] as const,
    [accountFor(db, 'PRODUCTION_LABOR').id, held.laborCost] as const,
    [accountFor(db, 'PRODUCTION_OVERHEAD').id, held.overheadCost] as const,
  ])
  const balances: Debits = new Map([...wanted.keys()].map((id) => [id, debits.get(id) ?? 0]))
  for (const { entries } of booked) {
    for (const entry of entries) {
      if (wanted.has(entry.accountId)) add(balances, entry.accountId, entry.debit - entry.credit)
    }
  }
  const unabsorbed = accountFor(db, 'UNABSORBED').id
  for (const [id, amount] of wanted) {
    const spent = round2(balances.get(id)! - amount)
    add(debits, id, -spent)
    add(debits, unabsorbed, spent)
  }
}

const overheadAccounts = (db: Database): number[] =>
  db(accounts).rows.flatMap(({ id, code }) => (code.startsWith(OVERHEADS) && isLeaf(db, id) ? id : []))

/** What the month has spent on the factory itself, before it went on to products and sales. */
export function overheadOf(db: Database, period: number): number {
  const ids = new Set(overheadAccounts(db))
  return sumOf(
    db(vouchers)
      .rows.filter((voucher) => voucher.period === period && voucher.sourceType !== 'COST')
      .flatMap(({ entries }) => entries.filter(({ accountId }) => ids.has(accountId))),
    (entry) => entry.debit - entry.credit,
  )
}
