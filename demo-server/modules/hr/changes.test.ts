/*
 * Tests how staff changes reach other parts of the program: payroll, sign-in, sales orders,
 * attendance, loans and appraisals. Each test starts its own server, makes changes through routes
 * or approvals and then checks what follows from them. The first two move the clock forward, so
 * the order of steps matters: a change must be entered before its date and checked after it.
 */
import { expect, it } from 'vitest'
import type { PageResult } from '../../../src/api/client.ts'
import type { PayrollRun } from '../../../src/api/hr/payroll.ts'
import type { Appraisal } from '../../../src/api/hr/perf.ts'
import { actor, users } from '../../access.ts'
import { auditBooks } from '../../books/audit.ts'
import { day, setClock } from '../../clock.ts'
import { startServer } from '../../testing.ts'
import { draftLoan, submitLoan } from '../fin/expenses/loanBook.ts'
import { placeOrder } from '../scm/orderBook.ts'
import { materialByCode } from '../scm/pricing.ts'
import { approveFully, startRequest } from '../workflow/start.ts'
import { formsOf, perfPlans } from './appraisalBook.ts'
import { datesBetween, scheduleOf } from './schedule.ts'
import { activeEmployees, deptOn, employeeChanges, employees } from './staff.ts'
import { writeEntry } from './timeBook.ts'

/**
 * Used as employee ids and as user ids alike, so the tests rely on both being equal in the sample
 * data.
 */
const [SELLER, LEAVER, RAISED] = [3, 24, 27]

it('carries out what next week brings in next week, and pays by it', async () => {
  const { server, call, signIn } = await startServer({ now: '2026-03-18 09:00:00' })
  const { db } = server
  const change = (id: number, body: object) => call(`POST /hr/employee/${id}/change`, body)
  // Generates the payroll of a month and returns a lookup by employee, which gives undefined for
  // someone not in it.
  const payroll = async (period: number) => {
    const { data: id } = await call<number>('POST /hr/payroll/generate', { period })
    const { items } = (await call<PayrollRun>(`GET /hr/payroll/${id}`)).data
    return (employeeId: number) => items.find(({ empNo }) => empNo === db(employees).get(employeeId).empNo)
  }
  // Counts the orders a department head can see. It signs back in as HR, because the calls that
  // follow need those rights.
  const ordersOf = async (head: string) => {
    await signIn(head)
    const { total } = (await call<PageResult<object>>('GET /scm/sales/order')).data
    await signIn('hr')
    return total
  }
  const sellers = { old: await ordersOf('chenyue'), new: await ordersOf('huangzt') }

  await change(SELLER, { type: 'TRANSFER', changeDate: '2026-03-24', deptId: 4, positionId: 3 })
  // Two transfers for one person, the second back to the first department, show that each takes
  // effect on its own date.
  for (const [changeDate, deptId] of [
    ['2026-03-25', 4],
    ['2026-04-02', 3],
  ])
    await change(RAISED, { type: 'TRANSFER', changeDate, deptId, positionId: 3 })
  await change(RAISED, { type: 'SALARY', changeDate: '2026-04-01', salary: 9000 })
  // The pay rise has to be approved before it can take effect; its row is the last one at this
  // point.
  approveFully(db, db(employeeChanges).rows.at(-1)!)
  await change(LEAVER, { type: 'LEAVE', changeDate: '2026-03-27', reason: '回乡' })
  // Nothing may have happened yet: the account is still active and the seller still in department
  // 3.
  expect(db(users).get(LEAVER).status).toBe(1)
  expect(db(users).get(SELLER).deptId).toBe(3)

  // Gives everyone a full day's attendance on each day due, so that no absence disturbs the pay
  // figures. It runs while the leaver still counts as active.
  for (const date of datesBetween('2026-03-18', '2026-04-08'))
    for (const { id } of activeEmployees(db)) {
      const times = { checkIn: `${date} 08:50:00`, checkOut: `${date} 18:05:00` }
      if (scheduleOf(db, id)(date).isDue)
        writeEntry(db, id, date, { ...times, source: 'CLOCK', remark: null })
    }
  // The last working day still allows signing in; later the same account is turned away.
  setClock('2026-03-27 17:00:00')
  expect((await signIn('duanyi')).code).toBe(200)
  setClock('2026-04-08 09:00:00')
  expect((await signIn('duanyi')).code).not.toBe(200)

  // Existing orders stay with the former head after the transfer. The order placed next goes to
  // the new head, whose count alone rises by one.
  expect(await ordersOf('chenyue')).toBe(sellers.old)
  const items = [{ materialId: materialByCode(db, 'THA-100').id, qty: 1 }]
  placeOrder(actor(db, SELLER), 'sales', { partnerId: 1, salesmanId: SELLER, items })
  expect([await ordersOf('chenyue'), await ordersOf('huangzt')]).toEqual([sellers.old, sellers.new + 1])

  const [march, april] = [await payroll(202603), await payroll(202604)]
  // March 2026 has 22 working days. Leaving on Friday the 27th drops the 30th and 31st, which
  // leaves 20, with the last day included.
  expect(march(LEAVER)).toMatchObject({ shouldDays: 20, monthDays: 22, absentDays: 0 })
  expect(april(LEAVER)).toBeUndefined()
  const seller = db(employees).get(SELLER)
  // The day before the change still belongs to the old department and the day of the change to the
  // new one.
  expect(['2026-03-23', '2026-03-24'].map((date) => deptOn(db, seller, date))).toEqual([3, 4])
  const moved = db(employees).get(RAISED)
  expect(['2026-03-26', '2026-04-02'].map((date) => deptOn(db, moved, date))).toEqual([4, 3])
  // The rise is dated the first of April, so March is still paid at the old salary even though its
  // payroll is generated in April.
  expect([march(RAISED)!.baseSalary, april(RAISED)!.baseSalary]).toEqual([5000, 9000])
  for (const { id } of (await call<PageResult<PayrollRun>>('GET /hr/payroll')).data.records.slice(0, 2))
    expect((await call(`POST /hr/payroll/${id}/confirm`)).msg).toBe('success')
  // After both payrolls are confirmed, the audit must find no discrepancy in the books.
  expect(auditBooks(db)).toEqual([])
})

it('carries out the requests that were approved', async () => {
  const { db } = (await startServer({ now: '2026-03-18 09:00:00' })).server
  const newcomer = db(employees).rows.find(({ status }) => status === 'PROBATION')!
  const trip = { destination: '杭州', beginDate: '2026-03-19', days: 2, budget: 800, reason: '拜访客户' }
  approveFully(db, { flowInstanceId: startRequest(db, 'business_trip', newcomer.userId!, trip).id })
  approveFully(db, { flowInstanceId: startRequest(db, 'regular_employment', newcomer.userId!, {}).id })
  setClock('2026-03-24 08:00:00')
  expect(newcomer).toMatchObject({ status: 'REGULAR', regularDate: '2026-03-18' })
  // There are no punches on these days. The trip begins on the 19th and lasts two days, so the
  // 19th and 20th are excused, while the 18th and 23rd count as absent. The 21st and 22nd are a
  // weekend. The clock stands at the 24th so that the 23rd is over.
  const absent = ['18', '19', '20', '23'].map((date) => scheduleOf(db, newcomer.id)(`2026-03-${date}`).absent)
  expect(absent).toEqual([true, false, false, true])
})

it('lends nothing to whoever has left, and lets others score their team', async () => {
  const { server, call, signIn } = await startServer()
  const { db } = server
  const boss = actor(db, 'guochen')
  const plan = db(perfPlans).rows.find(({ status }) => status === 'SCORING')!
  const member = formsOf(db, plan).find(({ reviewerId }) => reviewerId === boss.user.id)!
  // Makes sure the form is open, whatever stage the sample data gave it.
  Object.assign(member, { status: 'REVIEW' })
  // One loan is approved but not paid out, the other paid. Leaving sends the first back to DRAFT,
  // while the second stays, as the money has gone out.
  const lent = ['APPROVED', 'PAID'].map((status) => {
    const loan = draftLoan(boss, { userId: null, deptId: null, loanDate: day(), amount: 100, purpose: '' })
    return Object.assign(loan, { status })
  })

  await signIn('hr')
  const refusal = (await call(`POST /hr/perf/${plan.id}/finish`)).msg
  expect(refusal).toContain(boss.user.nickname)
  // A date in the past makes the departure take effect at once, without moving the clock.
  await call(`POST /hr/employee/${boss.user.id}/change`, { type: 'LEAVE', changeDate: day(-1) })
  expect(lent.map(({ status }) => status)).toEqual(['DRAFT', 'PAID'])
  expect(() => submitLoan(boss, lent[0]!)).toThrow('离职')
  // The plan still cannot be finished, but the refusal now names whoever took over the open forms.
  expect((await call(`POST /hr/perf/${plan.id}/finish`)).msg).not.toContain(boss.user.nickname)
  await signIn('luyuan')
  // The larger page size keeps the form from slipping onto a second page.
  const toScore = (await call<PageResult<Appraisal>>('GET /hr/self/reviews?size=100')).data.records
  expect(toScore.map(({ id }) => id)).toContain(member.id)
})
