/*
 * Checks that money tied to a project is counted exactly once wherever it shows up: billing,
 * revenue, budget, costs and the ledger. Each test starts a server, acts partly through the API
 * and partly straight on the tables as the admin, and compares the figures before and after.
 * Closing the month turns project costs into vouchers, and postAll then posts the drafts, so
 * balances are read only after both.
 */
import { expect, it } from 'vitest'
import type { ProjectAccounting } from '../../../src/api/pm/accounting.ts'
import type { ProjectBudgetLine } from '../../../src/api/pm/cost.ts'
import type { ApprovalInstanceDetail } from '../../../src/api/workflow/instance.ts'
import { actor } from '../../access.ts'
import { accountByCode } from '../../books/accounts.ts'
import { auditBooks } from '../../books/audit.ts'
import { balanceOf, stepVoucher, vouchers } from '../../books/vouchers.ts'
import { day, period } from '../../clock.ts'
import { round2, sumOf } from '../../money.ts'
import { startServer } from '../../testing.ts'
import { tradeLines } from '../bi/tradeLines.ts'
import { expenseClaims } from '../fin/expenses/claimBook.ts'
import { approveOrder, closeOrder, placeOrder } from '../scm/orderBook.ts'
import { materialByCode } from '../scm/pricing.ts'
import { tradeDocs } from '../scm/tradeBook.ts'
import { carryOut } from '../scm/tradeSeeds.ts'
import { approveFully } from '../workflow/start.ts'
import { closeMonth } from './accounting.ts'
import { projects, timesheets, type StoredProject } from './projectBook.ts'

async function start() {
  const { server, call, signIn } = await startServer()
  await signIn('admin')
  const by = actor(server.db, 'admin')
  // Takes drafts alone, since the two steps begin at that status; vouchers further on are left as
  // they are.
  const postAll = () => {
    for (const { id, status } of by.db(vouchers).rows)
      if (status === 'DRAFT') stepVoucher(by, id, 'audit', 'post')
  }
  return { db: server.db, by, call, signIn, postAll }
}

it('charges the customer of an order once, and earns it once', async () => {
  const { db, by, call } = await start()
  const { id: materialId } = materialByCode(db, 'SEN-T01')
  const items = [{ materialId, qty: 10, price: 100 }]
  const order = placeOrder(by, 'sales', { partnerId: 1, promotions: 'none', items })
  approveOrder(by, 'sales', order)
  const values = { code: 'ZZ1', name: '交付', customerId: 1, taxRate: 13, planStart: day(), planEnd: day(9) }
  const { data: projectId } = await call<number>('POST /pm/project', {
    ...values,
    salesOrderId: order.id,
    contractAmount: order.totalAmount + 400,
  })
  const bill = async (amount: number) => {
    const item = { projectId, name: '验收款', planDate: day(), amount }
    const { data: id } = await call<number>('POST /pm/billing', item)
    return (await call(`POST /pm/billing/${id}/bill`, { billDate: day() })).msg
  }

  // The contract is 1400, of which the open order holds back its full 1000. That leaves 400 for
  // the project to bill, so 401 is one too many.
  expect(await bill(401), 'the order is still to be delivered').toContain('还可开票 400.00 元')
  carryOut(by, 'sales', order, 0.6)
  // Closing gives up the undelivered 40 %. The order has then used 600 of the 1400, and 800 can be
  // billed on the project.
  closeOrder(by, 'sales', order)
  expect(await bill(801)).toContain('还可开票 800.00 元')
  await bill(800)
  // 600 through the order and 800 through the project make 1400 billed, so the contract can't sink
  // to 1399.
  const change = { ...db(projects).get(projectId), contractAmount: 1399 }
  expect((await call(`PUT /pm/project/${projectId}`, change)).msg).toContain('1400.00')
  // Set directly, because changeStatus finishes only an ACTIVE project and this one is still in
  // planning.
  Object.assign(db(projects).get(projectId), { status: 'FINISHED' } satisfies Partial<StoredProject>)
  const { data } = await call<ProjectAccounting>(`GET /pm/accounting/${projectId}`)
  expect(data).toMatchObject({ billed: 1400, revenue: data.contractNet })
  const delivered = tradeLines(db, 'sales').filter(({ docNo }) => docNo === db(tradeDocs).rows.at(-1)!.docNo)
  // The goods delivered for the order are the only cost here, so they alone separate revenue from
  // gross profit.
  expect(data.grossProfit).toBe(round2(data.revenue! - sumOf(delivered, ({ cost }) => cost)))
  expect((await call('POST /pm/project', { ...values, code: 'ZZ2', salesOrderId: order.id })).msg).toContain(
    'ZZ1',
  )
  closeMonth(by, period())
  expect(auditBooks(db)).toEqual([])
})

it('takes what staff claim for a project into its budget and costs, and into the books once', async () => {
  const { db, by, call, signIn, postAll } = await start()
  // Clears what was open before, so that the later close and posting move the balances by this
  // claim only.
  closeMonth(by, period())
  postAll()
  const account = accountByCode(db, '660203')
  const spent = () => balanceOf(db, '54') + balanceOf(db, '6') + balanceOf(db, '2241')
  const project = db(projects).rows.find(({ status, budgetControl }) => status === 'ACTIVE' && budgetControl)!
  const travel = async () =>
    (await call<ProjectBudgetLine[]>(`GET /pm/project/${project.id}/budget`)).data.find(
      ({ costType }) => costType === 'TRAVEL',
    )!
  const claim = async (amount: number) => {
    const items = [{ expenseDate: day(), accountId: account.id, projectId: project.id, amount }]
    const { data: id } = await call<number>('POST /fin/claim', { deptId: 15, claimDate: day(), items })
    return { ...(await call(`POST /fin/claim/${id}/submit`)), id }
  }
  const before = await travel()
  // One more than the travel budget has left, which has to be refused.
  const { msg } = await claim(before.amount - before.actual + 1)
  expect(msg).toContain('超出成本预算')
  // 1600 fits the project's budget but exceeds the monthly budget of 1500.00, which the approval
  // has to show instead of refusing the claim.
  const { id } = await claim(1600)
  const row = db(expenseClaims).get(id)
  const asked = await call<ApprovalInstanceDetail>(`GET /workflow/instance/${row.flowInstanceId}`)
  expect(JSON.stringify(asked.data.business)).toContain('月预算 1500.00')
  approveFully(db, row)
  // Approval alone makes the claim count as actual cost; it isn't paid yet.
  expect((await travel()).actual).toBe(before.actual + 1600)

  // Switched off after approval, to show that an approved claim can still be paid.
  account.status = 0
  // Read before both payment and month close. If each of them booked the claim, the difference at
  // the end would be 3200 and not 1600.
  const untouched = spent()
  await signIn('shixin')
  const payment = { accountId: accountByCode(db, '1001').id, date: day() }
  expect(await call(`POST /fin/claim/${id}/pay`, payment)).toMatchObject({ code: 200 })
  closeMonth(by, period())
  postAll()
  expect(sumOf([spent(), -untouched], Number)).toBe(1600)
})

it('counts an hour as the salary profiles do', async () => {
  const { db, by } = await start()
  // In the seeded projects the admin is a CONSULTANT, whose member row has no costRate, so the
  // rate has to come from somewhere other than the membership.
  const own = db(timesheets).rows.find(({ userId, status }) => userId === by.user.id && status === 'APPROVED')
  expect(own!.costRate).toBe(43.66)
})
