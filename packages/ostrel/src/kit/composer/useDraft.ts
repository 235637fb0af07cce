import { inject, nextTick, ref, shallowRef, watch } from 'vue'
import type { ImMessage } from '../../engine/recordTypes'
import { isWithdrawn } from '../messages/ordering'
import { isInactiveGroup } from '../presentation/conversations'
import type { Composer } from './composerContext'
import { DRAFTS_KEY } from './drafts'
import { mentionsAfterEdit, normalizeMentions, type MentionRange } from './mentions'

export type ComposerDraft = ReturnType<typeof useDraft>

/** The text and mentions being written, kept with their conversation. */
export function useDraft(
  composer: Composer,
  field: () => HTMLTextAreaElement | null | undefined,
  onText: (text: string) => void,
) {
  const store = inject(DRAFTS_KEY, undefined)
  const text = ref('')
  const mentions = shallowRef<MentionRange[]>([])
  let owner = ''
  let edits = 0

  const content = [text, mentions, composer.quote]
  watch(content, () => edits++, { flush: 'sync' })
  watch(content, save, { flush: 'post' })

  return { text, mentions, field, setText, adopt, keepMentions, save, load, checkQuote, noteForSending }

  function setText(next: string, ranges = mentions.value) {
    text.value = next
    mentions.value = ranges
    onText(next)
    save()
  }

  /** For a text that comes from the host. */
  function adopt(next: string | undefined) {
    if (next === undefined || next === text.value) return
    text.value = next
    mentions.value = normalizeMentions(mentions.value, next)
  }

  function keepMentions(isKept: (mention: MentionRange) => boolean) {
    if (!mentions.value.every(isKept)) mentions.value = mentions.value.filter(isKept)
  }

  function save() {
    const conversation = composer.conversation()
    if (composer.userId() !== owner) return
    if (isInactiveGroup(conversation)) return store?.delete(conversation.conversationId)
    store?.set(conversation.conversationId, {
      text: text.value,
      mentions: mentions.value,
      quote: composer.quote(),
      selectionStart: field()?.selectionStart ?? text.value.length,
      selectionEnd: field()?.selectionEnd ?? text.value.length,
    })
  }

  async function load(hostText = '') {
    const isCurrent = composer.current()
    const stored = store?.get(composer.conversation().conversationId)
    owner = composer.userId()
    text.value = stored?.text ?? hostText
    mentions.value = normalizeMentions(stored?.mentions ?? [], text.value)
    await nextTick()
    if (!isCurrent()) return
    if (stored?.text === text.value && document.activeElement !== field()) {
      field()?.setSelectionRange(stored.selectionStart, stored.selectionEnd)
      save()
    }
    await checkQuote()
  }

  /** Drops the quote once its message has been revoked or deleted, by whomever. */
  async function checkQuote() {
    const id = composer.quote()?.clientMsgId
    if (!id) return
    const isCurrent = composer.current()
    const { conversationId } = composer.conversation()
    const found = await composer
      .request<ImMessage[]>('messages.getMany', { clientMessageIds: [id] })
      .catch(() => undefined)
    if (!found || !isCurrent() || composer.quote()?.clientMsgId !== id) return
    const quoted = found.find(
      (message) => message.clientMsgId === id && message.conversationId === conversationId,
    )
    if (quoted && !isWithdrawn(quoted)) return
    store?.invalidateQuote(conversationId, [id])
    composer.clearQuote()
  }

  /**
   * Gives what to call once the text is sent. What was written behind it meanwhile stays. It answers false, and keeps
   * everything, when the text itself was changed.
   */
  function noteForSending() {
    save()
    const isCurrent = composer.current()
    const { conversationId } = composer.conversation()
    const noted = { edits, owner, version: store?.version(conversationId) ?? 0 }
    const [sentText, sentQuote] = [text.value, composer.quote()]
    return () => {
      store?.deleteIfVersion(conversationId, noted.version, noted.owner)
      if (!isCurrent()) return false
      if (edits !== noted.edits && !(text.value.length > sentText.length && text.value.startsWith(sentText)))
        return false
      const rest = text.value.slice(sentText.length)
      setText(rest, normalizeMentions(mentionsAfterEdit(mentions.value, text.value, rest, 0), rest))
      return composer.quote() === sentQuote
    }
  }
}
