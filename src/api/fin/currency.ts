import { apiClient } from '@/api/client'
import type { ArApKind } from '@/enums'
import type { Period } from '@/utils/fin/period'

export interface CurrencyRecord {
  code: string
  name: string
  symbol?: string | null
  sort?: number | null
  /** 0 = disabled. */
  status: number
  isBase?: boolean | number
}

export type CurrencyPayload = Omit<CurrencyRecord, 'isBase'>

/** What a record in a foreign currency carries beside its amount in the base currency. */
export interface ForeignAmount {
  currency?: string | null
  exchangeRate?: number | null
  amountFc?: number | null
}

export interface ExchangeRate {
  id: number
  currency: string
  period: Period
  rate: number
}

export interface RevaluationLine {
  currency: string
  kind: ArApKind
  rate: number
  remainingFc: number
  bookBase: number
  newBase: number
  /** A gain is positive, a loss negative. */
  diff: number
}

export interface RevaluationResult {
  /** Absent when no difference arose. */
  voucherId?: number | null
  reverseVoucherId?: number | null
  lines: RevaluationLine[]
}

export const listCurrencies = () => apiClient.get<CurrencyRecord[] | null>('/fin/currency')

export const saveCurrency = (body: CurrencyPayload) => apiClient.put('/fin/currency', body)

export const listCurrencyRates = (query: { period?: Period; currency?: string }) =>
  apiClient.get<ExchangeRate[]>('/fin/currency/rate', { params: query })

/** Base-currency units for one unit of the currency on that day; null when no rate is kept. */
export const getCurrencyRate = (currency: string, date: string) =>
  apiClient.get<number | string | null>('/fin/currency/rate/of', { params: { currency, date } })

export const saveCurrencyRate = (body: Omit<ExchangeRate, 'id'>) => apiClient.put('/fin/currency/rate', body)

export const revalueCurrency = (period: Period) =>
  apiClient.post<RevaluationResult>(`/fin/currency/revalue/${period}`)
