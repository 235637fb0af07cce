/*
 * Reads and writes labour contracts under `/hr/contract`. One payload type serves creating,
 * changing and renewing, and the record type adds the server's own fields to it. The functions
 * keep no state: each sends one request and returns what the client returns.
 */
import { apiClient, type PageQuery, type PageResult } from '@/api/client'
import type { EmployeeStatus, LaborContractStatus } from '@/enums'

export interface LabourContractPayload {
  employeeId: number | null
  /** Left to the server when null. */
  contractNo: string | null
  contractType: string
  signDate: string
  startDate: string
  /** Null for an open-ended contract. */
  endDate: string | null
  probationMonths: number | null
  remark: string | null
}

export interface LabourContract extends LabourContractPayload {
  id: number
  /**
   * Declared again without null: the payload may lack both this and the number, but a contract
   * that has been read carries them.
   */
  employeeId: number
  contractNo: string
  employeeName: string
  empNo: string
  deptName: string | null
  empStatus: EmployeeStatus
  status: LaborContractStatus
  /** 0 on the last day, negative after it. */
  daysLeft: number | null
  terminateDate?: string | null
  terminateReason?: string | null
}

export interface LabourContractQuery {
  keyword?: string
  status?: string
  contractType?: string
  /** Only those that end within so many days. */
  expireDays?: number
  employeeId?: number
}

export const listLabourContracts = (params: LabourContractQuery & PageQuery) =>
  apiClient.get<PageResult<LabourContract>>('/hr/contract', { params })
export const getLabourContract = (id: number) => apiClient.get<LabourContract>(`/hr/contract/${id}`)
export const createLabourContract = (body: LabourContractPayload) =>
  apiClient.post<number>('/hr/contract', body)
export const updateLabourContract = (id: number, body: LabourContractPayload) =>
  apiClient.put(`/hr/contract/${id}`, body)
export const deleteLabourContract = (id: number) => apiClient.delete(`/hr/contract/${id}`)
/**
 * Takes a full payload as creation does, while the path names the contract that is renewed. The
 * answer is a number, as with creation.
 */
export const renewLabourContract = (id: number, body: LabourContractPayload) =>
  apiClient.post<number>(`/hr/contract/${id}/renew`, body)
/**
 * The date and reason travel as query parameters, so the body is an explicit null. As the second
 * argument they would be sent as the body instead.
 */
export const terminateLabourContract = (id: number, date: string, reason: string) =>
  apiClient.post(`/hr/contract/${id}/terminate`, null, { params: { date, reason } })
