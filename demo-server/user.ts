import type { Database, Row } from './state.ts'

export interface User extends Row {
  username: string
  nickname: string
  avatar: string | null
  phone: string | null
  email: string | null
  deptId: number | null
  status: number
  roleIds: number[]
  supplierId: number | null
  customerId: number | null
  tenantId: number
  createTime: string
}

/** Who does something, and where: a request's `call` is one. */
export interface Actor {
  db: Database
  user: User
}
