import { apiClient } from '../client'

export interface DashboardTodo {
  module: string
  title: string
  count: number
  level?: string
  link?: string | null
}

export interface BusinessCard {
  key: string
  label: string
  value?: number | string | null
  /** The same period last month; null when the card compares nothing. */
  previous?: number | string | null
  kind: string
  link?: string | null
}

export const listTodos = () => apiClient.get<DashboardTodo[]>('/dashboard/todos')
export const listBusinessCards = () => apiClient.get<BusinessCard[]>('/dashboard/business')
