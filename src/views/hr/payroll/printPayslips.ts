/*
 * Builds a payslip for each payroll item and hands all of them to the printer in one call. A slip
 * begins with the person and the attendance, goes on with the amounts in the order of their table,
 * and ends with a remark if there is one. Each entry is turned into the tuple that the print layer
 * expects.
 */
import type { PayrollItem, PayrollRun } from '@/api/hr/payroll'
import type { PrintField } from '@/composables/print/printDoc'
import { printFieldName } from '@/composables/print/names'
import { printDocuments } from '@/composables/print/printDocuments'
import { formatHrPeriod } from '@/utils/hr/hr'
import { translate } from '@/utils/i18n'
import { formatMoney, toNumber } from '@/utils/number'
import { daysText } from './itemColumns'

/** By their print names. */
const AMOUNTS: Record<string, keyof PayrollItem> = {
  baseSalary: 'baseSalary',
  allowance: 'allowance',
  overtimePay: 'overtimePay',
  pieceWage: 'pieceWage',
  commission: 'commission',
  performanceBonus: 'perfBonus',
  otherBonus: 'otherBonus',
  attendanceDeduction: 'attendanceDeduct',
  grossPay: 'grossPay',
  socialInsurance: 'socialPersonal',
  housingFund: 'housingPersonal',
  specialDeduction: 'specialDeduct',
  incomeTax: 'incomeTax',
  otherDeduction: 'otherDeduct',
  netPay: 'netPay',
}

/** One slip for each of the run's items as they were loaded. */
export function printPayslips({ period, items }: Pick<PayrollRun, 'period' | 'items'>): Promise<void> {
  // One title serves for each slip and for the print job as a whole.
  const title = `${formatHrPeriod(period)} ${translate('print.name.payslip')}`
  const slips = items.map((item) => ({ title, slip: true, fields: fieldsOf(item) }))
  return printDocuments(slips, title, 'hr.payslip')
}

/**
 * The name is used twice, for the translated label and for the field's print name, so it needs a
 * text under print.name. The amount from perfBonus, for instance, is labelled by
 * print.name.performanceBonus.
 */
const field = (name: string, value: unknown, wide = false): PrintField => [
  translate(`print.name.${name}`),
  value,
  wide,
  printFieldName(name),
]

/**
 * Amounts are printed even when they are zero, and reordering AMOUNTS reorders the slip. The
 * remark is the one wide field and is left out when empty.
 */
const fieldsOf = (item: PayrollItem): PrintField[] => [
  field('empName', item.employeeName),
  field('empNo', item.empNo),
  field('dept', item.deptName),
  field('attendance', daysText(item)),
  ...Object.entries(AMOUNTS).map(([name, amount]) => field(name, formatMoney(toNumber(item[amount])))),
  ...(item.remark ? [field('remark', item.remark, true)] : []),
]
