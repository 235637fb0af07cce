/*
 * Calls for a partner's advances: list, detail, creation, application to bills and deletion.
 * Amounts change currency on the way: createAdvance sends the amount in the advance's own currency
 * with a rate, while a loaded Advance gives it in the base currency. A loaded amount must
 * therefore not be fed back into the payload of a foreign advance.
 */
import { apiClient, type PageQuery, type PageResult } from '@/api/client'
import type { AdvanceKind, BillSourceType } from '@/enums'
import type { BillAllocation } from './bill'
import type { ForeignAmount } from './currency'
import type { VoucherLink } from './voucher'

export interface Advance extends ForeignAmount, VoucherLink {
  id: number
  advanceNo: string
  kind: AdvanceKind
  partnerId: number
  partnerName: string
  advanceDate: string
  accountId: number
  accountName: string
  /** Dictionary fin_settle_method */
  method: string
  /** In the base currency. */
  amount: number
  /**
   * With an amount of 1000 and 400 used, 600 is left to apply.
   */
  usedAmount: number
  usedFc?: number | null
  remark?: string | null
}

export interface AdvanceApplication {
  id: number
  billNo: string
  sourceType?: BillSourceType | null
  sourceNo?: string | null
  applyDate: string
  amount: number
  amountFc?: number | null
  voucherNo?: string | null
}

export interface AdvanceDetail extends Advance {
  applies: AdvanceApplication[]
}

/**
 * The amount is declared anew instead of picked, because the same name means another currency
 * here.
 */
export interface AdvancePayload extends Pick<
  Advance,
  'kind' | 'partnerId' | 'advanceDate' | 'accountId' | 'method' | 'remark'
> {
  /** In the advance's own currency. */
  amount: number
  currency: string
  /** Null in the base currency. */
  exchangeRate: number | null
}

export interface AdvanceQuery extends PageQuery {
  kind?: AdvanceKind
  partnerId?: number | null
  keyword?: string
  onlyOpen?: boolean
}

export const listAdvances = (query: AdvanceQuery) =>
  apiClient.get<PageResult<Advance>>('/fin/advance', { params: query })

export const getAdvance = (id: number) => apiClient.get<AdvanceDetail>(`/fin/advance/${id}`)

export const createAdvance = (body: AdvancePayload) => apiClient.post('/fin/advance', body)

/**
 * One date covers all the items, so bills applied on different dates need separate calls.
 */
export const applyAdvance = (id: number, body: { date: string; items: BillAllocation[] }) =>
  apiClient.post(`/fin/advance/${id}/apply`, body)

export const deleteAdvance = (id: number) => apiClient.delete(`/fin/advance/${id}`)
