/*
 * Keeps the labour contracts of employees, from signing to renewal, termination or expiry, and
 * reminds HR of those that run out. A contract starts ACTIVE and leaves that status as RENEWED,
 * TERMINATED or EXPIRED; sign refuses a second ACTIVE one for the same employee, so renewing
 * retires the old contract first. The daily reminder, the dashboard count and the list filter
 * share isToRenew and thus apply one rule. Listeners follow the employee: leaving terminates
 * active contracts, and removal is refused while contracts exist.
 */
import type { LabourContract, LabourContractPayload } from '../../../src/api/hr/contract.ts'
import { rolesOf, users } from '../../access.ts'
import { Refusal } from '../../answers.ts'
import { addDays, addMonths, day, isDate } from '../../clock.ts'
import { limitSight, seenBy } from '../../dataScope.ts'
import { notify, settleMessages } from '../../messages.ts'
import { defineModule, type Call } from '../../module.ts'
import { codeRule, nextNo } from '../../numbers.ts'
import { defineTable, type Database } from '../../state.ts'
import { staffGroup } from './menuGroups.ts'
import {
  employeeLeft,
  employeeNames,
  employeeRemoving,
  employees,
  ofEmployee,
  type StoredEmployee,
} from './staff.ts'

type Stored = Omit<LabourContract, 'employeeName' | 'empNo' | 'deptName' | 'empStatus' | 'daysLeft'>

/**
 * Both the dashboard count and its link use this value, so the list that opens covers the same
 * span.
 */
const EXPIRING_DAYS = 30
const EXPIRING_LINK = `/hr/contract?expireDays=${EXPIRING_DAYS}`

/**
 * Initial rows come from the employees' entry dates. Sorting by start date before numbering draws
 * the contract numbers in order of time across all employees.
 */
export const labourContracts = defineTable<Stored>((db) =>
  db(employees)
    .rows.flatMap(contractsSinceEntry)
    .toSorted((a, b) => a.startDate.localeCompare(b.startDate))
    .map((contract) => ({ ...contract, contractNo: nextNo(db, 'hr_contract', contract.signDate) })),
)

limitSight(labourContracts, ofEmployee)

/** Two terms of three years, then one without an end. */
function contractsSinceEntry({ id: employeeId, entryDate }: StoredEmployee) {
  // Terms that would start after today are dropped, and the last one left is the active one. Entry
  // on 2020-05-01, seen in 2024, gives a RENEWED contract until 2023-04-30 and an ACTIVE one from
  // 2023-05-01 to 2026-04-30.
  const starts = [0, 36, 72].map((months) => addMonths(entryDate, months)).filter((start) => start <= day())
  return starts.map((startDate, index): Omit<Stored, 'id' | 'contractNo'> => ({
    employeeId,
    contractType: index < 2 ? 'FIXED' : 'OPEN',
    signDate: startDate,
    startDate,
    endDate: index < 2 ? addDays(addMonths(startDate, 36), -1) : null,
    probationMonths: index ? 0 : 3,
    remark: null,
    status: index === starts.length - 1 ? 'ACTIVE' : 'RENEWED',
  }))
}

/**
 * ISO dates compare correctly as text. On 2026-03-01 a span of 30 days takes in end dates up to
 * 2026-03-31, past ones included; a contract without an end date does not match.
 */
const endsWithin = ({ status, endDate }: Stored, days: number) =>
  status === 'ACTIVE' && endDate !== null && endDate <= day(days)

const activeOf = (db: Database, employeeId: number) =>
  db(labourContracts).rows.filter((row) => row.employeeId === employeeId && row.status === 'ACTIVE')

/** Ends soon, or has ended while its employee works on without another. */
const isToRenew = (db: Database, contract: Stored, days: number) =>
  endsWithin(contract, days) ||
  (contract.status === 'EXPIRED' &&
    db(employees).get(contract.employeeId).status !== 'LEFT' &&
    !activeOf(db, contract.employeeId).length)

/** The daily job: marks what has run out and tells HR of what soon will. */
export function remindOfContracts(db: Database, days: number): string {
  const { rows } = db(labourContracts)
  // Minus one means yesterday or earlier, so a contract stays ACTIVE through its last day. Marking
  // comes before the selection below, which keeps an expired contract only while its employee is
  // still employed and has no active one.
  for (const contract of rows) if (endsWithin(contract, -1)) contract.status = 'EXPIRED'
  const due = rows.filter((contract) => isToRenew(db, contract, days))
  const title = `${due.length} 份劳动合同即将到期或已到期`
  const content = due.map(({ employeeId }) => db(employees).get(employeeId).name).join('、')
  const readers = db(users).rows.flatMap((user) =>
    rolesOf(db, user).some(({ code }) => code === 'hr') ? user.id : [],
  )
  // The reminder and its settling must use the same link, since the link is all that
  // settleMessages is given to find earlier reminders by.
  const link = `/hr/contract?expireDays=${days}`
  if (due.length) notify(db, readers, { title, content, category: 'REMIND', link })
  else settleMessages(db, link)
  return title
}

function readTerms(body: LabourContractPayload) {
  const { contractType, signDate, startDate, probationMonths, remark } = body
  // An OPEN contract discards whatever end date was sent, so the checks on dates below do not
  // apply to it.
  const endDate = contractType === 'OPEN' ? null : body.endDate
  if (
    !contractType ||
    !isDate(signDate) ||
    !isDate(startDate) ||
    (contractType !== 'OPEN' && !isDate(endDate))
  ) {
    throw new Refusal('请填写合同类型和日期', 'Enter the type and the dates of the contract')
  }
  if (endDate && endDate < startDate)
    throw new Refusal('结束日期不能早于开始日期', 'The end date cannot be before the start date')
  return { contractType, signDate, startDate, endDate, probationMonths, remark }
}

function sign(db: Database, body: LabourContractPayload): number {
  const employee = db(employees).get(body.employeeId ?? 0)
  if (employee.status === 'LEFT') throw new Refusal('该员工已离职', 'The employee has left')
  if (activeOf(db, employee.id).length) {
    throw new Refusal(
      '该员工已有生效中的合同，请续签或先终止',
      'The employee has an active contract; renew or terminate it',
    )
  }
  const terms = readTerms(body)
  // A number entered by hand and a generated one both go through the duplicate test below.
  const contractNo = body.contractNo || nextNo(db, 'hr_contract')
  if (db(labourContracts).rows.some((other) => other.contractNo === contractNo)) {
    throw new Refusal('合同编号已存在', 'The contract number already exists')
  }
  return db(labourContracts).insert({ ...terms, employeeId: employee.id, contractNo, status: 'ACTIVE' }).id
}

/**
 * Hands the contract back so that callers can check and change it in one expression; the refusal
 * comes before anything is assigned.
 */
function expectStatus(contract: Stored, ...allowed: Stored['status'][]): Stored {
  if (allowed.includes(contract.status)) return contract
  const { contractNo } = contract
  throw new Refusal(
    `合同 ${contractNo} 的当前状态不允许此操作`,
    `The status of contract ${contractNo} does not allow this`,
  )
}

function terminate(contract: Stored, terminateDate: string | null, terminateReason: string): void {
  Object.assign(contract, { status: 'TERMINATED', terminateDate, terminateReason })
}

export default defineModule({
  name: 'hr',
  menus: {
    '/hr': [
      staffGroup({
        id: 8012,
        name: ['劳动合同', 'Labor Contracts'],
        path: 'contract',
        component: 'hr/contract/index',
        icon: 'FileProtectOutlined',
        perms: 'hr:contract:list',
        roles: ['hr'],
        buttons: { 'hr:contract:edit': ['维护劳动合同', 'Maintain labor contracts'] },
      }),
    ],
  },
  codeRules: {
    hr_contract: codeRule(['劳动合同', 'Labor contract'], 'LC', {
      dateFormat: 'YYYYMM',
      resetCycle: 'MONTH',
    }),
  },
  listeners: [
    employeeLeft.listen(({ db }, { id, leaveDate }) => {
      // activeOf returns a filtered copy, so changing the status inside the loop does not disturb
      // the iteration.
      for (const contract of activeOf(db, id)) terminate(contract, leaveDate, '员工离职')
    }),
    employeeRemoving.listen(({ db }, { id }) => {
      // Contracts of any status block the removal, ended ones too.
      if (db(labourContracts).rows.some(({ employeeId }) => employeeId === id)) {
        throw new Refusal(
          '该员工已有劳动合同，不能删除，请办理离职',
          'The employee has labor contracts; record a resignation instead',
        )
      }
    }),
  ],

  dashboard(call) {
    const { db, can, say } = call
    const count =
      can('hr:contract:list') &&
      seenBy(call)(labourContracts).rows.filter((row) => isToRenew(db, row, EXPIRING_DAYS)).length
    const title = say('劳动合同即将到期或已到期', 'Labor contracts about to expire or expired')
    return {
      todos: count
        ? [{ module: say('人事', 'HR'), title, count, level: 'warning', link: EXPIRING_LINK }]
        : [],
    }
  },

  routes({ db, resource, post, put }) {
    const contractOf = (call: Call<unknown>) => seenBy(call)(labourContracts).get(call.id)
    const writing = { perm: 'hr:contract:edit' }

    resource('/hr/contract', labourContracts, {
      only: ['list', 'get', 'remove'],
      perms: { read: ['hr:contract:list', 'hr:employee:list'], write: writing.perm },
      search: ['contractNo', 'empNo', 'employeeName'],
      filters: { expireDays: (row, days) => isToRenew(db, row, Number(days)) },
      // Both dates are parsed as UTC midnight, so the division by the milliseconds of a day gives
      // whole days: an end on 2026-03-31 seen on 2026-03-01 leaves 30. Past ends give negative
      // numbers, and open contracts give null.
      show: (row: Stored): LabourContract => ({
        ...row,
        ...employeeNames(db, row.employeeId),
        daysLeft: row.endDate ? (Date.parse(row.endDate) - Date.parse(day())) / 86_400_000 : null,
      }),
      removing: (row) => void expectStatus(row, 'ACTIVE'),
    })
    post<number, LabourContractPayload>(
      '/hr/contract',
      (call) => {
        // sign looks the employee up without regard to the caller, so the lookup within the
        // caller's sight has to happen here.
        seenBy(call)(employees).get(call.body.employeeId ?? 0)
        return sign(db, call.body)
      },
      writing,
    )
    // readTerms returns neither the number nor the employee, so values sent for those two change
    // nothing.
    put<void, LabourContractPayload>(
      '/hr/contract/:id',
      (call) => void Object.assign(expectStatus(contractOf(call), 'ACTIVE'), readTerms(call.body)),
      writing,
    )
    post<number, LabourContractPayload>(
      '/hr/contract/:id/renew',
      (call) => {
        const old = expectStatus(contractOf(call), 'ACTIVE', 'EXPIRED')
        // Has to happen before sign, which would refuse while the old contract is still ACTIVE.
        // The employee is taken from the old contract, whatever the body says.
        old.status = 'RENEWED'
        return sign(db, { ...call.body, employeeId: old.employeeId })
      },
      writing,
    )
    post(
      '/hr/contract/:id/terminate',
      (call) => {
        const { date, reason } = call.query
        if (!isDate(date) || !reason?.trim())
          throw new Refusal('请填写终止日期和原因', 'Enter the date and the reason')
        terminate(expectStatus(contractOf(call), 'ACTIVE'), date, reason)
      },
      writing,
    )
  },
})
