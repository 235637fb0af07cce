/*
 * Checks what a claim form sends as its items and which loans it offers.
 */
import { expect, it } from 'vitest'
import type { EmployeeLoan } from '@/api/fin/loan'
import { loanOptions, toItems, toLine } from './claimFields'

it('drops blank lines and sends half-filled ones as they are, without ids or keys', () => {
  // The first line is blank and disappears; the second has an amount, so it stays, with its empty
  // texts as null.
  const lines = [toLine(), toLine({ id: 4, amount: 12, expenseDate: '', remark: '', aiText: '车票' })]
  expect(toItems(lines)).toEqual([{ expenseDate: null, projectId: null, amount: 12, remark: null }])
})

it("offers what is outstanding, after the claim's own loan that no longer is", () => {
  // 1000 - 333.33 leaves 666.67. LN2 is not among the loans passed in, yet comes first.
  const loan = { id: 1, loanNo: 'LN1', loanDate: '2026-01-05', amount: 1000, repaidAmount: 333.33 }
  const labels = loanOptions([loan as EmployeeLoan], { loanId: 2, loanNo: 'LN2' }).map(({ label }) => label)
  expect(labels).toEqual(['LN2', expect.stringContaining('666.67')])
})
