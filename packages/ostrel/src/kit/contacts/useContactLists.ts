/*
 * Loads four lists side by side and keeps them current through client events, directory signals
 * and local changes. Each `load` or `clear` begins a new round, and answers from an earlier round
 * are dropped. `friends` and `starred` are derived, so a change to the full list or to the
 * blacklist reaches both.
 */
import { computed, onScopeDispose, ref, shallowRef, type Ref } from 'vue'
import { newest } from '../../engine/newest'
import { listOf, plainObject, type PlainObject } from '../../engine/values'
import { contactUserId, flagSet } from '../presentation/people'
import { useClientEvents, type Kit } from '../services/context'
import { isDirectorySignal, isStarred } from './contactRecords'

/** The user's friends, friend requests, groups and blacklist, kept up to date. */
export function useContactLists(kit: Kit, onFailure: (failure: unknown) => void) {
  const allFriends = shallowRef<PlainObject[]>([])
  const requests = shallowRef<PlainObject[]>([])
  const groups = shallowRef<PlainObject[]>([])
  const blocked = shallowRef<PlainObject[]>([])
  const loading = ref(true)
  /** A list may be empty only because it didn't arrive. */
  const incomplete = ref(false)
  const complete = ref(false)
  const friends = computed(() => {
    const blockedIds = new Set(blocked.value.map(contactUserId))
    // Either source is enough to hide a person: the flag on the record or an entry in the
    // blacklist.
    return allFriends.value.filter((one) => !flagSet(one, 'isBlack') && !blockedIds.has(contactUserId(one)))
  })
  const starred = computed(() => friends.value.filter(isStarred))
  const begin = newest()
  // The check of the latest round, kept where `settle` can use it without beginning a round of its
  // own.
  let isNewest = begin()

  useClientEvents(() => kit.client.value, {
    contactsChanged: (list) => (allFriends.value = records(list)),
    groupsChanged: (list) => (groups.value = records(list)),
    controlSignal: (signal) => isDirectorySignal(signal) && load(),
  })
  // Begins a round that nobody fills, so answers and failures arriving after disposal are ignored.
  onScopeDispose(begin)

  return {
    friends,
    starred,
    requests,
    groups,
    blocked,
    loading,
    incomplete,
    countOf,
    load,
    clear,
    changeFriend,
    settle,
  }

  /** Nothing while an empty list may only not have come yet. */
  function countOf(list: PlainObject[]): number | undefined {
    return list.length || (complete.value ? 0 : undefined)
  }

  async function load(): Promise<void> {
    const isCurrent = (isNewest = begin())
    loading.value = true
    incomplete.value = false
    // Each list catches its own failure, so the others still fill and the failed one keeps its old
    // rows.
    const fill = async (list: Ref<PlainObject[]>, name: string) => {
      try {
        const answer = await kit.request(name)
        if (isCurrent()) list.value = records(answer)
      } catch (failure) {
        // Only the first failure of a round is passed on: if all four requests fail, `onFailure`
        // is called once.
        if (!isCurrent() || incomplete.value) return
        incomplete.value = true
        onFailure(failure)
      }
    }
    // `loading` ends with the friends, whether they came or failed, while the other lists may
    // still be on their way.
    await Promise.all([
      fill(allFriends, 'contacts.refresh').then(() => isCurrent() && (loading.value = false)),
      fill(requests, 'contacts.requests'),
      fill(groups, 'groups.refresh'),
      fill(blocked, 'contacts.blacklist'),
    ])
    // Not reset when a load begins, so a known zero stays a zero during a reload.
    if (isCurrent()) complete.value = !incomplete.value
  }

  function clear() {
    isNewest = begin()
    // The load that was cut off no longer ends `loading`, so it must be done here.
    loading.value = complete.value = false
    for (const list of [allFriends, requests, groups, blocked]) list.value = []
  }

  function changeFriend(userId: string, change: (friend: PlainObject) => PlainObject) {
    // A shallow ref notices only a new array, not a change inside the old one.
    allFriends.value = allFriends.value.map((one) => (contactUserId(one) === userId ? change(one) : one))
  }

  /** Takes an answered friend request off the list. */
  async function settle(request: PlainObject, accepted: boolean) {
    // Without a request id, all requests by the same person go.
    requests.value = requests.value.filter((other) =>
      request.requestId
        ? other.requestId !== request.requestId
        : contactUserId(other) !== contactUserId(request),
    )
    if (!accepted) return
    // Joins the present round: a full load under way isn't cancelled, and one begun during this
    // request makes its answer void.
    const isCurrent = isNewest
    const answer = await kit.request('contacts.refresh').catch(() => null)
    if (answer && isCurrent()) allFriends.value = records(answer)
  }
}

const records = (list: unknown) => listOf(list).map(plainObject)
