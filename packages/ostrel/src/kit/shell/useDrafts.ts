/*
 * Gives the open conversation its quoted message and keeps the quotes of the drafts in step with
 * the client. A change of the open id starts `restoreQuote`, which turns a stored id back into a
 * message; the client's events remove quotes whose message is gone. Drafts and quotes live
 * together in the store from `unsentOf`, and losing the login clears it.
 */
import { computed, watch } from 'vue'
import type { ImMessage } from '../../engine/recordTypes'
import { useClientEvents, type Kit } from '../services/context'
import { unsentOf } from '../services/unsent'

const isGone = (message: ImMessage) =>
  message.sdkStatus === 'revoked' || message.contentType === 'ntf.deleted'

/** The drafts of all conversations, and the quote of the open one. */
export function useDrafts(kit: Kit, openId: () => string) {
  const drafts = unsentOf(kit).texts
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
    // A failed request leaves the quote id in the draft, so opening the conversation again tries
    // once more.
    const found = await kit
      .request<ImMessage[]>('messages.getMany', { clientMessageIds: [quoteId] })
      .catch(() => undefined)
    // While the request ran, the person may have opened another conversation or quoted something
    // else; the answer counts only if the draft still waits for this id.
    const current = drafts.get(conversationId)
    if (!found || openId() !== conversationId || current?.quote || current?.quoteId !== quoteId) return
    const message = found.find(
      (entry) => entry.clientMsgId === quoteId && entry.conversationId === conversationId,
    )
    if (message && !isGone(message)) setQuote(message)
    else dropQuote(conversationId)
  }

  watch(openId, restoreQuote, { flush: 'sync' })
  useClientEvents(() => kit.client.value, {
    messageChanged: (message) => isGone(message) && dropQuote(message.conversationId, [message.clientMsgId]),
    messagesDeleted: ({ conversationId, clientMessageIds }) => dropQuote(conversationId, clientMessageIds),
    conversationCleared: ({ conversationId }) => dropQuote(conversationId),
    connectionState: ({ state }) => state === 'authenticationRequired' && drafts.clear(),
  })

  return { quote, setQuote, dropQuote }
}
