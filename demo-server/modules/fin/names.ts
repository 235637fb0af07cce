// The names behind the ids that finance documents hold.
import { depts } from '../../access.ts'
import { Refusal } from '../../answers.ts'
import { accounts, isExpense, isLeaf } from '../../books/accounts.ts'
import type { Database } from '../../state.ts'
import { materials } from '../wms/catalogue.ts'

/**
 * Null stands for both an id that was not given and one with no department behind it.
 */
export const deptName = (db: Database, id?: number | null): string | null => db(depts).find(id)?.name ?? null

/** With its parent's name, since many subaccounts are called alike. */
export function accountName(db: Database, id: number): string {
  const account = db(accounts).find(id)
  // A "Travel" account under "Office costs" reads "Office costs - Travel". A top-level account
  // gives its own name alone, and an unknown id gives an empty string.
  return [db(accounts).find(account?.parentId)?.name, account?.name].filter(Boolean).join(' - ')
}

export function materialNames(db: Database, id: number) {
  const { code = '', name = '', spec, unit } = db(materials).find(id) ?? {}
  return { materialCode: code, materialName: name, spec, unit }
}

/**
 * Refuses an unknown account, one that is not an expense, and one that is not a leaf. It returns
 * nothing, so callers rely on the throw.
 */
export function checkExpenseAccount(db: Database, id?: number | null): void {
  const account = db(accounts).find(id)
  if (!account || !isExpense(account) || !isLeaf(db, account.id)) {
    throw new Refusal('请选择费用科目', 'Choose an expense account')
  }
}
