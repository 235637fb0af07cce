/*
 * Defines the three groups under which the warehouse modules file their menu pages.
 */
import { pageGroup } from '../../module.ts'

export const masterDataGroup = pageGroup(4900, ['基础资料', 'Master Data'], 'AppstoreOutlined')
export const operationsGroup = pageGroup(4910, ['库存作业', 'Stock Operations'], 'SwapOutlined')
export const enquiriesGroup = pageGroup(4920, ['库存查询', 'Stock Queries'], 'DatabaseOutlined')
