import type { PageGroup } from '../../module.ts'

type Heading = Omit<PageGroup, 'pages'>

export const accessGroup: Heading = {
  id: 1900,
  name: ['组织与权限', 'People & Access'],
  icon: 'TeamOutlined',
}
export const settingsGroup: Heading = { id: 1910, name: ['系统设置', 'Settings'], icon: 'ControlOutlined' }
export const templatesGroup: Heading = {
  id: 1920,
  name: ['选项与模板', 'Options & Templates'],
  icon: 'ProfileOutlined',
}
export const platformGroup: Heading = { id: 1930, name: ['平台运营', 'Platform'], icon: 'CloudOutlined' }
