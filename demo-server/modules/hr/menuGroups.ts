/*
 * Defines the four page groups under which HR modules place their menu pages, each with two names
 * and an icon.
 */
import { pageGroup } from '../../module.ts'

export const staffGroup = pageGroup(8900, ['员工管理', 'People'], 'IdcardOutlined')
export const talentGroup = pageGroup(8910, ['招聘与发展', 'Talent'], 'SolutionOutlined')
export const timeGroup = pageGroup(8920, ['考勤假期', 'Time & Leave'], 'ClockCircleOutlined')
export const payGroup = pageGroup(8930, ['薪酬福利', 'Pay & Benefits'], 'PayCircleOutlined')
