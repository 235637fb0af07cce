/*
 * Works out the monthly payrolls and carries them from draft to payment. A run holds the status
 * and the links to its vouchers, its items hold the figures of each employee, and the totals are
 * summed from the items whenever a run is shown. Generating rebuilds the items of a draft;
 * confirming, with an approval in between where one applies, books the accrual; paying books a
 * second voucher. The steps depend on the status, so a paid run must first fall back to confirmed
 * before it can become a draft again.
 */
import type {
  PayrollAdjustment,
  PayrollItem,
  PayrollPayment,
  PayrollRun,
  Payslip,
} from '../../../src/api/hr/payroll.ts'
import type { PayrollStatus } from '../../../src/enums.ts'
import { madeBy, type Actor, type Made } from '../../access.ts'
import { Refusal } from '../../answers.ts'
import { isMoneyAccount } from '../../books/accounts.ts'
import { firstOpenPeriod } from '../../books/periods.ts'
import {
  attachVoucher,
  credit,
  debit,
  detachVoucher,
  voucherOf,
  type StoredVoucher,
  type Vouchered,
} from '../../books/vouchers.ts'
import { addDays, day, firstDayOf, isDate, now, period as monthFromNow, periodOf } from '../../clock.ts'
import { limitSight } from '../../dataScope.ts'
import { round2, sumOf } from '../../money.ts'
import { nextNo } from '../../numbers.ts'
import { announce } from '../../signals.ts'
import { defineTable, type Database, type Row } from '../../state.ts'
import { lastDayOf } from '../fin/monthEnd.ts'
import { groupRows } from '../fin/stockAge.ts'
import { woReports } from '../mes/workOrderBook.ts'
import { listed, startApproval } from '../workflow/start.ts'
import { formsPaidIn } from './appraisalBook.ts'
import { attendanceAsked, commissionAsked, type WorkedMonth } from './payInputs.ts'
import { payRules } from './payRules.ts'
import { NO_SALARY, salaryOn, socialSchemes, taxDeductions } from './salaryBook.ts'
import {
  deptOn,
  employeeNames,
  employees,
  isEmployedOn,
  ofEmployee,
  ownEmployees,
  placeOf,
  positions,
  type StoredEmployee,
} from './staff.ts'
import { contributions, earnings, settle } from './wages.ts'

export interface StoredPayroll extends Row, Made {
  period: number
  payrollNo: string
  status: PayrollStatus
  confirmByName: string | null
  confirmTime: string | null
  payDate: string | null
  /**
   * Two links, because accrual and payment are separate vouchers: undoing the payment leaves the
   * accrual in place.
   */
  accrual: Vouchered
  payment: Vouchered
  flowInstanceId?: number | null
}

export interface StoredPayrollItem extends PayrollItem {
  payrollId: number
  /**
   * Repeats the run's period, so that `earlierItems` can pick out months without looking up the
   * runs.
   */
  period: number
  employeeId: number
  /** The position's, which decides the expense account. */
  category: string | null
  taxable: number
}

export const payrolls = defineTable<StoredPayroll>()
export const payrollItems = defineTable<StoredPayrollItem>()

// From here on the database that is passed in decides what is read: one narrowed by `seenBy` gives
// the items of people within the caller's data scope, the plain one gives all.
limitSight(payrollItems, ofEmployee)

export const itemsOf = (db: Database, run: Row): StoredPayrollItem[] =>
  db(payrollItems).rows.filter(({ payrollId }) => payrollId === run.id)

/**
 * Runs in draft or approval are left out, which keeps their figures off the payslips.
 */
const isConfirmed = ({ status }: StoredPayroll) => status === 'CONFIRMED' || status === 'PAID'

/** The confirmed ones, the newest first. */
export const payslipsOf = (db: Database, employeeId: number): Payslip[] =>
  db(payrollItems)
    .rows.filter((item) => item.employeeId === employeeId && isConfirmed(db(payrolls).get(item.payrollId)))
    .map((item) => {
      const { payDate, status } = db(payrolls).get(item.payrollId)
      return { ...item, payDate, payrollStatus: status }
    })
    .sort((a, b) => b.period - a.period)

/**
 * The totals cover the items that `db` lets through, so the same run can show different sums to
 * different callers.
 */
export function showPayroll(db: Database, run: StoredPayroll): PayrollRun {
  // The voucher links are taken out, and the other fields are spread first below, so that fresh
  // totals replace those that `confirmPayroll` has left on the run.
  const { accrual, payment, ...fields } = run
  const items = itemsOf(db, run)
  const { voucherId: accrueVoucherId, voucherNo: accrueVoucherNo } = voucherOf(db, accrual)
  return {
    ...fields,
    headcount: items.length,
    grossTotal: sumOf(items, (item) => item.grossPay),
    personalTotal: sumOf(items, (item) => item.socialPersonal + item.housingPersonal),
    taxTotal: sumOf(items, (item) => item.incomeTax),
    netTotal: sumOf(items, (item) => item.netPay),
    companyTotal: sumOf(items, (item) => item.socialCompany + item.housingCompany),
    accrueVoucherId,
    accrueVoucherNo,
    payVoucherNo: voucherOf(db, payment).voucherNo,
    items,
  }
}

function expectStatus({ status, period }: StoredPayroll, ...allowed: PayrollStatus[]): void {
  if (!allowed.includes(status))
    throw new Refusal(
      `${period} 工资表的当前状态不能执行此操作`,
      `Not possible in the present state of the payroll of ${period}`,
    )
}

/**
 * Can be repeated for a draft: the run keeps its id and number, and its items are made anew.
 */
export function generatePayroll(by: Actor, period: number): StoredPayroll {
  const { db } = by
  // Periods are numbers such as 202503. One that gives no valid first day is refused along with
  // those too far ahead.
  if (!isDate(firstDayOf(period)) || period > monthFromNow(1)) {
    throw new Refusal('最多只能生成下个月的工资表', 'A payroll can be made for next month at the latest')
  }
  const run =
    db(payrolls).rows.find((each) => each.period === period) ??
    db(payrolls).insert({
      period,
      payrollNo: nextNo(db, 'hr_payroll', firstDayOf(period)),
      status: 'DRAFT',
      confirmByName: null,
      confirmTime: null,
      payDate: null,
      accrual: {},
      payment: {},
      ...madeBy(by),
    })
  if (run.status !== 'DRAFT')
    throw new Refusal('该月工资表已确认或在审批中', "That month's payroll is no longer a draft")
  // Earlier adjustments go with the old items, since `addItems` starts each one with a bonus and a
  // deduction of 0.
  removeItems(db, run)
  addItems(by, run)
  if (!itemsOf(db, run).length)
    throw new Refusal(
      '该月没有可核算的员工，请先在「薪资档案」中为在职员工定薪',
      'Nobody is to be paid for that month: set the pay of its employees in Salary Profiles first',
    )
  return run
}

const removeItems = (db: Database, run: Row) => db(payrollItems).remove(itemsOf(db, run).map(({ id }) => id))

/**
 * Gathers what concerns the whole month once, then makes one item for each employee who has
 * something to be paid.
 */
function addItems(by: Actor, payroll: StoredPayroll): void {
  const { db } = by
  const { id: payrollId, period } = payroll
  const rules = payRules(db)
  const [first, last] = [firstDayOf(period), lastDayOf(period)]
  // `getUTCDay() % 6` is 0 for Sunday (0) and Saturday (6), which drops both. A plain date is
  // parsed as UTC, so the UTC day is the right one in any time zone.
  const weekdays = Array.from({ length: Number(last.slice(8)) }, (_, index) => addDays(first, index)).filter(
    (date) => new Date(date).getUTCDay() % 6,
  )
  const forms = formsPaidIn(db, period)
  const reports = db(woReports).rows.filter(({ reportDate }) => periodOf(reportDate) === period)
  const deductions = db(taxDeductions).rows.filter(
    (row) => row.startPeriod <= period && period <= (row.endPeriod ?? period),
  )
  const earlier = earlierItems(db, period)
  // Filled by the listeners of `commissionAsked`, so the signal has to go out before the loop
  // reads the map.
  const amounts = new Map<number, number>()
  announce(by, commissionAsked, { payroll, amounts })

  for (const employee of ownEmployees(db)) {
    const { id: employeeId, userId, entryDate, leaveDate, positionId } = employee
    const commission = amounts.get(userId ?? 0) ?? 0
    // The salary valid on the month's last day counts. Somebody without one still gets an item if
    // there is commission to pay, based on `NO_SALARY`; otherwise the employee is skipped.
    const salary = salaryOn(db, employeeId, last) ?? (commission ? NO_SALARY : undefined)
    // Dates are compared as text, which works because year, month and day stand in that order.
    // Whoever joins after the month's end is passed over unless commission is due.
    if (!salary || (entryDate > last && !commission)) continue
    const own = <T extends { employeeId: number }>(rows: T[]) =>
      rows.filter((row) => row.employeeId === employeeId)
    const grades = own(forms).flatMap(({ grade }) => grade ?? [])
    // Whoever has left gets what was earned before, and nothing else.
    const hasLeft = Boolean(leaveDate && leaveDate < first)
    if (hasLeft && !commission && !grades.length) continue
    // Time keeping corrects this object in place, so the signal must come before `earnings` reads
    // it. For those who had left before the month it isn't asked at all.
    const month = fullAttendance(employee, weekdays)
    if (!hasLeft) announce(by, attendanceAsked, { employeeId, period, month })
    const { employeeName, empNo } = employeeNames(db, employeeId)
    const { deptName } = placeOf(db, { deptId: deptOn(db, employee, last) })
    const item = {
      payrollId,
      period,
      employeeId,
      employeeName,
      empNo,
      deptName,
      category: db(positions).find(positionId)?.category ?? null,
      ...earnings(salary, month, grades, rules),
      ...(hasLeft ? NO_CONTRIBUTIONS : contributions(salary, db(socialSchemes).find(salary.schemeId), rules)),
      pieceWage: round2(
        sumOf(reports, (report) => (report.operatorId === userId ? Number(report.pieceWage) : 0)),
      ),
      commission,
      specialDeduct: sumOf(own(deductions), ({ monthlyAmount }) => monthlyAmount),
      otherBonus: 0,
      otherDeduct: 0,
      remark: null,
    }
    // `settle` needs the finished item and the employee's earlier items of the same year. Its
    // results are spread last and therefore win over fields of the same name.
    db(payrollItems).insert({ ...item, ...settle(item, own(earlier), rules) })
  }
}

const NO_CONTRIBUTIONS = { socialPersonal: 0, socialCompany: 0, housingPersonal: 0, housingCompany: 0 }

/**
 * `shouldDays` leaves out the weekdays outside the employment: somebody employed on 11 of a
 * month's 21 weekdays starts with `monthDays` 21 and `shouldDays` 11.
 */
const fullAttendance = (employee: StoredEmployee, weekdays: string[]): WorkedMonth => ({
  monthDays: weekdays.length,
  shouldDays: weekdays.filter((date) => isEmployedOn(employee, date)).length,
  absentDays: 0,
  lateCount: 0,
  personalHours: 0,
  sickHours: 0,
  overtimeHours: 0,
  overtimePayHours: 0,
})

/**
 * The months before this one in the same year. `period % 100` is the month, so 202503 gives the
 * lower bound 202500 and takes in 202501 and 202502; January finds nothing.
 */
const earlierItems = (db: Database, period: number): StoredPayrollItem[] =>
  db(payrollItems).rows.filter((item) => item.period < period && item.period > period - (period % 100))

export function adjustItem(db: Database, item: StoredPayrollItem, input: PayrollAdjustment): void {
  expectStatus(db(payrolls).get(item.payrollId), 'DRAFT')
  const [otherBonus, otherDeduct] = [round2(input.otherBonus ?? 0), round2(input.otherDeduct ?? 0)]
  // Put as a negation so that NaN is refused too; a test for `< 0` would let it pass.
  if (!(otherBonus >= 0 && otherDeduct >= 0))
    throw new Refusal('金额不能为负数', 'An amount cannot be negative')
  // Has to be written before `settle` runs, which works from the item as it now stands.
  Object.assign(item, { otherBonus, otherDeduct, remark: input.remark ?? null })
  const earlier = earlierItems(db, item.period).filter(({ employeeId }) => employeeId === item.employeeId)
  Object.assign(item, settle(item, earlier, payRules(db)))
  // Without a deduction a negative net pay is accepted here, as absences can cause it too;
  // `confirmPayroll` stops it later.
  if (otherDeduct && item.netPay < 0)
    throw new Refusal('扣款后实发工资不能为负数', 'The net pay cannot be negative')
}

export function removePayroll(db: Database, run: StoredPayroll): void {
  expectStatus(run, 'DRAFT')
  // Items left behind would still be found by `earlierItems`, which reads their table without
  // asking for the run.
  removeItems(db, run)
  db(payrolls).remove([run.id])
}

/** Answers whether it went to approval. */
export function confirmPayroll(by: Actor, run: StoredPayroll): boolean {
  expectStatus(run, 'DRAFT')
  const negative = itemsOf(by.db, run).find(({ netPay }) => netPay < 0)
  if (negative) {
    const { employeeName: name, shouldDays, absentDays } = negative
    throw new Refusal(
      `${name}的实发工资为负数（计薪 ${shouldDays} 天，缺勤 ${absentDays} 天），请先调整`,
      `The net pay of ${name} is negative (${shouldDays} working days, absent on ${absentDays}): adjust it first`,
    )
  }
  const { headcount, grossTotal, netTotal } = showPayroll(by.db, run)
  // Runs at once when no approval applies, or as the end of an approval. The voucher is then made
  // in the name of whoever approved.
  const confirm = (approver: Actor) => {
    // The status comes first: without an approval the run is still a draft here, and
    // `accruePayroll` would refuse it.
    Object.assign(run, { status: 'CONFIRMED', confirmByName: approver.user.nickname, confirmTime: now() })
    // The accrual may already have been booked by hand while the run was in approval; it isn't
    // booked twice.
    if (!voucherOf(by.db, run.accrual).voucherId) accruePayroll(approver, run)
  }
  // An accrual booked during the approval is withdrawn as well, because the figures can change
  // again in a draft.
  const returned = (approver: Actor) => {
    detachVoucher(approver, run.accrual)
    run.status = 'DRAFT'
  }
  // The totals are written onto the run itself, under the names that the approval process declares
  // as its variables.
  const flow = startApproval(by.db, {
    kind: 'hr_payroll',
    record: Object.assign(run, { headcount, grossTotal, netTotal }),
    documentNo: run.payrollNo,
    link: '/hr/payroll',
    userId: by.user.id,
    details: [listed(payByDept(itemsOf(by.db, run)), '各部门')],
    ended: ({ status }, approver) => (status === 'APPROVED' ? confirm : returned)(approver),
  })
  if (!flow) confirm(by)
  // Answered from the status, because `confirm` may have changed it by now.
  return run.status === 'APPROVING'
}

/** Approvers mustn't read anybody's own pay from it, so whoever is alone in a department stands with others. */
function payByDept(items: StoredPayrollItem[]): string[] {
  const groups = [...groupRows(items, ({ deptName }) => deptName ?? '未分配部门')]
  const shown = groups.filter(([, own]) => own.length > 1)
  const rest = groups.flatMap(([, own]) => (own.length > 1 ? [] : own))
  // A single leftover would stand alone again, so the last department shown is merged with it:
  // groups of 5, 3 and 1 become one of 5 and "other departments" with 4.
  if (rest.length === 1) rest.push(...(shown.pop()?.[1] ?? []))
  if (rest.length) shown.push(['其他部门', rest])
  return shown.map(([name, own]) => {
    const [gross, net] = [sumOf(own, ({ grossPay }) => grossPay), sumOf(own, ({ netPay }) => netPay)]
    return `${name} ${own.length} 人，应发 ${gross.toFixed(2)}，实发 ${net.toFixed(2)}`
  })
}

/**
 * Refuses a paid run. Its payment voucher has to be undone first, which leads through
 * `unpayPayroll` back to CONFIRMED.
 */
export function unconfirmPayroll(by: Actor, run: StoredPayroll): void {
  expectStatus(run, 'CONFIRMED')
  detachVoucher(by, run.accrual)
  Object.assign(run, { status: 'DRAFT', confirmByName: null, confirmTime: null, flowInstanceId: null })
}

/** In the run's own month, once that has come and as long as it is open. */
export function accruePayroll(by: Actor, run: StoredPayroll): void {
  const { db } = by
  expectStatus(run, 'APPROVING', 'CONFIRMED', 'PAID')
  const items = itemsOf(db, run)
  const deptOf = ({ employeeId }: StoredPayrollItem) =>
    deptOn(db, db(employees).get(employeeId), lastDayOf(run.period))
  // Within a share the category and the department are the same, so its first item can speak for
  // all of them below.
  const shares = groupRows(items, (item) => `${item.category} ${deptOf(item)}`)
  // A past month that is still open gets the voucher on its last day. In all other cases, the
  // running month included, it is dated today.
  const isPastAndOpen = run.period < monthFromNow() && run.period >= firstOpenPeriod(by.db)
  // Gross pay of 10,000 with 2,600 insurance and 500 housing fund from the employer gives a debit
  // of 13,100 and credits of 10,000, 2,600 and 500. What the employee bears stays within the gross
  // pay until the payment.
  attachVoucher(by, run.accrual, {
    sourceType: 'SALARY',
    sourceNo: run.payrollNo,
    voucherDate: isPastAndOpen ? lastDayOf(run.period) : day(),
    summary: `计提 ${monthText(run)}工资`,
    entries: [
      ...[...shares.values()].map((own) =>
        debit(
          ['SALARY_EXPENSE', own[0]!.category],
          sumOf(own, (item) => item.grossPay + item.socialCompany + item.housingCompany),
          { deptId: deptOf(own[0]!) },
        ),
      ),
      credit(
        'SALARY_PAYABLE',
        sumOf(items, (item) => item.grossPay),
      ),
      credit(
        'SOCIAL_INSURANCE',
        sumOf(items, (item) => item.socialCompany),
      ),
      credit(
        'HOUSING_FUND',
        sumOf(items, (item) => item.housingCompany),
      ),
    ],
  })
}

export function payPayroll(by: Actor, run: StoredPayroll, { payDate, accountId }: PayrollPayment): void {
  expectStatus(run, 'CONFIRMED')
  if (!accountId || !isMoneyAccount(by.db, accountId))
    throw new Refusal('请选择现金或银行账户', 'Choose a cash or bank account')
  if (!isDate(payDate)) throw new Refusal('请选择发放日期', 'Choose the pay date')
  const { grossTotal, netTotal, taxTotal } = showPayroll(by.db, run)
  // Clears the gross pay that was accrued. What is neither paid out nor tax is held as withheld
  // pay: 10,000 gross, 8,400 net and 50 tax leave 1,550.
  attachVoucher(by, run.payment, {
    sourceType: 'SALARY',
    sourceNo: run.payrollNo,
    voucherDate: payDate,
    summary: `发放 ${monthText(run)}工资`,
    entries: [
      debit('SALARY_PAYABLE', grossTotal),
      credit(accountId, netTotal),
      credit('PERSONAL_TAX', taxTotal),
      credit('WITHHELD_PAY', grossTotal - netTotal - taxTotal),
    ],
  })
  // Comes after the voucher, so a refused booking leaves the run confirmed.
  Object.assign(run, { status: 'PAID', payDate })
}

/** To be paid out again, when the voucher of its payment is undone. */
export function unpayPayroll({ db }: Actor, { id }: StoredVoucher): void {
  // Called for other undone vouchers as well; those match no payment and change nothing.
  const run = db(payrolls).rows.find(({ payment }) => payment.voucherId === id)
  if (run) Object.assign(run, { status: 'CONFIRMED', payDate: null })
}

export const monthText = ({ period }: StoredPayroll) => `${Math.floor(period / 100)} 年 ${period % 100} 月`
