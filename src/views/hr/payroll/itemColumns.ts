/*
 * Describes the columns of the payroll table, how their amounts are drawn and which of them are
 * totalled. Most amounts go through summed, which adds a total to a plain money column and lets
 * single columns override parts of it; the small render functions supply these overrides. The text
 * for the days is exported so that other output can show it in the same form.
 */
import { Tooltip } from 'antdv-next'
import { h } from 'vue'
import type { PayrollItem } from '@/api/hr/payroll'
import DictTag from '@/components/common/DictTag.vue'
import { employeeLine } from '@/components/hr/listCells'
import { moneyColumn } from '@/components/table/moneyColumns'
import type { TableColumn } from '@/composables/useTable'
import { translate } from '@/utils/i18n'
import { formatMoney, sumBy, toNumber } from '@/utils/number'

type Column = TableColumn<PayrollItem>

/**
 * The days due come first, then the days of the month: 21 and 31 give "21 / 31".
 */
export const daysText = ({ shouldDays, monthDays }: PayrollItem) =>
  `${toNumber(shouldDays)} / ${toNumber(monthDays)}`

/**
 * The extras are spread last and so win: perfBonus passes the width 130, which replaces the
 * default of 116. The total adds up the raw field, whatever the render function shows.
 */
const summed = (field: keyof PayrollItem, title: string, more?: Column): Column => ({
  ...moneyColumn(translate(title), field, 116),
  total: (rows) => formatMoney(sumBy(rows, field)),
  ...more,
})

const bold = (amount: number) => h('strong', formatMoney(amount))
/**
 * The test is on the converted number, since an amount held as text, such as "0.00", would be
 * truthy by itself.
 */
const mutedZero = (amount: number) =>
  toNumber(amount)
    ? formatMoney(amount)
    : h('span', { style: 'color: var(--ant-color-text-tertiary)' }, '0.00')

/**
 * The dash depends on the grade, not on the amount.
 */
const gradedBonus = (amount: number, { perfGrade }: PayrollItem) =>
  perfGrade ? [h(DictTag, { type: 'hr_perf_grade', value: perfGrade }), ` ${formatMoney(amount)}`] : '-'

function explainedDeduction(amount: number, item: PayrollItem) {
  // Without a deduction there is nothing to explain, so the tooltip is left out.
  if (!toNumber(amount)) return mutedZero(amount)
  // The short names are the placeholders of the translated text; renaming one means changing the
  // translations too.
  const { absentDays: absent, lateCount: late, personalHours: personal, sickHours: sick } = item
  const title = translate('hr.payroll.deductTip', { absent, late, personal, sick })
  // The amount is stored as a positive number and gets its minus here: 8 is shown as -8.00. The
  // tabindex lets the span take focus, so the tooltip also opens from the keyboard.
  return h(Tooltip, { title, trigger: ['hover', 'focus'] }, () =>
    h('span', { class: 'qty-negative', tabindex: 0 }, `-${formatMoney(amount)}`),
  )
}

/**
 * Name and net pay are fixed on the left and stay in view while the other amounts scroll. The
 * columns cumTaxable and cumTax use moneyColumn directly and so get no total here.
 */
export const itemColumns: Column[] = [
  {
    title: translate('hr.payroll.col.employee'),
    dataIndex: 'employeeName',
    width: 150,
    fixed: 'left',
    below: employeeLine,
  },
  summed('netPay', 'hr.payroll.col.netPay', { render: bold, fixed: 'left' }),
  { title: translate('hr.payroll.col.days'), key: 'days', width: 110, render: (_, item) => daysText(item) },
  summed('baseSalary', 'hr.payroll.col.baseSalary'),
  summed('allowance', 'hr.payroll.col.allowance'),
  summed('overtimePay', 'hr.payroll.col.overtime', {
    render: mutedZero,
    // The hours appear only beside a payment that is not zero; otherwise the result is false and
    // not a text.
    below: ({ overtimePay, overtimeHours }) =>
      toNumber(overtimePay) !== 0 && translate('hr.payroll.hoursN', { n: overtimeHours }),
  }),
  summed('pieceWage', 'hr.payroll.col.pieceWage'),
  summed('commission', 'hr.payroll.col.commission'),
  summed('perfBonus', 'hr.payroll.col.perf', { width: 130, render: gradedBonus }),
  summed('otherBonus', 'hr.payroll.otherBonus'),
  summed('attendanceDeduct', 'hr.payroll.col.deduct', { render: explainedDeduction }),
  summed('grossPay', 'hr.payroll.col.grossPay', { render: bold }),
  summed('socialPersonal', 'hr.payroll.col.socialPersonal'),
  summed('housingPersonal', 'hr.payroll.col.housingPersonal'),
  summed('specialDeduct', 'hr.payroll.col.specialDeduct'),
  summed('incomeTax', 'hr.payroll.col.incomeTax'),
  summed('otherDeduct', 'hr.payroll.otherDeduct'),
  summed('socialCompany', 'hr.payroll.col.socialCompany'),
  summed('housingCompany', 'hr.payroll.col.housingCompany'),
  moneyColumn(translate('hr.payroll.col.cumTaxable'), 'cumTaxable', 140),
  moneyColumn(translate('hr.payroll.col.cumTax'), 'cumTax', 120),
  { title: translate('common.field.remark'), dataIndex: 'remark', width: 160, ellipsis: true },
]
