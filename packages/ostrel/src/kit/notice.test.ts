/*
 * Checks the message notice through its public functions, with mocks for the banner, the sound and
 * the conversation request. Time is a plain number that a test moves by hand, so the sound gap
 * needs no waiting. User 1 is signed in, and by default messages come from user 2.
 */
import { expect, test, vi } from 'vitest'
import { normalizeConversation } from '../engine/codecs'
import type { ImMessage } from '../engine/recordTypes'
import { createIncomingMessageNotice, type IncomingNoticeOptions } from './notice'

const direct = normalizeConversation({ conversationId: 'si_1_2', targetId: '2', name: '林' })
/**
 * Listed under the id "old", so a message for "g_9" finds it only through its target 9.
 */
const group = normalizeConversation({ conversationId: 'old', conversationType: 2, targetId: '9' })
/**
 * Gives each message an id of its own, since a repeated one would be refused as already seen.
 */
let serial = 0
const arrival = (fields: Partial<ImMessage> = {}) =>
  ({
    conversationId: 'si_1_2',
    clientMsgId: `m${serial++}`,
    senderId: '2',
    sdkStatus: 'sent',
    contentType: 'txt',
    content: '{"text":"机密"}',
    ...fields,
  }) as ImMessage

/**
 * Every default lets a message through with banner and sound, so a test overrides only what it is
 * about.
 */
function setUp(options: Partial<IncomingNoticeOptions> = {}) {
  const clock = { time: 0 }
  const [publish, play] = [vi.fn(), vi.fn(() => true)]
  const request = vi.fn(async () => [direct, group])
  const notice = createIncomingMessageNotice({
    client: { getSessionSnapshot: () => ({ userId: '1' }), request },
    getContext: () => ({ foreground: true }),
    getPreferences: async () => ({ messageNotify: 1, appNotificationVoice: '1' }),
    now: () => clock.time,
    publish,
    play,
    ...options,
  })
  return { notice, clock, publish, play, request }
}

test('tells of each message once and rings at most every three seconds', async () => {
  const { notice, clock, publish, play } = setUp()
  const first = arrival()
  await notice.notify(first)
  expect(await notice.notify(first)).toBe(false)
  // The first sound came at 0: 1000 falls within the gap, while 3000 is exactly at its end and
  // rings again. That makes three banners and two sounds.
  for (const time of [1000, 3000]) {
    clock.time = time
    await notice.notify(arrival({ conversationId: 'g_9' }))
  }
  expect([publish.mock.calls.length, play.mock.calls.length]).toEqual([3, 2])
})

// Each case changes a single condition and expects neither banner nor sound. The failed lookup
// also shows that `notify` answers false instead of rejecting.
test.each<[string, Partial<ImMessage>, Partial<IncomingNoticeOptions>]>([
  ['the own message', { senderId: '1' }, {}],
  ['a command', { contentType: 'cmd.revoke' }, {}],
  ['an unknown group', { conversationId: 'g_8' }, {}],
  ['the open chat', {}, { getContext: () => ({ foreground: true, activeConversationId: 'si_1_2' }) }],
  ['notices switched off', {}, { getPreferences: async () => ({ messageNotify: 0 }) }],
  ['a failed lookup', {}, { getPreferences: () => Promise.reject(new Error('offline')) }],
])('keeps quiet for %s', async (_, fields, options) => {
  const { notice, publish, play } = setUp(options)
  expect(await notice.notify(arrival(fields))).toBe(false)
  expect([...publish.mock.calls, ...play.mock.calls]).toEqual([])
})

test('a burst shares one lookup, which does not undo a mute that came meanwhile', async () => {
  const { notice, request } = setUp()
  const first = notice.notify(arrival())
  // Comes while the lookup is still waiting. Its list has no mute, so both messages would be told
  // of if it replaced this one.
  notice.updateConversations([{ ...direct, receiveMsgOpt: 2 }])
  expect(await Promise.all([first, notice.notify(arrival())])).toEqual([false, false])
  // Preferences come from the mock option, so the list is the only thing requested.
  expect(request).toHaveBeenCalledTimes(1)
})

test('a hidden preview gives away neither text nor sender', async () => {
  const { notice, publish } = setUp({ getPolicy: () => ({ previewMode: 'hidden' }) })
  await notice.notify(arrival({ senderName: '林' }))
  // The name stands in both message and conversation, so the whole call is searched for it and for
  // the secret text, and the neutral wording must be there.
  expect(JSON.stringify(publish.mock.calls)).toMatch(/^[^林机]*收到一条新消息[^林机]*$/)
})
