/*
 * Turns the user's menus into modules with their pages, and remembers by module key the path last
 * shown in each. The watcher writes that memory on route changes, and `openModule` reads it
 * through `pageOf`. The map stands outside the function, so all callers share it and it outlives
 * the component that filled it.
 */
import { computed, reactive, watch, type ComputedRef } from 'vue'
import { useRoute } from 'vue-router'
import { useUserStore } from '@/stores/user'
import {
  flattenMenuPages,
  joinMenuPath,
  withoutMobileMenus,
  type MenuPage,
  type MenuRecord,
} from '@/utils/layout/menus'
import { useOpenPage } from '@/composables/useOpenPage'

export interface ModuleEntry {
  key: string
  menu: MenuRecord
  title: string
  icon?: string | null
  pages: MenuPage[]
}

/** The page last shown in each module since the client was loaded. */
const lastModulePage = reactive(new Map<string, string>())

export function useModuleNav(): {
  modules: ComputedRef<ModuleEntry[]>
  activeModule: ComputedRef<ModuleEntry | undefined>
  /** The page that a module opens with: the one shown there last, else its first. */
  pageOf: (key: string) => string | undefined
  openModule: (key: string) => void
} {
  const user = useUserStore()
  const route = useRoute()
  const openPage = useOpenPage()

  const modules = computed(() =>
    withoutMobileMenus(user.menus)
      .filter((menu) => menu.visible === 1)
      .map(toModule)
      .filter(({ pages }) => pages.length),
  )
  const activeModule = computed(() =>
    modules.value.find(({ pages }) => pages.some(({ path }) => path === route.path)),
  )

  watch(
    () => route.path,
    (path) => {
      // A path that is no module's page, such as a detail page absent from the menus, leaves the
      // memory as it was.
      if (activeModule.value) lastModulePage.set(activeModule.value.key, path)
    },
    { immediate: true },
  )

  function pageOf(key: string): string | undefined {
    if (key === '/dashboard') return key
    return lastModulePage.get(key) ?? modules.value.find((module) => module.key === key)?.pages[0]?.path
  }

  function openModule(key: string): void {
    const target = pageOf(key)
    if (target && target !== route.path) openPage(target)
  }

  return { modules, activeModule, pageOf, openModule }
}

function toModule(menu: MenuRecord): ModuleEntry {
  const key = joinMenuPath('', menu.path)
  const { name: title, icon } = menu
  // A menu of type `C` is its own single page; another's pages are joined below its key, so
  // `voucher` under `/fin` becomes `/fin/voucher`.
  const pages = menu.type === 'C' ? [{ path: key, title, icon }] : flattenMenuPages(menu.children ?? [], key)
  return { key, menu, title, icon, pages }
}
