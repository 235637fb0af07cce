import { translateOr } from '@/utils/i18n'

/** One node of the signed-in user's menu tree. */
export interface MenuRecord {
  id: number
  name: string
  /** An administrator has given it this name, which then stands in every language. */
  renamed?: boolean
  /** Relative to the parent, absolute, or an external link. */
  path: string
  /** The page's file under the views folder, without its extension. */
  component?: string | null
  /** M directory, C page, F button (a permission without a page) */
  type: 'M' | 'C' | 'F'
  perms?: string | null
  /** 1 shown, 0 hidden; hidden pages still have routes. */
  visible: number
  icon?: string | null
  children?: MenuRecord[]
}

export interface MenuPage {
  path: string
  title: string
  icon?: string | null
}

export type BreadcrumbStep = Omit<MenuPage, 'path'>

/** The phone home, and the root of the menus for work on the shop floor. */
export const FIELD_WORK_ROOT = '/m'

const KEYS_BY_PERMISSION: Record<string, string> = {
  'hr:employee:account': 'hr.employee.accountPermission',
  'hr:employee:resetPwd': 'hr.employee.resetPassword',
  'sys:contractTemplate:list': 'contractTemplate.title',
}

/** The employee page has replaced the old user administration. */
function isOldUserPage(menu: MenuRecord): boolean {
  return menu.component === 'system/user/index' || (menu.type === 'C' && menu.perms === 'sys:user:list')
}

export function translateMenus(menus: MenuRecord[] | null | undefined): MenuRecord[] {
  return (menus ?? [])
    .filter((menu) => !isOldUserPage(menu))
    .map((menu) => ({
      ...menu,
      ...(!menu.renamed && {
        name: translateOr(KEYS_BY_PERMISSION[menu.perms ?? ''] ?? `menu.${menu.id}`, menu.name),
      }),
      ...(menu.children && { children: translateMenus(menu.children) }),
    }))
}

/** Menus may lead to other sites. */
export const isExternalLink = (path: string): boolean => /^https?:/.test(path)

/** Other clicks on a link open it in a new tab or window, or save it. */
export function onPlainClick(event: MouseEvent, go: () => unknown): void {
  if (event.ctrlKey || event.metaKey || event.shiftKey || event.altKey) return
  event.preventDefault()
  go()
}

export function joinMenuPath(base: string, path: string): string {
  if (!path) return base || '/'
  return path.startsWith('/') || isExternalLink(path) ? path : `${base.replace(/\/$/, '')}/${path}`
}

/** Visits every menu with its full path, parents before their children. */
export function walkMenus(
  menus: readonly MenuRecord[],
  visit: (menu: MenuRecord, path: string, ancestors: readonly MenuRecord[]) => void,
  base = '',
  ancestors: readonly MenuRecord[] = [],
): void {
  for (const menu of menus) {
    const path = joinMenuPath(base, menu.path)
    visit(menu, path, ancestors)
    walkMenus(menu.children ?? [], visit, path, [...ancestors, menu])
  }
}

/** The full path of one menu of the tree. */
export function addressOf(menus: readonly MenuRecord[], id: number): string | undefined {
  let address: string | undefined
  walkMenus(menus, (menu, path) => {
    if (menu.id === id) address = path
  })
  return address
}

const isFieldWorkRoot = (menu: MenuRecord) => joinMenuPath('', menu.path) === FIELD_WORK_ROOT

export function withoutMobileMenus(menus: readonly MenuRecord[]): MenuRecord[] {
  return menus.filter((menu) => !isFieldWorkRoot(menu))
}

export function mobileMenuPages(menus: readonly MenuRecord[]): MenuPage[] {
  const root = menus.find((menu) => menu.visible === 1 && isFieldWorkRoot(menu))
  return flattenMenuPages(root?.children ?? [], FIELD_WORK_ROOT)
}

export function flattenMenuPages(menus: readonly MenuRecord[], base = ''): MenuPage[] {
  const pages: MenuPage[] = []
  walkMenus(
    menus,
    ({ type, visible, name, icon }, path) => {
      if (type === 'C' && visible === 1) pages.push({ path, title: name, icon })
    },
    base,
  )
  return pages
}

export function menuBreadcrumbs(menus: readonly MenuRecord[]): Map<string, BreadcrumbStep[]> {
  const breadcrumbs = new Map<string, BreadcrumbStep[]>()
  walkMenus(menus, (menu, path, ancestors) => {
    if (menu.type !== 'C') return
    breadcrumbs.set(
      path,
      [...ancestors, menu].map(({ name, icon }) => ({ title: name, icon })),
    )
  })
  return breadcrumbs
}
