import { apiClient } from '@/api/client'
import type { PersonInfo } from '@/utils/person'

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
