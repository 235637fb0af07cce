/*
 * Checks the money rules of a contract's form: whole cents, proposed installments, a change of
 * currency, what is sent, and when a stored amount gives way to the lines. `contract` lays the
 * fields of a case over an empty form, so a case names only what matters to it. The currency
 * requests are mocked, and a spy on `modal.confirm` answers the question about converting by
 * calling one of its callbacks.
 */
import { expect, it, vi } from 'vitest'
import type { SalesContract } from '@/api/crm/contract'
import { getCurrencyRate } from '@/api/fin/currency'
import { modal } from '@/ui'
import { mergeEdits } from '@/utils/mergeEdits'
import { round2 } from '@/utils/number'
import {
  chooseCurrency,
  contractAmount,
  emptyContract,
  fixedAmount,
  hasRest,
  nextInstallment,
  planTotal,
  toContractFields,
  toContractPayload,
  unplannedAmount,
  type ContractFields,
} from './salesContract'

vi.mock('@/api/fin/currency')

const contract = (fields: Partial<ContractFields>) => ({ ...emptyContract(), ...fields })
const plans = (...amounts: number[]) => amounts.map((amount) => ({ key: '', planDate: '2026-01-31', amount }))
const line = (qtyLimit: number, price: number) => ({ key: '', materialId: 1, qtyLimit, price, taxRate: 13 })

it('compares the installments with the amount in whole cents', () => {
  // In floating point 0.1 + 0.2 is slightly more than 0.3, so without rounding the difference
  // would not be 0 and the contract would not count as planned whole.
  expect(unplannedAmount(contract({ amount: 0.3, plans: plans(0.1, 0.2) }))).toBe(0)
  expect(unplannedAmount(contract({ amount: 0.3, plans: plans(0.1, 0.21) }))).toBe(-0.01)
})

it('proposes the rest a month after the last installment', () => {
  // A month after 31 January is cut to the last day of February, and 100 - 30 leaves 70.
  expect(nextInstallment(contract({ amount: 100, plans: plans(30) }))).toMatchObject({
    planDate: '2026-02-28',
    amount: 70,
  })
  // Without installments the date of signing is proposed. The empty amount counts as 0, so nothing
  // is left and the amount stays null, not 0.
  expect(nextInstallment(contract({ signDate: '2026-03-05' }))).toMatchObject({
    planDate: '2026-03-05',
    amount: null,
  })
})

it('keeps a contract planned whole in another currency', async () => {
  vi.mocked(getCurrencyRate).mockResolvedValue(7.0448)
  vi.spyOn(modal, 'confirm').mockImplementation(({ onOk }) => onOk?.() as never)
  // At a price of 100 the contract comes to 300 and each of four installments to 75. In dollars 75
  // is about 10.646, so four of them rounded to 10.65 make 42.60, while 300 is about 42.58. The
  // last one has to take up that difference.
  for (const price of [100, 333.34, 9_999.99, 12_345.67]) {
    const part = round2((price * 3) / 4)
    const form = contract({ items: [line(3, price)], plans: plans(part, part, part) })
    // The fourth installment takes what three rounded parts leave, so the contract is planned
    // whole, without which `chooseCurrency` would not touch the last one.
    form.plans.push(nextInstallment(form))
    await chooseCurrency(form, 'USD')
    expect([form.currency, unplannedAmount(form)]).toEqual(['USD', 0])
    expect(contractAmount(form)).toBeCloseTo((price * 3) / 7.0448, 2)
  }
})

it('leaves the installments alone when nothing was converted', async () => {
  const form = contract({ items: [line(3, 100)], plans: plans(300) })
  // The quantity falls while the rate is being fetched, after the contract was found to be planned
  // whole. The lines now come to 200, so settling the rest regardless of the outcome would cut the
  // installment from 300 to 200.
  vi.mocked(getCurrencyRate).mockImplementation(async () => {
    form.items[0]!.qtyLimit = 2
    return 7
  })
  vi.spyOn(modal, 'confirm').mockImplementation(({ onCancel }) => onCancel?.() as never)
  await chooseCurrency(form, 'USD')
  expect([form.currency, planTotal(form)]).toEqual(['CNY', 300])
})

it('rounds each line as the server does before it takes the discount off', () => {
  expect(fixedAmount(contract({ items: [line(1, 1.005), line(3, 0.335)], wholeDiscount: 0.5 }))).toBe(1.51)
})

it('sends nothing that the form hides', () => {
  // The currency stays the base currency, which is why 7.1 is sent as 1. The discount and the
  // quantity are dropped because of the contract type.
  const hidden = { exchangeRate: 7.1, wholeDiscount: 5, items: [line(3, 10)] }
  expect(toContractPayload(contract({ ...hidden, contractType: 'FRAMEWORK' }))).toMatchObject({
    exchangeRate: 1,
    wholeDiscount: 0,
    items: [{ qtyLimit: null }],
  })
})

it('keeps a stored amount until the lines change, and then follows those of a colleague too', () => {
  // The stored amount is a cent below the sum of the lines, such as 299.99 for 300, so a result
  // shows whether it was kept or calculated.
  const stored = (...prices: number[]) =>
    toContractFields({
      ...contract({ amount: prices.reduce((sum, price) => sum + price) - 0.01 }),
      items: prices.map((price, at) => ({ ...line(1, price), id: at + 1, materialId: at + 1 })),
    } as unknown as SalesContract)
  const [before, own, now] = [stored(100, 200), stored(100, 200), stored(100, 250)]
  expect(contractAmount(own)).toBe(299.99)

  // The lines now come to 150 + 200 = 350, which differs from the stored sum of 300, so the amount
  // follows them.
  own.items[0]!.price = 150
  expect(contractAmount(own)).toBe(350)
  // One price comes from each side, 150 from the user and 250 from the colleague, which makes 400.
  // Neither stored amount may survive the merge.
  const { value, both } = mergeEdits({ before, own, now })
  expect([contractAmount(value), both]).toEqual([400, []])
})

it.each([
  [100, 'COMPLETED', '100.00', false],
  [100, 'COMPLETED', '99.99', true],
  [100, 'CLOSED', '100.00', true],
  [0, 'COMPLETED', '100.00', true],
])('a framework of %d with a %s order of %s can be ordered from: %s', (amount, status, totalAmount, rest) => {
  // The line has no remaining quantity, which counts as unlimited, so the money alone decides. A
  // closed order uses up nothing, and an amount of 0 sets no limit.
  const framework = { contractType: 'FRAMEWORK', amount, items: [{ qtyLimit: null }] } as SalesContract
  expect(hasRest(framework, [{ status, totalAmount }] as never)).toBe(rest)
})
