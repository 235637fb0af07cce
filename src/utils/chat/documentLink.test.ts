/*
 * Checks which links to business documents are accepted, and how one travels in a chat message. A
 * link is reduced to a path within the given origin, or to an empty string when refused. A message
 * holds it twice, as a record in `ex` and as readable text in `content`, and the tests damage one
 * or both to see what reading still finds.
 */
import { describe, expect, it } from 'vitest'
import {
  conversationDocumentLink,
  documentLinkMessage,
  makeDocumentLink,
  normalizeDocumentLink,
  parseDocumentLink,
} from './documentLink'

const origin = 'https://erp.example'
/**
 * The leading zeros show that an id is kept as text and not turned into a number.
 */
const order = '/scm/sales?chatKind=salesOrder&chatId=00042'

describe('a link', () => {
  // The origin and an empty fragment are dropped, spaces are encoded and ".." is resolved. The id
  // 42a passes here beside a keyword, but is refused below without one.
  it.each([
    [order, order],
    [`${origin}${order}#`, order],
    ['/fin/bill?chatKeyword=AR 1/2', '/fin/bill?chatKeyword=AR%201/2'],
    [
      '/hr/../fin/bill?chatKind=x&chatId=42a&chatKeyword=AR1',
      '/fin/bill?chatKind=x&chatId=42a&chatKeyword=AR1',
    ],
  ])('%s is accepted', (link, page) => {
    expect(normalizeDocumentLink(link, origin)).toBe(page)
  })

  // Refused are other origins, user names, pages outside the known ones even when reached through
  // "..", escaped or doubled path parts, repeated or extra parameters, and blank or overlong
  // keywords.
  it.each([
    [`https://erp.example.evil${order}`],
    [`//evil.example${order}`],
    [`https://user@erp.example${order}`],
    ['javascript:alert(1)//scm/sales?chatKind=a&chatId=1'],
    [`\\\\evil.example${order}`],
    [`${order}#part`],
    ['/system/user?chatKind=user&chatId=1'],
    ['/scm/../system/user?chatKind=user&chatId=1'],
    ['/scm//sales?chatKind=a&chatId=1'],
    ['/scm/sa%6ces?chatKind=a&chatId=1'],
    ['/scm/sales'],
    ['/scm/sales?chatKind=salesOrder&chatId=42a'],
    [`${order}&chatId=43`],
    [`${order}&tab=lines`],
    ['/fin/bill?chatKeyword=%20'],
    [`/fin/bill?chatKeyword=${'9'.repeat(201)}`],
    [`${order}&chatKeyword=${'9'.repeat(2048)}`],
    [undefined],
  ])('%s is refused', (link) => {
    expect(normalizeDocumentLink(link, origin)).toBe('')
  })

  // 301 is one more than the longest title; a link refuses it, whereas a message cuts it to 300.
  it.each([[' '], ['two\nlines'], ['x'.repeat(301)], [null]])('needs a title of one line: %j', (title) => {
    expect(makeDocumentLink(title, order, origin)).toBeNull()
  })
})

describe('a message', () => {
  // Shared by the tests below, which change copies of it. The outer spaces go, and the line break
  // becomes a single space.
  const sent = documentLinkMessage({ title: ' SO42\r\n远帆 ', link: order }, origin)!

  it('carries the link as a record and as readable text', () => {
    expect(JSON.parse(sent.content)).toEqual({ text: `SO42 远帆\n${origin}${order}` })
    expect(sent.ex).toBe(`{"kestoDocument":{"version":1,"title":"SO42 远帆","link":"${order}"}}`)
    expect(parseDocumentLink(sent, origin)).toEqual({ title: 'SO42 远帆', link: order })
    // A conversation has only the text of its last message, so the title and link are read back
    // from the two lines.
    const conversation = { lastMessage: sent.content, lastMessageType: 'txt' }
    expect(conversationDocumentLink(conversation, origin)).toEqual({ title: 'SO42 远帆', link: order })
  })

  it('is cut to the longest title, and is not made without one', () => {
    const long = documentLinkMessage({ title: 'x'.repeat(400), link: order }, origin)
    expect(parseDocumentLink(long, origin)?.title).toHaveLength(300)
    expect(documentLinkMessage({ title: 7, link: order }, origin)).toBeNull()
  })

  // The first "1" in the record is its version, so only that changes. In each case the record is
  // no use and the link in the text is taken.
  it.each([
    ['a record of a later version', { ex: sent.ex.replace('1', '2') }],
    ['a record that leads elsewhere', { ex: sent.ex.replace('/scm', 'https://evil.example/scm') }],
    ['no readable record', { ex: 'null', contentType: undefined }],
  ])('with %s still counts through its text', (_name, changes) => {
    expect(parseDocumentLink({ ...sent, ...changes }, origin)?.link).toBe(order)
  })

  // A revoked or deleted message is refused although its record is intact. The last three have no
  // usable record, so their text decides, and it must be a title and a link on two lines.
  it.each([
    ['revoked', { sdkStatus: 'revoked' }],
    ['deleted', { deleted: 1 }],
    ['a picture', { contentType: 'img' }],
    ['of three lines', { ex: null, content: JSON.stringify({ text: `a\nb\n${origin}${order}` }) }],
    ['not text', { ex: '[]', content: '{"text":{}}' }],
    ['damaged', { ex: '{', content: '"' }],
  ])('that is %s shows no card', (_name, changes) => {
    expect(parseDocumentLink({ ...sent, ...changes }, origin)).toBeNull()
  })
})
