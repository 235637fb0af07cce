/*
 * Mounts the exchange rate field in a checked form and changes currency, date and rate the way a
 * document page would. The tests settle which rate wins: one on file, a stored one, a typed one or
 * one that arrives late. `openForm` returns the form with helpers that wait for pending updates
 * before they read the rate. Deferred promises decide the order in which requests are answered.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import { h, reactive, shallowRef } from 'vue'
import { getCurrencyRate } from '@/api/fin/currency'
import Form from '@/components/form/CheckedForm'
import { deferred } from '@/composables/testing'
import { message } from '@/ui'
import ExchangeRateField from './ExchangeRateField.vue'

vi.mock('@/api/fin/currency')
vi.mock('@/ui')

/**
 * Keyed by currency and date; whatever isn't listed is answered with null, as having no rate.
 */
const ON_FILE: Record<string, number> = { 'USD 2026-03-01': 7.1, 'USD 2026-04-01': 7.2 }

beforeEach(() => {
  // The reset also removes implementations and unused one-time answers, so the default answer has
  // to be set again for each test.
  vi.resetAllMocks()
  vi.mocked(getCurrencyRate).mockImplementation(
    async (currency, date) => ON_FILE[`${currency} ${date}`] ?? null,
  )
})

async function openForm(values: object = {}) {
  const form = reactive({
    currency: 'USD',
    date: '2026-03-01',
    exchangeRate: null as number | null,
    ...values,
  })
  const formRef = shallowRef<{ validate: () => Promise<unknown> }>()
  const field = () =>
    h(ExchangeRateField, {
      value: form.exchangeRate,
      currency: form.currency,
      date: form.date,
      'onUpdate:value': (rate) => (form.exchangeRate = rate),
    })
  const wrapper = mount(() => h(Form, { ref: formRef, model: form }, field))
  await flushPromises()
  return {
    form,
    // Called with an empty object it changes nothing and just reads the rate once pending updates
    // are through.
    async change(changes: Partial<typeof form>) {
      Object.assign(form, changes)
      await flushPromises()
      return form.exchangeRate
    },
    type: (text: string) => wrapper.get('input').setValue(text),
    // A failed validation rejects, which is turned into false here. While a rate is still awaited
    // the promise may stay open.
    isValid: () =>
      formRef.value!.validate().then(
        () => true,
        () => false,
      ),
  }
}

test.each([{ currency: 'EUR' }, { date: '2020-01-01' }])(
  'clears the rate, warns and stops the save when none is on file for %o',
  async (changes) => {
    const { form, change, isValid } = await openForm()
    // The form opened without a rate, so this one was fetched; that is what allows the field to
    // clear it again.
    expect(form.exchangeRate).toBe(7.1)
    expect(await change(changes)).toBeNull()
    expect(message.warning).toHaveBeenCalledOnce()
    expect(await isValid()).toBe(false)
  },
)

test('keeps the rate of a stored document until its date changes', async () => {
  const { change } = await openForm({ currency: 'CNY', exchangeRate: 1 })
  // Currency and rate arrive together, as when a stored document is loaded into an open form. The
  // 6.9 must not give way to the 7.1 on file.
  expect(await change({ currency: 'USD', exchangeRate: 6.9 })).toBe(6.9)
  expect(await change({ date: '2026-04-01' })).toBe(7.2)
  expect(await change({ currency: 'CNY' })).toBeNull()
})

test('a typed rate outlasts a late answer and a date without a rate, but 0 is none', async () => {
  const late = deferred<number>()
  // Only the first request, made on opening, is held back; later ones are answered from `ON_FILE`.
  vi.mocked(getCurrencyRate).mockReturnValueOnce(late.promise)
  const { change, type, isValid } = await openForm()
  await type('7.05')
  late.resolve(7.1)
  expect(await change({})).toBe(7.05)
  // A fetched rate would be cleared for this date, but a typed one stays.
  expect(await change({ date: '2020-01-01' })).toBe(7.05)
  await type('0')
  expect(await isValid()).toBe(false)
})

test('a save waits for the rate of the newest date', async () => {
  // The first promise belongs to the date in March, the second to the one in April, and they are
  // answered in reverse order.
  const [earlier, newest] = [deferred<number>(), deferred<number>()]
  vi.mocked(getCurrencyRate).mockReturnValueOnce(earlier.promise).mockReturnValueOnce(newest.promise)
  const { change, isValid } = await openForm()
  await change({ date: '2026-04-01' })
  // Not awaited yet, since the validation can't finish before the newest rate is resolved below.
  const checked = isValid()
  newest.resolve(7.2)
  expect(await checked).toBe(true)
  // The answer for the former date comes last and must not replace 7.2.
  earlier.resolve(7.1)
  expect(await change({})).toBe(7.2)
})
