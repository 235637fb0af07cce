import type { Text } from '../../answers.ts'
import { pageGroup, type PageMenu } from '../../module.ts'

export const staffGroup = pageGroup(8900, ['员工管理', 'People'], 'IdcardOutlined')
export const talentGroup = pageGroup(8910, ['招聘与发展', 'Talent'], 'SolutionOutlined')
export const timeGroup = pageGroup(8920, ['考勤假期', 'Time & Leave'], 'ClockCircleOutlined')
export const payGroup = pageGroup(8930, ['薪酬福利', 'Pay & Benefits'], 'PayCircleOutlined')

/** For pages that others read: their buttons stay with HR. */
export const forHrOnly = (buttons: Record<string, Text>): Pick<PageMenu, 'buttons' | 'buttonRoles'> => ({
  buttons,
  buttonRoles: Object.fromEntries(Object.keys(buttons).map((perm) => [perm, ['hr']])),
})
