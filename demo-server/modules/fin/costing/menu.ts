/*
 * Places a costing page in the finance menu under the costs group, deriving its component from its
 * path.
 */
import type { Module, PageMenu } from '../../../module.ts'
import { costsGroup } from '../menuGroups.ts'

export const costingMenu = (page: Omit<PageMenu, 'component'>): Module['menus'] => ({
  '/fin': [costsGroup({ component: `fin/${page.path}/index`, roles: ['accountant', 'gm'], ...page })],
})
