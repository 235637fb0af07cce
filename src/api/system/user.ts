/*
 * Looks up accounts page by page, with the filters and the paging sent together as query
 * parameters.
 */
import type { PersonInfo } from '@/utils/person'
import { apiClient, type PageQuery, type PageResult } from '../client'

/** An account as lists show it. */
export interface UserRecord extends PersonInfo {
  id: number | string
  avatar?: string | null
  deptId?: number | null
  deptName?: string | null
  status?: number
}

export interface UserQuery extends PageQuery {
  username?: string
  /** Joined by commas. */
  ids?: string
  sameDepartment?: boolean
  /**
   * Null and undefined both drop out of the query, so either means no filter.
   */
  deptId?: number | null
  includeChildren?: boolean
}

export const listUsers = (query: UserQuery) =>
  apiClient.get<PageResult<UserRecord>>('/system/user', { params: query })
