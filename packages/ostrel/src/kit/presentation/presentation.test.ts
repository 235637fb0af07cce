/*
 * Pins down what the presentation helpers give a reader, from previews, notices and call labels to
 * media boxes, permissions, conversation rows and file names. Tables pair an input with the
 * expected result, and message content is mostly encoded with json first. Calls without a
 * translator expect the Chinese wording, while those with english check the translation.
 */
import { describe, expect, it } from 'vitest'
import type { ImMessage } from '../../engine/recordTypes'
import { createKitTextTranslator } from '../english'
import { callRecordLabel } from './calls'
import { messageCard, messageKind } from './card'
import { readableText } from './content'
import { conversationRow, singlePeerId } from './conversationRow'
import { favoriteSourceId, favoriteToMessage } from './favorites'
import { attachmentFileName, filePreviewKind, safeDownloadName } from './files'
import { formatAttachmentSize } from './formats'
import { mediaBox } from './mediaBox'
import { mentionSegments } from './mentions'
import { groupNoticeSegments, systemNoticeText } from './notices'
import { currentMemberRole, groupPermission } from './people'
import { messagePreview } from './preview'
import { compareMessages } from '../../engine/order'
import { normalizeKitConversation } from './conversations'
import { isGroupInfoNotice, isGroupInfoSignal, isGroupSignalFor } from './signals'

const english = createKitTextTranslator('en-US')
const json = JSON.stringify

describe('previews', () => {
  // Typed text may look like JSON or like a label such as [图片]. It must be neither unwrapped nor
  // translated, which is why the English translator is passed in.
  it.each(['[1,2]', '{"a":1}', 'null', '"quoted"', '{"text":"inner"}', '[图片]'])(
    'keep %s as typed',
    (text) => {
      expect(messagePreview({ contentType: 'txt', content: json({ text }) }, english)).toBe(text)
    },
  )

  it.each([
    ['file', { attachment: json({ url: 'https://x/scan.PNG?x=1' }) }, '[图片]'],
    ['5', { name: 'a.zip' }, '[文件]'],
    ['call', { mode: 2 }, '[视频通话]'],
    ['call', { mode: 2, gid: 7 }, '[音视频通话]'],
    ['x.acme.poll', {}, '[暂不支持的消息：x.acme.poll]'],
    ['evt.legacy.99', {}, ''],
    ['ntf.system', { groupCallEvent: 'Started' }, '群通话已开始'],
    ['ntf.system', {}, '系统消息'],
  ])('of %s %j', (contentType, content, preview) => {
    // The rows cover a file whose nested address ends in .PNG before the query and so counts as a
    // picture, a call that changes its label once it has a gid, and an unknown event that has no
    // preview.
    expect(messagePreview({ contentType, content: json(content) })).toBe(preview)
  })

  it('unwrap the text of other senders', () => {
    expect(readableText({ content: json({ title: 'inner' }) })).toBe('inner')
  })
})

describe('group notices', () => {
  // The first nickname is also a word of the interface, so a name that went through the translator
  // would show up.
  const targetMembers = [
    { userId: '2', nickname: '图片' },
    { userId: '3', nickname: 'C' },
  ]
  // The rows below are spread over this removal by A, replacing just the fields they name.
  const notice = { type: 6, oprUserUid: '1', oprUserNickname: 'A', targetMembers }

  it.each([
    [{}, '9', '"图片"、"C"已被A移出群聊'],
    [{}, '2', '您已被A移出群聊'],
    [{}, '1', '您已将"图片"、"C"移出群聊'],
    [{ oprUserUid: '', oprUserNickname: '', targetMembers: [] }, '', '"该成员"已被移出群聊'],
    [{ type: 0, targetMembers: json(targetMembers) }, '3', 'A邀请了图片、你加入群聊'],
    [{ type: 1, value: '{p0}' }, '1', '你修改了群聊名称为 {p0}'],
  ])('%j read by %s', (change, me, text) => {
    // The last two rows check members given as JSON text and a new name that looks like a
    // placeholder.
    expect(systemNoticeText(json({ ...notice, ...change }), me)).toBe(text)
  })

  it('link people and leave their names untranslated', () => {
    const linked = groupNoticeSegments(notice, '9')!.flatMap(({ userId }) => userId ?? [])
    // The ids follow the sentence and not the record: this template puts {p1} before {p0}, so the
    // operator comes last.
    expect(linked).toEqual(['2', '3', '1'])
    expect(systemNoticeText(notice, '9', english)).toBe('A removed "图片" and "C" from the group')
  })

  it('name the reader first in English', () => {
    // Reader 3 is second in the list, yet comes first in the English sentence.
    expect(systemNoticeText({ ...notice, type: 0 }, '3', english)).toBe('A invited you and 图片 to the group')
  })

  it('recognise the reader by an id of 19 digits', () => {
    // Written by hand because a number literal of this size would be rounded before json saw it.
    // The two readers' ids differ by one and would be equal as numbers, so the second check fails
    // if precision is lost.
    const content = '{"type":5,"oprUserUid":9000000000000000123,"oprUserNickname":"A"}'
    expect(systemNoticeText(content, '9000000000000000123')).toBe('你退出了群聊')
    expect(systemNoticeText(content, '9000000000000000124')).toBe('A退出了群聊')
  })
})

it.each([
  [{ result: 'timeout' }, '1', '对方无应答'],
  [{ result: 'timeout' }, '2', '未接听'],
  [{ result: 'busy', duration: 5 }, '2', '聊天时长：00:05'],
  [{ type: 4, time: 3725 }, '1', '聊天时长：01:02:05'],
  [{ type: 3 }, '2', '对方已取消'],
])('labels the call %j for %s', (call, me, label) => {
  // The sender is 1, so the reader's id decides which side of the call is described. A duration
  // outweighs the result "busy", and 3725 seconds read as 1 hour, 2 minutes and 5 seconds.
  expect(callRecordLabel({ senderId: '1', content: json(call) }, me).label).toBe(label)
})

it('orders by sequence, with what is still on its way last', () => {
  const message = (clientMsgId: string, seq: string | null, sdkStatus: string, sendTime: string) =>
    ({ clientMsgId, seq, sdkStatus, sendTime }) as ImMessage
  const messages = [
    message('sending', null, 'sending', '1'),
    message('ten', '10', 'sent', '6'),
    message('nine', '9', 'sent', '7'),
    message('failed', null, 'failed', '5'),
  ]
  const order = messages.sort(compareMessages).map(({ clientMsgId }) => clientMsgId)
  // Nine precedes ten although it was sent later and "10" sorts before "9" as text. The failed
  // message has no sequence and lands ahead of both, while the one being sent goes last in spite
  // of the earliest time.
  expect(order).toEqual(['failed', 'nine', 'ten', 'sending'])
})

it.each([
  ['img', 1000, 500, 230, 115],
  ['img', 100, 50, 220, 110],
  ['img', 500, 3000, 110, 230],
  ['img', 1, 1, 170, 220],
  ['video', 1920, 1080, 230, 130],
  ['video', true, null, 150, 220],
])('boxes a %s of %s × %s', (kind, mediaWidth, mediaHeight, width, height) => {
  // 1000 × 500 has ratio 2 and gives 230 × 115. For 500 × 3000 the ratio is 6, so the short side
  // would be 38 and is raised to 110. Sizes of 1 × 1 or of values that aren't numbers fall back to
  // the fixed box.
  expect(mediaBox(kind, mediaWidth, mediaHeight)).toEqual({ width, height })
})

// Exactly 20 × 2^20 still draws as a picture and one more is a file. An image MIME type turns a
// file into a picture unless isPlain is set.
it.each([
  ['img', { size: 20 * 2 ** 20 }, 'img'],
  ['img', { size: 20 * 2 ** 20 + 1 }, 'file'],
  ['file', { mime: 'image/png' }, 'img'],
  ['file', { mime: 'image/png', isPlain: true }, 'file'],
])('draws %s of %j as %s', (contentType, content, kind) => {
  expect(messageKind({ contentType, content: json(content) })).toBe(kind)
})

it('cards four lines of a forward, and no coordinates off the globe', () => {
  // Five messages give four rows, and the one without a sender name has no colon in front.
  const messages = ['A', '', 'C', 'D', 'E'].map((senderName) => ({ senderName, type: 1 }))
  expect(messageCard({ contentType: 'forward', content: json({ messages }) }).rows).toEqual([
    'A：[图片]',
    '[图片]',
    'C：[图片]',
    'D：[图片]',
  ])
  // Latitude 91 is beyond 90, so the longitude is dropped as well, although 0 is valid.
  expect(
    messageCard({ contentType: 'loc', content: json({ latitude: 91, longitude: 0 }) }).longitude,
  ).toBeNull()
})

it('highlights names only for those who are mentioned', () => {
  // The @ in a@b has no space before it and so starts no name.
  const message = {
    groupId: '5',
    senderId: '1',
    content: 'hi @Ann and a@b @Bob',
    ex: json({ mentions: ['2'] }),
  }
  const names = (me: string) =>
    mentionSegments(message, me).flatMap(({ text, mention }) => (mention ? text : []))
  // Reader 2 is mentioned and sees both names highlighted, not just one; 3 isn't mentioned and 1
  // is the sender.
  expect([names('2'), names('3'), names('1')]).toEqual([['@Ann', '@Bob'], [], []])
})

it('lets administrators act on ordinary members only', () => {
  // The ids are "0.0", "1.0" and "2.0", so reader 1 is found only if the trailing zero is ignored.
  const members = [0, 1, 1].map((memberRole, index) => ({ userId: `${index}.0`, memberRole }))
  const role = currentMemberRole({ ownerId: '9' }, members, '1')
  // Reader 1 is an administrator: the ordinary member can be removed, the reader and the other
  // administrator can't.
  expect(members.map((member) => groupPermission('remove', role, '1', member))).toEqual([true, false, false])
  // The owner is known from ownerId alone, with an empty member list, and may remove an
  // administrator.
  expect(groupPermission('remove', currentMemberRole({ ownerId: '9' }, [], '9'), '9', members[2])).toBe(true)
})

it('marks an attachment with the favourite it came from and keeps its id exact', () => {
  // The ossId is too long for an exact number, so decoding and encoding again must keep its
  // digits.
  const { content } = favoriteToMessage({ id: '4', type: 1, content: '{"ossId":9000000000000000123}' })
  expect(content).toContain('"ossId":9000000000000000123')
  expect(favoriteSourceId(content)).toBe('4')
  // 13 is not a listed number, so it is taken as a type name and refused.
  expect(() => favoriteToMessage({ type: 13 })).toThrow('unsupported_favorite_type')
})

it('tells which signals change a group', () => {
  const signal = { t: '5', d: { type: 'evt.group.mention', content: { type: 1 } } }
  // The last two results differ by the group asked about alone.
  expect([isGroupInfoSignal(signal), isGroupSignalFor(signal, '5'), isGroupSignalFor(signal, '6')]).toEqual([
    true,
    true,
    false,
  ])
  expect(isGroupInfoNotice({ groupId: '5', contentType: 'ntf.system', content: '{"type":4}' })).toBe(false)
})

describe('a conversation row', () => {
  const now = Date.parse('2026-03-03T10:00:00+08:00')
  const row = (raw: object) =>
    conversationRow(normalizeKitConversation(raw), now, '9', true, 'zh-CN', undefined, 480)

  // The first row subtracts sequences that would be equal as ordinary numbers, so 2 proves exact
  // counting. Reading past the end gives 0 and not -4, and a muted row shows no count but still
  // has unread messages.
  it.each([
    [{ maxSeq: '9000000000000000003', readSeq: '9000000000000000001' }, { badge: '2' }],
    [
      { maxSeq: 5, readSeq: 9 },
      { badge: '0', hasUnread: false },
    ],
    [
      { maxSeq: 500, receiveMsgOpt: 5 },
      { badge: '', hasUnread: true, muted: true },
    ],
    [
      { maxSeq: 5, groupLifecycle: { state: 'dissolved' } },
      { preview: '群聊已解散', hasUnread: false },
    ],
    [{ lastMessageType: 'x.acme.poll' }, { lastMessageType: 'x.acme.poll', preview: '[暂不支持的消息]' }],
    [
      { name: '🎉 年会', groupAtType: 1 },
      { initial: '🎉', attention: '[@消息] ', time: '' },
    ],
  ])('of %j', (raw, expected) => expect(row(raw)).toMatchObject(expected))

  // The rows sit on the edges: just after midnight, a minute before it, and both sides of New
  // Year.
  it.each([
    ['2026-03-03T00:15', '00:15'],
    ['2026-03-02T23:59', '昨天'],
    ['2026-01-01T00:00', '1/1'],
    ['2025-12-31T23:59', '2025/12/31'],
  ])('shows %s as %s', (moment, time) => {
    expect(row({ activityTime: Date.parse(`${moment}+08:00`) }).time).toBe(time)
  })

  it('finds the peer in the id', () => {
    const conversation = normalizeKitConversation({ conversationId: 'si_7_9' })
    // The peer is the other half of the id; a reader who is in neither half gets empty text.
    expect([singlePeerId(conversation, '9'), singlePeerId(conversation, '5')]).toEqual(['7', ''])
  })
})

describe('files', () => {
  it.each(['image/svg+xml', 'image/other+xml', 'image/png,text/html'])(
    'of type %s are never embedded',
    (type) => {
      // The extension .bin says nothing, so the type decides, and a plus sign or a comma keeps it
      // from counting as an image.
      expect(filePreviewKind('a.bin', type)).toBe('download')
    },
  )

  it('get harmless names and readable sizes', () => {
    // The query is dropped and the percent escapes are decoded before the last segment is taken.
    expect(attachmentFileName({ url: 'https://x/files/%E6%8A%A5%E5%91%8A.docx?s=1' })).toBe('报告.docx')
    expect(attachmentFileName({ fileName: 'C:\\temp\\x.txt' })).toBe('x.txt')
    // Separators and reserved signs become underscores, trailing dots and spaces go, and the
    // direction mark disappears without a trace.
    expect(['a/b:c?.txt. ', '..', 'a\u202efdp.exe'].map(safeDownloadName)).toEqual([
      'a_b_c_.txt',
      'file',
      'afdp.exe',
    ])
    expect(['1023', 1048576, '12.5'].map(formatAttachmentSize)).toEqual(['1023 B', '1.00 MB', ''])
  })
})
