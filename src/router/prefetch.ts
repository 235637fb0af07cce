import type { Router } from 'vue-router'
import { useUserStore } from '@/stores/user'
import { whenIdle } from '@/utils/idle'
import { walkMenus, type MenuRecord } from '@/utils/layout/menus'

/** The page's own requests go first. */
const PAUSE = 1500

/** The pages likely to be opened next: those of the module that is open, else the first of each module. */
export function pagesNear(menus: readonly MenuRecord[], path: string): string[] {
  const modules = menus.map((module) => {
    const pages: { path: string; file: string }[] = []
    walkMenus([module], ({ component }, at) => {
      if (component) pages.push({ path: at, file: component })
    })
    return pages
  })
  const open = modules.find((pages) => pages.some((page) => page.path === path))
  return (open ?? modules.flatMap((pages) => pages.slice(0, 1))).map(({ file }) => file)
}

/** Fills the browser's cache while it is idle. Nothing is run, and a failure harms nobody. */
export function installPrefetch(router: Router): void {
  const fetched = new Set<string>()
  let filesByPage: Record<string, string[] | undefined> | undefined
  let timer: number | undefined

  async function prefetch(path: string) {
    const pages = pagesNear(useUserStore().menus, path)
    if (!pages.length) return
    filesByPage ??= await (await fetch('/pages.json', { cache: 'no-cache' })).json()
    for (const file of pages.flatMap((page) => filesByPage?.[page] ?? [])) {
      if (fetched.has(file)) continue
      await whenIdle()
      if (router.currentRoute.value.path !== path) return
      fetched.add(file)
      await (await fetch(`/${file}`, { priority: 'low' })).blob()
    }
  }

  router.afterEach(({ path }, _from, failure) => {
    if (failure) return
    clearTimeout(timer)
    const { connection } = navigator as { connection?: { saveData?: boolean } }
    if (!connection?.saveData) timer = window.setTimeout(() => prefetch(path).catch(() => undefined), PAUSE)
  })
}
