/*
 * Checks the mapping from operation names and arguments to HTTP requests without sending anything.
 * A shared helper resolves a name with one fixed session and message and flattens the route into a
 * single line of text, so that method, path, query and body are compared at once. One table holds
 * accepted calls with their exact text, or null where there is nothing to send, and the next ones
 * hold refused calls with the error code they must raise. The last table covers the wording of
 * service errors.
 */
import { describe, expect, it } from 'vitest'
import { encode } from './json'
import type { ImMessage } from './recordTypes'
import { resolveServiceRoute, serverError } from './routes'
import type { PlainObject } from './values'

const session = { userId: '5', accessToken: 't', deviceCode: 'd', platform: 'web' } as const
/**
 * The cast allows a partial message; apart from these fields, revoking needs nothing here, since
 * receiverId is read only when groupId is null or absent.
 */
const message = {
  conversationId: 'g_9',
  clientMsgId: 'm',
  groupId: '9',
  seq: '42',
  senderName: 'Anna',
} as ImMessage

/**
 * Null passes through unformatted, so a row can expect null itself. Encoding query and body also
 * fixes the key order and shows whether an id went out as text or as a number.
 */
function resolve(name: string, args: PlainObject) {
  const route = resolveServiceRoute(name, args, session, message)
  return route && `${route.method} ${route.path} ${encode(route.query)} ${encode(route.body)}`
}

// The version 9007199254740993 is above 2^53, where a plain JavaScript number would round to
// 9007199254740992; the row proves that all digits reach the body.
it.each<[string, PlainObject, string | null]>([
  ['contacts.search', { query: ' li ' }, 'GET app/user/query {"queryStr":"li","source":0} null'],
  ['contacts.setStarred', { userId: 7, starred: false }, 'POST app/friend/unmarkStar {} {"friendId":"7"}'],
  ['contacts.remove', { userId: '7' }, 'POST app/friend/delete {"friendId":"7"} null'],
  [
    'contacts.accept',
    { userId: '7', requestVersion: '9007199254740993' },
    'POST app/friend/agree {} {"friendId":"7","desc":null,"requestVersion":9007199254740993}',
  ],
  ['preferences.update', { messageNotify: 0 }, 'POST app/user/setting/update {} {"messageNotify":0}'],
  ['groups.get', { groupId: 'a/b' }, 'GET app/group/base/a%2Fb {} null'],
  [
    'groups.invite',
    { groupId: '9', memberUserIds: ['7', '8', '7'], memberNicknames: { 8: ' Cai ' } },
    'POST app/group/member/invitation {} {"groupId":"9","members":[{"userId":"7"},{"userId":"8","nicknameInGroup":"Cai"}]}',
  ],
  [
    'groups.setMembersMuted',
    { groupId: '9', memberUserIds: ['7'], muted: true, durationMinutes: 10 },
    'POST app/group/member/mute {} {"groupId":"9","type":1,"memberListBos":[{"userId":"7"}],"duration":10}',
  ],
  [
    'groups.setAllMuted',
    { groupId: '9', muted: true, privacyGroups: false },
    'POST app/group/base/setSwitch {} {"groupId":"9","privacyGroups":0,"allPersonProhibitMsg":1}',
  ],
  [
    'groups.update',
    { groupId: '9', name: '' },
    'POST app/group/base/modifyInfo {} {"groupId":"9","groupName":""}',
  ],
  ['groups.update', { groupId: '9', name: null }, null],
  ['conversations.update', { conversationId: 'g_9' }, null],
  ['groupLifecycles.ack', { eventIds: [] }, null],
  [
    'messages.revoke',
    {},
    'POST chat/msg/revoke {} {"userId":"5","userNickname":"Anna","conversationId":"g_9","seq":42,"clientMsgId":"m","targetId":"9"}',
  ],
  ['extensions.requestJson', { method: 'put', path: 'a/b.c/d', data: 1 }, 'PUT a/b.c/d {} 1'],
])('%s with %j', (name, args, expected) => {
  expect(resolve(name, args)).toBe(expected)
})

describe('refuses', () => {
  // Complete except for the duration, so the muting row below can fail only on the missing
  // minutes.
  const group = { groupId: '9', memberUserIds: ['7'] }
  it.each<[string, PlainObject, string]>([
    ['contacts.search', { query: 'x'.repeat(129) }, 'invalid_argument'],
    ['contacts.search', { query: 'x', source: 2 }, 'invalid_argument'],
    ['contacts.setStarred', { userId: '7', starred: 1 }, 'invalid_argument'],
    ['profile.update', { sign: 'x', nickname: 'y' }, 'invalid_argument'],
    ['profile.update', {}, 'invalid_argument'],
    ['profile.update', { avatar: 'javascript:alert(1)' }, 'invalid_argument'],
    ['preferences.update', { messageNotify: 2 }, 'invalid_argument'],
    ['preferences.update', { admin: 1 }, 'invalid_argument'],
    ['favorites.list', { page: 0 }, 'invalid_page_size'],
    ['favorites.list', { page: 'x' }, 'invalid_page_size'],
    ['favorites.remove', { id: '0123' }, 'invalid_argument'],
    ['groups.invite', { groupId: '9', memberUserIds: [7] }, 'invalid_argument'],
    ['groups.setMembersMuted', { ...group, muted: true }, 'invalid_mute_duration'],
    [
      'reports.submit',
      { targetType: 1, targetId: '7', imageUrls: ['a', 'b', 'c', 'd', 'e'] },
      'invalid_argument',
    ],
    ['conversations.markRead', { conversationId: 'g_9', readSequence: -1 }, 'invalid_argument'],
    ['attachments.refreshAccess', { ...message, attachmentId: '012' }, 'invalid_attachment_access_request'],
    [
      'groupLifecycles.handle',
      { groupId: '9', eventId: 'e', action: 'burn' },
      'invalid_group_lifecycle_action',
    ],
    ['constructor', {}, 'unsupported_operation'],
  ])('%s with %j', (name, args, code) => {
    // With a string, toThrow looks for it inside the error's message, so these rows rely on the
    // message carrying the code.
    expect(() => resolve(name, args)).toThrow(code)
  })

  it.each(['/a', '../a', 'a/./b', 'a?b=c', 'a%2e', 'https://evil.example', 'a\\b', 'a b', ''])(
    'an extension request to %j',
    (path) => {
      // The paths cover a leading slash, dot segments, a query, percent encoding, a scheme, a
      // backslash, a space and the empty path. The method is valid throughout, which leaves the
      // path as the reason for the refusal.
      expect(() => resolve('extension.requestJson', { method: 'GET', path })).toThrow(
        'unsupported_extension_request',
      )
    },
  )
})

// Undefined marks texts that stay hidden: codes, and text with nothing left after cleaning. The
// last row has 181 characters by code point; the cut at 180 must keep the first emoji whole
// instead of splitting its surrogate pair.
it.each([
  ['server_500', undefined],
  ['HTTP: 404', undefined],
  ['request_failed', undefined],
  ['\u202e\u0007', undefined],
  ['对方已将你\n拉入黑名单 ', '对方已将你拉入黑名单'],
  ['x'.repeat(179) + '😀😀', 'x'.repeat(179) + '😀'],
])('tells the user what the service says only when it is meant for people: %j', (msg, expected) => {
  const error = serverError('server_500', false, { msg })
  // A hidden text leaves serverMessage undefined, and the message then falls back to the code.
  expect([error.serverMessage, error.message]).toEqual([expected, expected ?? 'server_500'])
})
