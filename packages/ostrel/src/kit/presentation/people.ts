// People come as contacts, members, directory users and favourites, each with field names of its own.
import {
  asText,
  type Fields,
  finiteNumber,
  firstPresent,
  isMediaUrl,
  parseObject,
  trimmedText,
} from './content'

type Person = object | null | undefined

/** 0 member, 1 administrator, 2 owner; -1 for somebody outside the group. */
export type MemberRole = -1 | 0 | 1 | 2

/**
 * In order of preference. A bare id isn't accepted here, though contactUserId takes it as its last
 * choice.
 */
const MEMBER_ID_KEYS = [
  'userId',
  'userUid',
  'friendUserUid',
  'memberUserId',
  'memberUid',
  'targetUserId',
  'targetUserUid',
  'uid',
]
const AVATAR_KEYS = ['avatar', 'avatarUrl', 'profileAvatar', 'userAvatar', 'targetAvatar', 'senderAvatar']

const fieldsOf = (record: Person) => (record ?? {}) as Fields

/**
 * Ids are compared as text, so 7 and "7.0" have to come out alike. The word "null" counts as no
 * id.
 */
export function normalizeUserId(value: unknown): string {
  const id = trimmedText(value)
  return id === 'null' ? '' : id.replace(/^([+-]?\d+)\.0+$/, '$1')
}

export function contactUserId(record: Person): string {
  return asText(firstPresent(record, ['userId', 'userUid', 'friendUserUid', 'id']))
}

/**
 * The reader's own remark wins over the names the person chose; without a name the id is shown.
 */
export function contactDisplayName(record: Person): string {
  const { remark, nicknameInGroup, nickname, nickName, username } = fieldsOf(record)
  const names = [remark, nicknameInGroup, nickname, nickName, username].map(asText)
  return names.find(Boolean) ?? contactUserId(record)
}

export function directoryAccount(record: Person): string {
  const { username, account, userName } = fieldsOf(record)
  const accounts = [username, account, userName].map(trimmedText)
  // An account that reads "null", in whatever case, is passed over.
  return accounts.find((text) => text && text.toLowerCase() !== 'null') ?? contactUserId(record)
}

export function memberUserId(record: Person): string {
  return normalizeUserId(firstPresent(record, MEMBER_ID_KEYS))
}

export function avatarUrlOf(record: Person): string {
  const fields = fieldsOf(record)
  // A picture inside a nested contact or user is used after the record's own fields have failed.
  const nested = [fields.contact, fields.user].map((person) => parseObject(person)?.avatar)
  return [...AVATAR_KEYS.map((key) => fields[key]), ...nested].find(isMediaUrl) ?? ''
}

export function flagSet(record: Person, key: string, fallback = false): boolean {
  const value = fieldsOf(record)[key]
  // The fallback covers a missing value; one that is present but neither 1 nor true is false.
  return value === undefined || value === null ? fallback : /^(?:1|true)$/i.test(asText(value))
}

export function currentMemberRole(group: Person, members: readonly Person[], me: unknown): MemberRole {
  const myId = normalizeUserId(me)
  const owner = normalizeUserId(firstPresent(group, ['groupOwnerUserUid', 'ownerUserId', 'ownerId']))
  // The group's owner id outranks the member list, so an owner is recognised even while that list
  // is empty.
  if (myId && myId === owner) return 2
  const member = myId ? members.find((candidate) => memberUserId(candidate) === myId) : undefined
  // If the reader isn't in the list, the role stored on the group counts.
  return readRole(fieldsOf(member).memberRole ?? fieldsOf(group).memberRole)
}

function readRole(value: unknown): MemberRole {
  const role = finiteNumber(value)
  // An unknown role mustn't turn into 0, since 0 already allows inviting and leaving.
  return role === 0 || role === 1 || role === 2 ? role : -1
}

export function groupPermission(action: string, role: number, me?: unknown, member?: Person): boolean {
  const manages = role === 1 || role === 2
  const memberId = memberUserId(member)
  const memberRole = readRole(fieldsOf(member).memberRole)
  // The member acted upon must be known, be somebody else and not be the owner. A missing role
  // reads as -1 and fails too.
  const eligible = !!memberId && memberId !== normalizeUserId(me) && (memberRole === 0 || memberRole === 1)
  switch (action) {
    case 'invite':
    case 'nickname':
      return role === 0 || manages
    case 'edit':
    case 'governance':
    case 'applications':
      return manages
    case 'mentionAll':
    case 'disband':
      return role === 2
    case 'mute':
      return eligible && manages && memberRole === 0
    case 'remove':
      // An administrator can remove role 0 and the owner also role 1, but neither can remove an
      // owner.
      return eligible && manages && (role === 2 || memberRole === 0)
    case 'administrator':
    case 'transfer':
      return eligible && role === 2
    case 'leave':
      // The owner is left out here and has to transfer or disband the group instead.
      return role === 0 || role === 1
    default:
      return false
  }
}
