import type { Text } from '../../answers.ts'
import type { PageGroup, PageMenu } from '../../module.ts'

const group =
  (id: number, name: Text, icon: string) =>
  (...pages: PageMenu[]): PageGroup => ({ id, name, icon, pages })

export const staffGroup = group(8900, ['员工管理', 'People'], 'IdcardOutlined')
export const talentGroup = group(8910, ['招聘与发展', 'Talent'], 'SolutionOutlined')
export const timeGroup = group(8920, ['考勤假期', 'Time & Leave'], 'ClockCircleOutlined')
export const payGroup = group(8930, ['薪酬福利', 'Pay & Benefits'], 'PayCircleOutlined')

/** For pages that others read: their buttons stay with HR. */
export const forHrOnly = (buttons: Record<string, Text>): Pick<PageMenu, 'buttons' | 'buttonRoles'> => ({
  buttons,
  buttonRoles: Object.fromEntries(Object.keys(buttons).map((perm) => [perm, ['hr']])),
})
