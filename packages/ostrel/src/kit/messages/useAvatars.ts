/*
 * Holds the user's own profile and a map from user id to picture link for the members of a group.
 * Each loader stores its answer only if the session or conversation that asked is still the
 * current one.
 */
import { shallowRef } from 'vue'
import type { PlainObject } from '../../engine/values'
import { avatarUrlOf, contactUserId } from '../presentation/people'
import type { ListContext } from './listContext'

/** The pictures beside the messages. Without them the rows show initials, so failures pass in silence. */
export function useAvatars(list: ListContext) {
  const ownProfile = shallowRef(list.client.value.getSessionSnapshot())
  const memberAvatars = shallowRef(new Map<string, string>())

  return { ownProfile, memberAvatars, loadOwnProfile, loadMemberAvatars }

  async function loadOwnProfile() {
    ownProfile.value = list.client.value.getSessionSnapshot()
    if (avatarUrlOf(ownProfile.value)) return
    const asked = list.userId()
    const avatar = avatarUrlOf(await list.request<PlainObject>('profile.get').catch(() => null))
    const snapshot = list.client.value.getSessionSnapshot()
    if (avatar && snapshot?.userId === asked) ownProfile.value = { ...snapshot, avatar }
  }

  async function loadMemberAvatars() {
    // Without a groupId the id itself is tried: 'g_42' gives '42'. If neither names a group, the
    // map stays as it is.
    const groupId = list.conversation()?.groupId || /^g_(.+)/.exec(list.conversationId())?.[1]
    if (!groupId) return
    const isCurrent = list.current()
    const members = await list.request<PlainObject[]>('groups.members', { groupId }).catch(() => null)
    if (!isCurrent() || !Array.isArray(members)) return
    // Members without an id or a picture are left out of the map.
    const links = members.map((member) => [contactUserId(member), avatarUrlOf(member)] as const)
    memberAvatars.value = new Map(links.filter(([id, link]) => id && link))
  }
}
