/*
 * Walks one claim and one loan through their limits on a freshly started server with its seeded
 * history. HTTP calls check what each signed-in user may do, while approval, payment and posting
 * are done directly through the book functions. The steps build on each other: the first claim
 * uses up most of a budget, which the second claim then runs into, and its posted voucher supplies
 * the actual figure checked later.
 */
import { expect, it } from 'vitest'
import type { BudgetExecutionRow } from '../../../../src/api/fin/budget.ts'
import type { ExpenseClaim } from '../../../../src/api/fin/claim.ts'
import { actor } from '../../../access.ts'
import { accountByCode } from '../../../books/accounts.ts'
import { stepVoucher } from '../../../books/vouchers.ts'
import { day, monthDay, period } from '../../../clock.ts'
import { startServer } from '../../../testing.ts'
import { approveFully } from '../../workflow/start.ts'
import { expenseClaims, payClaim } from './claimBook.ts'
import { loans, outstanding } from './loanBook.ts'

it("keeps employees to their own claims, within blocking budgets, and repayments within what's owed", async () => {
  const { server, call, signIn } = await startServer()
  const { db } = server
  const items = [{ accountId: accountByCode(db, '660204').id, amount: 2000.01 }]
  const payment = { accountId: accountByCode(db, '1001').id, date: day() }

  await signIn('wuqian')
  // Whatever user and department the body names, the claim must come back under the name of the
  // one signed in.
  const { data: id } = await call('POST /fin/claim', { userId: 2, deptId: 1, claimDate: day(), items })
  const { data: own } = await call<{ records: ExpenseClaim[] }>('GET /fin/claim')
  expect(own.records).toMatchObject([{ id, userName: '吴倩', deptName: '华南销售组' }])
  expect((await call(`POST /fin/claim/${id}/submit`)).msg).toContain('超出')
  expect((await call(`POST /fin/claim/${id}/pay`, payment)).code).toBe(403)

  // 2000.01 was over the budget and 1990 fits; a further 11 makes 2001 and must be refused again.
  await call(`PUT /fin/claim/${id}`, { claimDate: day(), items: [{ ...items[0], amount: 1990 }] })
  await call(`POST /fin/claim/${id}/submit`)
  approveFully(db, db(expenseClaims).get(id as number))
  // Payment is dated the 5th of next month although the claim is dated today, to show that the
  // budget follows the claim's date.
  payClaim(actor(db, 'shixin'), db(expenseClaims).get(id as number), { ...payment, date: monthDay(1, 5) })
  stepVoucher(actor(db, 'accountant'), db(expenseClaims).get(id as number).voucherId!, 'audit', 'post')
  const { data: next } = await call('POST /fin/claim', {
    claimDate: day(),
    items: [{ ...items[0], amount: 11 }],
  })
  expect((await call(`POST /fin/claim/${next}/submit`)).msg, 'paid next month, but spent in this').toContain(
    '超出',
  )

  await signIn('sales')
  // Another employee's claim must look as if it did not exist: 404, not 403.
  for (const line of [`GET /fin/claim/${id}`, `DELETE /fin/claim/${id}`, `POST /fin/claim/${id}/submit`]) {
    expect((await call(line)).code).toBe(404)
  }

  await signIn('accountant')
  const executed = await call<BudgetExecutionRow[]>(`GET /fin/budget/execution?year=${day().slice(0, 4)}`)
  const { actuals } = executed.data.find(({ accountCode }) => accountCode === '660204')!
  // The period ends in the two digits of the month, so 202503 % 100 - 1 gives index 2 for March.
  expect(actuals[(period() % 100) - 1]).toBe(1990)

  await signIn('shixin')
  const loan = db(loans).rows.find(({ status }) => status === 'PAID')!
  const owed = outstanding(loan)
  const repay = (amount: number) => call(`POST /fin/loan/${loan.id}/repay`, { ...payment, amount })
  // The order matters: the refused cent too many must leave the debt unchanged, so that the exact
  // sum still clears it.
  expect([(await repay(owed + 0.01)).code, (await repay(owed)).code]).toEqual([400, 200])
  expect(db(loans).get(loan.id).status).toBe('CLEARED')
})
