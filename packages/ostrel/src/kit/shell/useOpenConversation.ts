/*
 * Holds the record of the open conversation and replaces it as the client reports news. `open` and
 * `close` set and clear it, events pass through `change` or write it directly, and `conversation`
 * adds the profiles on reading. Group details are loaded apart from the record, through
 * `refreshGroup`, when the group opens, becomes active or its information changes.
 */
import { computed, shallowRef } from 'vue'
import type { ImConversation } from '../../engine/recordTypes'
import { useProfiles } from '../conversations/useProfiles'
import { isGroupInfoNotice, isGroupInfoSignal, isGroupSignalFor } from '../presentation/signals'
import { useClientEvents, type Kit } from '../services/context'

/** The open conversation, kept current by the client's events. */
export function useOpenConversation(kit: Kit) {
  const record = shallowRef<ImConversation>()
  const { contacts, withProfiles, loadGroup } = useProfiles(kit)
  const conversation = computed(() => record.value && withProfiles(record.value))

  function open(opened: ImConversation) {
    record.value = opened
    refreshGroup()
  }

  function close() {
    record.value = undefined
  }

  /** Has no effect once another conversation is open. */
  function change(conversationId: string, changes: Partial<ImConversation>) {
    // A shallow ref reacts only to a new value, so the record is copied instead of written to.
    if (record.value?.conversationId === conversationId) record.value = { ...record.value, ...changes }
  }

  function refreshGroup() {
    // A conversation without a group id has nothing to load.
    if (record.value?.groupId) void loadGroup(record.value.groupId)
  }

  useClientEvents(() => kit.client.value, {
    conversationsChanged(list) {
      const current = record.value
      const entry = current && list.find(({ conversationId }) => conversationId === current.conversationId)
      // A conversation missing from the list stays open as it is.
      if (!entry) return
      // A first message creates the conversation before the service has told its name.
      const next = { ...entry, name: entry.name || current.name, avatar: entry.avatar || current.avatar }
      // Setting an equal copy would still wake everything that depends on the record.
      if (JSON.stringify(next) !== JSON.stringify(current)) record.value = next
    },
    groupLifecycle(event) {
      if (record.value?.groupId !== event.groupId) return
      change(record.value.conversationId, { groupLifecycle: event })
      if (event.state === 'active') refreshGroup()
    },
    messageChanged(message) {
      if (message.conversationId === record.value?.conversationId && isGroupInfoNotice(message))
        refreshGroup()
    },
    controlSignal(signal) {
      if (isGroupInfoSignal(signal) && isGroupSignalFor(signal, record.value?.groupId)) refreshGroup()
    },
    connectionState({ state }) {
      if (state !== 'disconnected' && state !== 'authenticationRequired') return
      close()
      contacts.value = []
    },
  })

  return { conversation, withProfiles, open, close, change }
}
