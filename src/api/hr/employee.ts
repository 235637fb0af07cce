/*
 * Covers employee records, their history, the choice lists that pick an employee, and the accounts
 * with which people sign in. One set of fields underlies both the record that is read and the
 * payload that is written. Accounts can be reached in two ways, by employee id or by user id, and
 * the functions for each way use separate paths. Nothing is cached here, so each call is a request
 * of its own.
 */
import { apiClient, idPath, type PageQuery, type PageResult } from '@/api/client'
import type { ApprovalStatus, EmployeeChangeType, EmployeeStatus } from '@/enums'
import type { Importer, ImportResult } from '@/utils/importRows'
import type { PersonInfo } from '@/utils/person'

/**
 * Shared by reading and writing. No key is optional, so a payload has to state an empty value as
 * null where the type allows it; leaving the key out doesn't compile.
 */
export interface EmployeeFields {
  empNo: string
  name: string
  gender: string | null
  birthDate: string | null
  idCard: string | null
  /** Also the name with which the employee signs in. */
  phone: string
  email: string | null
  education: string | null
  deptId: number | null
  positionId: number | null
  /** The account with which the employee signs in. */
  userId: number | null
  /** Null for the default shift. */
  shiftId: number | null
  shiftEffectiveDate: string | null
  empType: string | null
  status: EmployeeStatus
  entryDate: string | null
  /** The end of probation: planned at first, then the actual one. */
  regularDate: string | null
  /** The first day of the whole working life, from which annual leave is reckoned. */
  workStartDate: string | null
  address: string | null
  emergencyContact: string | null
  emergencyPhone: string | null
  remark: string | null
}

/**
 * What is added here is for reading: the payload extends the plain fields instead, so names,
 * account state and leave details aren't part of what a caller declares when saving.
 */
export interface Employee extends EmployeeFields {
  id: number
  deptName: string | null
  positionName: string | null
  shiftName?: string | null
  username: string | null
  accountStatus: number | null
  roleIds: number[] | null
  /**
   * Takes its type from `PersonInfo`, so a change there carries over and code that displays a
   * person accepts an employee's roles unchanged.
   */
  roleNames: PersonInfo['roleNames']
  leaveDate: string | null
  leaveReason: string | null
}

/**
 * Serves three calls: nested in an employee payload, and alone when an account is updated by
 * employee id or by user id.
 */
export interface AccountPayload {
  /** The first password of a new account; without it the system's own applies. */
  password?: string
  roleIds?: number[]
}

export interface EmployeePayload extends EmployeeFields {
  account?: AccountPayload
}

export interface EmployeeQuery {
  keyword?: string
  /** Without it, all but those who have left. */
  status?: EmployeeStatus
  positionId?: number | null
  empType?: string
  deptId?: number
}

export interface EmployeeStats {
  active: number
  probation: number
  joinedThisMonth: number
  leftThisMonth: number
}

export interface EmployeeChangeRequest {
  /**
   * Entry is a kind of change that the history can show but that can't be requested, so the
   * compiler refuses it here.
   */
  type: Exclude<EmployeeChangeType, 'ENTRY'>
  changeDate: string
  deptId: number | null
  positionId: number | null
  reason: string
  /** The new monthly base salary. */
  salary?: number
  handoverUserId?: number
}

/**
 * One row of the history. The from and to fields are optional because a change needn't touch
 * department, position and salary alike; check each for null before showing it.
 */
export interface EmployeeChange {
  id: number
  type: EmployeeChangeType
  changeDate: string
  status?: ApprovalStatus | null
  fromDeptName?: string | null
  fromPositionName?: string | null
  toDeptName?: string | null
  toPositionName?: string | null
  fromSalary?: number | null
  toSalary?: number | null
  reason?: string | null
}

export interface EmployeeTraining {
  id: number
  trainingTitle: string
  startDate: string
  hours: number | null
  attended: number | null
  score: number | null
  passed: number | null
}

/**
 * An account seen from the user's side. Its `id` is a user id, not an employee id, and goes with
 * the functions that take `userId`.
 */
export interface UserAccount {
  id: number
  username: string
  nickname: string | null
  deptId: number | null
  phone: string | null
  email: string | null
  status: number
  roleIds: number[] | null
}

export interface EmployeeOption extends PersonInfo {
  id: number
}

/** Narrows the choice to certain employees or to a department. */
export interface EmployeeScope {
  /** Joined by commas. */
  ids?: string
  sameDepartment?: boolean
  deptId?: number | string | null
  includeChildren?: boolean
}

/** The employees whose number or name holds the keyword. */
export const listEmployeeOptions = (keyword?: string, scope: EmployeeScope = {}) =>
  apiClient.get<EmployeeOption[]>('/hr/employee/options', {
    params: { keyword: keyword || undefined, ...scope },
  })

export const listEmployees = (params: EmployeeQuery & PageQuery) =>
  apiClient.get<PageResult<Employee>>('/hr/employee', { params })
export const getEmployeeStats = () => apiClient.get<EmployeeStats>('/hr/employee/stats')
export const getEmployee = (id: number) => apiClient.get<Employee>(`/hr/employee/${id}`)
export const listEmployeeChanges = (id: number) =>
  apiClient.get<EmployeeChange[]>(`/hr/employee/${id}/changes`)
export const listEmployeeTrainings = (id: number) =>
  apiClient.get<EmployeeTraining[]>(`/hr/employee/${id}/trainings`)
export const createEmployee = (body: EmployeePayload) => apiClient.post<number>('/hr/employee', body)
export const updateEmployee = (id: number, body: EmployeePayload) => apiClient.put(`/hr/employee/${id}`, body)
/**
 * Accepts one id or a list and sends a single request either way; `idPath` turns the ids into the
 * last path segment.
 */
export const deleteEmployees = (ids: number | number[]) => apiClient.delete(`/hr/employee/${idPath(ids)}`)
/**
 * Typed as `Importer` so that it can be handed to the shared import code as it is. The settings go
 * to the client unchanged.
 */
export const importEmployees: Importer = (body, settings) =>
  apiClient.post<ImportResult>('/hr/employee/import', body, settings)

/** Answers whether the change went into approval. */
export const submitEmployeeChange = (id: number, change: EmployeeChangeRequest) =>
  apiClient.post<boolean | null>(`/hr/employee/${id}/change`, change)

/**
 * Goes from a user to the employee. The answer may be null, so a caller must check it before using
 * the employee's id.
 */
export const getEmployeeByUser = (userId: number) =>
  apiClient.get<Employee | null>(`/hr/employee/by-user/${userId}`)
/**
 * This and the next two functions take the employee's id. A user id is a plain number too, so the
 * compiler won't notice if the two are mixed up.
 */
export const updateEmployeeAccount = (id: number, body: AccountPayload) =>
  apiClient.put(`/hr/employee/${id}/account`, body)
/**
 * Concerns the account alone: the employee's own `status` is of another type and is saved with the
 * record.
 */
export const setEmployeeAccountStatus = (id: number, status: number) =>
  apiClient.put(`/hr/employee/${id}/account/status`, { status })
/**
 * The key is `newPassword` here, unlike the `password` in the account payload.
 */
export const resetEmployeePassword = (id: number, newPassword: string) =>
  apiClient.put(`/hr/employee/${id}/account/password`, { newPassword })

/**
 * From here on the id is the user's, and the paths run through `accounts`, so no employee id is
 * needed to reach the account.
 */
export const getUserAccount = (userId: number) =>
  apiClient.get<UserAccount>(`/hr/employee/accounts/${userId}`)
export const updateUserAccount = (userId: number, body: AccountPayload) =>
  apiClient.put(`/hr/employee/accounts/${userId}`, body)
export const resetUserAccountPassword = (userId: number, newPassword: string) =>
  apiClient.put(`/hr/employee/accounts/${userId}/password`, { newPassword })
