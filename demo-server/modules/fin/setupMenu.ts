import type { Module, PageMenu } from '../../module.ts'
import { setupGroup } from './menuGroups.ts'

/** A page of the finance settings, which the accountants and the general manager have. */
export const setupMenu = (page: PageMenu): Module['menus'] => ({
  '/fin': [setupGroup({ roles: ['accountant', 'gm'], ...page })],
})
