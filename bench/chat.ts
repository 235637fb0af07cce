/*
 * Measures the chat: its messaging engine, long lists of conversations, employees and messages,
 * and the memory held after switching between conversations. Most cases fill the demo server's
 * chat service or replace an answer before the page is opened, so that the data arrives with the
 * first load. They then time the first rows, scrolling and typing. The burst case also goes on
 * writing messages through the service while the page is open.
 */
import { befriend } from '../demo-server/chat/contacts.ts'
import { viewOf } from '../demo-server/chat/conversations.ts'
import { addUser, chatUserId } from '../demo-server/chat/users.ts'
import { chat } from '../demo-server/modules/system/chat.ts'
import { people } from '../demo-server/people.ts'
import { measureMessaging } from '../packages/ostrel/bench.ts'
import { BUDGETS } from '../scripts/bench/measure.ts'
import type { Case } from '../scripts/bench/visit.ts'

const CONVERSATION = '.osl-conversation'
const MESSAGE = '.osl-virtual-row'
const ADMIN = people.find(({ username }) => username === 'admin')!.id

export default [
  {
    name: 'engine',
    runs: 1,
    run: async ({ page, measures }) => measures.push(...(await measureMessaging(page.context().browser()!))),
  },
  {
    name: '1,000 conversations',
    runs: 1,
    async run(visit) {
      const { page, server } = visit
      const service = server.db(chat)
      const admin = service.state.users.get(chatUserId(ADMIN))!
      // Else the demo server would answer all of them in his name.
      admin.answers = false
      for (let id = 50_000; id < 51_000; id += 1) {
        const customer = { id, username: `u${id}`, nickname: `客户 ${id}`, isPartner: true }
        // The service needs the customer as a user and as the admin's contact before he can write,
        // so this comes before say.
        befriend(addUser(service.state, customer), admin)
        service.say(id, ADMIN, `第 ${id} 号询价`)
      }
      // Most have been read, so that the filter puts other rows in their place.
      const talks = [...service.state.conversations.values()].filter(({ peers }) => peers.includes(admin.id))
      // Every tenth conversation stays unread, beginning with the first; the others are marked as
      // read up to their last message.
      for (const [index, talk] of talks.entries())
        if (index % 10) viewOf(talk, admin.id).readSeq = talk.messages.length
      await visit.open('/chat', CONVERSATION)
      await page
        .getByText(/第 50\d+ 号询价/)
        .first()
        .waitFor()
      // The first synchronisation has ended when no more messages are asked for.
      const nextPull = () => page.waitForRequest('**/pullBatch', { timeout: 2000 }).catch(() => null)
      // A wait of 2 s without such a request times out, which the catch turns into null, and this
      // ends the loop.
      while (await nextPull());
      await visit.follow('/dashboard')
      // The old list has to be gone, or its rows would satisfy the next wait at once and the click
      // would seem to take no time.
      await page.locator(CONVERSATION).first().waitFor({ state: 'detached' })
      const openChat = () => page.getByRole('button', { name: '聊天' }).click()
      await visit.untilShown('click to the list', openChat, CONVERSATION, BUDGETS.firstRows)
      // Round 0 clicks the second button and round 1 the first, so each click changes the filter.
      await visit.input('filter', (round) =>
        page
          .locator('.osl-conversation-filters > button')
          .nth((round + 1) % 2)
          .click(),
      )
      await visit.scroll(page.locator(CONVERSATION))
    },
  },
  {
    name: '5,000 employees',
    async run(visit) {
      const { page } = visit
      await visit.answerRows('/system/chat/contacts', 5000, (index) => ({
        userId: String(8_000_000 + index),
        erpUserId: 8_000_000 + index,
        name: `员工 ${index + 10_000}`,
      }))
      await visit.open('/chat', CONVERSATION)
      // Gives back a function, because untilShown has to start its clock before the click is made.
      const click = (name: string) => () => page.getByRole('button', { name, exact: true }).click()
      await visit.untilShown('click to the directory', click('通讯录'), '.chat-contact', BUDGETS.firstRows)
      await visit.scroll(page.locator('.chat-contact'))
      await visit.keystroke(page.getByPlaceholder('搜索员工'))
      await visit.untilShown('click to the members', click('发起群聊'), 'label.person', BUDGETS.firstRows)
      await visit.input('tick', (round) => page.getByRole('checkbox').nth(round).click(), 5)
      await visit.keystroke(page.getByRole('dialog').getByPlaceholder('搜索员工'))
    },
  },
  {
    name: '10,000 messages',
    runs: 1,
    async run(visit) {
      const { page, server } = visit
      const service = server.db(chat)
      const PEER = 50_000
      // The texts differ in length so that the rows differ in height: number 3 repeats the phrase
      // three times, number 40 not at all.
      const say = (number: number) =>
        service.say(PEER, ADMIN, `第 ${number} 批${'已检验，'.repeat(number % 40)}可发货`)
      addUser(service.state, { id: PEER, username: 'u50000', nickname: '老客户' })
      for (let number = 0; number < 10_000; number += 1) say(number)
      await visit.open('/chat', CONVERSATION)
      const conversation = page.locator(CONVERSATION, { hasText: '老客户' })
      await visit.untilShown('click to the messages', () => conversation.click(), MESSAGE, BUDGETS.firstRows)

      const list = page.locator('.osl-message-list')
      await list.evaluate(async (element) => {
        // Loads older messages until the button is gone. The pause lets the page handle the click
        // and draw before the button is looked for again.
        for (let more; (more = element.querySelector<HTMLElement>('.osl-load-more'));) {
          more.click()
          await new Promise((resolve) => setTimeout(resolve))
        }
        element.scrollTop = element.scrollHeight / 2
      })
      await visit.scroll(list)
      const field = page.getByLabel('消息内容')
      await visit.keystroke(field)

      // The list still stands in the middle, and this button is pressed before the burst. The
      // click takes the focus, so the field gets it back for the key presses below.
      await page.locator('.osl-new-messages').click()
      await field.focus()
      await visit.input(
        'keystroke during a burst of 200',
        async (round) => {
          // Five rounds of 40 messages carry the numbers 10,000 to 10,199, so the last one,
          // awaited below, shows that the whole burst has arrived.
          for (let number = 0; number < 40; number += 1) say(10_000 + round * 40 + number)
          await page.keyboard.press('1')
        },
        5,
      )
      await list.getByText('第 10199 批').waitFor()
    },
  },
  {
    name: 'switches of conversation',
    heap: true,
    async run(visit) {
      const { page } = visit
      await visit.open('/chat', CONVERSATION)
      await visit.heap(async (round) => {
        await page
          .locator(CONVERSATION)
          .nth(round % 5)
          .click()
        await page.locator(MESSAGE).first().waitFor()
      })
    },
  },
] satisfies Case[]
