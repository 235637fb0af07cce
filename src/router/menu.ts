/*
 * Turns menu records into routes. The glob yields a loader for each page file, keyed so that a
 * menu's component finds it; buildMenuRoutes looks it up there, and the page's code isn't fetched
 * until something calls the loader.
 */
import type { Component } from 'vue'
import type { RouteRecordRaw } from 'vue-router'
import { FIELD_WORK_ROOT, walkMenus, type MenuRecord } from '@/utils/layout/menus'

type PageLoader = () => Promise<{ default: Component }>

const files = import.meta.glob<{ default: Component }>([
  '../views/**/index.vue',
  '../views/{error/404,login/ImCallback,login/ImEntry,cloud/PublicShare,screen/share}.vue',
])

/** Every page, by its path under the views folder without the extension, as menus name it. */
export const pageModules: Record<string, PageLoader> = Object.fromEntries(
  Object.entries(files).map(([file, load]) => [file.slice('../views/'.length, -'.vue'.length), load]),
)

export function buildMenuRoutes(menus: readonly MenuRecord[]): RouteRecordRaw[] {
  const routes: RouteRecordRaw[] = []
  walkMenus(menus, (menu, path) => {
    if (menu.type !== 'C' || !menu.component) return
    const page = pageModules[menu.component]
    // The route is made all the same, so the address shows the not-found page under the menu's own
    // title instead of matching nothing.
    if (!page) console.warn(`[router] 未找到组件 src/views/${menu.component}.vue`)
    routes.push({
      path,
      name: `Menu${menu.id}`,
      component: page ?? pageModules['error/404']!,
      meta: {
        title: menu.name,
        icon: menu.icon ?? undefined,
        fieldWork: path.startsWith(`${FIELD_WORK_ROOT}/`),
      },
    })
  })
  return routes
}
