// What the employees earn, and what is taken off it.
import type { SalaryPayload, SalaryTerms } from '../../../src/api/hr/salary.ts'
import type { SocialScheme } from '../../../src/api/hr/socialScheme.ts'
import type { TaxDeductionPayload } from '../../../src/api/hr/taxDeduction.ts'
import { Refusal } from '../../answers.ts'
import { day, isDate, monthDay, period } from '../../clock.ts'
import { limitSight } from '../../dataScope.ts'
import { defineTable, type Database, type Row } from '../../state.ts'
import { employees, ofEmployee, positions } from './staff.ts'

/**
 * A raise adds a row and leaves the earlier one as it was. Each row holds a full set of terms, so
 * changing one version does not reach those dated later. Unlike in SalaryTerms, the base salary
 * cannot be null here.
 */
export interface SalaryVersion extends Row, SalaryTerms {
  employeeId: number
  baseSalary: number
  effectiveDate: string
}

export interface StoredDeduction extends Row, TaxDeductionPayload {
  employeeId: number
  monthlyAmount: number
  startPeriod: number
}

/**
 * What the schemes below have in common; medicalCompany differs by city and therefore stands in
 * each tuple.
 */
const RATES = {
  pensionPersonal: 8,
  pensionCompany: 16,
  medicalPersonal: 2,
  unemploymentPersonal: 0.5,
  unemploymentCompany: 0.5,
  injuryCompany: 0.2,
}

export const socialSchemes = defineTable<SocialScheme>(() =>
  (
    [
      ['苏州社保', '苏州', 7, 4879, 24_396, 2490, 34_700, 1, '总部员工'],
      ['深圳社保', '深圳', 5, 4492, 27_501, 2520, 43_659, 1, '华南销售组'],
      ['上海社保', '上海', 9, 7384, 36_921, 2690, 0, 0, '上海办事处已撤销'],
    ] as const
  ).map(([name, city, medicalCompany, baseMin, baseMax, housingMin, housingMax, status, remark]) => {
    return { name, city, ...RATES, medicalCompany, baseMin, baseMax, housingMin, housingMax, status, remark }
  }),
)

/**
 * The lowest layer in setSalary: it fills whatever neither the request nor an earlier version
 * gives. Its null base salary is what gets a first salary without an amount refused.
 */
const NO_TERMS: SalaryTerms = {
  baseSalary: null,
  postAllowance: 0,
  otherAllowance: 0,
  perfBonusBase: 0,
  schemeId: null,
  socialBase: null,
  housingBase: null,
  housingRate: 7,
  bankName: null,
  bankAccount: null,
  remark: null,
}

/** Of a seller whose pay was never set: what is sold earns its commission all the same. */
export const NO_SALARY: SalaryVersion = {
  ...NO_TERMS,
  id: 0,
  employeeId: 0,
  baseSalary: 0,
  effectiveDate: '',
}

const BASE_SALARIES: Record<string, number> = {
  GM: 14_000,
  MGR: 8000,
  'RD-ENG': 7500,
  KEEPER: 4400,
  OPERATOR: 4000,
}
const SOUTHERN_SALES = 4

export const salaryVersions = defineTable<SalaryVersion>((db) =>
  db(employees).rows.flatMap(({ id, positionId, deptId, entryDate }) => {
    const code = db(positions).find(positionId)?.code ?? ''
    // Codes without an entry start from 5000, and the id spreads the amounts in steps of 200: a
    // KEEPER with id 6 gets 4400 + 2 × 200 = 4800.
    const baseSalary = (BASE_SALARIES[code] ?? 5000) + (id % 4) * 200
    const leads = code === 'GM' || code === 'MGR'
    const first = {
      ...NO_TERMS,
      employeeId: id,
      baseSalary,
      postAllowance: leads ? 1500 : 500,
      otherAllowance: 300,
      perfBonusBase: leads ? 3000 : 1500,
      schemeId: deptId === SOUTHERN_SALES ? 2 : 1,
      socialBase: baseSalary,
      housingBase: baseSalary,
      bankName: '工商银行苏州工业园区支行',
      bankAccount: `622202110200000${1000 + id * 37}`,
      effectiveDate: entryDate,
      remark: '入职定薪',
    }
    const raised = {
      ...first,
      baseSalary: baseSalary + 400,
      effectiveDate: monthDay(-6, 1),
      remark: '年度调薪',
    }
    // Every third id has a raise as well, but only if the employment began before it. Otherwise
    // the raise would come ahead of the first version or share its day.
    return id % 3 === 0 && entryDate < raised.effectiveDate ? [first, raised] : [first]
  }),
)

export const taxDeductions = defineTable<StoredDeduction>(() =>
  (
    [
      [2, 'ELDERLY', 3000, null, '独生子女'],
      [2, 'CHILD_EDU', 2000, null, '长女，全额扣除'],
      [4, 'HOUSING_LOAN', 1000, null, '首套住房'],
      [8, 'CHILD_EDU', 1000, null, '双方各扣 50%'],
      [10, 'ELDERLY', 1500, null, '与兄长分摊'],
      [16, 'INFANT', 2000, period(9), null],
      [21, 'CONTINUING_EDU', 400, period(-2), '在职硕士'],
      [24, 'HOUSING_RENT', 1100, null, '苏州市工业园区'],
    ] as const
  ).map(([employeeId, type, monthlyAmount, endPeriod, remark]) => {
    return { employeeId, type, monthlyAmount, startPeriod: period(-14), endPeriod, remark }
  }),
)

limitSight(salaryVersions, ofEmployee)
limitSight(taxDeductions, ofEmployee)

/** The newest first. */
export const salaryHistory = (db: Database, employeeId: number): SalaryVersion[] =>
  db(salaryVersions)
    .rows.filter((version) => version.employeeId === employeeId)
    .sort((a, b) => b.effectiveDate.localeCompare(a.effectiveDate))

/**
 * The history runs newest first, so the first version not dated after the given day is the one in
 * force. With versions of 2024-01-01 and 2024-07-01, 2024-06-30 finds the January one; a day
 * before both finds undefined. The dates are compared as text.
 */
export const salaryOn = (db: Database, employeeId: number, date: string): SalaryVersion | undefined =>
  salaryHistory(db, employeeId).find(({ effectiveDate }) => effectiveDate <= date)

/** What holds today; for somebody who hasn't begun yet, what will. */
export const currentSalary = (db: Database, employeeId: number): SalaryVersion | undefined =>
  salaryOn(db, employeeId, day()) ?? salaryHistory(db, employeeId).at(-1)

export function refuseOwnPay(): never {
  throw new Refusal('不能调整自己的薪资，请由同事办理', 'A colleague has to change your own pay')
}

/** What isn't given stays as it is. A day has one version. */
export function setSalary(db: Database, employeeId: number, values: Partial<SalaryPayload>): SalaryVersion {
  const { entryDate } = db(employees).get(employeeId)
  const current = currentSalary(db, employeeId)
  // Without a given date a first salary begins on the entry date. Otherwise the later of today and
  // the current version's date is taken: sort puts it second. For somebody who begins next month
  // this replaces the coming version and adds none dated today.
  const effectiveDate =
    values.effectiveDate ?? (current ? [day(), current.effectiveDate].sort()[1] : entryDate)
  if (!isDate(effectiveDate)) throw new Refusal('生效日期无效', 'The effective date is not valid')
  // Later spreads win: defaults, then the version in force on the effective date, then the
  // request. A date before all versions builds on the current one. A key sent as null overrides
  // too, so it clears its field.
  const given = { ...NO_TERMS, ...(salaryOn(db, employeeId, effectiveDate) ?? current), ...values }
  const { baseSalary, schemeId } = given
  // The negated comparison also catches NaN and text that is no number, which a test for below 0
  // would let through. Zero is accepted.
  if (baseSalary == null || !(baseSalary >= 0)) throw new Refusal('请填写基本工资', 'Enter the base salary')
  if (schemeId) db(socialSchemes).get(schemeId)
  // By now the checks are done, so a refusal above leaves the book untouched. Taking out the
  // version of the same day before inserting is what keeps one version per employee and day.
  const replaced = salaryHistory(db, employeeId).filter((version) => version.effectiveDate === effectiveDate)
  db(salaryVersions).remove(replaced.map(({ id }) => id))
  // The spread brought along the id of the version it was built on; undefined clears it, so the
  // new row does not repeat that id.
  return db(salaryVersions).insert({ ...given, id: undefined, employeeId, baseSalary, effectiveDate })
}
