import type { Router } from 'vue-router'
import { useAppStore } from '@/stores/app'
import { useUserStore } from '@/stores/user'
import { fetchAhead, fetchedFiles, readPageFiles, savesData } from '@/utils/fetchAhead'
import { whenIdle } from '@/utils/idle'
import { walkMenus, type MenuRecord } from '@/utils/layout/menus'

/** The page's own requests go first. */
const PAUSE = 1500
/** What one page may fetch ahead, unpacked: about 400 KB on the line. */
const MOST_BYTES = 1_300_000

/** The pages likely to be opened next: those of the module that is open, else those behind the tabs and links shown. */
export function pagesNear(menus: readonly MenuRecord[], path: string, links: readonly string[]): string[] {
  const modules = menus.map((module) => {
    const files = new Map<string, string>()
    walkMenus([module], ({ component }, at) => void (component && files.set(at, component)))
    return files
  })
  const open = modules.find((files) => files.has(path))
  if (open) return [...open.values()]
  const linked = links.flatMap((link) => modules.flatMap((files) => files.get(link) ?? []))
  return [...new Set(linked)]
}

/** Fills the browser's cache while it is idle. Nothing is run, and a failure harms nobody. */
export function installPrefetch(router: Router): void {
  const fetched = new Set<string>()
  let timer: number | undefined
  let round = new AbortController()

  async function prefetch(path: string, { signal }: AbortController) {
    const links = [...document.querySelectorAll<HTMLAnchorElement>('main a[href^="/"]')]
    const tabs = useAppStore().tabs.map((tab) => tab.path)
    const pages = pagesNear(useUserStore().menus, path, [...tabs, ...links.map(({ pathname }) => pathname)])
    if (!pages.length) return
    const filesByPage = await readPageFiles()
    for (const file of fetchedFiles()) fetched.add(file)
    let bytes = 0
    for (const file of pages.flatMap((page) => filesByPage[page] ?? [])) {
      if (fetched.has(`/${file}`)) continue
      await whenIdle()
      if (signal.aborted || bytes > MOST_BYTES) return
      bytes += await fetchAhead(`/${file}`, signal)
      fetched.add(`/${file}`)
    }
  }

  function begin() {
    round.abort()
    clearTimeout(timer)
    if (savesData()) return
    const current = (round = new AbortController())
    const { path } = router.currentRoute.value
    timer = window.setTimeout(() => prefetch(path, current).catch(() => undefined), PAUSE)
  }

  router.afterEach((_to, _from, failure) => failure || begin())
  // Whatever a click asks for has the line to itself.
  addEventListener('pointerdown', begin, { capture: true, passive: true })
}
