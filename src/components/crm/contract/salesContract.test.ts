import { expect, it } from 'vitest'
import {
  emptyContract,
  fixedAmount,
  nextInstallment,
  toContractPayload,
  unplannedAmount,
  type ContractFields,
} from './salesContract'

const contract = (fields: Partial<ContractFields>) => ({ ...emptyContract(), ...fields })
const plans = (...amounts: number[]) => amounts.map((amount) => ({ key: '', planDate: '2026-01-31', amount }))
const line = (qtyLimit: number, price: number) => ({ key: '', materialId: 1, qtyLimit, price, taxRate: 13 })

it('compares the installments with the amount in whole cents', () => {
  expect(unplannedAmount(contract({ amount: 0.3, plans: plans(0.1, 0.2) }))).toBe(0)
  expect(unplannedAmount(contract({ amount: 0.3, plans: plans(0.1, 0.21) }))).toBe(-0.01)
})

it('proposes the rest a month after the last installment', () => {
  expect(nextInstallment(contract({ amount: 100, plans: plans(30) }))).toMatchObject({
    planDate: '2026-02-28',
    amount: 70,
  })
  expect(nextInstallment(contract({ signDate: '2026-03-05' }))).toMatchObject({
    planDate: '2026-03-05',
    amount: null,
  })
})

it('rounds each line as the server does before it takes the discount off', () => {
  expect(fixedAmount(contract({ items: [line(1, 1.005), line(3, 0.335)], wholeDiscount: 0.5 }))).toBe(1.51)
})

it('sends nothing that the form hides', () => {
  const hidden = { exchangeRate: 7.1, wholeDiscount: 5, items: [line(3, 10)] }
  expect(toContractPayload(contract({ ...hidden, contractType: 'FRAMEWORK' }))).toMatchObject({
    exchangeRate: 1,
    wholeDiscount: 0,
    items: [{ qtyLimit: null }],
  })
})
