/*
 * Reads departments as a tree and creates, changes or deletes them one at a time. Nested
 * `children` occur in answers only; a write places a department by its `parentId`.
 */
import { apiClient } from '../client'

export interface Dept {
  id: number
  /** 0 for a top-level department. */
  parentId: number
  name: string
  sort: number
  leaderUserId: number | null
  leaderName?: string | null
  phone: string | null
  email: string | null
  status: number
  createTime?: string
  updateTime?: string
  children?: Dept[]
}

/**
 * The id goes into the path, and a move is a change of `parentId`.
 */
export type DeptBody = Omit<Dept, 'id' | 'leaderName' | 'createTime' | 'updateTime' | 'children'>

export const listDepts = () => apiClient.get<Dept[]>('/system/dept')
export const createDept = (body: DeptBody) => apiClient.post('/system/dept', body)
export const updateDept = (id: number, body: DeptBody) => apiClient.put(`/system/dept/${id}`, body)
export const deleteDept = (id: number) => apiClient.delete(`/system/dept/${id}`)
