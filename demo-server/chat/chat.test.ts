/*
 * Runs the chat service in a real HTTP server on a free local port and talks to it as a client
 * would, with the token of a granted session. One server and its state serve all tests, so
 * messages and sign-ins carry over from one to the next. The test of automatic answers has to stay
 * ahead of the one that signs in the whole staff, since nobody answers automatically after that.
 * The table at the end calls the picture check directly, without the server.
 */
import Fastify, { type FastifyInstance } from 'fastify'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { people } from '../people.ts'
import { chatService, type ChatService, type ChatSessionGrant } from './index.ts'
import { expectOwnPictures } from './media.ts'

let app: FastifyInstance
let service: ChatService
let address: string

beforeAll(async () => {
  service = chatService({ answerMs: 20 })
  // Closing then drops the connections that `fetch` keeps alive instead of waiting for them.
  app = Fastify({ forceCloseConnections: true })
  await app.register(service.plugin, { prefix: '/im', reportGap: () => {} })
  address = `${await app.listen({ port: 0, host: '127.0.0.1' })}/im`
})
afterAll(() => app.close())

interface Row {
  [field: string]: unknown
  conversationId: string
  maxSeq: number
  readSeq: number
}

/**
 * Posts when there is a body and gets otherwise. The HTTP status and the `code` in the answer are
 * separate: a foreign conversation gives code 403, a session that doesn't fit gives status 401.
 */
async function ask(grant: ChatSessionGrant, path: string, body?: object) {
  const response = await fetch(`${grant.apiBaseUrl}/${path}`, {
    method: body ? 'POST' : 'GET',
    headers: {
      authorization: `Bearer ${grant.session.accessToken}`,
      uid: grant.session.userId,
      'content-type': 'application/json',
    },
    body: body && JSON.stringify(body),
  })
  const answer = (await response.json()) as { code: number; data: { rows: Row[] } }
  return { status: response.status, ...answer }
}

const list = async (grant: ChatSessionGrant) =>
  (await ask(grant, 'chat/conversation/cloud/cursor-list')).data.rows

it('has colleagues answer until somebody signs in as them', async () => {
  const quiet = people.find((person) => person.username === 'maoyi')!
  const grant = service.createSession(1, address)
  service.say(1, quiet.id, '体检报告什么时候可以领？')
  const chatWith = async () => (await list(grant)).find((row) => row.name === quiet.name)
  // The message is number 1 and the answer number 2; polling is needed as the answer comes from a
  // timer.
  await expect.poll(async () => (await chatWith())?.maxSeq).toBe(2)

  service.createSession(quiet.id, address)
  service.say(1, quiet.id, '谢谢')
  // Three times the answering delay of 20 ms, so an answer would have arrived by now. The count
  // stays at 3: the two before and the thanks.
  await new Promise((resolve) => setTimeout(resolve, 60))
  expect((await chatWith())?.maxSeq).toBe(3)
})

it('gives everyone in the company a chat that is under way', async () => {
  const staff = people.filter((person) => person.deptId > 0)
  const chats = await Promise.all(staff.map((person) => list(service.createSession(person.id, address))))
  for (const rows of chats) {
    expect(rows.length).toBeGreaterThan(0)
    for (const row of rows) {
      expect(row.name).toBeTruthy()
      expect(row.lastMessageTime).toBeLessThanOrEqual(Date.now())
    }
  }
  // The lists come in the order of `staff`, whichever request finished first.
  const [admin] = chats
  expect(admin!.filter((row) => row.maxSeq > row.readSeq).length).toBeGreaterThan(1)
  expect(admin!.some((row) => row.lastMessageType === 'img')).toBe(true)
})

it('takes a new colleague into the group of all', async () => {
  const grant = service.createSession(900, address, { username: 'yezq', nickname: '叶知秋' })
  expect((await list(grant)).map(({ name }) => name)).toEqual(['远帆全员群'])
})

it('shows conversations and files to nobody else', async () => {
  const [admin, outsider] = [1, 101].map((id) => service.createSession(id, address))
  const picture = (await list(admin!)).find((row) => row.lastMessageType === 'img')!
  // Covers messages 1 to 9, as the lower bound is exclusive.
  const range = {
    conversationId: picture.conversationId,
    minSeqExclusive: 0,
    maxSeqInclusive: 9,
    afterEventSeq: 0,
  }
  expect(await ask(admin!, 'chat/msg/pullByConversation', range)).toMatchObject({ code: 200 })
  expect(await ask(outsider!, 'chat/msg/pullByConversation', range)).toMatchObject({ code: 403 })

  // The admin's token with somebody else's user id: the two have to belong together.
  const stolen = { ...admin!, session: { ...admin!.session, userId: outsider!.session.userId } }
  expect(await ask(stolen, 'chat/conversation/cloud/list')).toMatchObject({ status: 401 })

  // The link is fetched without any session headers, so what it carries itself must be enough, and
  // changing its expiry must make it invalid.
  const { url } = JSON.parse(String(picture.lastMessage)) as { url: string }
  expect(await fetch(url)).toMatchObject({ status: 200 })
  // Another site would learn who looks at the picture.
  for (const [avatar, code] of [
    [url, 200],
    ['https://example.com/a.png', 400],
  ] as const)
    expect(await ask(admin!, 'app/user/update', { avatar })).toMatchObject({ code })
  expect(await fetch(url.replace(/expires=\d/, 'expires=9'))).toMatchObject({ status: 403 })
})

// A link within text may lead anywhere, but a picture's address has to lie under the service's
// own. The last case hides one two layers of JSON deep and without a protocol.
it.each([
  [{ url: 'https://im.example/im/oss/file/7/a.png' }, true],
  [{ text: 'https://example.com' }, true],
  [{ url: 'https://example.com/a.png' }, false],
  [
    { messages: JSON.stringify([{ content: JSON.stringify({ thumbnailUrl: '//example.com/a.png' }) }]) },
    false,
  ],
])('of what is sent, %o is passed on: %s', (content, isPassedOn) => {
  const send = () => expectOwnPictures(content, 'https://im.example/im')
  if (isPassedOn) expect(send).not.toThrow()
  else expect(send).toThrow('只能发送已上传')
})
