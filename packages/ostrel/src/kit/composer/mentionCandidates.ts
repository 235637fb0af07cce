/*
 * Lists whom the user can mention in a group: everyone first, if their role permits it, then the
 * other members in the given order.
 */
import type { PlainObject } from '../../engine/values'
import { asText, firstPresent } from '../presentation/content'
import {
  avatarUrlOf,
  contactDisplayName,
  currentMemberRole,
  groupPermission,
  memberUserId,
} from '../presentation/people'
import { untranslated, type Translate } from '../presentation/wording'
import { EVERYONE, type MentionCandidate } from './mentions'

export interface MentionChoice extends MentionCandidate {
  avatar: string
  roleLabel: string
}

// oxlint-disable-next-line no-control-regex
const USABLE_ID = /^[^\u0000-\u0020\u007f]{1,256}$/

export function mentionCandidates(
  group: PlainObject,
  members: readonly PlainObject[],
  me: string,
  t: Translate = untranslated,
): MentionChoice[] {
  const ownerId = asText(firstPresent(group, ['groupOwnerUserUid', 'ownerUserId', 'ownerId']))
  // Keyed by id, so a member listed twice appears once, at the first place but with the later
  // data.
  const choices = new Map<string, MentionChoice>()
  if (groupPermission('mentionAll', currentMemberRole(group, members, me), me))
    choices.set(EVERYONE, { id: EVERYONE, name: t('所有人'), avatar: '', roleLabel: '' })
  for (const member of members) {
    const id = memberUserId(member)
    if (id === me || !USABLE_ID.test(id)) continue
    // The owner is known by the id in the group record, which comes before the member's own role.
    const roleLabel = id === ownerId ? t('群主') : asText(member.memberRole) === '1' ? t('管理员') : ''
    choices.set(id, { id, name: contactDisplayName(member), avatar: avatarUrlOf(member), roleLabel })
  }
  return [...choices.values()]
}
