/*
 * Holds how the client looks and which tabs are open, and writes both to the browser's storage.
 * They are read from there once, when the store is first used, with a check of their shape; after
 * that, each action that changes settings or tabs changes memory first and then stores the whole
 * record. Changing the language or reloading the page first asks whether the forms can be left.
 */
import { defineStore } from 'pinia'
import type { RouteLocationNormalizedLoaded } from 'vue-router'
import { switchLocale, translate } from '@/utils/i18n'
import { leaveUnasked } from '@/utils/ongoing'
import { readStorage, writeStorage } from '@/utils/storage'
import { canLeaveAllForms, canLeaveWindow } from './unsavedForms'

export interface TabRecord {
  path: string
  fullPath: string
  title: string
  icon?: string
  affix?: boolean
}

export type CloseMode = 'others' | 'left' | 'right' | 'all'

interface Settings {
  dark?: boolean | null
  collapsed?: boolean | null
}

const SETTINGS_KEY = 'kesto_erp_settings'
const TABS_KEY = 'kesto_erp_tabs'

export const DASHBOARD_TAB: TabRecord = {
  path: '/dashboard',
  fullPath: '/dashboard',
  // Read on use: this file loads before the chosen language's texts do.
  get title() {
    return translate('route.dashboard')
  },
  icon: 'HomeOutlined',
  affix: true,
}

function isTab(value: unknown): value is TabRecord {
  const tab = value as TabRecord | null
  return (
    typeof tab === 'object' &&
    [tab?.path, tab?.fullPath, tab?.title].every((text) => typeof text === 'string')
  )
}

/** Stored tabs that aren't tabs are dropped, so that nonsense in the storage can't stop the layout. */
function storedTabs(): TabRecord[] {
  const stored = readStorage<unknown>(TABS_KEY, null)
  const tabs = Array.isArray(stored) ? stored.filter(isTab) : []
  // Spreading calls the title's getter, so the copy holds plain text in the language of that
  // moment; retitleTabs brings it up to date.
  return tabs.length ? tabs : [{ ...DASHBOARD_TAB }]
}

function storedSettings(): Settings {
  const stored = readStorage<unknown>(SETTINGS_KEY, null)
  return typeof stored === 'object' && stored !== null ? stored : {}
}

export const useAppStore = defineStore('app', {
  state: () => {
    // A stored false keeps the page light on a dark system; null or nothing lets the system
    // decide.
    const { dark, collapsed } = storedSettings()
    return {
      dark: Boolean(dark ?? window.matchMedia?.('(prefers-color-scheme: dark)').matches),
      collapsed: Boolean(collapsed),
      tabs: storedTabs(),
      reloading: false,
    }
  },
  actions: {
    persistSettings() {
      writeStorage(SETTINGS_KEY, { dark: this.dark, collapsed: this.collapsed })
    },
    toggleDark() {
      this.dark = !this.dark
      this.persistSettings()
    },
    toggleCollapsed() {
      this.collapsed = !this.collapsed
      this.persistSettings()
    },
    persistTabs() {
      writeStorage(TABS_KEY, this.tabs)
    },
    addTab({ path, fullPath, meta }: Pick<RouteLocationNormalizedLoaded, 'path' | 'fullPath' | 'meta'>) {
      if (!meta.title) return
      // One tab per path: /list?id=2 after /list?id=1 changes the open tab's fullPath and title,
      // and leaves its icon and affix alone.
      const open = this.tabs.find((tab) => tab.path === path)
      if (open) Object.assign(open, { fullPath, title: meta.title })
      else this.tabs.push({ path, fullPath, title: meta.title, icon: meta.icon })
      this.persistTabs()
    },
    closeTab(path: string) {
      this.tabs = this.tabs.filter((tab) => tab.affix || tab.path !== path)
      this.persistTabs()
    },
    /** The list that would remain; nothing is closed yet. */
    tabsAfterClose(mode: CloseMode, path: string): TabRecord[] {
      const at = this.tabs.findIndex((tab) => tab.path === path)
      // With dashboard (affix), A, B, C and the path of B, left keeps dashboard, B, C and right
      // keeps dashboard, A, B. An unknown path gives -1: left then keeps every tab, others and
      // right just those with affix.
      const kept: Record<CloseMode, (index: number) => boolean> = {
        others: (index) => index === at,
        left: (index) => index >= at,
        right: (index) => index <= at,
        all: () => false,
      }
      return this.tabs.filter((tab, index) => tab.affix || kept[mode](index))
    },
    resetTabs() {
      this.tabs = [{ ...DASHBOARD_TAB }]
      this.persistTabs()
    },
    retitleTabs(titleOf: (path: string) => string | undefined) {
      for (const tab of this.tabs) {
        // An unknown path, or an empty title for it, leaves the old text standing.
        tab.title = (tab.path === DASHBOARD_TAB.path ? DASHBOARD_TAB.title : titleOf(tab.path)) || tab.title
      }
      this.persistTabs()
    },
    /** Begins the client anew, since a text never changes while it is shown. */
    async changeLocale(locale: string) {
      if (await canLeaveWindow()) leaveUnasked(() => switchLocale(locale))
    },
    async reloadPage() {
      if (this.reloading || !(await canLeaveAllForms())) return
      this.reloading = true
      // Vue renders changes in batches: without a wait in between, true and false would cancel out
      // and nothing on the screen would react to the flag.
      await new Promise((resolve) => setTimeout(resolve, 50))
      this.reloading = false
    },
  },
})
