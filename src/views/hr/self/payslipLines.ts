/*
 * Turns a payslip into the ordered lines of its breakdown: earnings, deductions down to the net
 * pay, then the tax figures. Each line names its payslip field, so the caller can label it, and
 * carries a formatted amount. The two totals are flagged, and the figures are taken from the slip,
 * not added up here.
 */
import type { Payslip } from '@/api/hr/payroll'
import { translate } from '@/utils/i18n'
import { formatMoney, toNumber } from '@/utils/number'

interface PayslipLine {
  key: keyof Payslip
  amount: string
  note?: string
  isTotal?: boolean
}

export function payslipLines(slip: Payslip): PayslipLine[] {
  const plain = (key: keyof Payslip): PayslipLine => ({ key, amount: formatMoney(slip[key]) })
  // A deduction is stored without its sign and gets the minus here. Zero goes through plain, so
  // that no "-0" appears.
  const deducted = (key: keyof Payslip): PayslipLine =>
    toNumber(slip[key]) ? { key, amount: `-${formatMoney(slip[key])}` } : plain(key)
  // Returns an array to be spread, so a line without an amount disappears altogether.
  const ifAny = (key: keyof Payslip) => (toNumber(slip[key]) ? [plain(key)] : [])
  const [personal, sick] = [toNumber(slip.personalHours), toNumber(slip.sickHours)]
  // Personal and sick hours are mentioned only if there are some; otherwise the shorter text with
  // absences and late arrivals is used.
  const reasons = personal || sick ? 'hr.self.deductDetailLeave' : 'hr.self.deductDetail'
  return [
    plain('baseSalary'),
    plain('allowance'),
    { ...plain('overtimePay'), note: translate('hr.self.hoursParen', { n: toNumber(slip.overtimeHours) }) },
    plain('perfBonus'),
    ...ifAny('pieceWage'),
    ...ifAny('commission'),
    plain('otherBonus'),
    {
      ...deducted('attendanceDeduct'),
      note: translate(reasons, {
        absent: toNumber(slip.absentDays),
        late: toNumber(slip.lateCount),
        personal,
        sick,
      }),
    },
    { ...plain('grossPay'), isTotal: true },
    deducted('socialPersonal'),
    deducted('housingPersonal'),
    deducted('incomeTax'),
    deducted('otherDeduct'),
    { ...plain('netPay'), isTotal: true },
    plain('specialDeduct'),
    plain('cumTaxable'),
    plain('cumTax'),
  ]
}
