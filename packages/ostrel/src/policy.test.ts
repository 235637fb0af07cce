/*
 * Pins down the rules of the policy module: which features are allowed and shown, what a request
 * or a host's plug-in may do, and how failures are worded. The tables call the functions with
 * plain configurations; a mocked client shows whether a request went out.
 */
import { describe, expect, it, vi } from 'vitest'
import {
  collectActions,
  directoryUsers,
  errorMessageText,
  featureAvailability,
  featureEnabled,
  featureVisible,
  formatKitError,
  guardedRequest,
  localeUses24Hour,
  oncePerClient,
  previewText,
  requestFeature,
  serverMessageText,
  translateKitText,
  type KitPolicyConfig,
} from './policy'

const readOnly = { features: { readOnly: true } }

// Expectations are partial: a field that a row leaves out isn't checked. The first row uses a name
// that plain objects inherit, and the last shows that an `availability` entry counts only for the
// feature it names, although `sendFile` needs `file` in the other records.
it.each<[KitPolicyConfig | undefined, string, object]>([
  [undefined, 'constructor', { enabled: true, visible: true }],
  [
    { features: { media: false } },
    'sendImage',
    { enabled: false, visible: false, reasonCode: 'user_disabled' },
  ],
  [{ capabilities: { media: { enabled: false } } }, 'sendImage', { reasonCode: 'user_disabled' }],
  [readOnly, 'map.pick', { enabled: false, reasonCode: 'read_only' }],
  [readOnly, 'mapNavigation', { enabled: true }],
  [
    { capabilities: { clearHistory: { permissionGranted: false } } },
    'clearHistory',
    { enabled: false, visible: true, reason: 'unauthorized' },
  ],
  [
    { capabilities: { clearHistory: { eligible: false, permissionGranted: false } } },
    'clearHistory',
    { visible: false, reasonCode: 'business_ineligible' },
  ],
  [
    { visibility: { sendFile: true }, features: { file: false } },
    'sendFile',
    { enabled: false, visible: true },
  ],
  [{ visibility: { sendFile: false } }, 'sendFile', { enabled: true, visible: false }],
  [
    { availability: { sendFile: { enabled: false, reason: 'notRegistered' } } },
    'sendFile',
    { enabled: false, visible: false, reason: 'notRegistered', reasonCode: 'not_installed' },
  ],
  [{ availability: { file: { enabled: false } } }, 'sendFile', { enabled: true }],
])('%o decides about %s', (config, feature, expected) => {
  const availability = featureAvailability(config, feature)
  expect(availability).toMatchObject(expected)
  // The two short forms must agree with the full answer in every row.
  expect([featureEnabled(config, feature), featureVisible(config, feature)]).toEqual([
    availability.enabled,
    availability.visible,
  ])
})

it('hides what the host lends nothing for', () => {
  expect(featureAvailability({}, 'favorite', { registered: false })).toMatchObject({
    visible: false,
    reason: 'notRegistered',
  })
})

// An empty notice still edits the announcement, since only a missing one makes it a profile
// change. `toString` must not be found through the prototype of the lookup table.
it.each([
  ['sendMessage', { message: { contentType: 'x.poll.card' } }, 'sendCustomMessage'],
  ['sendMessage', { content: 'a' }, 'sendText'],
  ['messages.send', { contentType: 'image/png' }, 'sendImage'],
  ['messages.send', { contentType: 'application/pdf' }, 'sendFile'],
  ['groups.update', { notice: '' }, 'editGroupAnnouncement'],
  ['groups.update', { name: 'a' }, 'editGroupProfile'],
  ['contacts.accept', {}, 'acceptFriend'],
  ['toString', {}, undefined],
])('%s with %o needs the feature %s', (name, args, feature) => {
  expect(requestFeature(name, args)).toBe(feature)
})

it('sends nothing that is refused', async () => {
  const client = { request: vi.fn(async () => 'done') }
  await expect(guardedRequest(readOnly, client, 'groups.leave', { groupId: '1' })).rejects.toThrow(
    'read_only',
  )
  expect(client.request).not.toHaveBeenCalled()
  // Searching changes nothing, so a read-only kit lets it through with its arguments as they were.
  expect(await guardedRequest(readOnly, client, 'messages.search', { query: 'a' })).toBe('done')
  expect(client.request).toHaveBeenCalledWith('messages.search', { query: 'a' })
})

describe('what a host plugs in', () => {
  const fail = () => {
    throw new Error('host')
  }

  it('adds actions, each id once, and never breaks the kit', () => {
    const run = () => {}
    const fallback = [{ id: 'own', label: 'Own', run }]
    const copy = { id: 'copy', label: 'Copy', run, availability: { enabled: false, visible: true } }
    // Of these five, only the first `copy` stays: the others repeat its id, have no `run`, have a
    // blank id, or are no object.
    const built = [copy, { ...copy, label: 'Twice' }, { id: 'b', label: 'B' }, { ...copy, id: ' ' }, null]
    expect(collectActions(() => built)).toEqual([{ ...copy, disabled: true }])
    expect(collectActions(fail, fallback)).toEqual(fallback)
    expect(collectActions(() => 'nothing', fallback)).toEqual(fallback)
  })

  it('words texts and errors, or leaves the built-in ones', () => {
    const config: KitPolicyConfig = {
      strings: { 关闭: '' },
      // Returning undefined passes the text on to the built-in wording.
      formatText: (text) => (text === '搜索' ? 'Search' : undefined),
      formatError: (failure) => (failure === 'known' ? 'Known' : ' '),
    }
    const translate = translateKitText(() => config)
    // The empty string for 关闭 counts as a given text and isn't replaced.
    expect(['关闭', '搜索', '发送', 'constructor'].map(translate)).toEqual([
      '',
      'Search',
      '发送',
      'constructor',
    ])
    expect(translateKitText(fail)('发送')).toBe('发送')
    const format = formatKitError(
      () => config,
      () => '搜索',
    )
    // The blank answer for `other` counts as none, so the description is used and then translated:
    // 搜索 becomes Search.
    expect([format('known'), format('other')]).toEqual(['Known', 'Search'])
  })

  it('previews messages, but no revoked ones', () => {
    const config = { messagePreviewBuilder: () => 'host' }
    const preview = (sdkStatus: string, given: KitPolicyConfig = config) =>
      previewText(given, { sdkStatus }, () => 'built-in')
    expect([preview('sent'), preview('revoked')]).toEqual(['host', 'built-in'])
    expect(preview('sent', { messagePreviewBuilder: fail })).toBe('built-in')
  })
})

it('offers each person once', () => {
  const users = [
    { userId: ' 12' },
    { userId: '1' },
    null,
    { userId: 2 },
    { userId: '1' },
    { userId: '3' },
    { userId: '4' },
  ]
  // The first id has a space, 2 is no string, the second `1` is a repeat and `3` is excluded,
  // which leaves two people, just the limit. Without the exclusion `3` is a third and the call
  // throws.
  expect(directoryUsers(users, { excludedUserIds: ['3'], maxSelection: 2 })).toEqual([users[1], users[6]])
  expect(() => directoryUsers(users, { maxSelection: 2 })).toThrow('directory_selection_limit')
})

it('knows the clock of a locale', () => {
  expect(['zh-CN', 'en-US', 'de-DE', 'en-AU'].map(localeUses24Hour)).toEqual([true, false, true, false])
})

it('shows of a failure only what tells people something', () => {
  // Both prefixes go, the outer one first.
  expect(errorMessageText("Error invoking remote method 'im:send': Error: timeout")).toBe('timeout')
  expect(errorMessageText(new Error('Error: no'))).toBe('no')
  // The first three are codes or stock phrases and the fourth is missing. The fifth loses its
  // code, the last an invisible character that reverses the writing direction.
  const texts = [
    'http_500',
    'request_failed',
    '系统异常',
    undefined,
    'IM_BLOCKED 403: 对方已将你拉入黑名单',
    '下班\u202e了',
  ]
  expect(texts.map((serverMessage) => serverMessageText({ serverMessage }))).toEqual([
    '',
    '',
    '',
    '',
    '对方已将你拉入黑名单',
    '下班了',
  ])
})

it('keeps one object for each client', () => {
  const queueFor = oncePerClient((client: { id: number }) => ({ client }))
  const client = { id: 1 }
  expect(queueFor(client)).toBe(queueFor(client))
  // Clients are told apart by identity, so an equal copy gets its own object.
  expect(queueFor({ id: 1 })).not.toBe(queueFor(client))
})
