/*
 * Checks that the amounts of a payroll item reach the payslip under the right labels, with
 * printing mocked so that the document handed over can be read.
 */
import { expect, test, vi } from 'vitest'
import type { PayrollItem } from '@/api/hr/payroll'
import { printDocuments } from '@/composables/print/printDocuments'
import { printPayslips } from './printPayslips'

vi.mock('@/composables/print/printDocuments')

test('a payslip shows each amount under its own name', async () => {
  // The amounts run from 1 to 15 without repeats, so two swapped fields cannot go unnoticed.
  const item = {
    baseSalary: 1,
    allowance: 2,
    overtimePay: 3,
    pieceWage: 4,
    commission: 5,
    perfBonus: 6,
    otherBonus: 7,
    attendanceDeduct: 8,
    grossPay: 9,
    socialPersonal: 10,
    housingPersonal: 11,
    specialDeduct: 12,
    incomeTax: 13,
    otherDeduct: 14,
    netPay: 15,
  } as PayrollItem
  await printPayslips({ period: 202610, items: [item] })
  const [slips] = vi.mocked(printDocuments).mock.calls[0]!
  // Wrapping and flattening accepts a single document as well as a list. The label and value are
  // kept, and the rest of each field is dropped.
  const fields = [slips].flat()[0]!.fields!.map(([label, value]) => [label, value])
  // Compares the listed labels alone; other fields, such as the employee's name, may be present.
  expect(Object.fromEntries(fields)).toMatchObject({
    基本工资: '1.00',
    津贴补贴: '2.00',
    加班费: '3.00',
    计件工资: '4.00',
    销售提成: '5.00',
    绩效奖金: '6.00',
    其他奖金: '7.00',
    考勤扣款: '8.00',
    应发工资: '9.00',
    个人社保: '10.00',
    个人公积金: '11.00',
    专项附加扣除: '12.00',
    个税: '13.00',
    其他扣款: '14.00',
    实发工资: '15.00',
  })
})
