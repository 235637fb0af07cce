import { apiClient, idPath, type PageQuery, type PageResult } from '@/api/client'

export interface TaxDeductionPayload {
  employeeId: number | null
  type: string | null
  monthlyAmount: number | null
  /** YYYYMM. */
  startPeriod: number | null
  /** Null while no end is in sight. */
  endPeriod: number | null
  remark: string | null
}

export interface TaxDeduction extends TaxDeductionPayload {
  id: number
  employeeName: string
  empNo: string
  deptName: string | null
}

export interface TaxDeductionQuery {
  keyword?: string
  type?: string
}

export const listTaxDeductions = (params: TaxDeductionQuery & PageQuery) =>
  apiClient.get<PageResult<TaxDeduction>>('/hr/tax-deduction', { params })

export const createTaxDeduction = (body: TaxDeductionPayload) =>
  apiClient.post<number>('/hr/tax-deduction', body)

export const updateTaxDeduction = (id: number, body: TaxDeductionPayload) =>
  apiClient.put(`/hr/tax-deduction/${id}`, body)

export const deleteTaxDeductions = (ids: number | number[]) =>
  apiClient.delete(`/hr/tax-deduction/${idPath(ids)}`)
