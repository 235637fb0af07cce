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
  const deducted = (key: keyof Payslip): PayslipLine => ({ key, amount: `-${formatMoney(slip[key])}` })
  const ifAny = (key: keyof Payslip) => (toNumber(slip[key]) ? [plain(key)] : [])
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
      note: translate('hr.self.deductDetail', {
        absent: toNumber(slip.absentDays),
        late: toNumber(slip.lateCount),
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
