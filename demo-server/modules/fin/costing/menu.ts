import type { Module, PageMenu } from '../../../module.ts'

export const costingMenu = (page: Omit<PageMenu, 'component'>): Module['menus'] => ({
  '/fin': [
    {
      id: 7950,
      name: ['成本与提成', 'Costs & Commissions'],
      icon: 'CalculatorOutlined',
      pages: [{ component: `fin/${page.path}/index`, roles: ['accountant', 'gm'], ...page }],
    },
  ],
})
