/*
 * Takes a monthly payroll run from calculation to payment. A run is generated for a period, its
 * items may be adjusted, and it is then confirmed, accrued and paid through separate calls keyed
 * by the run's id. Types build on each other: an item contains its adjustments, a payslip extends
 * an item, and a full run extends the summary shown in lists.
 */
import { apiClient, type PageQuery, type PageResult } from '@/api/client'
import type { PayrollStatus } from '@/enums'

/**
 * The part of an item that can be set by hand; the item's other figures aren't in the payload of
 * `updatePayrollItem`.
 */
export interface PayrollAdjustment {
  otherBonus: number | null
  otherDeduct: number | null
  remark: string | null
}

export interface PayrollItem extends PayrollAdjustment {
  id: number
  employeeName: string
  empNo: string
  deptName: string | null
  /** The days that are paid, of the month's working days. */
  shouldDays: number
  monthDays: number
  baseSalary: number
  allowance: number
  overtimePay: number
  overtimeHours: number
  pieceWage: number
  commission: number
  perfGrade: string | null
  perfBonus: number
  /** Positive. */
  attendanceDeduct: number
  absentDays: number
  lateCount: number
  personalHours: number
  sickHours: number
  grossPay: number
  socialPersonal: number
  housingPersonal: number
  specialDeduct: number
  incomeTax: number
  netPay: number
  socialCompany: number
  housingCompany: number
  /** Since January, this month included. */
  cumTaxable: number
  cumTax: number
}

/** An item as its employee gets it. */
export interface Payslip extends PayrollItem {
  /**
   * A payslip stands apart from its run, so it carries the run's status, period and pay date
   * itself.
   */
  payrollStatus: PayrollStatus
  period: number
  payDate: string | null
}

/**
 * What a list row holds. The items and the voucher details come only with `getPayroll`.
 */
export interface PayrollSummary {
  id: number
  /** YYYYMM. */
  period: number
  status: PayrollStatus
  headcount: number
  netTotal: number
}

export interface PayrollRun extends PayrollSummary {
  payrollNo: string
  grossTotal: number
  personalTotal: number
  taxTotal: number
  companyTotal: number
  createByName: string | null
  confirmByName: string | null
  confirmTime: string | null
  accrueVoucherId: number | null
  accrueVoucherNo: string | null
  payVoucherNo: string | null
  payDate: string | null
  flowInstanceId?: number | null
  /** Those that match the keyword; the totals are of all. */
  items: PayrollItem[]
}

export interface PayrollPayment {
  payDate: string
  accountId: number | null
}

export const listPayrolls = (params: { year: number } & PageQuery) =>
  apiClient.get<PageResult<PayrollSummary>>('/hr/payroll', { params })

/**
 * An empty keyword becomes undefined, so clearing a search box is the same as giving no keyword.
 */
export const getPayroll = (id: number, keyword?: string) =>
  apiClient.get<PayrollRun>(`/hr/payroll/${id}`, { params: { keyword: keyword || undefined } })

/** Works a draft of that month out again. Answers the run's id. */
export const generatePayroll = (period: number) => apiClient.post<number>('/hr/payroll/generate', { period })

/**
 * Expects the id of an item, not that of the run, which the other functions here take.
 */
export const updatePayrollItem = (itemId: number, body: PayrollAdjustment) =>
  apiClient.put(`/hr/payroll/item/${itemId}`, body)

/** Answers whether the run went to approval. */
export const confirmPayroll = (id: number) => apiClient.post<boolean | null>(`/hr/payroll/${id}/confirm`)

/**
 * Undoes the confirmation by the same run id and, unlike confirming, declares no answer type.
 */
export const unconfirmPayroll = (id: number) => apiClient.post(`/hr/payroll/${id}/unconfirm`)

export const createPayrollAccrual = (id: number) => apiClient.post(`/hr/payroll/${id}/accrual`)

/**
 * Unlike the accrual, which needs nothing but the id, a payment has to state its day and account,
 * where the account may be null.
 */
export const createPayrollPayment = (id: number, body: PayrollPayment) =>
  apiClient.post(`/hr/payroll/${id}/pay`, body)

export const deletePayroll = (id: number) => apiClient.delete(`/hr/payroll/${id}`)
