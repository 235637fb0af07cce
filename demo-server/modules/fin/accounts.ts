import type { AccountOption, AccountScopes } from '../../../src/api/fin/account.ts'
import { accountRules, type AccountRole } from '../../books/accountRules.ts'
import { accountFor, accounts, type StoredAccount } from '../../books/accounts.ts'
import { defineModule } from '../../module.ts'
import { byCode } from '../../state.ts'

const toOptions = (rows: readonly StoredAccount[]): AccountOption[] =>
  rows.map(({ id, code, name, auxItems, status }) => ({ id, code, name, auxItems, status })).toSorted(byCode)

export default defineModule({
  name: 'fin',

  routes({ db, get }) {
    get<AccountOption[]>('/fin/account/all', () => toOptions(db(accounts).rows))
    get<AccountOption[]>('/fin/account/options', () => {
      const { rows } = db(accounts)
      const parents = new Set(rows.map(({ parentId }) => parentId))
      return toOptions(rows.filter(({ id }) => !parents.has(id)))
    })
    get<AccountScopes>('/fin/account/scopes', () => {
      const roles = (Object.keys(accountRules) as AccountRole[]).filter((role) => accountRules[role].scope)
      return Object.fromEntries(roles.map((role) => [role, accountFor(db, role).code]))
    })
  },
})
