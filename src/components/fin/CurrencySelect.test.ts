/*
 * Runs `changeCurrency` on reactive documents, once through the mounted select and once directly,
 * and compares the prices afterwards. The user's answer is played by a spy on `modal.confirm` that
 * calls the callback for converting, keeping or cancelling. The rates are mocked, so each expected
 * price can be worked out by hand.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { h, reactive } from 'vue'
import { getCurrencyRate, listCurrencies } from '@/api/fin/currency'
import { changeCurrency } from '@/composables/fin/changeCurrency'
import { deferred } from '@/composables/testing'
import { modal } from '@/ui'
import CurrencySelect from './CurrencySelect.vue'

vi.mock('@/api/fin/currency')

test.each([
  ['converts them at its own rate', 'convert', { currency: 'USD', price: 80, typed: 11 }],
  ['keeps the numbers', 'keep', { currency: 'USD', price: 70, typed: 11 }],
  ['thinks better of it', 'cancel', { currency: 'EUR', price: 70, typed: 11, exchangeRate: 8 }],
])('a document with amounts gets another currency, and its user %s', async (_, answer, expected) => {
  vi.mocked(listCurrencies).mockResolvedValue([])
  // The rates are held back so that the test can look at the document, and type into it, while the
  // change is still waiting.
  const rates = deferred<void>()
  vi.mocked(getCurrencyRate).mockImplementation(async (code) => {
    await rates.promise
    // Euros have no rate here, so the conversion depends on the document's own 8: 70 * 8 / 7 = 80.
    return code === 'USD' ? 7 : null
  })
  vi.spyOn(modal, 'confirm').mockImplementation(({ onOk, onCancel, other }) => {
    const answers = { convert: onOk, keep: other!.onClick, cancel: onCancel }
    return answers[answer as keyof typeof answers]!() as never
  })
  const items = [{ price: 70 }, { price: 9 }]
  const document = reactive({ currency: 'EUR', exchangeRate: 8 as number | null, items })
  const change = (to: string) => changeCurrency(document, to, '2026-01-01')
  const select = mount(() => h(CurrencySelect, { value: document.currency, change })).getComponent({
    name: 'ASelect',
  })
  select.vm.$emit('update:value', 'USD')
  // The rate is emptied after the change has begun. Both the 80 and the 8 that returns on
  // cancelling need the rate as it was at the start.
  document.exchangeRate = null
  await flushPromises()
  expect([document.currency, select.props('disabled')]).toEqual(['USD', true])
  // Typed while the rates are awaited, this 11 must survive all three answers. Converting the old
  // 9 would overwrite it.
  document.items[1]!.price = 11
  rates.resolve()
  await flushPromises()
  expect(select.props('disabled')).toBe(false)
  const { currency, exchangeRate } = document
  const [price, typed] = document.items.map((line) => line.price)
  // Only the cancelled case expects a rate of its own; the others expect it to stay empty.
  expect({ currency, exchangeRate, price, typed }).toEqual({ exchangeRate: null, ...expected })
})

test('an amount that is converted back is what it was, unless something was typed over it', async () => {
  vi.mocked(listCurrencies).mockResolvedValue([])
  vi.mocked(getCurrencyRate).mockImplementation(async (code) => ({ USD: 7.1, EUR: 7.7 })[code] ?? null)
  const confirm = vi.spyOn(modal, 'confirm')
  confirm.mockImplementation(({ onOk }) => onOk!() as never)
  const items = [{ price: 100 }, { price: 100 }]
  const document = reactive({ currency: 'CNY', items })
  const change = (to: string) => changeCurrency(document, to, '2026-01-01')
  const prices = () => document.items.map(({ price }) => price)

  await change('USD')
  // Typing over the converted price cuts it off from its 100 yuan. From here it counts as 20
  // dollars: 20 * 7.1 / 7.7 = 18.4416 euros, and 20 * 7.1 = 142 yuan.
  document.items[1]!.price = 20
  await change('EUR')
  expect(prices()).toEqual([12.987, 18.4416])
  await change('CNY')
  expect(prices()).toEqual([100, 142])

  await change('USD')
  // Keeping the numbers gives them a new meaning: 14.0845 dollars become 14.0845 euros, so the way
  // back yields 14.0845 * 7.7 = 108.4507 and not the former 100.
  confirm.mockImplementation(({ other }) => other!.onClick() as never)
  await change('EUR')
  confirm.mockImplementation(({ onOk }) => onOk!() as never)
  await change('CNY')
  expect(prices(), 'it was meant in euros').toEqual([108.4507, 154])

  document.items[0]!.price = 100
  await change('USD')
  // A typed rate replaces that of the day for the next conversion: 14.0845 * 7.2 / 7.7 = 13.1699.
  Object.assign(document, { exchangeRate: 7.2 })
  await change('EUR')
  expect(prices()[0], 'by the typed rate').toBe(13.1699)
  // With the typed rate gone, converting 13.1699 euros anew at 7.7 would end near 101.41 yuan.
  // Only going back to the earlier amount gives 100.
  Object.assign(document, { exchangeRate: null })
  await change('USD')
  await change('CNY')
  expect(prices()[0], 'by the rate of the day').toBeCloseTo(100, 3)
})
