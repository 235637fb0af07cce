// What the treasury's pages share: their place in the menu, and the entries on cash and bank accounts.
import { Refusal } from '../../answers.ts'
import { accounts, isLeaf, isMoneyAccount } from '../../books/accounts.ts'
import { openingBalances, vouchers } from '../../books/vouchers.ts'
import type { Module, PageMenu } from '../../module.ts'
import { sumOf } from '../../money.ts'
import type { Database } from '../../state.ts'
import { treasuryGroup } from './menuGroups.ts'

/**
 * The page is spread last, so a page that names its own roles replaces the default ones.
 */
export const treasuryMenu = (page: Omit<PageMenu, 'component'>): Module['menus'] => ({
  '/fin': [treasuryGroup({ component: `fin/${page.path}/index`, roles: ['accountant', 'cashier'], ...page })],
})

/**
 * Ids of the cash and bank accounts whose code starts with the given one; without a code, of all
 * of them. Accounts that have others below them are left out.
 */
export const moneyAccountIds = (db: Database, code = ''): number[] =>
  db(accounts).rows.flatMap((account) =>
    account.code.startsWith(code) && isMoneyAccount(db, account.id) && isLeaf(db, account.id)
      ? account.id
      : [],
  )

/**
 * Turns an id from a request into its account. A missing id, null and 0 are refused like an
 * account of another kind, so callers need no check of their own.
 */
export function moneyAccount(db: Database, id?: number | null) {
  if (!id || !isMoneyAccount(db, id))
    throw new Refusal('请选择现金或银行账户', 'Choose a cash or bank account')
  return db(accounts).get(id)
}

/** Oldest first, whatever the vouchers' status. */
export const entriesOn = (db: Database, accountIds: number[]) =>
  db(vouchers)
    .rows.flatMap((voucher) =>
      voucher.entries
        .filter(({ accountId }) => accountIds.includes(accountId))
        .map((entry) => ({ ...entry, voucher, date: voucher.voucherDate })),
    )
    .toSorted((a, b) => a.date.localeCompare(b.date))

/**
 * Debits raise the balance of a money account and credits lower it: 3,000 in and 500 out net
 * 2,500.
 */
export const netOf = (rows: { debit: number; credit: number }[]) =>
  sumOf(rows, ({ debit, credit }) => debit - credit)

/**
 * Opening balances of the given accounts plus the entries passed in. The entries are not filtered
 * here, so the caller must pass those of the same accounts, up to the day the balance is wanted
 * for.
 */
export const balanceAfter = (
  db: Database,
  accountIds: number[],
  entries: { debit: number; credit: number }[],
) => netOf([...db(openingBalances).rows.filter(({ id }) => accountIds.includes(id)), ...entries])
