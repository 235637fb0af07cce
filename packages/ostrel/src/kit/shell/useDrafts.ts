import { onBeforeUnmount, provide, shallowRef, watch } from 'vue'
import type { ImMessage } from '../../engine/recordTypes'
import { DRAFTS_KEY, DraftStore } from '../composer/drafts'
import { useClientEvents, type Kit } from '../services/context'

const isGone = (message: ImMessage) =>
  message.sdkStatus === 'revoked' || message.contentType === 'ntf.deleted'

/** The drafts of all conversations, and the quote of the open one. */
export function useDrafts(kit: Kit, openId: () => string) {
  const drafts = new DraftStore(kit.userId, () => kit.config.value.draftPersistence)
  const quote = shallowRef<ImMessage | null>(null)

  const draftText = () => drafts.get(openId())?.text ?? ''

  function setText(text: string) {
    if (!openId()) return
    const draft = drafts.get(openId())
    if (draft?.text === text) return
    const caret = { selectionStart: text.length, selectionEnd: text.length }
    drafts.set(openId(), { text, mentions: draft?.mentions ?? [], quote: quote.value, ...caret })
  }

  function setQuote(message: ImMessage) {
    const empty = { text: '', mentions: [], selectionStart: 0, selectionEnd: 0 }
    quote.value = message
    drafts.set(openId(), { ...(drafts.get(openId()) ?? empty), quote: message })
  }

  function dropQuote(conversationId = openId(), messageIds?: string[]) {
    drafts.invalidateQuote(conversationId, messageIds)
    const isNamed = !messageIds || messageIds.includes(quote.value?.clientMsgId ?? '')
    if (conversationId === openId() && isNamed) quote.value = null
  }

  /** A stored draft knows only the id of the message it quotes. */
  async function restoreQuote(conversationId: string) {
    const draft = conversationId ? drafts.get(conversationId) : undefined
    quote.value = draft?.quote ?? null
    if (!draft?.quoteId || draft.quote) return
    const { quoteId } = draft
    const userId = kit.userId()
    const found = await kit
      .request<ImMessage[]>('messages.getMany', { clientMessageIds: [quoteId] })
      .catch(() => undefined)
    if (!found || openId() !== conversationId || kit.userId() !== userId) return
    if (quote.value || drafts.get(conversationId)?.quoteId !== quoteId) return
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
  onBeforeUnmount(() => drafts.clear(false))

  return { quote, draftText, setText, setQuote, dropQuote }
}
