/*
 * Keeps the numeric parameters of the payroll as business rules under the `hr.` prefix and reads
 * them back as one object of numbers. The same table yields the definitions that the module
 * registers, the keys that are looked up and the `PayRules` type, so an entry added there reaches
 * all three.
 */
import type { Text } from '../../answers.ts'
import { defineModule, type BizRule } from '../../module.ts'
import type { Database } from '../../state.ts'
import { rule } from '../system/rules.ts'

export const DAY_HOURS = 8

const decimal = (label: Text, defaultValue: string, min: number, max: number) =>
  ({
    module: ['薪酬', 'Pay'],
    label,
    type: 'DECIMAL',
    defaultValue,
    min,
    max,
    scale: 2,
  }) satisfies Partial<BizRule>

const RULES = {
  monthPayDays: decimal(['月计薪天数', 'Paid days of a month'], '21.75', 1, 31),
  sickDeductRate: decimal(['病假扣款比例（%）', 'Deduction for sick leave (%)'], '40', 0, 100),
  latePenalty: decimal(
    ['迟到早退扣款（元/次）', 'Deduction for lateness or leaving early (CNY)'],
    '50',
    0,
    1000,
  ),
  taxThreshold: decimal(
    ['个税基本减除费用（元/月）', 'Basic tax allowance (CNY a month)'],
    '5000',
    0,
    100_000,
  ),
  socialPersonal: decimal(['默认个人社保比例（%）', "Employee's default insurance rate (%)"], '10.5', 0, 100),
  socialCompany: decimal(['默认单位社保比例（%）', "Employer's default insurance rate (%)"], '26', 0, 100),
}

export type PayRules = Record<keyof typeof RULES, number>

/**
 * Looked up at each call: a changed rule counts from the next calculation, while stored items keep
 * their amounts until they are adjusted or generated again.
 */
export const payRules = (db: Database) =>
  Object.fromEntries(Object.keys(RULES).map((name) => [name, Number(rule(db, `hr.${name}`))])) as PayRules

export default defineModule({
  name: 'hr',
  rules: Object.entries(RULES).map(([name, values]) => ({ key: `hr.${name}`, ...values })),
})
