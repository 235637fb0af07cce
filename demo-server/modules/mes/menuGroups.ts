/*
 * Makes the four page groups that modules call with a page's settings to file it under a shared
 * heading.
 */
import { pageGroup } from '../../module.ts'

export const engineeringGroup = pageGroup(6900, ['产品工程', 'Engineering'], 'ApartmentOutlined')
export const planningGroup = pageGroup(6910, ['计划管理', 'Planning'], 'ScheduleOutlined')
export const productionGroup = pageGroup(6920, ['生产执行', 'Production'], 'BuildOutlined')
export const plantGroup = pageGroup(6930, ['车间与设备', 'Plant & Equipment'], 'ToolOutlined')
