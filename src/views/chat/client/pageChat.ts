import type { ImWebClient } from 'ostrel'
import { takeOverUnsent, type UIKitConfig } from 'ostrel/kit'
import { effectScope, watch, type Ref } from 'vue'
import { getToken } from '@/api/client'
import { useBusinessChatStore } from '@/stores/businessChat'
import { useUserStore } from '@/stores/user'
import { readChatDrafts, writeChatDrafts } from '@/utils/chat/storedDrafts'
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

type Session = Readonly<Ref<ImWebClient | null>>

/**
 * The kit keeps what isn't sent yet with the client object, so every visit of the page must get the same one. It outlasts the
 * session, too, which ends with the frame around the pages.
 */
let latest: { session: Session; client: ImWebClient; chat: PageChat } | undefined

/** The session's client as the kit is to see it; nothing while there is none. */
export function pageChatOf(session: Session): PageChat | undefined {
  const client = session.value
  if (!client) return undefined
  const last = latest
  if (last?.client === client) return last.chat
  const chat = wrap(client, session)
  if (last?.chat.userId === chat.userId) takeOverUnsent(chat.client, last.chat.client)
  // Files on their way go on with the next client, wherever the user is by then.
  if (last?.session !== session) effectScope(true).run(() => watch(session, () => pageChatOf(session)))
  latest = { session, client, chat }
  return chat
}

function wrap(client: ImWebClient, session: Session): PageChat {
  const store = useBusinessChatStore()
  const token = getToken()
  const userId = client.getSessionSnapshot()?.userId ?? ''
  const isCurrent = () => session.value === client && getToken() === token
  const user = useUserStore()
  const owner = user.user?.id
  /** Also while the session has expired: the user may sign in again in another tab. */
  const isSignedIn = () => owner !== undefined && user.user?.id === owner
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
  return { ...overlay, userId, isCurrent, drafts: createDrafts(userId, isSignedIn) }
}

/** What somebody has begun to write waits while another tab has the chat, and over a reload. */
function createDrafts(userId: string, isSignedIn: () => boolean): Drafts {
  const keep = (conversationId: string, draft?: unknown) => {
    // The page may save once more after the sign-out.
    if (isSignedIn()) writeChatDrafts(userId, { ...readChatDrafts(userId), [conversationId]: draft })
  }
  return {
    load: (conversationId) => readChatDrafts(userId)[conversationId] as ReturnType<Drafts['load']>,
    save: keep,
    remove: (conversationId) => keep(conversationId),
    // The kit asks for it when the session has expired, but the next one is the same user's.
    clear: () => undefined,
  }
}
