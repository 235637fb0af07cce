import { computed, provide, toRaw, watch } from 'vue'
import type { ImMessage } from '../../engine/recordTypes'
import { oncePerClient } from '../../policy'
import { DRAFTS_KEY, DraftStore, type DraftPersistence } from '../composer/drafts'
import type { KitClient } from '../services/config'
import { useClientEvents, type Kit } from '../services/context'

const isGone = (message: ImMessage) =>
  message.sdkStatus === 'revoked' || message.contentType === 'ntf.deleted'

/** A chat page that waits in the background must not go on with what was sent or rewritten in another. */
const draftsOf = oncePerClient((client: KitClient, persistence?: DraftPersistence | null) => {
  let userId = ''
  // What comes back after the session's end is still its user's.
  const lastUser = () => (userId = client.getSessionSnapshot()?.userId ?? userId)
  return new DraftStore(lastUser, () => persistence)
})

/** The drafts of all conversations, and the quote of the open one. */
export function useDrafts(kit: Kit, openId: () => string) {
  const drafts = draftsOf(toRaw(kit.client.value), kit.config.value.draftPersistence)
  const quote = computed(() => drafts.get(openId())?.quote ?? null)

  function setQuote(message: ImMessage) {
    const empty = { text: '', mentions: [], selectionStart: 0, selectionEnd: 0 }
    drafts.set(openId(), { ...(drafts.get(openId()) ?? empty), quote: message })
  }

  function dropQuote(conversationId = openId(), messageIds?: string[]) {
    drafts.invalidateQuote(conversationId, messageIds)
  }

  /** A stored draft knows only the id of the message it quotes. */
  async function restoreQuote(conversationId: string) {
    const draft = conversationId ? drafts.get(conversationId) : undefined
    if (!draft?.quoteId || draft.quote) return
    const { quoteId } = draft
    const found = await kit
      .request<ImMessage[]>('messages.getMany', { clientMessageIds: [quoteId] })
      .catch(() => undefined)
    const current = drafts.get(conversationId)
    if (!found || openId() !== conversationId || current?.quote || current?.quoteId !== quoteId) return
    const message = found.find(
      (entry) => entry.clientMsgId === quoteId && entry.conversationId === conversationId,
    )
    if (message && !isGone(message)) setQuote(message)
    else dropQuote(conversationId)
  }

  provide(DRAFTS_KEY, drafts)
  watch(openId, restoreQuote, { flush: 'sync' })
  useClientEvents(() => kit.client.value, {
    messageChanged: (message) => isGone(message) && dropQuote(message.conversationId, [message.clientMsgId]),
    messagesDeleted: ({ conversationId, clientMessageIds }) => dropQuote(conversationId, clientMessageIds),
    conversationCleared: ({ conversationId }) => dropQuote(conversationId),
    connectionState: ({ state }) => state === 'authenticationRequired' && drafts.clear(),
  })

  return { quote, setQuote, dropQuote }
}
