import { apiClient, type PageResult, type Switchable } from '../client'
import type { UserQuery, UserRecord } from '../system/user'

export interface IdentityRole extends Switchable {
  id: number | string
  name: string
  code: string
}

/** The accounts that approvals and responsibilities can be given to. */
export const listIdentityUsers = (query: UserQuery) =>
  apiClient.get<PageResult<UserRecord>>('/workflow/identity/users', { params: query })

export const listIdentityRoles = () => apiClient.get<IdentityRole[]>('/workflow/identity/roles')
