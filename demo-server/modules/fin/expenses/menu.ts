/*
 * Builds the menu entry of an expense page, deriving its component from the path; roles given by
 * the page replace the default ones.
 */
import type { Module, PageMenu } from '../../../module.ts'
import { expensesGroup } from '../menuGroups.ts'

export const expenseMenu = (page: Omit<PageMenu, 'component'>): Module['menus'] => ({
  '/fin': [expensesGroup({ component: `fin/${page.path}/index`, roles: ['accountant', 'gm'], ...page })],
})
