/*
 * Serves the HR pages for salary profiles, insurance schemes and tax deductions, and answers
 * events about pay. The rows and their rules live in the salary book; the routes here narrow a
 * request to the employees the caller may see, hand it to that book and shape the result for the
 * page. A base salary changed through the route also leaves an entry among the employee changes,
 * whereas one arriving as an event writes just the salary version. The events come from the staff
 * code, so whoever raises them needs no import from here.
 */
import type {
  SalaryHistoryEntry,
  SalaryPayload,
  SalaryProfile,
  SalaryRules,
} from '../../../src/api/hr/salary.ts'
import type { TaxDeduction } from '../../../src/api/hr/taxDeduction.ts'
import { Refusal } from '../../answers.ts'
import { isWithinDept, seenBy } from '../../dataScope.ts'
import { defineModule } from '../../module.ts'
import { toPage } from '../../resource.ts'
import { isFound } from '../../search.ts'
import type { Database } from '../../state.ts'
import { payGroup } from './menuGroups.ts'
import { DAY_HOURS, payRules } from './payRules.ts'
import {
  currentSalary,
  salaryHistory,
  salaryVersions,
  refuseOwnPay,
  setSalary,
  socialSchemes,
  taxDeductions,
  type StoredDeduction,
} from './salaryBook.ts'
import {
  activeEmployees,
  employeeChanges,
  employeeNames,
  employeeRemoving,
  employees,
  salaryAsked,
  salaryChanged,
} from './staff.ts'

const reading = { perm: 'hr:salary:list' }

export default defineModule({
  name: 'hr',
  menus: {
    '/hr': [
      payGroup(
        {
          id: 8302,
          name: ['薪资档案', 'Salary Profiles'],
          path: 'salary',
          component: 'hr/salary/index',
          icon: 'WalletOutlined',
          perms: 'hr:salary:list',
          roles: ['hr'],
          buttons: { 'hr:salary:edit': ['维护薪资档案', 'Change salary profiles'] },
        },
        {
          id: 8303,
          name: ['社保方案', 'Social Insurance'],
          path: 'social',
          component: 'hr/social/index',
          icon: 'SafetyCertificateOutlined',
          perms: 'hr:social:list',
          roles: ['hr'],
          buttons: { 'hr:social:edit': ['维护社保方案', 'Change insurance schemes'] },
        },
        {
          id: 8304,
          name: ['专项附加扣除', 'Tax Deductions'],
          path: 'deduction',
          component: 'hr/deduction/index',
          icon: 'PercentageOutlined',
          perms: 'hr:deduction:list',
          roles: ['hr'],
          buttons: { 'hr:deduction:edit': ['维护专项附加扣除', 'Change tax deductions'] },
        },
      ),
    ],
  },

  listeners: [
    salaryAsked.listen(({ db }, question) => {
      // The answer travels back inside the question object. Null means that no version exists,
      // which keeps it apart from a base salary of 0.
      question.salary = currentSalary(db, question.employeeId)?.baseSalary ?? null
    }),
    salaryChanged.listen(({ db }, { employeeId, salary, from }) => {
      // With just these three values given, setSalary carries allowances, scheme and bases over
      // from the version in force on that date.
      setSalary(db, employeeId, { baseSalary: salary, effectiveDate: from, remark: '调薪' })
    }),
    employeeRemoving.listen(({ db }, employee) => {
      // Both tables refer to the employee by id, so their rows have to go too. flatMap filters and
      // maps in one pass: an empty array drops the row, a plain id is kept.
      for (const table of [db(salaryVersions), db(taxDeductions)]) {
        table.remove(table.rows.flatMap(({ id, employeeId }) => (employeeId === employee.id ? id : [])))
      }
    }),
  ],

  routes({ db, get, put, resource }) {
    get(
      '/hr/salary',
      (call) => {
        const { query } = call
        const { keyword, deptId, missing } = query
        // The rows start from the employees and not from the salary versions, so somebody without
        // a salary still appears.
        const rows = activeEmployees(seenBy(call))
          .filter(({ empNo, name }) => isFound(keyword, empNo, name))
          .filter((employee) => !deptId || isWithinDept(db, employee.deptId, Number(deptId)))
          .map(({ id, userId }) => ({ ...showProfile(db, id), isOwn: userId === call.user.id }))
        // showProfile leaves the id null where there is no version, so a missing id marks a
        // missing salary. The filter has to run before toPage, or pages would come out short.
        return toPage(missing === 'true' ? rows.filter(({ id }) => !id) : rows, query)
      },
      reading,
    )
    // The id in the path is the employee's, not that of a version.
    get<SalaryHistoryEntry[]>(
      '/hr/salary/:id/history',
      (call) => salaryHistory(db, seenBy(call)(employees).get(call.id).id),
      reading,
    )
    get<SalaryRules>(
      '/hr/salary/rules',
      () => {
        const { socialPersonal, socialCompany, monthPayDays } = payRules(db)
        return { socialPersonal, socialCompany, monthPayHours: monthPayDays * DAY_HOURS }
      },
      reading,
    )
    put<void, SalaryPayload>(
      '/hr/salary/:id',
      (call) => {
        const { id: employeeId, userId } = seenBy(call)(employees).get(call.id)
        // Stands before any write. refuseOwnPay throws, so setSalary is not reached for the
        // caller's own record.
        if (userId === call.user.id) refuseOwnPay()
        // Has to be read before setSalary, which may replace the very version that holds today.
        const fromSalary = currentSalary(db, employeeId)?.baseSalary
        const { baseSalary: toSalary, effectiveDate: changeDate } = setSalary(db, employeeId, call.body)
        // A first salary gets no change entry, nor does an edit that leaves the base amount alone,
        // such as a new bank account. Going from 5000 to 5400 gets one, dated with the day the new
        // version takes effect.
        if (fromSalary === undefined || fromSalary === toSalary) return
        db(employeeChanges).insert({
          employeeId,
          type: 'SALARY',
          status: 'DONE',
          changeDate,
          fromSalary,
          toSalary,
        })
      },
      { perm: 'hr:salary:edit' },
    )

    resource('/hr/social-scheme', socialSchemes, {
      perms: { read: ['hr:social:list', 'hr:salary:list'], write: 'hr:social:edit' },
      paged: false,
      labels: { name: ['方案名称', 'The name'] },
      required: ['name'],
      unique: ['name'],
      sort: (a, b) => a.id - b.id,
      check({ baseMin, baseMax, housingMin, housingMax }) {
        // An upper limit of 0 or null counts as none: a housingMin of 2690 with a housingMax of 0
        // passes. A baseMin of 5000 with a baseMax of 4000 is refused, while equal limits are
        // fine.
        if ((baseMax && baseMax < Number(baseMin)) || (housingMax && housingMax < Number(housingMin))) {
          throw new Refusal('基数上限不能低于下限', 'An upper limit cannot be below its lower limit')
        }
      },
      removing({ id }) {
        // Past versions count as well as current ones, since the salary history goes on pointing
        // at its schemes.
        if (db(salaryVersions).rows.some(({ schemeId }) => schemeId === id)) {
          throw new Refusal(
            '方案已被薪资档案使用，可改为停用',
            'Salary profiles use the scheme: disable it instead',
          )
        }
      },
    })

    resource<StoredDeduction, TaxDeduction>('/hr/tax-deduction', taxDeductions, {
      perms: { read: 'hr:deduction:list', write: 'hr:deduction:edit' },
      labels: {
        employeeId: ['员工', 'The employee'],
        type: ['扣除类型', 'The type'],
        monthlyAmount: ['每月扣除金额', 'The monthly amount'],
        startPeriod: ['开始月份', 'The first month'],
      },
      required: ['employeeId', 'type', 'monthlyAmount', 'startPeriod'],
      search: ['empNo', 'employeeName'],
      show: (row) => ({ ...row, ...employeeNames(db, row.employeeId) }),
      check(values, old, call) {
        // On an edit the stored employee wins over whatever was sent, so a deduction cannot move
        // to somebody else. For a new one the id is looked up among the employees the caller may
        // see.
        values.employeeId = old?.employeeId ?? seenBy(call)(employees).get(values.employeeId!).id
        // An empty last month leaves the deduction open-ended, and one that equals the first month
        // is accepted.
        if (values.endPeriod && values.endPeriod < values.startPeriod!) {
          throw new Refusal('结束月份不能早于开始月份', 'The last month cannot be before the first')
        }
      },
    })
  },
})

function showProfile(db: Database, employeeId: number): SalaryProfile {
  const terms = currentSalary(db, employeeId)
  const schemeName = db(socialSchemes).find(terms?.schemeId)?.name ?? null
  // The order of the spreads matters. The null id holds only if no version brings its own, and
  // undefined terms spread to nothing, so an employee without a salary still gets a profile with
  // id and names.
  return { id: null, ...terms, employeeId, ...employeeNames(db, employeeId), schemeName }
}
