import type { ImWebClient } from 'ostrel'
import type { UIKitConfig } from 'ostrel/kit'
import { watch, type Ref } from 'vue'
import { getToken } from '@/api/client'
import { useBusinessChatStore } from '@/stores/businessChat'
import { chatDraftsOf, storeChatDrafts } from '@/utils/chat/storedDrafts'
import { withCloudFileMessages } from './cloudFileMessages'
import { withDirectoryOverlay, type DirectoryOverlay } from './directoryOverlay'
import { withNewDirectChatFallback } from './newDirectChat'

export interface PageChat extends DirectoryOverlay {
  /** The signed-in user's id at the chat service. */
  userId: string
  isCurrent: () => boolean
  drafts: Drafts
}

type Drafts = NonNullable<UIKitConfig['draftPersistence']>

/** The kit keeps uploads with the client object, so every visit of the page must get the same one. */
const known = new WeakMap<ImWebClient, PageChat>()

/** The session's client as the kit is to see it; nothing while there is none. */
export function pageChatOf(session: Readonly<Ref<ImWebClient | null>>): PageChat | undefined {
  const client = session.value
  if (!client) return undefined
  if (!known.has(client)) known.set(client, wrap(client, session))
  return known.get(client)
}

function wrap(client: ImWebClient, session: Readonly<Ref<ImWebClient | null>>): PageChat {
  const store = useBusinessChatStore()
  const token = getToken()
  const userId = client.getSessionSnapshot()?.userId ?? ''
  const isCurrent = () => session.value === client && getToken() === token
  const context = { isCurrent, getContacts: () => store.loadContacts() }
  store.initRecents(userId)

  const overlay = withDirectoryOverlay(withCloudFileMessages(withNewDirectChatFallback(client, context)), {
    ...context,
    recents: {
      get: () => (store.recentOwner === userId ? store.recentDirect : []),
      remember: (peer) => store.rememberRecent(userId, peer),
      change: (peer, settings) => store.changeRecent(userId, peer, settings),
      forget: (peers) => store.forgetRecents(userId, peers),
      subscribe: (changed) => watch(() => store.recentDirect, changed),
    },
  })
  return { ...overlay, userId, isCurrent, drafts: createDrafts(userId) }
}

/** What somebody has begun to write waits while another page or another tab has the chat, and over a reload. */
function createDrafts(userId: string): Drafts {
  const drafts = chatDraftsOf<Parameters<Drafts['save']>[1]>(userId)
  const store = () => storeChatDrafts(userId, drafts)
  return {
    load: (conversationId) => drafts.get(conversationId),
    save(conversationId, draft) {
      drafts.set(conversationId, draft)
      store()
    },
    remove: (conversationId) => void (drafts.delete(conversationId) && store()),
    // The kit asks for it when the session has expired, but the next one is the same user's.
    clear: () => undefined,
  }
}
