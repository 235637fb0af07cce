/*
 * Builds the menu entry of an asset page; the page may override the roles.
 */
import type { Module, PageMenu } from '../../../module.ts'
import { assetsGroup } from '../menuGroups.ts'

export const assetMenu = (page: Omit<PageMenu, 'component'>): Module['menus'] => ({
  '/fin': [assetsGroup({ component: `fin/${page.path}/index`, roles: ['accountant', 'gm'], ...page })],
})
