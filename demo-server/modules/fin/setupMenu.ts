import type { Module, PageMenu } from '../../module.ts'

/** A page of the finance settings, which the accountants and the general manager have. */
export const setupMenu = (page: PageMenu): Module['menus'] => ({
  '/fin': [
    {
      id: 7990,
      name: ['财务设置', 'Finance Setup'],
      icon: 'SettingOutlined',
      pages: [{ roles: ['accountant', 'gm'], ...page }],
    },
  ],
})
