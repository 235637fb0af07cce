/*
 * Checks how a chosen opportunity fills a contract's name, quotation and amount, and how these
 * follow the exchange rate, the user's own input and a change of currency. `open` mounts the
 * sources and the rate field on one reactive form, and `choose` plays the user's choice. The tests
 * then change the form directly and wait a tick for the watchers.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { h, nextTick, reactive } from 'vue'
import { apiClient } from '@/api/client'
import ExchangeRateField from '@/components/fin/ExchangeRateField.vue'
import { modal } from '@/ui'
import { loadCustomerSources } from './contractSources'
import { chooseCurrency, emptyContract, type ContractFields } from './salesContract'
import SalesContractSources from './SalesContractSources.vue'

// Only the loading of the sources is replaced; the module's other exports stay real.
vi.mock(import('./contractSources'), async (original) => ({
  ...(await original()),
  loadCustomerSources: vi.fn<typeof loadCustomerSources>(),
}))

const opportunity = { id: 1, name: '展厅', amount: 700 }
/**
 * The approved quotation belongs to the opportunity and its total of 1400 goes before the
 * opportunity's own 700.
 */
const quotation = { id: 2, opportunityId: 1, totalAmount: 1400, status: 'APPROVED' }
const ofOpportunity = { name: '展厅', quotationId: 2 }

// Each row holds the form's start, what choosing the opportunity must give, and what must be left
// once it is taken back. At a rate of 7 the 1400 yuan become 200 dollars. A name and an amount
// that were there before stay through both steps.
it.each<[string, Partial<ContractFields>, Partial<ContractFields>, Partial<ContractFields>]>([
  [
    'all in yuan',
    {},
    { ...ofOpportunity, amount: 1400 },
    { name: undefined, quotationId: null, amount: null },
  ],
  ['dollars', { currency: 'USD', exchangeRate: 7 }, { amount: 200 }, { amount: null }],
  ['no amount without a rate', { currency: 'USD', exchangeRate: null }, { amount: null }, { amount: null }],
  [
    'only what nobody has typed',
    { name: '框架', amount: 5 },
    { quotationId: 2 },
    { name: '框架', amount: 5 },
  ],
])('an opportunity gives its contract %s, and takes that back', async (_, given, filled, cleared) => {
  const { form, choose } = await open(given)
  choose(1)
  expect(form).toMatchObject(filled)
  choose(null)
  expect(form).toMatchObject({ quotationId: null, ...cleared })
})

it('the amount waits for a rate, which is typed digit by digit, and stays once somebody has entered it', async () => {
  const { form, choose } = await open({ currency: 'USD', exchangeRate: null })
  choose(1)
  const typeRate = async (rate: number | null) => {
    form.exchangeRate = rate
    await nextTick()
    return form.amount
  }
  // The amount is worked out anew from 1400 each time, not from the last result: 1400 / 7.1 is
  // 197.18 after rounding. An emptied rate leaves that amount standing until 8 makes it 175.
  expect([await typeRate(7), await typeRate(7.1)]).toEqual([200, 197.18])
  expect([await typeRate(null), await typeRate(8)]).toEqual([197.18, 175])
  // 190 is not what the rate had given, so it counts as entered by hand and the next rate leaves
  // it alone.
  form.amount = 190
  expect(await typeRate(7.11)).toBe(190)
})

it.each([
  ['converted', 200, [100, 100]],
  ['kept', 1400, [700, 700]],
  ['cancelled', 1400, [700, 700]],
])(
  'in another currency, its amount and installments are %s as the user wants it',
  async (answer, ...amounts) => {
    const { form, choose } = await open({ contractType: 'FRAMEWORK' })
    choose(1)
    form.plans = [700, 700].map((amount) => ({ key: '', planDate: null, amount }))
    // Set only after `open`, which lets every request answer with an empty list. From here on the
    // answer is the rate: 1400 / 7 gives 200, and each installment of 700 becomes 100.
    vi.mocked(apiClient.get).mockResolvedValue(7)
    // Answers the question at once by calling the handler of the button that the row names.
    // Cancelling must leave the amounts as keeping them does.
    vi.spyOn(modal, 'confirm').mockImplementation(({ onOk, onCancel, other }) => {
      const answers = { converted: onOk, kept: other!.onClick, cancelled: onCancel }
      return answers[answer as keyof typeof answers]!() as never
    })
    await chooseCurrency(form, 'USD')
    await flushPromises()
    const now = () => [form.amount, form.plans.map((plan) => plan.amount)]
    expect(now()).toEqual(amounts)
    // Once the user has answered, a new rate must not touch the amounts again; following it would
    // give 175.
    form.exchangeRate = 8
    await nextTick()
    expect(now()).toEqual(amounts)
  },
)

async function open(given: Partial<ContractFields>) {
  vi.spyOn(apiClient, 'get').mockResolvedValue([])
  vi.mocked(loadCustomerSources).mockResolvedValue({
    opportunities: [opportunity],
    quotations: [quotation],
  } as never)
  const form = reactive<ContractFields>({ ...emptyContract(), customerId: 3, ...given })
  const fields = () => [
    h(SalesContractSources, { form }),
    h(ExchangeRateField, {
      manual: true,
      currency: form.currency,
      value: form.exchangeRate,
      'onUpdate:value': (rate) => (form.exchangeRate = rate),
    }),
  ]
  // The first select is the one for the opportunity; its event stands for the user's choice, with
  // null for clearing it.
  const [select] = mount(fields).findAllComponents({ name: 'RecordSelect' })
  await flushPromises()
  return { form, choose: (id: number | null) => select!.vm.$emit('update:value', id) }
}
