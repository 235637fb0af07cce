/*
 * Holds the conversation list and its loading state, and sees to it that the groups in the list
 * have profiles. A load shows the stored list first, asks the service if that is empty, and
 * fetches contacts and groups alongside. Lists delivered by events replace the shown one and
 * outrank answers still under way. Groups that the group list lacks are then fetched one by one.
 */
import { onBeforeUnmount, ref, shallowRef, watch } from 'vue'
import { newest } from '../../engine/newest'
import type { ImConversation } from '../../engine/recordTypes'
import { isGroupInfoNotice, isGroupInfoSignal, signalGroupId } from '../presentation/signals'
import { useClientEvents, type Kit } from '../services/context'
import { firstFilled } from '../services/firstFilled'
import { unsentOf } from '../services/unsent'
import { useProfiles } from './useProfiles'

/** The client's conversations in its own order, kept current by its events. */
export function useConversations(kit: Kit) {
  const conversations = shallowRef<ImConversation[]>([])
  const state = ref<'loading' | 'loaded' | 'failed'>('loading')
  const profiles = useProfiles(kit)
  // Groups asked for singly since the last load. A failed fetch takes its id out again, so a later
  // event can retry it.
  const fetchedGroups = new Set<string>()
  const begin = newest()
  // Separate from `begin`: a delivered list makes only the load's own lists outdated, while the
  // load must still go on to set `state`.
  const beginList = newest()

  async function load() {
    const isCurrent = begin()
    const isNewestList = beginList()
    state.value = 'loading'
    fetchedGroups.clear()
    const show = (list: ImConversation[]) => {
      // A list that was delivered meanwhile is the newer one.
      if (isCurrent() && isNewestList()) conversations.value = list
    }
    // The stored list shows at once: the profiles come from the service, page by page.
    const showList = async () => {
      const stored = await kit.request<ImConversation[]>('conversations.list')
      show(stored)
      // On a new device nothing is stored yet: only the service knows that there is nothing.
      if (!stored.length)
        await kit.request<ImConversation[]>('conversations.refresh').then(show, () => (isKnown = false))
    }
    let isKnown = true
    // `allSettled` waits for the profiles without letting them decide the outcome: only the list's
    // result is read.
    const [list] = await Promise.allSettled([showList(), profiles.loadContacts(), profiles.loadGroups()])
    if (!isCurrent()) return
    // If nothing is stored and the refresh fails, `isKnown` is false and the state is 'failed',
    // unless an event has delivered conversations meanwhile.
    state.value = list.status === 'fulfilled' && (isKnown || conversations.value.length) ? 'loaded' : 'failed'
    if (list.status === 'rejected') return kit.toastError(list.reason)
    // Must follow the new state, since it does nothing during 'loading'.
    fetchMissingGroups()
  }

  function fetchMissingGroups() {
    // The group list may still be coming and make single requests needless; `load` calls again at
    // its end.
    if (state.value === 'loading') return
    for (const conversation of conversations.value) {
      const groupId = firstFilled(conversation.groupId)
      if (!profiles.groups.value.has(groupId) && !fetchedGroups.has(groupId)) void fetchGroup(groupId)
    }
  }

  async function fetchGroup(groupId: string | null) {
    if (!groupId) return
    // Noted before the request, so events arriving meanwhile don't ask for the same group again.
    fetchedGroups.add(groupId)
    if (!(await profiles.loadGroup(groupId))) fetchedGroups.delete(groupId)
  }

  async function togglePinned({ conversationId, isPinned }: ImConversation) {
    // Anything but 1, a missing value included, counts as unpinned. The list changes only after
    // the request has succeeded.
    await kit.request('conversations.update', { conversationId, pinned: isPinned !== 1 })
    conversations.value = conversations.value.map((entry) =>
      entry.conversationId === conversationId ? { ...entry, isPinned: isPinned === 1 ? 0 : 1 } : entry,
    )
  }

  async function remove(conversationId: string, how: 'hide' | 'delete') {
    await kit.request(`conversations.${how}`, { conversationId })
    // Hiding keeps the unsent text; only deleting drops it.
    if (how === 'delete') unsentOf(kit).drop(conversationId)
    // It is still there when something was said in it meanwhile.
    conversations.value = await kit.request<ImConversation[]>('conversations.list')
  }

  useClientEvents(() => kit.client.value, {
    conversationsChanged(list) {
      // Called for its effect: list answers that the load still awaits are now outdated.
      beginList()
      conversations.value = list
      fetchMissingGroups()
    },
    groupsChanged: fetchMissingGroups,
    // Calls `fetchGroup` directly, past the test for known groups, so a profile already held is
    // renewed.
    groupLifecycle: (event) => event.state === 'active' && fetchGroup(event.groupId),
    messageChanged: (message) => isGroupInfoNotice(message) && fetchGroup(message.groupId),
    controlSignal(signal) {
      if (!isGroupInfoSignal(signal)) return
      const groupId = signalGroupId(signal)
      void (groupId ? fetchGroup(groupId) : profiles.loadGroups())
    },
    connectionState: load,
  })
  // Does the first load at setup and another when the client is replaced.
  watch(kit.client, load, { immediate: true })
  // A load that ends after unmounting finds itself outdated and changes neither list nor state,
  // nor shows an error.
  onBeforeUnmount(begin)

  return { conversations, state, withProfiles: profiles.withProfiles, load, togglePinned, remove }
}
