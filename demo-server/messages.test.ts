/*
 * Checks who gets messages and how long these stay unread, against a started server with its
 * seeded data. The first test calls the message functions directly; the second goes through
 * requests and expects a refusal when work is given to somebody without the page for it.
 */
import { expect, it } from 'vitest'
import { actor } from './access.ts'
import { day } from './clock.ts'
import { messages, notify, settleMessages } from './messages.ts'
import { capas } from './modules/qms/tables.ts'
import { startServer } from './testing.ts'

it('tells each person the newest about each matter until that is settled', async () => {
  const { db } = (await startServer()).server
  const seller = actor(db, 'sales').user.id
  const unread = () =>
    db(messages).rows.flatMap((row) => (row.userId === seller && !row.readFlag ? row.title : []))
  // Seeded messages may be unread already, so the expectations build on them.
  const others = unread()
  const tell = (title: string, link: string) => notify(db, [seller], { title, link, category: 'REMIND' })

  tell('工单 1 已指派', '/crm/ticket?id=1')
  tell('工单 2 已指派', '/crm/ticket?id=2')
  tell('工单 1 又已指派', '/crm/ticket?id=1')
  // The link identifies the matter: the second notice for ticket 1 displaces the first and stands
  // last.
  expect(unread()).toEqual([...others, '工单 2 已指派', '工单 1 又已指派'])
  settleMessages(db, '/crm/ticket?id=2')
  expect(unread()).toEqual([...others, '工单 1 又已指派'])
})

it('asks nobody for what they have no page for', async () => {
  const { server, call, signIn } = await startServer()
  const outsider = actor(server.db, 'guochen').user.id
  await signIn('admin')
  const capa = { source: 'OTHER', title: '虚焊', description: '', dueDate: day(7), ncrId: null }
  // The seeds must hold an open record with at least eight steps.
  const open = server.db(capas).rows.find(({ status }) => status === 'OPEN')!
  const asked: [string, object][] = [
    ['POST /crm/ticket', { title: '无法联网', customerId: 1, assigneeId: outsider }],
    ['POST /qms/capa', { ...capa, ownerId: outsider }],
    [
      `PUT /qms/capa/${open.id}/steps/${open.steps[7]!.id}`,
      { content: null, ownerId: outsider, done: false },
    ],
  ]
  // The signed-in admin makes each request; the refusal names the person chosen for the work.
  for (const [line, body] of asked) {
    expect(await call(line, body), line).toMatchObject({
      code: 400,
      msg: expect.stringMatching('郭辰没有「.+」页面'),
    })
  }
})
