import type { Module, PageMenu } from '../../../module.ts'

export const assetMenu = (page: Omit<PageMenu, 'component'>): Module['menus'] => ({
  '/fin': [
    {
      id: 7940,
      name: ['资产管理', 'Assets'],
      icon: 'GoldOutlined',
      pages: [{ component: `fin/${page.path}/index`, roles: ['accountant', 'gm'], ...page }],
    },
  ],
})
