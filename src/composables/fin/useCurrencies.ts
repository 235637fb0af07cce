import { shallowRef, type Ref } from 'vue'
import { getCurrencyRate, listCurrencies, type CurrencyRecord } from '@/api/fin/currency'
import { rowsOf } from '@/composables/listAnswer'
import { cache } from '@/utils/cache'
import { forgetFailedLoad, noteFailedLoad } from '@/utils/failedLoads'
import { joinWords } from '@/utils/format'
import { formatMoney, formatPrice, round2 } from '@/utils/number'

export const BASE_CURRENCY = 'CNY'

const BUILT_IN_SYMBOLS: Record<string, string> = {
  CNY: '¥',
  USD: '$',
  EUR: '€',
  GBP: '£',
  JPY: 'JP¥',
  HKD: 'HK$',
}

const KEY = 'fin-currencies'
const LIFETIME = 60_000

const currencies = shallowRef<CurrencyRecord[]>([])

let asked = 0
let shown = 0

/** The list that all pages share, at once; it fills when the answer arrives. */
export function useCurrencies(force = false): Readonly<Ref<CurrencyRecord[]>> {
  const request = ++asked
  const noteFailure = () => noteFailedLoad(currencies, async () => void useCurrencies())
  forgetFailedLoad(currencies)
  // A forced answer also replaces the cached one, or the next page would bring the old list back.
  cache(KEY, readCurrencies, force ? 0 : LIFETIME).then(
    (list) => {
      if (request < shown) return
      if (!list) return noteFailure()
      shown = request
      currencies.value = list
    },
    noteFailure, // the user has been told; the list stays as it was
  )
  return currencies
}

/** For the page that edits the list: all others show what it reads. */
export function renewCurrencies(): Promise<CurrencyRecord[] | null> {
  useCurrencies(true)
  return cache(KEY, readCurrencies, LIFETIME)
}

const readCurrencies = async () => rowsOf<CurrencyRecord>(await listCurrencies())

export function isForeignCurrency(code: string | null | undefined): code is string {
  return Boolean(code) && code !== BASE_CURRENCY
}

/** For an amount that leaves its document; null while the document has no rate. */
export function toYuan(
  amount: number,
  { currency, exchangeRate }: { currency?: string | null; exchangeRate?: number | string | null },
): number | null {
  if (!isForeignCurrency(currency)) return amount
  return Number(exchangeRate) ? round2(amount * Number(exchangeRate)) : null
}

/** For an amount that a document takes over; null while it has no rate. */
export function fromYuan(
  amount: number,
  { currency, exchangeRate }: Parameters<typeof toYuan>[1],
): number | null {
  if (!isForeignCurrency(currency)) return amount
  return Number(exchangeRate) ? round2(amount / Number(exchangeRate)) : null
}

export function getCurrencySymbol(code?: string | null): string {
  const wanted = code || BASE_CURRENCY
  const known = currencies.value.find((currency) => currency.code === wanted)
  return known?.symbol || BUILT_IN_SYMBOLS[wanted] || `${wanted} `
}

/** "¥1,234.50", "$1,234.50", or "-" for no amount. */
export function moneyWithSymbol(amount: unknown, currency?: string | null): string {
  const text = formatMoney(amount, '')
  return text ? getCurrencySymbol(currency) + text : '-'
}

/** "¥0.0093", or "-" for no price: unit prices have up to four decimals. */
export function priceWithSymbol(price: unknown, currency?: string | null): string {
  return price == null || price === '' ? '-' : getCurrencySymbol(currency) + formatPrice(price)
}

/** "USD 1,234.50 @7.1" */
export function formatForeignAmount(code: string, amount: unknown, rate?: number | string | null): string {
  const text = `${code} ${formatMoney(amount)}`
  return rate === null || rate === undefined || rate === '' ? text : `${text} @${Number(rate)}`
}

export function toCurrencyOptions(list: readonly CurrencyRecord[]) {
  return list
    .filter(({ status }) => status !== 0)
    .map(({ code, name }) => ({ value: code, label: joinWords(code, name) }))
}

/** 1 for the base currency; null when there is no rate, so that the page asks for one. */
export async function getExchangeRate(
  code: string | null | undefined,
  date: string | null | undefined,
): Promise<number | null> {
  if (!isForeignCurrency(code)) return 1
  if (!date) return null
  try {
    const rate = await getCurrencyRate(code, date)
    return rate === null || rate === undefined || rate === '' ? null : Number(rate)
  } catch {
    return null
  }
}
