/*
 * Builds the display row of a conversation list from a stored conversation, and fills in names and
 * pictures from contacts and groups. The two `with…Profile` functions give a conversation of the
 * same shape, so their result can be passed on to `conversationRow`, which takes the initial from
 * the name. None of them changes its input.
 */
import { unreadOf } from '../../engine/codecs'
import type { ImConversation } from '../../engine/recordTypes'
import { formatTimeOfDay, midnight, wallClock } from '../services/clock'
import { asText, contentTypeName, finiteNumber, firstPresent, parseObject, trimmedText } from './content'
import { dateOf } from './formats'
import { avatarUrlOf, contactDisplayName, contactUserId } from './people'
import { isGroupRecord, messageConversationPreview } from './preview'
import { type Translate, untranslated } from './wording'

export interface ConversationRow extends ImConversation {
  initial: string
  preview: string
  /** The preview stands for something other than text. */
  previewHighlighted: boolean
  /**
   * Markers for mentions and join requests; both can be present, the mention first.
   */
  attention: string
  time: string
  muted: boolean
  /**
   * Stays true for a muted conversation, which has no `badge` number.
   */
  hasUnread: boolean
  badge: string
}

const LIFECYCLE_TEXTS = new Map<unknown, string>([
  ['left', '你已退出群聊'],
  ['removed', '你已被移出群聊'],
  ['dissolved', '群聊已解散'],
])
/**
 * Types whose preview isn't highlighted.
 */
const PLAIN_TYPES = ['txt', 'ntf.system', 'cmd.delete']

export function lifecycleText(state: unknown): string | undefined {
  return LIFECYCLE_TEXTS.get(state)
}

/** With `utcOffsetMinutes` the time is that of a fixed zone instead of the device's. */
export function conversationRow(
  conversation: ImConversation,
  now: number | Date = Date.now(),
  me = '',
  uses24Hour?: boolean,
  locale = 'zh-CN',
  t: Translate = untranslated,
  utcOffsetMinutes?: number,
): ConversationRow {
  // A group that has ended for the reader shows that in place of its last message, and without
  // highlighting.
  const endedAs = lifecycleEnd(conversation)
  const unread = Number(unreadOf(conversation))
  // Any number but 0 mutes; a missing or unreadable value doesn't.
  const muted = !!finiteNumber(conversation.receiveMsgOpt)
  const type = contentTypeName(firstPresent(conversation, ['lastMessageType', 'contentType']))
  const active = dateOf(conversation.lastMessageTime ?? conversation.activityTime)
  // The message time and `now` both go through this, so that "yesterday" is judged within one
  // zone.
  const shown = (instant: number | Date) => wallClock(Number(instant), { utcOffsetMinutes })
  // The copied conversation comes first, so computed fields win over fields of the same name. The
  // time is a day for older messages and a time of day for today's. The badge stops at 99: 150
  // unread messages show as 99.
  return {
    ...conversation,
    initial: initialOf(conversation.name || conversation.targetId),
    preview: endedAs
      ? t(lifecycleText(endedAs) ?? '')
      : messageConversationPreview({ ...conversation, isConversation: true }, me, t),
    previewHighlighted: !endedAs && !PLAIN_TYPES.includes(type),
    attention:
      (conversation.groupAtType > 0 ? t('[@消息] ') : '') +
      (conversation.applyGroup > 0 ? t('[入群申请] ') : ''),
    time: active
      ? (dayText(shown(active), shown(now), t) ?? formatTimeOfDay(shown(active), uses24Hour, locale))
      : '',
    muted,
    hasUnread: unread > 0,
    badge: muted ? '' : String(Math.min(99, unread)),
  }
}

/** How the group ended for the reader; empty for everything that goes on. */
function lifecycleEnd({ groupLifecycle }: ImConversation): string {
  const lifecycle = groupLifecycle && parseObject(groupLifecycle)
  // A lifecycle that can't be parsed counts as still going on. One that parses but has no state
  // counts as ended, as `unknown`, for which `lifecycleText` has no wording.
  return !lifecycle || lifecycle.state === 'active' ? '' : asText(lifecycle.state) || 'unknown'
}

/** The first whole character: half of an emoji can't be drawn. */
export function initialOf(name: string | null | undefined): string {
  // Destructuring walks the text by code points, where `name[0]` could give half of a surrogate
  // pair. A null or empty name has no first element and becomes `?`.
  const [initial = '?'] = name ?? ''
  return initial
}

/** Names a day before today; today needs no name. */
export function dayText(date: Date, now: Date, t: Translate): string | undefined {
  // A time ahead of `now` also ends here, so it is shown as a time of day.
  if (date >= midnight(now)) return undefined
  if (date >= midnight(now, 1)) return t('昨天')
  const day = `${date.getMonth() + 1}/${date.getDate()}`
  // The year is added as soon as it differs, not after twelve months: on 2 January, 31 December of
  // the year before already carries it.
  return date.getFullYear() === now.getFullYear() ? day : `${date.getFullYear()}/${day}`
}

export function singlePeerId(conversation: ImConversation, me: string): string {
  if (isGroupRecord(conversation)) return ''
  const targetId = asText(conversation.targetId)
  // A `targetId` that merely repeats the conversation's id names no person, so the peer is then
  // read from the id.
  if (targetId && targetId !== conversation.conversationId) return targetId
  // For `si_u1_u2`, reader `u2` gets `u1` and reader `u1` gets `u2`. If the pattern doesn't match
  // or the reader is neither, `targetId` is returned as it is.
  const [, a, b] = /^si_([^_]+)_([^_]+)$/.exec(conversation.conversationId) ?? []
  if (b === me) return a
  return a === me ? b : targetId
}

export function withContactProfile<C extends ImConversation>(
  conversation: C,
  contacts: readonly object[],
  me: string,
): C {
  const peer = singlePeerId(conversation, me)
  const contact = peer ? contacts.find((candidate) => contactUserId(candidate) === peer) : undefined
  // Without a match the same object is returned, not a copy.
  if (!contact) return conversation
  const avatar = avatarUrlOf(contact) || conversation.avatar
  // `targetId` becomes the peer found above, which replaces one that held the conversation's id.
  // The contact's name is taken over outright, whereas its picture must exist to replace the old
  // one.
  return { ...conversation, targetId: peer, name: contactDisplayName(contact), avatar }
}

export function withGroupProfile<C extends ImConversation>(conversation: C, groups: readonly object[]): C {
  // The first key that is present decides, even if its text is blank: a blank `groupName` leads
  // back to the conversation's own name, not to the group's `name`.
  const field = (group: object, ...keys: string[]) => trimmedText(firstPresent(group, keys))
  const id = trimmedText(conversation.groupId)
  const group = id ? groups.find((candidate) => field(candidate, 'groupId', 'id') === id) : undefined
  if (!group) return conversation
  return {
    ...conversation,
    name: field(group, 'groupName', 'name') || conversation.name,
    avatar: field(group, 'groupAvatar', 'avatar') || conversation.avatar,
  }
}
