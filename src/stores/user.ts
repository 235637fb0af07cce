/*
 * Holds who is signed in: the token, the user's record, roles, permissions and menus. Signing in
 * only stores the token; `loadUser` then fetches the rest and recalls the dictionaries of that
 * user and company. Both ways out, `logout` and `reset`, end in `forget`, which empties this store
 * and the caches that hold the user's data.
 */
import { defineStore } from 'pinia'
import { getToken, removeToken, sessionOwner, setToken, showsDataOf } from '@/api/client'
import {
  authLogin,
  authLogout,
  getUserInfo,
  getUserMenus,
  type CurrentUser,
  type LoginForm,
} from '@/api/system/auth'
import { clearCache } from '@/utils/cache'
import { clearChatDrafts } from '@/utils/chat/storedDrafts'
import { leaveMessages } from '@/utils/chat/storedMessages'
import { loadServerNames } from '@/utils/i18n'
import { translateMenus, type MenuRecord } from '@/utils/layout/menus'
import { clearAiPrefill } from './aiPrefill'
import { useAppStore } from './app'
import { useDictStore } from './dict'

export const PERM_ALL = '*:*:*'

/**
 * A function, so that each sign-out gets new arrays. A field added here is also cleared by
 * `forget`; the token is left out and set separately in both places.
 */
const signedOut = () => ({
  user: null as CurrentUser | null,
  chatAvailable: false,
  roles: [] as string[],
  roleNames: [] as string[],
  perms: [] as string[],
  tenantName: null as string | null,
  menus: [] as MenuRecord[],
  routesLoaded: false,
})

export const useUserStore = defineStore('user', {
  state: () => ({ token: getToken(), ...signedOut() }),
  getters: {
    displayName: ({ user }) => user?.nickname || user?.username || '',
    isAdmin: ({ perms }) => perms.includes(PERM_ALL),
  },
  actions: {
    /** Answers whether the password has expired. */
    async login(form: LoginForm): Promise<boolean> {
      const { token, passwordExpired } = await authLogin(form)
      this.adoptToken(token)
      return Boolean(passwordExpired)
    },
    adoptToken(token: string) {
      setToken(token)
      this.token = token
    },
    /** Answers whether a token from another tab is that of the user shown here. */
    async adoptIfOwn(token: string): Promise<boolean> {
      // Asks with the given token instead of the current one. A missing company becomes null, as
      // in `loadUser`, since otherwise `undefined` would not equal the stored null.
      const { user, tenantName = null } = await getUserInfo({ token, silent: true })
      const isOwn = user.id === this.user?.id && tenantName === this.tenantName
      if (isOwn) this.token = token
      return isOwn
    },
    /** Takes over what users have changed about themselves. */
    updateOwnRecord(changes: Partial<CurrentUser>) {
      if (this.user) Object.assign(this.user, changes)
    },
    async loadUser() {
      // Read before the requests, so that the token recorded with the data is the one from their
      // start, even if another is stored meanwhile. If one of them fails, the state stays as it
      // was.
      const token = getToken()
      // The menus' names are among the texts that come after the sign-in form.
      const [info, menus] = await Promise.all([getUserInfo(), getUserMenus(), loadServerNames()])
      showsDataOf({ token, owns: (other) => this.adoptIfOwn(other) })
      this.$patch((state) => {
        state.token = token
        state.user = info.user
        state.chatAvailable = info.chatAvailable === true
        state.roles = info.roles ?? []
        state.roleNames = info.roleNames ?? []
        state.perms = info.perms ?? []
        state.tenantName = info.tenantName ?? null
        state.menus = translateMenus(menus)
      })
      // Must follow the patch, because the company name is part of the key under which the words
      // were stored.
      useDictStore().recall(info.user.id, this.tenantName)
      // The employee page has taken the place of the old user administration.
      const app = useAppStore()
      if (app.tabs.some((tab) => tab.path === '/system/user')) app.closeTab('/system/user')
    },
    async logout() {
      try {
        await authLogout()
      } finally {
        // The sign-out is completed here even when the request fails; its error still reaches the
        // caller.
        if (this.user) leaveMessages(this.user.id)
        // Somebody else may have signed in in another tab since.
        if (sessionOwner() === 'shown') removeToken()
        // Comes after the steps that need the user's id and the record of whose data is shown,
        // since it clears both.
        this.forget()
        useAppStore().resetTabs()
        clearChatDrafts()
      }
    },
    // Ends the session without telling the server, and leaves the tabs and chat drafts as they
    // are.
    reset() {
      removeToken()
      this.forget()
    },
    // Doesn't touch the stored token, which may by now belong to a session in another tab.
    forget() {
      showsDataOf(undefined)
      useDictStore().reset()
      clearCache()
      clearAiPrefill()
      this.$patch((state) => Object.assign(state, signedOut(), { token: null }))
    },
    // A list needs just one match, so an empty one is refused to all but holders of `PERM_ALL`.
    hasPerm(wanted?: string | readonly string[] | null): boolean {
      if (wanted == null || wanted === '') return true
      return this.isAdmin || [wanted].flat().some((perm) => this.perms.includes(perm))
    },
  },
})
