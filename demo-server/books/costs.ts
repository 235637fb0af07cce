// Carries a month's stock movements into the ledger. Purchases and their returns get there with their bills.
import type { Actor } from '../access.ts'
import { periodOf } from '../clock.ts'
import { materials } from '../modules/wms/catalogue.ts'
import { round2 } from '../money.ts'
import type { AccountRole } from './accountRules.ts'
import { accountFor } from './accounts.ts'
import { changesValue, movements, type Movement } from './stockTables.ts'
import { createVoucher, credit, debit, vouchers, type StoredVoucher } from './vouchers.ts'

/** The other side of the inventory account by the kind of stock document; null where it is booked otherwise. */
const OTHER_SIDES: Record<string, AccountRole | null> = {
  OPENING: null,
  PURCHASE: null,
  PURCHASE_RETURN: null,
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

function otherSide({ bizType, docBizType }: Movement): AccountRole | null {
  if (bizType === 'CHECK') return 'STOCK_DIFFERENCE'
  const known = OTHER_SIDES[docBizType ?? '']
  if (known !== undefined) return known
  return bizType === 'IN' ? 'OTHER_IN' : 'OTHER_OUT'
}

const SUMMARY = '结转本月存货成本'

/** A draft for what has moved in the month of its date and is in no such voucher yet; none when that is nothing. */
export function makeCostVoucher(by: Actor, voucherDate: string): StoredVoucher | undefined {
  const { db } = by
  const period = periodOf(voucherDate)
  const debits = new Map<number, number>()
  const add = ({ id }: { id: number }, amount: number) =>
    debits.set(id, round2((debits.get(id) ?? 0) + amount))
  for (const { period: own, summary, reversed, entries } of db(vouchers).rows) {
    if (own !== period || summary !== SUMMARY || reversed) continue
    for (const entry of entries) add({ id: entry.accountId }, entry.credit - entry.debit)
  }
  for (const movement of db(movements).rows) {
    const role = otherSide(movement)
    if (!role || periodOf(movement.bizDate) !== period || !changesValue(db, movement)) continue
    const { category } = db(materials).get(movement.materialId)
    add(accountFor(db, 'INVENTORY', category), movement.costAmount)
    add(accountFor(db, role, role === 'SALES_COST' ? category : null), -movement.costAmount)
  }
  const entries = [...debits]
    .filter(([, amount]) => amount)
    .toSorted(([, a], [, b]) => b - a)
    .map(([id, amount]) => (amount > 0 ? debit(id, amount) : credit(id, -amount)))
  if (!entries.length) return undefined
  return createVoucher(by, { voucherDate, sourceType: 'COST', summary: SUMMARY, entries })
}
