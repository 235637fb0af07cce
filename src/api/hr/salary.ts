import { apiClient, type PageQuery, type PageResult } from '@/api/client'

export interface SalaryTerms {
  baseSalary: number | null
  postAllowance: number | null
  otherAllowance: number | null
  perfBonusBase: number | null
  /** Null for the default rates. */
  schemeId: number | null
  /** Null for the base salary plus the post allowance, as is the housing fund's. */
  socialBase: number | null
  housingBase: number | null
  /** Percent. */
  housingRate: number | null
  bankName: string | null
  bankAccount: string | null
  remark: string | null
}

export interface SalaryPayload extends SalaryTerms {
  /** Null for today; a first profile begins with the entry date. */
  effectiveDate: string | null
}

/** Every employee has a row, but only those with a profile have an `id` and terms. */
export interface SalaryProfile extends Partial<SalaryTerms> {
  id?: number | null
  employeeId: number
  employeeName: string
  empNo: string
  deptName: string | null
  positionName: string | null
  empStatus: string
  schemeName?: string | null
  /** Whoever keeps the profiles leaves their own to a colleague. */
  isOwn?: boolean
}

export interface SalaryQuery {
  keyword?: string
  deptId?: number | null
  missing?: boolean
}

export interface SalaryHistoryEntry extends Pick<
  SalaryTerms,
  'baseSalary' | 'postAllowance' | 'socialBase' | 'remark'
> {
  id: number
  effectiveDate: string
}

export interface SalaryRules {
  /** The default social insurance rates in percent. */
  socialPersonal?: number
  socialCompany?: number
  monthPayHours?: number
}

export const listSalaryProfiles = (params: SalaryQuery & PageQuery) =>
  apiClient.get<PageResult<SalaryProfile>>('/hr/salary', { params })

export const updateSalaryProfile = (employeeId: number, body: SalaryPayload) =>
  apiClient.put(`/hr/salary/${employeeId}`, body)

export const listSalaryHistory = (employeeId: number) =>
  apiClient.get<SalaryHistoryEntry[]>(`/hr/salary/${employeeId}/history`)

export const getSalaryRules = () => apiClient.get<SalaryRules>('/hr/salary/rules')
