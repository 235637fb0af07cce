/*
 * Tests payroll from the bare wage arithmetic up to whole runs on a started server. The first two
 * tests give earnings and settle fixed numbers under shared rules; the others each start their own
 * server, sign in and go through the HTTP routes for payroll, salaries, appraisals and commission.
 * Some also reach into the tables through server.db, to set up a case or to find the ids and rows
 * they compare.
 */
import { expect, it } from 'vitest'
import type { CommissionSheet } from '../../../src/api/fin/commission.ts'
import type { PayrollItem, PayrollRun } from '../../../src/api/hr/payroll.ts'
import { auditBooks } from '../../books/audit.ts'
import { period } from '../../clock.ts'
import { sumOf } from '../../money.ts'
import { startServer } from '../../testing.ts'
import { linesOf } from '../fin/costing/commissionBook.ts'
import { processes } from '../workflow/models.ts'
import { approveFully } from '../workflow/start.ts'
import { appraisals } from './appraisalBook.ts'
import { payrollItems, payrolls, payslipsOf } from './payrollBook.ts'
import type { SalaryVersion } from './salaryBook.ts'
import { employees } from './staff.ts'
import { earnings, settle } from './wages.ts'

/**
 * The rate for sick leave is a percentage of the wage: 8 sick hours at 50 cost 160.
 */
const rules = {
  monthPayDays: 21.75,
  sickDeductRate: 40,
  latePenalty: 50,
  taxThreshold: 5000,
  socialPersonal: 10.5,
  socialCompany: 26,
}

// The wage of 50 comes from base salary and post allowance: 8700 over 21.75 days is 400 a day, or
// 50 for each of 8 hours. The other allowance stays out of it.
it('pays overtime and deducts absence by the wage of 50 an hour', () => {
  const salary = {
    baseSalary: 8000,
    postAllowance: 700,
    otherAllowance: 300,
    perfBonusBase: 1000,
  } as SalaryVersion
  const time = {
    absentDays: 1,
    lateCount: 2,
    personalHours: 4,
    sickHours: 8,
    overtimeHours: 2,
    overtimePayHours: 3,
  }
  // With 11 of 22 days due, salary and allowances are halved, while the bonus for grade A is the
  // full 1200. Overtime pays the 3 overtimePayHours, not the 2 overtimeHours. The deductions are
  // one day absent, two late arrivals at 50, 4 personal hours and the sick hours.
  expect(earnings(salary, { monthDays: 22, shouldDays: 11, ...time }, ['A'], rules)).toMatchObject({
    baseSalary: 4000,
    allowance: 500,
    overtimePay: 150,
    perfBonus: 1200,
    attendanceDeduct: 400 + 100 + 200 + 160,
  })
})

// This month adds 10,000 of taxable income. Alone it is taxed at 3 percent, which is 300. After
// 30,000 the total of 40,000 owes 1480, less the 900 already withheld. After -12,000 the total is
// still negative, so nothing is due.
it.each([
  ['the first month', [], 300],
  ['the month that reaches the next bracket', [{ taxable: 30_000, incomeTax: 900 }], 580],
  ['a month after unused allowances', [{ taxable: -12_000, incomeTax: 0 }], 0],
])('withholds tax cumulatively in %s', (_name, earlier, incomeTax) => {
  const nothing = {
    allowance: 0,
    overtimePay: 0,
    pieceWage: 0,
    commission: 0,
    perfBonus: 0,
    otherBonus: 0,
    attendanceDeduct: 0,
  }
  // The special deduction lowers the taxable income but not the pay, and the other deduction does
  // the reverse. Hence 18,000 less 1000, 1000 and 100 leaves 15,900 before tax.
  const taken = { socialPersonal: 1000, housingPersonal: 1000, specialDeduct: 1000, otherDeduct: 100 }
  const item = { baseSalary: 18_000, ...nothing, ...taken } as PayrollItem
  expect(settle(item, earlier, rules)).toMatchObject({ incomeTax, netPay: 15_900 - incomeTax })
})

it.each([true, false])(
  'shows payslips once an approval has confirmed the payroll, accrued before: %s',
  async (isAccrued) => {
    const { server, call, signIn } = await startServer()
    const { db } = server
    const process = db(processes).rows.find(({ modelKey }) => modelKey === 'hr_payroll')!
    await signIn('admin')
    // With the process deployed, confirming starts an approval, and the run waits as APPROVING
    // instead of being confirmed at once.
    expect((await call(`POST /workflow/model/${process.id}/deploy`)).status).toBe(200)
    await signIn('hr')
    const { data: id } = await call<number>('POST /hr/payroll/generate', { period: period() })
    const shown = async () => (await call<PayrollRun>(`GET /hr/payroll/${id}`)).data

    expect((await call(`POST /hr/payroll/${id}/confirm`)).data).toBe(true)
    expect(await shown()).toMatchObject({ status: 'APPROVING', accrueVoucherId: null })
    // While the approval runs, the newest payslip the employee sees is still last month's.
    expect(payslipsOf(db, 3)[0]!.period).toBe(period(-1))
    if (isAccrued) expect((await call(`POST /hr/payroll/${id}/accrual`)).status).toBe(200)
    const { accrueVoucherId } = await shown()
    approveFully(db, db(payrolls).get(id))
    // A voucher accrued beforehand must be kept, not replaced; without one, the confirmation has
    // to create it.
    expect(await shown()).toMatchObject({
      status: 'CONFIRMED',
      accrueVoucherId: accrueVoucherId ?? expect.any(Number),
    })
    expect(payslipsOf(db, 3)[0]!.period).toBe(period())
    // A confirmed period cannot be generated again.
    expect((await call('POST /hr/payroll/generate', { period: period() })).code).toBe(400)
    expect(auditBooks(db)).toEqual([])
  },
)

it('confirms no payroll in which somebody would have to pay', async () => {
  const { server, call, signIn } = await startServer()
  await signIn('hr')
  const { data: id } = await call<number>('POST /hr/payroll/generate', { period: period() })
  const item = server.db(payrollItems).rows.findLast(({ payrollId }) => payrollId === id)!
  // Written straight into the row, so that the test need not bring about the absence that leads to
  // a negative net pay.
  Object.assign(item, { absentDays: 21, netPay: -1800 })
  const { msg } = await call(`POST /hr/payroll/${id}/confirm`)
  expect(msg).toContain(`${item.employeeName}的实发工资为负数`)
  expect(msg).toContain('缺勤 21 天')
})

it("keeps an employee from other people's appraisals and from scoring their own", async () => {
  const { server, call, signIn } = await startServer()
  // An employee may have several appraisals; the last row is the one used.
  const formOf = (id: number) =>
    server.db(appraisals).rows.findLast(({ employeeId }) => employeeId === id)!.id
  await signIn('sales')
  // Employee 3 is the account signed in here. Another person's form can be neither read nor
  // scored, and one's own cannot be reviewed, though the last line shows that reading it works.
  const answers = [
    await call(`GET /hr/perf/appraisal/${formOf(9)}`),
    await call(`POST /hr/self/appraisal/${formOf(9)}/self`, {}),
    await call(`POST /hr/perf/appraisal/${formOf(3)}/review`, {}),
  ]
  expect(answers.map(({ code }) => code)).toEqual([403, 403, 403])
  expect((await call(`GET /hr/perf/appraisal/${formOf(3)}`)).data).toMatchObject({ employeeName: '林晓彤' })
})

it('pays commission that was confirmed late with the next payroll, once, and also to who has left', async () => {
  const { server, call, signIn } = await startServer({ now: '2026-03-18' })
  await signIn('admin')
  const commissionOf = async (month: number) => {
    const { data: id } = await call<number>('POST /hr/payroll/generate', { period: month })
    return sumOf((await call<PayrollRun>(`GET /hr/payroll/${id}`)).data.items, (item) => item.commission)
  }
  await call(`POST /fin/commission/${period()}/generate`)
  const due = (await call<CommissionSheet>(`GET /fin/commission/${period()}`)).data.totalAmount
  expect(due).toBeGreaterThan(0)
  // A commission sheet that is generated but not confirmed adds nothing to the payroll.
  expect(await commissionOf(period())).toBe(0)
  await call(`POST /fin/commission/${period()}/confirm`)
  const { salesmanId } = linesOf(server.db, period())[0]!
  const leaver = server.db(employees).rows.find(({ userId }) => userId === salesmanId)!
  // The last day falls before the next period, so the payroll of that period holds commission
  // alone for this person: gross pay equals it, and no contributions are taken.
  leaver.leaveDate = '2026-03-31'
  expect(await commissionOf(period(1))).toBe(due)
  const last = server
    .db(payrollItems)
    .rows.find((item) => item.employeeId === leaver.id && item.period === period(1))!
  expect(last.commission).toBeGreaterThan(0)
  expect(last.grossPay).toBe(last.commission)
  expect(last.socialPersonal + last.housingPersonal).toBe(0)
  // Generating the earlier period again must not pay the same commission twice, as the later
  // payroll already holds it. For the same reason the sheet can no longer be unconfirmed.
  expect(await commissionOf(period())).toBe(0)
  expect((await call(`POST /fin/commission/${period()}/unconfirm`)).msg).toContain('已计入工资表')
})

it('leaves the pay of those who keep it to their colleagues', async () => {
  const { server, call, signIn } = await startServer()
  const { db } = server
  await signIn('hr')
  const { data: id } = await call<number>('POST /hr/payroll/generate', { period: period() })
  const { data } = await call<PayrollRun>(`GET /hr/payroll/${id}`)
  // Tries both ways of changing pay, the salary profile and the payroll item, and returns the two
  // codes.
  const raise = async (employeeId: number) => {
    const item = data.items.find(({ empNo }) => empNo === db(employees).get(employeeId).empNo)!
    const profile = await call(`PUT /hr/salary/${employeeId}`, { baseSalary: 20_000 })
    return [profile.code, (await call(`PUT /hr/payroll/item/${item.id}`, { otherBonus: 500 })).code]
  }
  // Employee 22 is the counterproof: the same requests succeed there, so the refusals for 21
  // depend on whose pay it is and not on the values sent.
  expect([await raise(21), await raise(22)]).toEqual([
    [400, 400],
    [200, 200],
  ])
})
