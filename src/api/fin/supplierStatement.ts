/*
 * Creates, sends and deletes statements that gather a supplier's bills over a range of dates. A
 * new statement is described by supplier, dates and remark alone; its number, amount and bill
 * count come back on the record. Creation answers an id, which then serves to read the statement
 * with its lines, to send it or to delete it.
 */
import { apiClient, type PageQuery, type PageResult } from '@/api/client'
import type { StatementStatus } from '@/enums'
import type { Bill } from './bill'

export interface SupplierStatementPayload {
  supplierId: number
  beginDate: string
  endDate: string
  remark: string | null
}

export interface SupplierStatement extends SupplierStatementPayload {
  id: number
  statementNo: string
  supplierCode: string
  supplierName: string
  amount: number
  billCount: number
  status: StatementStatus
  /** From here on, what the supplier has entered in the portal. */
  supplierRemark?: string | null
  confirmTime?: string | null
  invoiceNo?: string | null
  invoiceAmount?: number | null
  invoiceDate?: string | null
}

/**
 * Tied to Bill through Pick, so renaming one of these fields there breaks the build here. The id
 * is the bill's, not the statement's.
 */
export type StatementLine = Pick<
  Bill,
  'id' | 'billDate' | 'billNo' | 'sourceType' | 'sourceNo' | 'amount' | 'taxAmount'
>

/**
 * The list answers statements without lines, so showing the bills takes a read of the single
 * statement.
 */
export interface SupplierStatementDetail extends SupplierStatement {
  lines: StatementLine[]
}

export interface SupplierStatementQuery extends PageQuery {
  status?: StatementStatus
  supplierId?: number | null
  keyword?: string
}

export const listSupplierStatements = (query: SupplierStatementQuery) =>
  apiClient.get<PageResult<SupplierStatement>>('/fin/statement', { params: query })

export const getSupplierStatement = (id: number) =>
  apiClient.get<SupplierStatementDetail>(`/fin/statement/${id}`)

/** Answers the new statement's id. */
export const createSupplierStatement = (body: SupplierStatementPayload) =>
  apiClient.post<number>('/fin/statement', body)

export const sendSupplierStatement = (id: number) => apiClient.post(`/fin/statement/${id}/send`)

export const deleteSupplierStatement = (id: number) => apiClient.delete(`/fin/statement/${id}`)
