import type { Module, PageMenu } from '../../../module.ts'

export const expenseMenu = (page: Omit<PageMenu, 'component'>): Module['menus'] => ({
  '/fin': [
    {
      id: 7930,
      name: ['费用与预算', 'Expenses & Budgets'],
      icon: 'WalletOutlined',
      pages: [{ component: `fin/${page.path}/index`, roles: ['accountant', 'gm'], ...page }],
    },
  ],
})
