/*
 * Manages roles, their menus, the data they reach and their members. Basics and menus travel
 * together when a role is created or changed, while status, data scope and membership also have
 * calls of their own. `listRoles` and `getRole` answer one type with different optional fields, so
 * an editor needs the single record to get at `menuIds` and `deptIds`.
 */
import { apiClient, idPath, type PageResult, type QueryFields, type Switchable } from '../client'
import type { UserQuery, UserRecord } from './user'

export interface RoleBasics {
  name: string
  code: string
  sort: number
  status: number
  remark?: string | null
}

export interface RoleRecord extends RoleBasics {
  id: number
  /** Of the dictionary sys_data_scope. */
  dataScope: number
  /** In the list only. */
  userCount?: number
  /** In the single record only, as `deptIds` are. */
  menuIds?: number[] | null
  deptIds?: number[] | null
}

export type RoleOption = Pick<RoleRecord, 'id' | 'name' | 'code'> & Switchable
/**
 * A new role cannot be given a status, and it has to name its menus, if only as an empty list.
 */
export type NewRole = Omit<RoleBasics, 'status'> & { menuIds: number[] }
/**
 * Leaving `menuIds` out is not the same as an empty list: the first is missing from the request,
 * the second is sent.
 */
export type RoleChange = RoleBasics & { menuIds?: number[] }

export interface RoleDataScope {
  dataScope: number
  deptIds: number[]
}

export interface RoleUserQuery extends UserQuery {
  /** True for the members, false for everyone else. */
  assigned: boolean
}

type UserId = UserRecord['id']

export const listRoles = (params?: QueryFields) =>
  apiClient.get<RoleRecord[]>('/system/role/list', { params })
export const listRoleOptions = () => apiClient.get<RoleOption[]>('/system/role/options')
export const getRole = (id: number) => apiClient.get<RoleRecord>(`/system/role/${id}`)
export const createRole = (body: NewRole) => apiClient.post('/system/role', body)
export const updateRole = (id: number, body: RoleChange) => apiClient.put(`/system/role/${id}`, body)
export const deleteRoles = (ids: number | number[]) => apiClient.delete(`/system/role/${idPath(ids)}`)
export const setRoleStatus = (id: number, status: number) =>
  apiClient.put(`/system/role/${id}/status`, { status })
export const saveRoleDataScope = (id: number, body: RoleDataScope) =>
  apiClient.put(`/system/role/${id}/data-scope`, body)

/**
 * Serves both sides of assigning: the members with `assigned` true, the candidates with false.
 */
export const listRoleUsers = (id: number, params: RoleUserQuery) =>
  apiClient.get<PageResult<UserRecord>>(`/system/role/${id}/users`, { params })
export const addRoleUsers = (id: number, userIds: UserId[]) =>
  apiClient.post(`/system/role/${id}/users`, { userIds })
/**
 * The ids go into the path here, while `addRoleUsers` sends them in the body.
 */
export const removeRoleUsers = (id: number, userIds: UserId | UserId[]) =>
  apiClient.delete(`/system/role/${id}/users/${idPath(userIds)}`)
