/*
 * Ties the textarea's events to the pure mention functions, and writes text and ranges together
 * through `draft.setText`. The picker shares `position` with the edits: opening sets it to the
 * "@", a picked member moves it on, a removal in front pulls it back, and closing the panel clears
 * it. Opening waits for the group's members to load.
 */
import { nextTick, watch } from 'vue'
import { reporting, type Composer } from './composerContext'
import {
  insertMention,
  mentionsAfterEdit,
  mentionUnderKey,
  removeMention,
  type MentionCandidate,
  type MentionEdit,
  type MentionRange,
} from './mentions'
import type { ComposerDraft } from './useDraft'
import type { GroupStanding } from './useGroupStanding'

export type MentionEditing = ReturnType<typeof useMentionEditing>

/** Keeps the mentions true to the text while it is edited, and opens their picker. */
export function useMentionEditing(composer: Composer, draft: ComposerDraft, group: GroupStanding) {
  const { text, mentions, field } = draft
  const { panel } = composer
  /** Where the next picked member goes. */
  let position: number | undefined

  // Runs synchronously with the close. Flushed later, it could wipe a position that `openPicker`
  // had set in the meantime.
  watch(panel, (_, before) => before === 'mention' && (position = undefined), { flush: 'sync' })
  watch(group.candidates, (candidates) => {
    if (candidates) draft.keepMentions(({ id }) => candidates.some((candidate) => candidate.id === id))
  })

  return { onInput, onDeleteKey, remove, toggle, togglePicker }

  function onInput({ data }: InputEvent) {
    const { value, selectionStart: caret } = field()!
    // Has to come before `setText`, which replaces the `text` it compares with.
    const hasGrown = value.length > text.value.length
    draft.setText(value, mentionsAfterEdit(mentions.value, text.value, value, caret))
    // A paste brings no "@" in `data`, so the character before the caret is looked at too. That
    // counts only if the text grew: deleting back to an "@" opens nothing.
    const isAt = data === '@' || (hasGrown && value[caret - 1] === '@')
    if (isAt && composer.conversation().groupId) void openPicker(caret - 1)
    else if (panel.value === 'mention' && !value) panel.value = ''
  }

  function onDeleteKey(event: KeyboardEvent, key: 'Backspace' | 'Delete') {
    const mention = mentionUnderKey(mentions.value, key, field()!.selectionStart, field()!.selectionEnd)
    if (!mention) return
    // Otherwise the browser would delete another character after the whole mention is gone.
    event.preventDefault()
    remove(mention)
  }

  function apply(edit: MentionEdit) {
    draft.setText(edit.text, edit.mentions)
    void nextTick(() => field()?.setSelectionRange(edit.caret, edit.caret))
  }

  function remove(mention: MentionRange) {
    const edit = removeMention(text.value, mentions.value, mention)
    if (position !== undefined && position > mention.start)
      position = Math.max(mention.start, position - (text.value.length - edit.text.length))
    apply(edit)
  }

  function toggle(candidate: MentionCandidate) {
    const own = mentions.value.filter(({ id }) => id === candidate.id)
    // Goes from last to first, because removing an earlier one would shift the offsets of those
    // behind it.
    if (own.length) return own.reverse().forEach(remove)
    const at = Math.min(position ?? field()?.selectionStart ?? Infinity, text.value.length)
    const edit = insertMention(text.value, mentions.value, candidate, at)
    position = edit.caret
    apply(edit)
  }

  function togglePicker() {
    if (panel.value === 'mention') {
      panel.value = ''
      return
    }
    const { selectionStart, selectionEnd } = field()!
    const next = `${text.value.slice(0, selectionStart)}@${text.value.slice(selectionEnd)}`
    const caret = selectionStart + 1
    apply({ text: next, mentions: mentionsAfterEdit(mentions.value, text.value, next, caret), caret })
    field()!.focus()
    void openPicker(selectionStart)
  }

  async function openPicker(at: number) {
    // Set before the check, so an open picker takes the new place as well.
    position = at
    if (panel.value === 'mention') return
    panel.value = ''
    await reporting(composer, async (isCurrent) => {
      // A failed reload is tolerated as long as candidates from an earlier one are there.
      await group.load().catch((failure) => {
        if (!group.candidates.value) throw failure
      })
      // The members may arrive after the "@" was deleted or sent.
      if (isCurrent() && !panel.value && position === at && text.value[at] === '@') panel.value = 'mention'
    })
  }
}
