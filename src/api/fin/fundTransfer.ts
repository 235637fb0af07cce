/*
 * Lists, creates and deletes transfers of money between two of the company's accounts. The payload
 * names the accounts by id, and the stored record adds their names and the link to a voucher.
 * There is no update call here, so a correction means deleting the transfer and creating it anew.
 */
import { apiClient, idPath, type PageQuery, type PageResult } from '@/api/client'
import type { VoucherLink } from './voucher'

export interface FundTransferPayload {
  transferDate: string
  fromAccountId: number
  toAccountId: number
  amount: number
  /**
   * Required by the type, so send 0 when there is none.
   */
  fee: number
  remark?: string | null
}

export interface FundTransfer extends FundTransferPayload, VoucherLink {
  id: number
  transferNo: string
  fromAccountName: string
  toAccountName: string
  createByName?: string | null
}

export interface FundTransferQuery extends PageQuery {
  keyword?: string
  begin?: string
  end?: string
}

export const listFundTransfers = (query: FundTransferQuery) =>
  apiClient.get<PageResult<FundTransfer>>('/fin/fund-transfer', { params: query })

export const createFundTransfer = (body: FundTransferPayload) => apiClient.post('/fin/fund-transfer', body)

export const deleteFundTransfers = (ids: number | number[]) =>
  apiClient.delete(`/fin/fund-transfer/${idPath(ids)}`)
