/*
 * Presents the open conversation's draft as computed values over a store keyed by conversation id,
 * so that switching conversations switches the draft without copying. Text and mention changes go
 * through `write`, which merges them and records the field's selection. `load` restores that
 * selection and then checks the quote. `take` empties the draft for a send and returns the way to
 * undo it.
 */
import { computed, nextTick } from 'vue'
import type { ImMessage } from '../../engine/recordTypes'
import { isWithdrawn } from '../messages/ordering'
import { isInactiveGroup } from '../presentation/conversations'
import { unsentOf } from '../services/unsent'
import type { Composer } from './composerContext'
import type { Draft } from './drafts'
import type { MentionRange } from './mentions'

export type ComposerDraft = ReturnType<typeof useDraft>

/**
 * Stands for "nothing stored". `save` compares by identity with this one object, so it must be
 * neither copied nor changed.
 */
const EMPTY: Draft = { text: '', mentions: [], selectionStart: 0, selectionEnd: 0 }

/** The text and mentions being written, as the store holds them for the open conversation. */
export function useDraft(
  composer: Composer,
  field: () => HTMLTextAreaElement | null | undefined,
  onText: (text: string) => void,
) {
  const store = unsentOf(composer).texts
  const openId = () => composer.conversation().conversationId
  const draft = computed(() => store.get(openId()) ?? EMPTY)
  const text = computed(() => draft.value.text)
  const mentions = computed(() => draft.value.mentions)

  return { text, mentions, field, setText, adopt, keepMentions, save, load, checkQuote, take }

  function setText(next: string, ranges = mentions.value) {
    write({ text: next, mentions: ranges })
    onText(next)
  }

  /** For a text that comes from the host. */
  function adopt(next: string | undefined) {
    // Unlike `setText` this doesn't call `onText`, so a text from the host isn't reported as an
    // edit.
    if (next !== undefined && next !== text.value) write({ text: next })
  }

  function keepMentions(isKept: (mention: MentionRange) => boolean) {
    if (!mentions.value.every(isKept)) write({ mentions: mentions.value.filter(isKept) })
  }

  // The empty `write` changes no text but stores the current selection, which `load` puts back
  // later.
  function save() {
    if (isInactiveGroup(composer.conversation())) store.delete(openId())
    else if (draft.value !== EMPTY) write({})
  }

  function write(changes: Partial<Draft>) {
    const next = { ...draft.value, ...changes }
    store.set(openId(), {
      ...next,
      selectionStart: field()?.selectionStart ?? next.text.length,
      selectionEnd: field()?.selectionEnd ?? next.text.length,
    })
  }

  async function load(hostText = '') {
    const isCurrent = composer.current()
    if (isInactiveGroup(composer.conversation())) store.delete(openId())
    else if (!store.get(openId()) && hostText) adopt(hostText)
    // Read before the wait, and applied after it: the textarea gets its new text in Vue's next
    // flush, and a selection set earlier would be measured against the old text. A focused field
    // keeps its own selection.
    const { selectionStart, selectionEnd } = draft.value
    await nextTick()
    if (!isCurrent()) return
    if (document.activeElement !== field()) field()?.setSelectionRange(selectionStart, selectionEnd)
    await checkQuote()
  }

  /** Drops the quote once its message has been revoked or deleted, by whomever. */
  async function checkQuote() {
    const id = composer.quote()?.clientMsgId
    if (!id) return
    const isCurrent = composer.current()
    const conversationId = openId()
    const found = await composer
      .request<ImMessage[]>('messages.getMany', { clientMessageIds: [id] })
      .catch(() => undefined)
    // A failed request proves nothing about the message, so the quote stays. It also stays if the
    // user has switched conversations or quoted something else meanwhile.
    if (!found || !isCurrent() || composer.quote()?.clientMsgId !== id) return
    const quoted = found.find(
      (message) => message.clientMsgId === id && message.conversationId === conversationId,
    )
    if (quoted && !isWithdrawn(quoted)) return
    store.invalidateQuote(conversationId, [id])
    composer.clearQuote()
  }

  /** Empties the field for the next message. Gives what brings this one back when it can't be sent. */
  function take() {
    const conversationId = openId()
    // Copied before the deletion, after which `draft` falls back to `EMPTY`. The id is captured
    // too, so the draft returns to its own conversation even if another is open by then.
    const taken = { ...draft.value, quote: composer.quote() }
    store.delete(conversationId)
    composer.clearQuote()
    onText('')
    return () => store.giveBack(conversationId, taken)
  }
}
