/*
 * Places four page groups in the menu by number, two-language name and icon, for other modules to
 * add pages.
 */
import { pageGroup } from '../../module.ts'

export const accessGroup = pageGroup(1900, ['组织与权限', 'People & Access'], 'TeamOutlined')
export const settingsGroup = pageGroup(1910, ['系统设置', 'Settings'], 'ControlOutlined')
export const templatesGroup = pageGroup(1920, ['选项与模板', 'Options & Templates'], 'ProfileOutlined')
export const platformGroup = pageGroup(1930, ['平台运营', 'Platform'], 'CloudOutlined')
