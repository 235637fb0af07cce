/*
 * Keeps contacts and groups, and lays their profiles over conversations on request. Whole lists
 * come from loads and client events, and single groups from `loadGroup`. A failed request becomes
 * undefined, which the setters ignore, so the profiles already held stay in use.
 */
import { computed, shallowRef } from 'vue'
import { newest } from '../../engine/newest'
import type { ImConversation } from '../../engine/recordTypes'
import type { PlainObject } from '../../engine/values'
import { singlePeerId, withContactProfile, withGroupProfile } from '../presentation/conversationRow'
import { contactUserId } from '../presentation/people'
import { isContactSignal } from '../presentation/signals'
import { useClientEvents, type Kit } from '../services/context'
import { firstFilled } from '../services/firstFilled'

export const groupIdOf = (group: PlainObject | null | undefined) => firstFilled(group?.groupId, group?.id)

/** The names and avatars that contacts and groups lend to their conversations. */
export function useProfiles(kit: Kit) {
  const contacts = shallowRef<PlainObject[]>([])
  const groups = shallowRef(new Map<string, PlainObject>())
  // Indexed once per contact list, so `withProfiles` needn't search the list for each row. Of two
  // contacts with one id, the later wins.
  const contactsById = computed(
    () => new Map(contacts.value.map((contact) => [contactUserId(contact), contact])),
  )
  const beginContacts = newest()
  const beginGroups = newest()

  function withProfiles(conversation: ImConversation): ImConversation {
    const me = kit.userId()
    const contact = contactsById.value.get(singlePeerId(conversation, me))
    const group = groups.value.get(firstFilled(conversation.groupId))
    // Both helpers take a list, so the match goes in as a list of one, or an empty list when there
    // is none.
    return withGroupProfile(
      withContactProfile(conversation, contact ? [contact] : [], me),
      group ? [group] : [],
    )
  }

  function setContacts(list: unknown) {
    if (Array.isArray(list)) contacts.value = list
  }

  function setGroups(list: unknown) {
    // The new map replaces the old one, so a group added by `loadGroup` goes if this list lacks
    // it.
    if (Array.isArray(list)) groups.value = new Map(list.map((group) => [groupIdOf(group), group]))
  }

  /** Profiles only embellish, so here and below a failure is silent. */
  const ask = (name: string, args?: PlainObject) => kit.request(name, args).catch(() => undefined)

  async function loadContacts() {
    // Of two overlapping loads only the later one sets the contacts, whichever answers first.
    const isCurrent = beginContacts()
    const list = await ask('contacts.refresh')
    if (isCurrent()) setContacts(list)
  }

  async function loadGroups() {
    const isCurrent = beginGroups()
    const list = await ask('groups.refresh')
    if (isCurrent()) setGroups(list)
  }

  /** Says whether the group is known now. */
  async function loadGroup(groupId: string): Promise<boolean> {
    const group = (await ask('groups.get', { groupId })) as PlainObject | undefined
    // An answer for a different id is refused, or the group would be stored under a key that isn't
    // its own.
    if (!group || groupIdOf(group) !== groupId) return false
    // The shallow ref needs a new map to notice the change. It is copied after the request, so
    // groups that came in meanwhile are kept.
    groups.value = new Map(groups.value).set(groupId, group)
    return true
  }

  useClientEvents(() => kit.client.value, {
    contactsChanged: setContacts,
    groupsChanged: setGroups,
    controlSignal: (signal) => isContactSignal(signal) && loadContacts(),
  })

  return { contacts, groups, withProfiles, loadContacts, loadGroups, loadGroup }
}
