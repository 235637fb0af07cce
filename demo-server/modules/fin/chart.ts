/*
 * Keeps the chart of accounts, a tree in which the code of a subaccount extends that of its parent
 * by two digits. Adding and changing both pass through soundFields, which checks the input and
 * builds the fields to store. Changing a code and deleting an account both need checkUnused to
 * find no subaccounts, no amounts and no voucher settings that depend on it.
 */
import type { Account, AccountPayload } from '../../../src/api/fin/account.ts'
import { Refusal } from '../../answers.ts'
import { accountRules } from '../../books/accountRules.ts'
import { accounts, chosenAccounts, isLeaf, type StoredAccount } from '../../books/accounts.ts'
import { openingBalances, vouchers } from '../../books/vouchers.ts'
import { defineModule } from '../../module.ts'
import { isFound } from '../../search.ts'
import { byCode, type Database } from '../../state.ts'
import { setupMenu } from './setupMenu.ts'

export default defineModule({
  name: 'fin',
  menus: setupMenu({
    id: 7003,
    name: ['会计科目', 'Accounts'],
    path: 'account',
    component: 'fin/account/index',
    icon: 'ApartmentOutlined',
    perms: 'fin:account:list',
    buttons: {
      'fin:account:add': ['新增科目', 'Add accounts'],
      'fin:account:edit': ['编辑科目', 'Edit accounts'],
      'fin:account:remove': ['删除科目', 'Delete accounts'],
    },
  }),

  routes({ db, get, post, put, del }) {
    const editing = { perm: 'fin:account:edit' }

    get<Account[]>('/fin/account', ({ query }) => chartOf(db, query.keyword ?? ''), {
      perm: 'fin:account:list',
    })
    post<void, AccountPayload>('/fin/account', ({ body }) => add(db, body), { perm: 'fin:account:add' })
    put<void, AccountPayload>(
      '/fin/account/:id',
      ({ id, body }) => change(db, db(accounts).get(id), body),
      editing,
    )
    put(
      '/fin/account/:id/status',
      ({ id, body }) => void db(accounts).update(id, { status: body.status ? 1 : 0 }),
      editing,
    )
    del(
      '/fin/account/:ids',
      ({ ids }) => {
        // All ids are checked before any is removed, so one refusal keeps them all. A parent sent
        // together with its subaccounts is refused too, as those still exist at this point.
        for (const id of ids) checkUnused(db, db(accounts).get(id))
        db(accounts).remove(ids)
      },
      { perm: 'fin:account:remove' },
    )
  },
})

/** A match keeps everything below it, so that only real leaves look like leaves. */
function chartOf(db: Database, keyword: string): Account[] {
  // Grouped by parent, with the top level under null. Sorting first puts the accounts of each
  // group in order of code.
  const below = new Map<number | null, StoredAccount[]>()
  for (const account of db(accounts).rows.toSorted(byCode)) {
    below.set(account.parentId, [...(below.get(account.parentId) ?? []), account])
  }
  const branch = (parentId: number | null, text: string): Account[] =>
    (below.get(parentId) ?? []).flatMap((account) => {
      const matches = isFound(text, account.code, account.name)
      const children = branch(account.id, matches ? '' : text)
      // An account that doesn't match itself stays if something below it does, so that the path to
      // the match is shown. Leaves get no children field at all.
      if (children.length) return { ...account, children }
      return matches ? account : []
    })
  return branch(null, keyword)
}

function add(db: Database, input: AccountPayload): void {
  const parent = input.parentId ? db(accounts).get(input.parentId) : undefined
  const fields = soundFields(db, input, parent)
  // Only leaves may carry amounts. A subaccount under a booked account would leave those amounts
  // on a parent.
  if (parent && hasAmounts(db, parent)) {
    throw new Refusal(
      `科目 ${parent.code} 已有余额或凭证，不能增加下级`,
      `Account ${parent.code} has been booked on and can't be divided`,
    )
  }
  db(accounts).insert({ ...fields, parentId: parent?.id ?? null, status: 1 })
}

function change(db: Database, account: StoredAccount, input: AccountPayload): void {
  // The parent is taken from the stored account, so a parentId in the input doesn't move it. Its
  // own id is passed so that its present code isn't taken for a duplicate.
  const fields = soundFields(db, input, db(accounts).find(account.parentId), account.id)
  // Subaccounts and the default voucher rules refer to the code itself, so it may change only
  // while nothing uses it. Other fields can be edited at any time.
  if (fields.code !== account.code) checkUnused(db, account)
  Object.assign(account, fields)
}

function soundFields(db: Database, input: AccountPayload, parent?: StoredAccount, ownId?: number) {
  const { code, category, direction, remark = null, auxItems = [] } = input
  // Under parent 1002, 100201 passes, while 10021 and 100301 don't. Without a parent exactly four
  // digits are needed.
  if (!new RegExp(parent ? `^${parent.code}\\d{2}$` : '^\\d{4}$').test(code)) {
    throw parent
      ? new Refusal(`科目编码应为 ${parent.code} 后加 2 位`, `The code is ${parent.code} and 2 more digits`)
      : new Refusal('一级科目编码为 4 位数字', 'A top-level code has 4 digits')
  }
  if (db(accounts).rows.some((account) => account.code === code && account.id !== ownId)) {
    throw new Refusal('科目编码已存在', 'This account code exists already')
  }
  const name = input.name?.trim()
  if (!name) throw new Refusal('请填写科目名称', 'Enter the account name')
  // The auxiliary items are stored as one text joined by commas, and an empty list as null.
  return { code, name, category, direction, remark, auxItems: auxItems.join(',') || null }
}

/**
 * Vouchers count whatever their status, so even one that isn't posted blocks the account.
 */
const hasAmounts = (db: Database, { id }: StoredAccount) =>
  Boolean(db(openingBalances).find(id)) ||
  db(vouchers).rows.some(({ entries }) => entries.some(({ accountId }) => accountId === id))

function checkUnused(db: Database, account: StoredAccount): void {
  const { id, code } = account
  // Default rules name accounts by code and the chosen ones by id, so the two lists are gathered
  // apart and each is compared with its own key.
  const presets = Object.values(accountRules).flatMap((rule) => [
    rule.defaultCode,
    ...Object.values(rule.dimensionDefaults ?? {}),
  ])
  const chosen = [...db(chosenAccounts).values()].flatMap((rule) => [
    rule.accountId,
    ...Object.values(rule.items),
  ])
  if (!isLeaf(db, id)) throw new Refusal(`科目 ${code} 有下级科目`, `Account ${code} has subaccounts`)
  if (hasAmounts(db, account))
    throw new Refusal(`科目 ${code} 已有余额或凭证`, `Account ${code} has a balance or vouchers`)
  if (presets.includes(code) || chosen.includes(id)) {
    throw new Refusal(`科目 ${code} 已用于凭证科目设置`, `The voucher account settings use account ${code}`)
  }
}
