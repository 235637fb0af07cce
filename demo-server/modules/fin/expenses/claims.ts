/*
 * Serves employees' expense claims over HTTP, from entering and editing to submission and payment.
 * The routes find the row and settle who may act on it, and the claim book does the work. What an
 * applicant changes goes through the shared draft lookup, while payment takes the row from the
 * whole table and rests on its own permission. An undone voucher reaches the claims through the
 * listener, which hands it to unpayClaim.
 */
import type {
  ClaimSubmission,
  ExpenseClaimDetail,
  ExpenseClaimPayload,
} from '../../../../src/api/fin/claim.ts'
import { accounts } from '../../../books/accounts.ts'
import { voucherUndone } from '../../../books/vouchers.ts'
import { seenBy } from '../../../dataScope.ts'
import { defineModule, type Call } from '../../../module.ts'
import { codeRule } from '../../../numbers.ts'
import { accountName } from '../names.ts'
import { asAllowed, ownDraft } from './applicants.ts'
import {
  draftClaim,
  editClaim,
  expenseClaims,
  payClaim,
  showClaim,
  submitClaim,
  unpayClaim,
} from './claimBook.ts'
import { expenseHistory } from './expenseHistory.ts'
import type { Payment } from './loanBook.ts'
import { expenseMenu } from './menu.ts'

/**
 * Each object is passed whole as a route's options, and its perm string also keys the menu
 * buttons, so a button and its routes share one permission.
 */
const [adding, paying] = [{ perm: 'fin:claim:add' }, { perm: 'fin:claim:pay' }]

export default defineModule({
  name: 'fin',
  menus: expenseMenu({
    id: 7201,
    name: ['费用报销', 'Expense Claims'],
    path: 'claim',
    icon: 'AccountBookOutlined',
    perms: 'fin:claim:list',
    roles: ['staff', 'accountant', 'cashier'],
    buttons: { [adding.perm]: ['填写报销单', 'Enter claims'], [paying.perm]: ['报销付款', 'Pay claims'] },
    buttonRoles: { [paying.perm]: ['accountant', 'cashier'] },
  }),
  codeRules: { fin_claim: codeRule(['报销单', 'Expense claim'], 'EC') },
  history: expenseHistory,
  listeners: [voucherUndone.listen(unpayClaim)],

  dashboard: ({ db, can, say }) => ({
    todos: [
      {
        module: say('财务', 'Finance'),
        title: say('待付款的报销单', 'Expense claims to pay'),
        count: can(paying.perm)
          ? db(expenseClaims).rows.filter(({ status }) => status === 'APPROVED').length
          : 0,
        level: 'normal',
        link: '/fin/claim?status=APPROVED',
      },
    ],
  }),

  routes({ db, get, post, put, del, resource }) {
    // The claim is looked up among the rows the caller may see before ownDraft checks it, so a
    // claim out of sight is answered as not found.
    const draft = (call: Call<unknown>) => ownDraft(call, 'claim', seenBy(call)(expenseClaims).get(call.id))
    resource('/fin/claim', expenseClaims, {
      only: ['list'],
      perms: 'fin:claim',
      search: ['claimNo', 'userName', 'remark'],
      show: (claim) => showClaim(db, claim),
      filters: { mine: ({ userId }, mine, { user }) => mine !== 'true' || userId === user.id },
    })
    get<ExpenseClaimDetail>(
      '/fin/claim/:id',
      (call) => {
        const claim = seenBy(call)(expenseClaims).get(call.id)
        // Items get their ids from their position at reading time, starting at 1, so an id means
        // nothing once the list has been edited.
        const items = claim.items.map((item, index) => ({
          ...item,
          id: index + 1,
          accountCode: db(accounts).get(item.accountId).code,
          accountName: accountName(db, item.accountId),
        }))
        return { ...showClaim(db, claim), items }
      },
      { perm: 'fin:claim:list' },
    )
    post<number, ExpenseClaimPayload>(
      '/fin/claim',
      (call) => draftClaim(call, asAllowed(call, 'claim')).id,
      adding,
    )
    // Arguments are evaluated left to right: the claim must pass as the caller's own draft before
    // the new content is looked at.
    put<void, ExpenseClaimPayload>(
      '/fin/claim/:id',
      (call) => editClaim(call, draft(call), asAllowed(call, 'claim')),
      adding,
    )
    del('/fin/claim/:id', (call) => db(expenseClaims).remove([draft(call).id]), adding)
    post<ClaimSubmission>(
      '/fin/claim/:id/submit',
      (call) => {
        const claim = draft(call)
        const warnings = submitClaim(call, claim).map((text) => call.say(...text))
        // The status is read after submitClaim has run on this row; read earlier, it would still
        // be the draft's.
        return { flow: claim.status === 'APPROVING', warnings }
      },
      adding,
    )
    post<void, Payment>(
      '/fin/claim/:id/pay',
      (call) => payClaim(call, db(expenseClaims).get(call.id), call.body),
      paying,
    )
  },
})
