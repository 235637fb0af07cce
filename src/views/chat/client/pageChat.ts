import type { ImWebClient } from 'ostrel'
import { watch, type Ref } from 'vue'
import { getToken } from '@/api/client'
import { useBusinessChatStore } from '@/stores/businessChat'
import { withCloudFileMessages } from './cloudFileMessages'
import { withDirectoryOverlay, type DirectoryOverlay } from './directoryOverlay'
import { withNewDirectChatFallback } from './newDirectChat'

export interface PageChat extends DirectoryOverlay {
  /** The signed-in user's id at the chat service. */
  userId: string
  isCurrent: () => boolean
}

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
      forget: (peers) => store.forgetRecents(userId, peers),
      subscribe: (changed) => watch(() => store.recentDirect, changed),
    },
  })
  return { ...overlay, userId, isCurrent }
}
