import type { AccountRule, AccountRulePayload } from '../../../src/api/fin/accountRule.ts'
import { Refusal } from '../../answers.ts'
import { accountRules, type AccountRole } from '../../books/accountRules.ts'
import { accounts, chosenAccounts, isLeaf } from '../../books/accounts.ts'
import { defineModule } from '../../module.ts'
import type { Database } from '../../state.ts'
import { setupMenu } from './setupMenu.ts'

const ROLES = Object.keys(accountRules) as AccountRole[]

export default defineModule({
  name: 'fin',
  menus: setupMenu({
    id: 7004,
    name: ['凭证科目设置', 'Voucher Account Settings'],
    path: 'account-rule',
    component: 'fin/account-rule/index',
    icon: 'ControlOutlined',
    perms: 'fin:accountRule:list',
    buttons: { 'fin:accountRule:edit': ['修改凭证科目', 'Change voucher account settings'] },
  }),

  routes({ db, get, put }) {
    get<AccountRule[]>(
      '/fin/account-rule',
      ({ say }) =>
        ROLES.map((role) => ({
          role,
          ...accountRules[role],
          group: say(...accountRules[role].group),
          label: say(...accountRules[role].label),
          accountId: null,
          items: {},
          ...db(chosenAccounts).get(role),
        })),
      { perm: 'fin:accountRule:list' },
    )
    put<void, AccountRulePayload>(
      '/fin/account-rule/:role',
      ({ params, body }) => choose(db, params.role, body),
      {
        perm: 'fin:accountRule:edit',
      },
    )
  },
})

function choose(
  db: Database,
  name: string | undefined,
  { accountId = null, items = {} }: AccountRulePayload,
): void {
  const role = ROLES.find((each) => each === name)
  if (!role) throw new Refusal('没有这项科目用途', 'There is no such role')
  for (const id of [accountId, ...Object.values(items)]) {
    if (!id) continue
    const { code } = db(accounts).get(id)
    if (!accountRules[role].scope && !isLeaf(db, id)) {
      throw new Refusal(`科目 ${code} 不是末级科目`, `Account ${code} has subaccounts`)
    }
  }
  db(chosenAccounts).set(role, { accountId, items })
}
