/*
 * Holds the headings that pages are grouped under, so that menus in different modules can share
 * one group.
 */
import { pageGroup } from '../../module.ts'

export const purchasingGroup = pageGroup(5900, ['采购', 'Purchasing'], 'ShoppingCartOutlined')
export const sellingGroup = pageGroup(5901, ['销售', 'Sales'], 'ShoppingOutlined')
export const pricingGroup = pageGroup(5905, ['客户与价格', 'Customers & Pricing'], 'TagsOutlined')
export const fulfilmentGroup = pageGroup(5908, ['发货与物流', 'Fulfillment'], 'TruckOutlined')
