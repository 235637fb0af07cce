/*
 * Holds the state of picking several messages from a conversation. The ticked ids are the source,
 * and the messages are derived from them and the loaded window, so a ticked message may drop out
 * of `messages` while its id stays in `ids`. Actions on the whole selection go through `every`,
 * which notices that difference.
 */
import { computed, ref, shallowRef } from 'vue'
import type { ImMessage } from '../../engine/recordTypes'
import { messageForwardable, messageSelectable } from './eligibility'
import type { ListContext } from './listContext'

export type Selection = ReturnType<typeof useSelection>

const MOST_SELECTED = 100

export function useSelection(list: ListContext) {
  const selecting = ref(false)
  const ids = shallowRef<string[]>([])
  /** In the order of the window, not of ticking. */
  const messages = computed(() => {
    const selected = new Set(ids.value)
    if (!selected.size) return []
    return list.messages.value.filter(
      (message) => selected.has(message.clientMsgId) && messageSelectable(message),
    )
  })
  const forwardable = computed(() => every(messageForwardable))

  return { selecting, ids, messages, forwardable, every, begin, toggle, drop, end }

  function every(holds: (message: ImMessage) => boolean) {
    // Three ids with only two messages found give false: an action must not silently leave out one
    // that was unloaded or can no longer be selected.
    return ids.value.length > 0 && messages.value.length === ids.value.length && messages.value.every(holds)
  }

  function begin({ clientMsgId }: ImMessage) {
    ids.value = [clientMsgId]
    selecting.value = true
  }

  function toggle(message: ImMessage) {
    if (ids.value.includes(message.clientMsgId)) drop([message.clientMsgId])
    else if (messageSelectable(message))
      ids.value = [...ids.value, message.clientMsgId].slice(0, MOST_SELECTED)
  }

  function drop(gone: readonly string[]) {
    // Dropping the last id leaves selection mode on; only `end` leaves it.
    ids.value = ids.value.filter((id) => !gone.includes(id))
  }

  function end() {
    selecting.value = false
    ids.value = []
  }
}
