/*
 * Pins which messages count as cloud file references, which ids become links, and how a
 * conversation becomes a target to send to. Two helpers build the current and the legacy form of a
 * message.
 */
import { expect, it } from 'vitest'
import { buildCloudReferenceLink, parseCloudReference, resolveCloudChatTarget } from './reference'

/**
 * `more` is spread last so that it can replace the content type, which is how `legacy` makes a txt
 * message.
 */
const card = (content: unknown, more = {}) => ({ contentType: 'x.oa.cloud.file', content, ...more })
const legacy = (reference: string, text = `[云盘文件] /cloud/chat?reference=${reference}`) =>
  card({ schemaVersion: 1, reference, text }, { contentType: 'txt' })

// A refused message gives null, which `?.id` turns into undefined. The text 'null' is valid JSON
// but holds no card.
it.each([
  [card('{"schemaVersion":"1","reference":"a_B-9"}'), 'a_B-9'],
  [legacy('ab'.repeat(24)), 'ab'.repeat(24)],
  [legacy('AB'.repeat(24)), undefined],
  [legacy('ab'.repeat(24), 'hello'), undefined],
  [card({ schemaVersion: 2, reference: 'a' }), undefined],
  [card({ schemaVersion: 1, reference: 'a'.repeat(81) }), undefined],
  [card({ schemaVersion: 1, reference: 'a' }, { sdkStatus: 'revoked' }), undefined],
  [card('{'), undefined],
  [card('null'), undefined],
])('reads message %#', (message, id) => expect(parseCloudReference(message)?.id).toBe(id))

it('links only what is a reference', () => {
  expect(['a-1', 'a b', '../a'].map((id) => buildCloudReferenceLink({ id }))).toEqual([
    '/cloud/index?reference=a-1',
    '',
    '',
  ])
})

// A group id decides both the type and the target, even beside a `targetId`; 25 digits are one too
// many.
it.each([
  [
    { conversationType: 2, targetId: 7 },
    { conversationType: 'GROUP', targetId: '7' },
  ],
  [
    { groupId: '8', targetId: '7' },
    { conversationType: 'GROUP', targetId: '8' },
  ],
  [
    { conversationType: 1, targetId: '7' },
    { conversationType: 'PRIVATE', targetId: '7' },
  ],
  [{ targetId: '1'.repeat(25) }, null],
])('sends to %o', (conversation, target) => expect(resolveCloudChatTarget(conversation)).toEqual(target))
