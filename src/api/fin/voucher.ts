/*
 * Reads and writes accounting vouchers and moves them through their states. The list answers
 * heads, and reading a single voucher adds its entries, credit total and times. The payload for
 * writing is smaller: it has no number, totals, status or names. The state changes share one call,
 * whose action becomes part of the path, while a reversal has its own call because it needs a date
 * and yields another voucher. Documents such as settlements refer to their voucher by extending
 * the link type.
 */
import { apiClient, idPath, type PageQuery, type PageResult } from '@/api/client'
import type { VoucherSourceType, VoucherStatus } from '@/enums'
import type { Period } from '@/utils/fin/period'

export interface AuxIds {
  deptId?: number | null
  customerId?: number | null
  supplierId?: number | null
  projectId?: number | null
  materialId?: number | null
}

/**
 * Mirrors AuxIds field by field, so a further dimension needs an entry in both.
 */
export interface AuxNames {
  deptName?: string | null
  customerName?: string | null
  supplierName?: string | null
  projectName?: string | null
  materialName?: string | null
}

/**
 * A movement of 100 takes two entries, one with debit 100 and credit 0, the other with 0 and 100.
 * In its reversal the first becomes -100 and 0.
 */
export interface VoucherEntryPayload extends AuxIds {
  summary: string
  accountId: number
  /** One of debit and credit is 0; a reversal's amounts are negative. */
  debit: number
  credit: number
}

export interface VoucherEntry extends VoucherEntryPayload, AuxNames {
  id: number
  accountCode: string
  accountName: string
}

/** A voucher as the list shows it. */
export interface VoucherHead {
  id: number
  voucherNo: string
  voucherDate: string
  period: Period
  summary?: string | null
  totalDebit: number
  status: VoucherStatus
  sourceType: VoucherSourceType
  sourceNo?: string | null
  /** 1 once a reversal of it exists. */
  reversed?: number | null
  /** On a reversal: the voucher that it reverses. */
  reversalOf?: number | null
  createByName?: string | null
  auditByName?: string | null
  postByName?: string | null
}

export interface Voucher extends VoucherHead {
  attachmentCount?: number | null
  totalCredit: number
  entries: VoucherEntry[]
  createTime?: string | null
  auditTime?: string | null
  postTime?: string | null
}

/** How a document points to its voucher; empty while it has none. */
export interface VoucherLink {
  voucherId?: number | null
  voucherNo?: string | null
  voucherStatus?: VoucherStatus | null
}

export interface VoucherPayload {
  voucherDate: string
  attachmentCount: number
  entries: VoucherEntryPayload[]
}

export interface VoucherQuery extends PageQuery {
  period?: Period | null
  status?: VoucherStatus
  sourceType?: VoucherSourceType
  keyword?: string
  accountId?: number | null
}

/**
 * The words go into the URL as they stand, so renaming one changes the route that is called.
 */
export type VoucherAction = 'submit' | 'audit' | 'unaudit' | 'post' | 'unpost'

export const listVouchers = (query: VoucherQuery) =>
  apiClient.get<PageResult<VoucherHead>>('/fin/voucher', { params: query })

export const getVoucher = (id: number) => apiClient.get<Voucher>(`/fin/voucher/${id}`)

/** Answers the new voucher's id. */
export const createVoucher = (body: VoucherPayload) => apiClient.post<number>('/fin/voucher', body)

export const updateVoucher = (id: number, body: VoucherPayload) => apiClient.put(`/fin/voucher/${id}`, body)

export const deleteVouchers = (ids: number | number[]) => apiClient.delete(`/fin/voucher/${idPath(ids)}`)

/**
 * One request covers a single voucher or several, since idPath takes either form.
 */
export const runVoucherAction = (action: VoucherAction, ids: number | number[]) =>
  apiClient.post(`/fin/voucher/${action}/${idPath(ids)}`)

/** Answers the id of the reversal. */
export const reverseVoucher = (id: number, date: string) =>
  apiClient.post<number>(`/fin/voucher/${id}/reverse`, undefined, { params: { date } })
