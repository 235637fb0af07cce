import { apiClient } from '@/api/client'

export interface CurrencyRecord {
  code: string
  name: string
  symbol?: string | null
  sort?: number | null
  /** 0 = disabled. */
  status: number
  isBase?: boolean | number
}

export function listCurrencies() {
  return apiClient.get<CurrencyRecord[] | null>('/fin/currency')
}

/** Base-currency units for one unit of the currency on that day; null when no rate is kept. */
export function getCurrencyRate(currency: string, date: string) {
  return apiClient.get<number | string | null>('/fin/currency/rate/of', { params: { currency, date } })
}
