/*
 * Checks the way from wire text to frame and back, and the codes given to refusals. The texts pass
 * through the library's own `decode` and `encode`, because plain `JSON.parse` would round
 * 9007199254740993 to 9007199254740992.
 */
import { expect, it } from 'vitest'
import { normalizeMessage } from './codecs'
import type { ImSession } from './config'
import { messageFrame, parseFrame, rejectionError } from './frames'
import { decode, encode } from './json'

const session: ImSession = { userId: '5', accessToken: 't', deviceCode: 'tab', platform: 'web' }

it('reads a frame without rounding its numbers', () => {
  // Several edge cases in one frame: `seq` is the largest signed 64-bit integer and stays, `sm` is
  // one more and is left out, `tk` in capitals matches no kind and becomes "user", and a null `fp`
  // disappears.
  const text =
    '{"v":2.0,"op":"msg","f":9007199254740993,"t":"7","tk":"GROUP","qos":true,"fp":null,"cid":"c",' +
    '"seq":9223372036854775807,"sm":9223372036854775808,"d":{"userId":9007199254740993,"size":3}}'
  expect(parseFrame(decode(text))).toEqual({
    v: 2,
    op: 'msg',
    f: '9007199254740993',
    t: '7',
    tk: 'user',
    qos: true,
    self: false,
    cid: 'c',
    seq: '9223372036854775807',
    d: { userId: '9007199254740993', size: 3 },
  })
})

it.each(['{"v":"2","op":"msg"}', '{"v":3,"op":"msg"}', '{"v":2,"op":"shout"}', '[]', 'null'])(
  'refuses %s',
  (text) => {
    expect(() => parseFrame(decode(text))).toThrow('invalid_websocket_payload')
  },
)

it('sends a message with its quote and mentions, ids in full', () => {
  const message = normalizeMessage({
    conversationId: 'g_9',
    clientMsgId: 'm',
    groupId: '9',
    contentType: 'txt',
    content: '{"text":"hi","billId":9007199254740993}',
    sendTime: '1700000000000',
    ex: '{"mentions":["7"]}',
    quote: '{"clientMessageId":"q"}',
    senderName: 'Anna',
  })
  // Compared as text, so the order of the keys counts, and `billId` must come out as a bare number
  // with all its digits.
  expect(encode(messageFrame(session, message))).toBe(
    '{"v":2,"op":"msg","f":"5","fd":"tab","t":"9","tk":"group","fp":"m","cid":"m","qos":true,"cm":1700000000000,' +
      '"self":false,"d":{"type":"txt","content":{"text":"hi","billId":9007199254740993},' +
      '"meta":{"mentions":["7"],"quote":{"clientMessageId":"q"},"senderName":"Anna"}}}',
  )
})

// The row with five nested `message` keys puts its text at depth 5, one beyond what is searched,
// so a known reason still ends as `message_rejected`.
it.each([
  [{ reason: ' 对方已把你拉入黑名单 ' }, 'message_recipient_blocked'],
  [{ message: '{"errorMsg":"{\\"value\\":\\"对方已把你拉入黑名单\\"}"}' }, 'message_recipient_blocked'],
  [
    { message: '', content: { reason: '当前不是好友，无法发送消息；仅已有临时单聊会话可继续沟通' } },
    'message_relationship_denied',
  ],
  [{ reason: '群内已开启全员禁言' }, 'message_rejected'],
  [
    { message: { message: { message: { message: { message: '对方已把你拉入黑名单' } } } } },
    'message_rejected',
  ],
  [{}, 'message_rejected'],
])('finds the reason of a refusal in %j', (payload, code) => {
  expect(rejectionError(payload)).toMatchObject({ code, recoverable: false })
})
