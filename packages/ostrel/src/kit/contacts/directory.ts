/*
 * Builds the one state object that the contact pages share and hands it down by provide and
 * inject. It joins the lists, the page history and discovery, and adds the open profile, the
 * search texts and the actions on people. An action goes through `run`, one at a time, and reports
 * only while the user is still on the page where it began. Each page move resets `busy` and
 * `failed`, so late answers must pass a `stillHere` check before they touch either. Connection
 * events reload the lists or empty the whole state.
 */
import { computed, inject, provide, ref, shallowRef, type InjectionKey, type Ref } from 'vue'
import { newest } from '../../engine/newest'
import type { ImConversation } from '../../engine/recordTypes'
import { plainObject, type PlainObject } from '../../engine/values'
import { contactUserId, flagSet } from '../presentation/people'
import { useClientEvents, type Kit } from '../services/context'
import type { ConfirmRequest } from '../widgets/useConfirm'
import { groupConversation, withStar } from './contactRecords'
import { useContactLists } from './useContactLists'
import { CONTACT_PAGES, useContactPages, type ContactPage } from './useContactPages'
import { useDiscovery } from './useDiscovery'

type Root = Readonly<Ref<HTMLElement | null>>
type Select = (conversation: ImConversation) => void

const DIRECTORY: InjectionKey<ReturnType<typeof createDirectory>> = Symbol('contacts')

export function provideDirectory(kit: Kit, root: Root, select: Select) {
  const directory = createDirectory(kit, root, select)
  provide(DIRECTORY, directory)
  // Returned as well as provided, since `inject` looks only at ancestors: the providing component
  // can't inject its own directory.
  return directory
}

/** What the pages of the contacts directory share. */
export const useDirectory = () => inject(DIRECTORY)!

function createDirectory(kit: Kit, root: Root, select: Select) {
  const busy = ref(false)
  const failed = ref(false)
  const lists = useContactLists(kit, fail)
  // A move frees the new page from an action still under way on the old one. That is why `run`
  // leaves `busy` alone once its page is gone: by then the flag may belong to a later action.
  const pages = useContactPages(root, () => (busy.value = failed.value = false))
  // Sharing `busy` makes a search and an action exclude each other.
  const discovery = useDiscovery(kit, pages, busy)
  const friendSearch = ref('')
  const groupSearch = ref('')
  const profile = shallowRef<PlainObject>({})
  /** Until the details have come, the profile holds only what its row knew. */
  const hasDetails = ref(false)
  const confirmation = shallowRef<ConfirmRequest>()
  /** Remarks that were typed and not yet saved, by person. */
  const typedRemarks = new Map<string, { remark: string; description: string }>()
  const isFriend = computed(() => {
    const id = contactUserId(profile.value)
    // The record's own flag is enough; without it, the person counts as a friend when the list,
    // which leaves out blocked people, holds the same id.
    return flagSet(profile.value, 'isFriend') || lists.friends.value.some((one) => contactUserId(one) === id)
  })
  const beginProfile = newest()

  useClientEvents(() => kit.client.value, {
    connectionState({ state }) {
      if (state === 'connected') void reload()
      else if (state === 'disconnected' || state === 'authenticationRequired') forgetAll()
    },
  })
  void reload()

  return {
    ...lists,
    ...pages,
    kit,
    t: kit.t,
    discovery,
    busy,
    failed,
    friendSearch,
    groupSearch,
    profile,
    hasDetails,
    isFriend,
    confirmation,
    typedRemarks,
    select,
    fail,
    reload,
    mayOpen,
    open,
    openProfile,
    loadProfile,
    openGroup,
    run,
    changePerson,
    setStarred,
    requestFriend,
  }

  function fail(failure: unknown) {
    failed.value = true
    kit.toastError(failure)
  }

  function reload() {
    failed.value = false
    // `load` reports a failed request through `fail` instead of rejecting, so `run` can await it
    // without landing in its own catch.
    return lists.load()
  }

  function forgetAll() {
    lists.clear()
    // Being a move, this also ends the `stillHere` checks of running actions, which then finish
    // without a message.
    pages.toMenu()
    discovery.forget()
    friendSearch.value = groupSearch.value = ''
    // Called only for its effect: the profile request under way stops being the current one, so
    // its answer can't refill the profile emptied below.
    beginProfile()
    profile.value = {}
    confirmation.value = undefined
    typedRemarks.clear()
  }

  function mayOpen(page: ContactPage): boolean {
    return kit.enabled(CONTACT_PAGES[page].feature)
  }

  function open(page: ContactPage) {
    // `push` itself doesn't ask whether the feature is enabled, so a caller that uses it directly
    // must do so.
    if (mayOpen(page)) pages.push(page)
  }

  function openProfile(person: PlainObject) {
    if (!mayOpen('profile')) return
    // The push comes first because `loadProfile` takes its `stillHere` check at once. A move after
    // that would end the check and silence a failure.
    pages.push('profile')
    void loadProfile(person)
  }

  async function loadProfile(person: PlainObject) {
    const isCurrent = beginProfile()
    // Two checks with different reach: an answer is kept until another profile is begun, even when
    // the user has gone on to a further page, but a failure is shown only on the page where
    // loading started.
    const isHere = pages.stillHere()
    const query = { userId: contactUserId(person) }
    const host = kit.config.value.directory
    profile.value = person
    hasDetails.value = false
    try {
      const details = await (host?.get ? host.get(query) : kit.request('contacts.get', query))
      if (!isCurrent()) return
      // Details win over the row's fields, and fields that only the row had survive.
      profile.value = { ...person, ...plainObject(details) }
      hasDetails.value = true
    } catch (failure) {
      if (isHere()) fail(failure)
    }
  }

  async function openGroup(group: PlainObject) {
    const isCurrent = pages.stillHere()
    try {
      const stored = await kit.request<ImConversation[]>('conversations.list')
      // After a move the answer is dropped, so a late list can't open a conversation the user no
      // longer waits for.
      if (isCurrent()) select(groupConversation(group, stored))
    } catch (failure) {
      if (isCurrent()) fail(failure)
    }
  }

  /** One action at a time. False when it failed, and when the user has moved on meanwhile. */
  async function run(action: () => Promise<unknown>, doneText: string, { reloads = true } = {}) {
    // A second action is refused without a message, and its request is never sent.
    if (busy.value) return false
    const isCurrent = pages.stillHere()
    busy.value = true
    failed.value = false
    try {
      await action()
      // The action itself has succeeded here; only the message and the reload are skipped.
      if (!isCurrent()) return false
      kit.toast(doneText)
      if (reloads) await reload()
      // Asked again because the user may have moved on during the reload.
      return isCurrent()
    } catch (failure) {
      if (isCurrent()) fail(failure)
      return false
    } finally {
      if (isCurrent()) busy.value = false
    }
  }

  function changePerson(userId: string, change: (person: PlainObject) => PlainObject) {
    lists.changeFriend(userId, change)
    // The open profile is a merged copy, not the list's own object, so both need the change.
    if (contactUserId(profile.value) === userId) profile.value = change(profile.value)
  }

  function setStarred(person: PlainObject, starred: boolean) {
    const userId = contactUserId(person)
    const save = async () => {
      await kit.request('contacts.setStarred', { userId, starred })
      // Part of the action, so it runs only after the request succeeded, and even when the user
      // has left the page. It also makes a reload needless.
      changePerson(userId, (one) => withStar(one, starred))
    }
    return run(save, '标星设置已更新', { reloads: false })
  }

  function requestFriend(person: PlainObject, { scanned = false, message = '' } = {}) {
    const userId = contactUserId(person)
    const send = async () => {
      await kit.request('contacts.requestFriend', {
        userId,
        srcFrom: scanned ? '2' : '0',
        source: scanned ? 1 : 0,
        discoveryCapability: person.discoveryCapability,
        description: message,
      })
      // Someone who isn't in the friend list gets the mark only on the open profile, and only if
      // that shows the same id.
      changePerson(userId, (one) => ({ ...one, friendRequestPending: true }))
    }
    return run(send, '好友申请已发送', { reloads: false })
  }
}
