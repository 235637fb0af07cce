/*
 * Keeps what the chat needs across pages: the directory of colleagues, the wish to open a chat,
 * and the recent direct chats. The directory belongs to the session's token and lives in memory;
 * loadContacts lets one request serve everyone who asks meanwhile, and contact() looks people up
 * in what it brought. Recent chats belong to a user id and are stored after each change;
 * initRecents must come first, since changes for an owner other than the loaded one are ignored.
 */
import { defineStore } from 'pinia'
import { getToken } from '@/api/client'
import { listChatContacts, type ChatContact } from '@/api/system/chat'
import type { BusinessChatContext } from '@/utils/chat/businessChat'
import { translate } from '@/utils/i18n'
import { personName } from '@/utils/person'
import { readStorage, writeStorage } from '@/utils/storage'

/** A wish to talk with colleagues, until it is answered or closed. */
export interface ChatIntent {
  id: number
  /** The session it belongs to. */
  owner: string | null
  context: BusinessChatContext | null
  personId: string | null
}

export interface RecentDirectChat {
  userId: string
  openedAt: number
  pinned?: boolean
  muted?: boolean
}

const MAX_RECENT = 100

/**
 * A function, so that reset gets new arrays and not those in use.
 */
const initialState = () => ({
  contacts: [] as ChatContact[],
  owner: null as string | null,
  loaded: false,
  loading: false,
  failed: false,
  intent: null as ChatIntent | null,
  serial: 0,
  recentOwner: null as string | null,
  recentDirect: [] as RecentDirectChat[],
})

let request: { token: string; contacts: Promise<ChatContact[]> } | undefined

/**
 * Ids become strings to match what contact() looks for, so 7 and '7' find the same person. A
 * missing erpUserId stays null, which contact() doesn't look up.
 */
const toContact = (record: Record<string, unknown>): ChatContact => ({
  ...(record as Partial<ChatContact>),
  name: personName(record, translate('components.user.unnamed')),
  erpUserId: record.erpUserId == null ? null : String(record.erpUserId),
  userId: String(record.userId),
})

const recentKey = (owner: string) => `kesto-chat-opened:${owner}`

function isRecent(value: unknown): value is RecentDirectChat {
  const { userId, openedAt } = (value ?? {}) as RecentDirectChat
  return (
    typeof userId === 'string' && /^\d{1,24}$/.test(userId) && Number.isSafeInteger(openedAt) && openedAt > 0
  )
}

export const useBusinessChatStore = defineStore('businessChat', {
  state: initialState,
  getters: {
    /** Lists ask for hundreds of people at once. */
    contactsByUser: ({ contacts }) => new Map(contacts.map((contact) => [contact.erpUserId, contact])),
  },
  actions: {
    reset() {
      request = undefined
      this.$patch((state) => Object.assign(state, initialState()))
    },

    async loadContacts(force = false): Promise<ChatContact[]> {
      const token = getToken()
      // Comes before the other checks, so that the last user's people are gone even when nobody is
      // signed in now.
      if (token !== this.owner) this.$patch({ contacts: [], loaded: false, failed: false, owner: token })
      if (!token) return []
      // Stands before the check for loaded, so a forced call joins a request under way; if that
      // one fails, everyone who joined sees the error.
      if (request?.token === token) return request.contacts
      if (this.loaded && !force) return this.contacts
      const current = { token, contacts: this.fetchContacts(token) }
      request = current
      try {
        return await current.contacts
      } finally {
        // The request of a newer user may have taken this place by now; its entry and its loading
        // sign must stay.
        if (request === current) request = undefined
        if (this.owner === token) this.loading = false
      }
    },

    /** An answer that comes after the user has changed is dropped. */
    async fetchContacts(token: string): Promise<ChatContact[]> {
      // Both must hold: the token can change before owner follows in the next loadContacts, and
      // reset empties owner whatever the token is.
      const isCurrent = () => getToken() === token && this.owner === token
      this.loading = true
      this.failed = false
      try {
        const records = await listChatContacts()
        if (!isCurrent()) return []
        this.contacts = records.map(toContact)
        this.loaded = true
        return this.contacts
      } catch (error) {
        if (isCurrent()) this.$patch({ failed: true, contacts: [], loaded: false })
        throw error
      }
    },

    contact(id: string | number | null | undefined): ChatContact | undefined {
      return id == null ? undefined : this.contactsByUser.get(String(id))
    },

    open(context: BusinessChatContext | null = null, personId: string | number | null = null) {
      // The number tells two wishes for the same person apart; reset starts it at 0 again.
      this.serial += 1
      this.intent = {
        id: this.serial,
        owner: getToken(),
        context,
        personId: personId === null ? null : String(personId),
      }
    },

    close() {
      this.intent = null
    },

    initRecents(owner: string) {
      // The same owner again reads nothing, so the list in memory isn't replaced by the stored
      // one.
      if (!owner || owner === this.recentOwner) return
      const stored = readStorage<unknown>(recentKey(owner), [])
      this.recentOwner = owner
      // Filtered before it is cut, so broken entries take none of the hundred places.
      this.recentDirect = (Array.isArray(stored) ? stored : [])
        .filter(isRecent)
        .filter(({ userId }) => userId !== owner)
        .slice(0, MAX_RECENT)
    },

    saveRecents() {
      if (this.recentOwner) writeStorage(recentKey(this.recentOwner), this.recentDirect)
    },

    rememberRecent(owner: string, userId: string) {
      if (owner !== this.recentOwner || userId === owner) return
      const known = this.recentDirect.find((entry) => entry.userId === userId)
      const others = this.recentDirect.filter((entry) => entry !== known)
      // What is known is spread first: pinned and muted survive, while openedAt is renewed. A
      // newcomer to a full list pushes the last entry out.
      this.recentDirect = [{ ...known, userId, openedAt: Date.now() }, ...others].slice(0, MAX_RECENT)
      this.saveRecents()
    },

    changeRecent(owner: string, userId: string, settings: Pick<RecentDirectChat, 'pinned' | 'muted'>) {
      if (owner !== this.recentOwner) return
      this.recentDirect = this.recentDirect.map((entry) =>
        entry.userId === userId ? { ...entry, ...settings } : entry,
      )
      this.saveRecents()
    },

    forgetRecents(owner: string, userIds: string[]) {
      if (owner !== this.recentOwner || !this.recentDirect.some(({ userId }) => userIds.includes(userId)))
        return
      this.recentDirect = this.recentDirect.filter(({ userId }) => !userIds.includes(userId))
      this.saveRecents()
    },
  },
})
