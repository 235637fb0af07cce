/*
 * Reads the menus as a tree and creates, changes or deletes them one at a time.
 */
import type { MenuRecord } from '@/utils/layout/menus'
import { apiClient } from '../client'

/** A menu as its administrators see it. */
export interface MenuNode extends MenuRecord {
  /** 0 for a top-level menu. */
  parentId: number
  sort: number
  status: number
  children?: MenuNode[]
}

/**
 * Without `children` a write covers a single menu: submenus need calls of their own and hang on it
 * by their `parentId`.
 */
export type MenuBody = Omit<MenuNode, 'id' | 'children'>

export const listMenus = () => apiClient.get<MenuNode[]>('/system/menu')
export const createMenu = (body: MenuBody) => apiClient.post('/system/menu', body)
export const updateMenu = (id: number, body: MenuBody) => apiClient.put(`/system/menu/${id}`, body)
export const deleteMenu = (id: number) => apiClient.delete(`/system/menu/${id}`)
