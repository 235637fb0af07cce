/*
 * Puts the given pages into one fixed menu group.
 */
import type { PageGroup, PageMenu } from '../../module.ts'

export const pricingGroup = (...pages: PageMenu[]): PageGroup => ({
  id: 5905,
  name: ['客户与价格', 'Customers & Pricing'],
  icon: 'TagsOutlined',
  pages,
})
