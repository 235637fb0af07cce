/*
 * Exercises the drive through its HTTP routes: sharing, public links, media ranges, concurrent
 * office edits and files sent into chats. The server tests begin with withFile, which starts a
 * server, stores a file and signs in its owner. Later steps depend on who is signed in at that
 * moment, so the helpers that switch accounts matter to the order of calls. The last test needs no
 * server and checks the office reader and writer against each other.
 */
import { readSheet } from 'read-excel-file/node'
import { expect, it } from 'vitest'
import type { ChatReference } from '../../../src/api/cloud/chat.ts'
import type { CloudEntry } from '../../../src/api/cloud/drive.ts'
import type { CloudOfficeSession, CloudOfficeStatus } from '../../../src/api/cloud/office.ts'
import type { CloudExternalShare } from '../../../src/api/cloud/sharing.ts'
import { actor } from '../../access.ts'
import { chatUserId } from '../../chat/users.ts'
import { startServer } from '../../testing.ts'
import { chat } from '../system/chat.ts'
import { readOffice, writeOffice } from './officeFiles.ts'
import { addEntry, entries, homeOf, versionOf } from './store.ts'

/**
 * The recipient of the chat reference below, who is expected to gain access when signed in as
 * buyer.
 */
const BUYER = 9

/** A file in a folder of the salesperson, who is signed in. */
async function withFile(name: string, data: Buffer = Buffer.from('0123456789')) {
  // A server started for each call keeps the tests' files and shares apart. The entries are added
  // straight to its database, without going through the upload routes. In the default content each
  // digit equals its offset, which makes byte ranges easy to check.
  const demo = await startServer()
  const by = actor(demo.server.db, 'sales')
  const folder = addEntry(by, homeOf(by.db, by.user), '客户')
  const file = addEntry(by, folder, name, data)
  await demo.signIn('sales')
  return { ...demo, by, folder, file, path: `/cloud/files/${file.id}` }
}

it('gives others what is shared with them, until the file has rules of its own', async () => {
  const { call, request, signIn, folder, file, path } = await withFile('a.txt')
  // Tries to view, download and trash the file as the given user, then signs the owner back in,
  // because the sharing calls in between are made as sales. The trashing is expected to fail each
  // time, so the file is still there for the next round.
  const attempts = async (username: string) => {
    await signIn(username)
    const shown = await request(`GET ${path}/content`)
    const fetched = await request(`GET ${path}/content?download=true`)
    const deleted = await request('POST /cloud/files/operate', { operation: 'trash', ids: [file.id] })
    await signIn('sales')
    return [shown, fetched, deleted].map(({ statusCode }) => statusCode)
  }
  expect(await attempts('buyer')).toEqual([403, 403, 403])
  // An administrator may look at the file but neither download nor trash it.
  expect(await attempts('admin')).toEqual([200, 403, 403])
  // The share is set on the folder, and the file picks it up by inheritance.
  await call(`POST /cloud/files/${folder.id}/shares`, {
    scope: 'DEPARTMENT',
    targets: [5],
    role: 'downloader',
  })
  expect(await attempts('buyer')).toEqual([200, 200, 403])
  // With inheritance off and no grants of its own, the file no longer follows the folder's share.
  await call(`PUT ${path}/permissions`, { inherit: false, grants: [] })
  expect(await attempts('buyer')).toEqual([403, 403, 403])
})

it('ends public links with the account of whoever made them', async () => {
  const { call, request, signIn, by, path } = await withFile('a.txt')
  const { data: link } = await call<CloudExternalShare>(`POST ${path}/external-shares`, { protected: false })
  const visit = async () => (await request(`GET /public/cloud/shares/${link.id}/content`)).statusCode
  expect(await visit()).toBe(200)
  await signIn('admin')
  // Disables the account of the link's maker; the link itself is left untouched, so the 403 that
  // follows comes from the account.
  await call(`PUT /hr/employee/${by.user.id}/account/status`, { status: 0 })
  expect(await visit()).toBe(403)
})

it('serves media in ranges, and pages and drawings only as downloads', async () => {
  const { call, request, by, folder, path } = await withFile('a.mp3')
  const { url } = (await call<{ url: string }>(`POST ${path}/media`)).data
  // The address already includes the /api prefix, which the paths given to the request helper
  // leave out.
  const part = (range: string) =>
    request(`GET ${url.slice('/api'.length)}`, undefined, { range, authorization: '' })
  // Both ends of a range are included, so 2-4 is three bytes.
  expect(await part('bytes=2-4')).toMatchObject({ statusCode: 206, body: '234' })
  // A range of -2 means the last two bytes. Starting at 10 lies beyond the last offset, 9, and so
  // cannot be satisfied.
  expect([(await part('bytes=-2')).body, (await part('bytes=10-')).statusCode]).toEqual(['89', 416])

  // Both formats can carry script that a browser would run, so viewing them is refused and a
  // download comes as an attachment of a neutral type.
  for (const name of ['a.html', 'a.svg']) {
    const content = `GET /cloud/files/${addEntry(by, folder, name, Buffer.from('<script>')).id}/content`
    expect((await request(content)).statusCode).toBe(403)
    expect((await request(`${content}?download=true`)).headers).toMatchObject({
      'content-type': 'application/octet-stream',
      'content-disposition': expect.stringMatching(/^attachment/),
    })
  }
})

it('keeps the later of two edits as a recovery copy', async () => {
  const { call, by, file, path } = await withFile('a.docx', writeOffice('docx', []))
  const open = async () => (await call<CloudOfficeSession>(`POST ${path}/office`, { mode: 'edit' })).data
  // Stores the text in the session first and then asks for a save. The text doubles as the request
  // id, which is why it comes back as ackId.
  const save = async ({ sessionId, config }: CloudOfficeSession, text: string) => {
    await call(`PUT ${String(config.saveUrl).slice('/api'.length)}`, { text: [[text]] })
    return (await call<CloudOfficeStatus>(`POST /cloud/office/${sessionId}/save`, { requestId: text })).data
  }
  // Both sessions must open before either saves, so that they start from the same version. The
  // first save then makes version 2, and the second finds the file changed beneath it.
  const [first, second] = [await open(), await open()]
  expect(await save(first, '甲')).toMatchObject({ state: 'SAVED', ackId: '甲', savedVersion: 2 })
  expect(await save(second, '乙')).toMatchObject({ state: 'CONFLICT', hasRecovery: true })
  await call(`POST /cloud/office/${second.sessionId}/recovery/resolve`, { action: 'saveCopy' })
  // The newest entry is the copy made by resolving the conflict; the original keeps the first
  // edit.
  const texts = [file, by.db(entries).rows.at(-1)!].map((each) => readOffice('docx', versionOf(each).data))
  expect(texts).toEqual([[['甲']], [['乙']]])
})

it('delivers one message for a repeated send, and its access ends with the reference', async () => {
  const { call, signIn, by, file, path } = await withFile('a.txt')
  const wish = {
    fileId: file.id,
    conversationType: 'PRIVATE',
    targetId: chatUserId(BUYER),
    mode: 'source',
    role: 'viewer',
    requestId: 'r',
  }
  // Sent twice with the same request id, so the second answer must refer to the first reference.
  await call('POST /cloud/chat/references', wish)
  const { referenceId, status } = (await call<ChatReference>('POST /cloud/chat/references', wish)).data
  // Looks into the chat's own state, since the status alone would not reveal a duplicate message.
  const cards = [...by.db(chat).state.messages.values()].filter(
    ({ content }) => content.reference === referenceId,
  )
  expect([status, cards.length]).toEqual(['sent', 1])

  // A read that yields no data counts as no access. The user stays signed in afterwards.
  const readsAs = async (username: string) => {
    await signIn(username)
    return Boolean((await call<CloudEntry>(`GET ${path}`)).data)
  }
  // The planner is outside the conversation and gets nothing. Sales comes last on purpose of
  // order: the deletion that follows must be made by the sender.
  expect([await readsAs('buyer'), await readsAs('planner'), await readsAs('sales')]).toEqual([
    true,
    false,
    true,
  ])
  await call(`DELETE /cloud/chat/references/${referenceId}`)
  expect(await readsAs('buyer')).toBe(false)
})

it('reads the office files that it writes, and so does a spreadsheet reader', async () => {
  // The first cell needs escaping in XML, and 007 must stay text to keep its zeros.
  const text = [
    ['<&>', '007'],
    ['甲', '1.5'],
  ]
  for (const type of ['xlsx', 'pptx'] as const)
    expect(readOffice(type, writeOffice(type, text))).toEqual(text)
  // An independent reader sees 1.5 as a number, while readOffice returns each cell as text.
  expect(await readSheet(writeOffice('xlsx', text))).toEqual([
    ['<&>', '007'],
    ['甲', 1.5],
  ])
})
