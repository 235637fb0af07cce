/*
 * Checks the shared currency list, the symbols and labels drawn from it, and the exchange rate
 * lookup, all against a mocked API. The list and its cache are module state that outlasts a single
 * test, so the order matters: the first test needs the list still empty, and the second relies on
 * the answer that the first one loaded.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { getCurrencyRate, listCurrencies, type CurrencyRecord } from '@/api/fin/currency'
import {
  formatForeignAmount,
  getCurrencySymbol,
  getExchangeRate,
  isForeignCurrency,
  toCurrencyOptions,
  useCurrencies,
} from './useCurrencies'

vi.mock('@/api/fin/currency')
const list = vi.mocked(listCurrencies)
const rateOf = vi.mocked(getCurrencyRate)

beforeEach(() => void vi.clearAllMocks())

const usd: CurrencyRecord = { code: 'USD', name: '美元', symbol: 'US$', status: 1 }

it('knows symbols before and after the list is there', async () => {
  expect(['USD', undefined, '', 'THB'].map(getCurrencySymbol)).toEqual(['$', '¥', '¥', 'THB '])
  list.mockResolvedValue([usd])
  const currencies = useCurrencies()
  expect(currencies.value).toEqual([])
  await vi.waitFor(() => expect(currencies.value).toEqual([usd]))
  expect(['USD', 'EUR'].map(getCurrencySymbol)).toEqual(['US$', '€'])
})

it('shares one request until a forced one, whose answer lasts', async () => {
  useCurrencies()
  // The first test's answer is still within its 60,000 ms lifetime, so an unforced call is served
  // from the cache.
  expect(list).not.toHaveBeenCalled()
  list.mockResolvedValue([{ ...usd, symbol: '$$' }])
  const currencies = useCurrencies(true)
  await vi.waitFor(() => expect(currencies.value[0]?.symbol).toBe('$$'))
  useCurrencies()
  await Promise.resolve()
  expect(currencies.value[0]?.symbol).toBe('$$')
  expect(list).toHaveBeenCalledTimes(1)
})

it('keeps the list when a load fails or an older answer comes late', async () => {
  let answerLate!: (records: CurrencyRecord[]) => void
  // Three requests in turn: the first hangs, the second brings usd, the third fails. When the
  // first answers at last with an empty list, its number is lower than the one shown, so it is
  // dropped.
  list.mockReturnValueOnce(new Promise((resolve) => (answerLate = resolve)))
  list.mockResolvedValueOnce([usd]).mockRejectedValueOnce(new Error('offline'))
  const currencies = useCurrencies(true)
  useCurrencies(true)
  await vi.waitFor(() => expect(currencies.value).toEqual([usd]))
  answerLate([])
  useCurrencies(true)
  // A timer turn lets the late answer and the failure run through their promise callbacks; without
  // it the check could pass before either had a chance to change the list.
  await new Promise((resolve) => setTimeout(resolve))
  expect(currencies.value).toEqual([usd])
})

it('shows foreign amounts in one line', () => {
  expect(formatForeignAmount('USD', 1234.5, 7.1)).toBe('USD 1,234.50 @7.1')
  expect(formatForeignAmount('USD', '8', '7.100000')).toBe('USD 8.00 @7.1')
  // A rate of 0 is still shown, as only null, undefined and '' leave it out.
  expect(formatForeignAmount('USD', null, 0)).toBe('USD - @0')
  expect(formatForeignAmount('USD', 1)).toBe('USD 1.00')
})

it('offers the enabled currencies', () => {
  const unnamed = { code: 'THB', name: '', status: 1 }
  expect(toCurrencyOptions([usd, { ...usd, code: 'EUR', status: 0 }, unnamed])).toEqual([
    { value: 'USD', label: 'USD 美元' },
    { value: 'THB', label: 'THB' },
  ])
})

it('asks for a rate only when there can be one', async () => {
  expect(['', undefined, 'CNY', 'USD'].map(isForeignCurrency)).toEqual([false, false, false, true])
  expect(await getExchangeRate('CNY', '2024-05-01')).toBe(1)
  expect(await getExchangeRate('', undefined)).toBe(1)
  // A foreign currency without a date gives null before any request is made.
  expect(await getExchangeRate('USD', '')).toBeNull()
  expect(rateOf).not.toHaveBeenCalled()

  rateOf.mockResolvedValueOnce('7.1').mockResolvedValueOnce(null).mockRejectedValueOnce(new Error('offline'))
  const rates = [await getExchangeRate('USD', '2024-05-01'), await getExchangeRate('USD', '2024-05-01')]
  expect([...rates, await getExchangeRate('USD', '2024-05-01')]).toEqual([7.1, null, null])
})
