/*
 * Pins down how loosely shaped input becomes the engine's records, mostly through tables of input
 * and expected output. Lossless JSON, messages, conversations, dates and attachments are read one
 * after another, then the text for search and the order of a cached page are checked. The cases
 * share no state, so each can run alone. Many expected values record a deliberate choice for odd
 * input, such as which of two names wins or what an unknown value falls back to.
 */
import { describe, expect, it } from 'vitest'
import {
  mergeMessage,
  messageSearchText,
  normalizeConversation,
  normalizeMessage,
  normalizeReceivedMessage,
  parseTimeMillis,
  publicValue,
  validateAttachmentContent,
} from './codecs'
import { decode } from './json'
import { sortMessages } from './order'

describe('public values', () => {
  it('keep ids and sequences exact and make other numbers plain', () => {
    // 9007199254740993 is 2 ** 53 + 1, which a plain number would round to 9007199254740992. Under
    // `userId` it stays text because of its key, under `big` only because it wouldn't survive the
    // conversion.
    const text =
      '{"userId":9007199254740993,"memberIds":[1,2],"seq":5,"protocolVersion":2,"size":12,"ratio":1.5,"big":9007199254740993,"rows":[{"maxSeq":7}]}'
    expect(publicValue(decode(text))).toEqual({
      userId: '9007199254740993',
      memberIds: ['1', '2'],
      seq: '5',
      protocolVersion: 2,
      size: 12,
      ratio: 1.5,
      big: '9007199254740993',
      rows: [{ maxSeq: '7' }],
    })
  })

  it('refuse ids that have been rounded already', () => {
    expect(publicValue({ userId: 12 })).toEqual({ userId: '12' })
    // 2 ** 53 is the first integer that may stem from rounding another one, so an id with this
    // value can't be relied on any more.
    expect(() => publicValue({ userId: 2 ** 53 })).toThrow('unsafe_integer')
  })

  it('cannot change the prototype of what they build', () => {
    const value = publicValue(decode('{"__proto__":{"admin":true}}')) as { admin?: boolean }
    expect(value.admin).toBeUndefined()
  })
})

describe('a message', () => {
  // Of the numbers only 2 means failed, and a text that isn't a known status counts as sent. A
  // revoke type outweighs whatever status comes with it.
  it.each([
    [{ status: 2 }, 'failed', 2],
    [{ status: 0 }, 'sent', 1],
    [{ sdkStatus: 'sending' }, 'sending', 0],
    [{ sdkStatus: 'delivered' }, 'sent', 1],
    [{ contentType: 'cmd.revoke', sdkStatus: 'sending' }, 'revoked', 1],
  ])('with %o has the status %s', (input, sdkStatus, status) => {
    expect(normalizeMessage(input)).toMatchObject({ sdkStatus, status })
  })

  it('of the legacy revoke type takes who revoked it from its content', () => {
    const content = '{"userId":5,"nickname":"李雷","time":1700000000000}'
    expect(normalizeMessage({ contentType: 'evt.legacy.100', content })).toMatchObject({
      sdkStatus: 'revoked',
      revokeInfo: { operatorId: '5', operatorName: '李雷', recalledAt: '1700000000000' },
    })
  })

  it('never quotes itself', () => {
    // The blanks around the id must not hide that the message quotes itself.
    const quote = { clientMessageId: ' m1 ', text: 'a' }
    expect(normalizeMessage({ clientMsgId: 'm1', quote }).quote).toBeNull()
    expect(normalizeMessage({ clientMsgId: 'm2', quote }).quote).toBe(JSON.stringify(quote))
  })

  // " 5 " and 5 are one person. In `ex`, -1 swallows the names beside it, while a list taken from
  // the content keeps them.
  it.each([
    [{ ex: '{"a":1,"mentions":[" 5 ",5,null,7]}' }, { a: 1, mentions: ['5', '7'] }],
    [{ ex: { mentions: ['5', -1] } }, { mentions: ['-1'] }],
    [{ content: '{"isAll":1,"userIds":[5]}' }, { mentions: ['-1'] }],
    [
      { content: '{"userIds":[5,-1]}', ex: { a: 1 } },
      { a: 1, mentions: ['5', '-1'] },
    ],
    [{ ex: 'no object' }, null],
  ])('with %o mentions the right people', (input, ex) => {
    expect(JSON.parse(normalizeMessage(input).ex ?? 'null')).toEqual(ex)
  })

  it('that mentions only blanks is refused when sent, and forgiven when received', () => {
    const input = { clientMsgId: 'm1', ex: '{"mentions":[" "]}' }
    expect(() => normalizeMessage(input)).toThrow('invalid_argument')
    expect(normalizeReceivedMessage(input).clientMsgId).toBe('m1')
  })

  it('that arrives again never falls back', () => {
    // `toEqual` ignores keys that are undefined, so the expectations without `failureCode` hold
    // when there is none.
    const merged = (stored: object, incoming: object) => {
      const { sdkStatus, status, seq, failureCode } = mergeMessage(stored, incoming)
      return { sdkStatus, status, seq, failureCode }
    }
    const failed = { sdkStatus: 'failed', failureCode: 'ack_timeout' }
    // The stored side wins twice: read outranks sent, and sequence 4 isn't replaced by 9.
    expect(merged({ sdkStatus: 'read', seq: 4 }, { sdkStatus: 'sent', seq: 9 })).toEqual({
      sdkStatus: 'read',
      status: 1,
      seq: '4',
    })
    expect(merged({ sdkStatus: 'sent' }, failed)).toEqual({ sdkStatus: 'sent', status: 1, seq: null })
    // Sending again is no step back from failed, so the new status holds and the old failure code
    // goes.
    expect(merged(failed, { sdkStatus: 'sending' })).toEqual({ sdkStatus: 'sending', status: 0, seq: null })
    expect(merged(failed, { sdkStatus: 'failed' }).failureCode).toBe('ack_timeout')
  })
})

describe('a conversation', () => {
  it('without a preview takes its activity from the last message time', () => {
    // What `lastMsgTime` means depends on whether the input has `lastMessage`: the activity
    // without it, the time of the preview with it.
    expect(normalizeConversation({ conversationId: 'si_1_2', lastMsgTime: 5 })).toMatchObject({
      lastMessage: null,
      lastMessageTime: null,
      activityTime: '5',
    })
    expect(normalizeConversation({ lastMessage: 'a', lastMsgTime: 5, lastMsgType: 'x.new' })).toMatchObject({
      lastMessage: 'a',
      lastMessageTime: '5',
      lastMessageType: 'unknown',
      activityTime: null,
    })
  })

  it.each([
    [undefined, 0],
    ['0', 0],
    ['often', 0],
    [2, 2],
    [3, 1],
  ])('with the receive option %o is muted by %i', (receiveMsgOpt, expected) => {
    expect(normalizeConversation({ receiveMsgOpt }).receiveMsgOpt).toBe(expected)
  })
})

// 03:04 at +08:00 is 19:04 of the day before in UTC, month 13 runs over into the next January, and
// eight bare digits are milliseconds, not a date. The year 999999 lies beyond what a `Date` can
// hold.
it.each([
  ['2024-01-02T03:04:05.1234+08:00', Date.UTC(2024, 0, 1, 19, 4, 5, 123)],
  ['2024-01-02 03:04 -0230', Date.UTC(2024, 0, 2, 5, 34)],
  ['2024-13-01T00Z', Date.UTC(2025, 0, 1)],
  ['2024-01-02', new Date(2024, 0, 2).getTime()],
  ['20240102', 20240102],
  ['tomorrow', 99],
  ['999999-01-01T00Z', 99],
  [null, 99],
])('reads the time %o', (value, millis) => {
  expect(parseTimeMillis(value, '99')).toBe(String(millis))
})

// Both images keep to the longest side. 16384 * 2441 = 39993344 pixels still pass, one more row
// makes 40009728 and doesn't. The video fails for want of a cover.
it.each([
  ['img', { width: 16384, height: 2441 }, true],
  ['img', { width: 16384, height: 2442 }, false],
  ['img', { width: 10, height: 10, url: 'javascript:alert(1)' }, false],
  ['voice', { duration: 86401 }, false],
  ['video', { width: 10, height: 10, duration: 3 }, false],
  ['file', { name: ' ' }, false],
  ['txt', { url: '' }, true],
])('checks the content of %s with %o', (type, change, valid) => {
  const content = JSON.stringify({ url: 'https://oss.example/a', mime: 'a/b', size: 0, ...change })
  const validate = expect(() => validateAttachmentContent(type, content))
  if (valid) validate.not.toThrow()
  else validate.toThrow('invalid_attachment_content')
})

describe('the text that search looks in', () => {
  const textOf = (contentType: string, content: unknown) =>
    messageSearchText(
      normalizeMessage({
        contentType,
        content: typeof content === 'string' ? content : JSON.stringify(content),
      }),
    )

  it('folds width and case, and finds texts inside cards', () => {
    expect(textOf('txt', 'Ｈｅｌｌｏ')).toBe('hello')
    expect(textOf('txt', '13800138000')).toBe('13800138000')
    // `id` isn't a searched key, and 'loose' has no key of its own, being an element of a list.
    expect(textOf('x.card', { title: 'Order', id: 'secret', rows: [{ name: '螺丝' }, 'loose'] })).toBe(
      'order 螺丝',
    )
    expect(textOf('cmd.revoke', { text: 'gone' })).toBe('')
  })

  it('survives endlessly nested content', () => {
    // The innermost value is a number, so there is nothing to find: what counts is that the walk
    // ends without an error.
    expect(textOf('txt', `${'{"a":'.repeat(5000)}1${'}'.repeat(5000)}`)).toBe('')
  })
})

it('sorts a cached page by sequence, with local messages by time and waiting ones last', () => {
  // The times contradict the sequences on purpose: 'late clock' has the earlier time but the
  // higher sequence than 'first'. Sorting the reversed page as well shows that the result doesn't
  // depend on the order of the input.
  const message = (clientMsgId: string, seq: number | null, sendTime: number, sdkStatus = 'sent') =>
    normalizeMessage({ clientMsgId, seq, sendTime, sdkStatus })
  const sorted = ['first', 'late clock', 'failed', 'third', 'waiting']
  const page = [
    message('waiting', null, 1, 'sending'),
    message('failed', null, 60, 'failed'),
    message('third', 3, 70),
    message('late clock', 2, 10),
    message('first', 1, 50),
  ]
  expect(sortMessages(page).map((entry) => entry.clientMsgId)).toEqual(sorted)
  expect(sortMessages([...page].reverse()).map((entry) => entry.clientMsgId)).toEqual(sorted)
})
