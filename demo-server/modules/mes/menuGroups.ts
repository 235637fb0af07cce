import type { Text } from '../../answers.ts'
import type { PageGroup, PageMenu } from '../../module.ts'

const group =
  (id: number, name: Text, icon: string) =>
  (...pages: PageMenu[]): PageGroup => ({ id, name, icon, pages })

export const engineeringGroup = group(6900, ['产品工程', 'Engineering'], 'ApartmentOutlined')
export const planningGroup = group(6910, ['计划管理', 'Planning'], 'ScheduleOutlined')
export const productionGroup = group(6920, ['生产执行', 'Production'], 'BuildOutlined')
export const plantGroup = group(6930, ['车间与设备', 'Plant & Equipment'], 'ToolOutlined')
