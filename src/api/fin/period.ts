/*
 * Lists accounting periods and runs the month-end steps on one of them: check, VAT transfer, close
 * and reopen. The period itself, not a record id, names the target in each path. The check just
 * answers a list of findings with their levels; closing is a separate request that sends no body,
 * so a caller that cares about the findings has to look at them first.
 */
import { apiClient, type PageQuery, type PageResult } from '@/api/client'
import type { CloseCheckLevel, PeriodStatus } from '@/enums'
import type { Period } from '@/utils/fin/period'

export interface PeriodRecord {
  period: Period
  status: PeriodStatus
  voucherCount: number
  unpostedCount: number
  closeByName?: string | null
  closeTime?: string | null
}

export interface CloseCheckItem {
  level: CloseCheckLevel
  name: string
  message?: string | null
}

/** In percent: city maintenance tax, education surcharge and local education surcharge. */
export interface SurchargeRates {
  cityRate: number
  eduRate: number
  localRate: number
}

export interface VatTransfer {
  output: number
  input: number
  payable: number
  surcharge: number
  /** Absent when there was nothing to transfer. */
  voucherId?: number | null
}

export interface PeriodQuery extends PageQuery {
  /** Open although the month is over. */
  due?: boolean
}

export const listPeriods = (query: PeriodQuery) =>
  apiClient.get<PageResult<PeriodRecord>>('/fin/period', { params: query })

export const checkPeriodClose = (period: Period) =>
  apiClient.get<CloseCheckItem[]>(`/fin/period/${period}/check`)

export const closePeriod = (period: Period) => apiClient.post(`/fin/period/${period}/close`)

export const reopenPeriod = (period: Period) => apiClient.post(`/fin/period/${period}/reopen`)

/**
 * All three rates go along with each transfer. They are percentages: 7 percent is sent as 7, not
 * as 0.07.
 */
export const transferPeriodVat = (period: Period, rates: SurchargeRates) =>
  apiClient.post<VatTransfer>(`/fin/period/${period}/vat`, rates)
