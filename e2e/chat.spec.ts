/*
 * Drives the chat in a real browser while the test process reaches into the demo server's tables
 * to set up state or speak as a colleague. Server state is prepared before the sign-in, and the
 * pages then have to show what it led to. The counts are compared between windows, and the
 * workflow discussion is opened twice by one link to see that it was kept.
 */
import type { Page } from '@playwright/test'
import { chat, chatOffer } from '../demo-server/modules/system/chat.ts'
import { instances } from '../demo-server/modules/workflow/engine.ts'
import { people } from '../demo-server/people.ts'
import { expect, test } from './fixtures'
import { plantMarkup, watchMarkup } from './markup.ts'

const idOf = (username: string) => people.find((person) => person.username === username)!.id
const chatButton = (page: Page) => page.getByRole('button', { name: '聊天' })
const unread = (page: Page) => chatButton(page).locator('sup')

test('nothing of the chat shows while the server offers none', async ({ page, demo }) => {
  demo.server.db(chatOffer).open = false
  await demo.signIn(page, 'sales')
  await page.goto('/dashboard')
  // Waits until the page has drawn itself. The count of 0 below would otherwise pass at once on a
  // page that is still empty.
  await expect(page.getByRole('button', { name: '林晓彤' })).toBeVisible()
  await expect(chatButton(page)).toHaveCount(0)
  await page.goto('/chat')
  await page.waitForURL('**/dashboard')
})

test('two windows show one count, and the other one takes over when the first is closed', async ({
  page,
  demo,
  context,
}) => {
  // Writes straight into the server's chat, so the sender needs no browser of his own.
  const say = (text: string) => demo.server.db(chat).say(idOf('luyuan'), idOf('sales'), text)
  await demo.signIn(page, 'sales')
  await page.goto('/dashboard')
  await expect(unread(page)).toBeVisible()
  // The demo data sets the start, so the test counts on from it: 3 would have to become 4, then 5.
  const count = Number(await unread(page).innerText())

  const second = await context.newPage()
  await second.goto('/dashboard')
  await expect(unread(second)).toHaveText(String(count))
  say('明天的会改到十点')
  for (const each of [page, second]) await expect(unread(each)).toHaveText(String(count + 1))

  await page.close()
  say('带上样品')
  await expect(unread(second)).toHaveText(String(count + 2))
})

test('discusses a request with the people on it, and finds the discussion again', async ({ page, demo }) => {
  const request = demo.server.db(instances).rows.find(({ name }) => name === '林晓彤的样品领用')!
  plantMarkup(demo.server.db(chat).state)
  plantMarkup(request)
  await watchMarkup(page)
  await demo.signIn(page, 'sales')
  const link = `/workflow/mine?chatKind=workflow&chatId=${request.id}`
  await page.goto(link)
  await page.getByRole('button', { name: '联系同事' }).click()
  const colleagues = page.getByRole('dialog', { name: '联系同事' }).getByRole('checkbox')
  const search = page.getByPlaceholder('搜索员工')
  await search.fill('仓库')
  await colleagues.first().check()
  await search.fill('')
  // `check()` never unticks, so the first choice survives even if the same colleague heads the
  // unfiltered list.
  await colleagues.first().check()
  await page.getByRole('button', { name: '发起讨论' }).click()
  const discussion = page.getByRole('dialog', { name: '林晓彤的样品领用' })
  await discussion.getByRole('button', { name: '发送单据链接' }).click()
  const card = discussion.getByRole('link', { name: `打开单据 ${request.name}` })
  await expect(card).toHaveAttribute('href', new RegExp(`chatId=${request.id}`))

  // Loading the address anew drops what the page held, so the discussion and its card must come
  // from the server.
  await page.goto(link)
  await page.getByRole('button', { name: '联系同事' }).click()
  await page.getByRole('button', { name: '进入已有讨论' }).click()
  await expect(card).toBeVisible()

  await test.step('Escape closes one thing at a time', async () => {
    const panel = page.getByRole('dialog', { name: '群聊详情与管理' })
    const picker = page.getByRole('dialog').filter({ has: page.getByPlaceholder('搜索员工') })
    await discussion.getByRole('button', { name: '群详情' }).click()
    await panel
      .getByRole('button', { name: /群成员/ })
      .first()
      .click()
    // Both ways out must close the picker alone. The second round starts from the member list that
    // the first has to leave open.
    for (const cancel of [
      () => page.keyboard.press('Escape'),
      () => picker.getByRole('button', { name: /取\s*消/ }).click(),
    ]) {
      await panel.getByRole('button', { name: '邀请成员' }).click()
      await picker.getByPlaceholder('搜索员工').click()
      await cancel()
      await expect(picker).toHaveCount(0)
      await expect(panel.getByRole('heading', { name: '群成员', exact: true })).toBeVisible()
    }
    // One Escape for the panel, with the discussion still showing its card, and another for the
    // discussion.
    await page.keyboard.press('Escape')
    await expect(panel).toHaveCount(0)
    await expect(card).toBeVisible()
    await page.keyboard.press('Escape')
    await expect(discussion).toHaveCount(0)
  })
})
