import { apiClient, idPath, type PageQuery, type PageResult } from '@/api/client'
import type { ArApKind, OffsetStatus } from '@/enums'
import type { VoucherLink } from './voucher'

export interface OffsetPayload {
  kind: ArApKind
  partnerId: number
  offsetDate: string
  handlerId: number | null
  /** Dictionary fin_offset_item */
  item: string
  amount: number
  beginDate: string | null
  endDate: string | null
  ticketNo: string | null
  /** The voucher's other side; null leaves it to the account rules. */
  accountId: number | null
  remark: string | null
}

/** A deduction without money: its review raises a red bill. */
export interface Offset extends OffsetPayload, VoucherLink {
  id: number
  offsetNo: string
  partnerCode: string
  partnerName: string
  handlerName?: string | null
  accountName?: string | null
  status: OffsetStatus
  billNo?: string | null
  /** How much of the red bill is settled; it may come with a minus sign. */
  billSettledAmount?: number | null
  createByName?: string | null
  createTime?: string | null
  reviewByName?: string | null
  reviewTime?: string | null
}

export interface OffsetQuery extends PageQuery {
  kind?: ArApKind
  partnerId?: number | null
  item?: string
  status?: OffsetStatus
  keyword?: string
}

export const listOffsets = (query: OffsetQuery) =>
  apiClient.get<PageResult<Offset>>('/fin/offset', { params: query })

export const getOffset = (id: number) => apiClient.get<Offset>(`/fin/offset/${id}`)

export const createOffset = (body: OffsetPayload) => apiClient.post('/fin/offset', body)

export const updateOffset = (id: number, body: OffsetPayload) => apiClient.put(`/fin/offset/${id}`, body)

export const reviewOffset = (id: number) => apiClient.post(`/fin/offset/${id}/review`)

export const cancelOffsetReview = (id: number) => apiClient.post(`/fin/offset/${id}/cancel-review`)

export const deleteOffsets = (ids: number | number[]) => apiClient.delete(`/fin/offset/${idPath(ids)}`)
