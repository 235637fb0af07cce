import type { Page } from '@playwright/test'
import { hasPage } from '../demo-server/access.ts'
import { chat, chatOffer } from '../demo-server/modules/system/chat.ts'
import { people } from '../demo-server/people.ts'
import type { useBusinessChatStore } from '../src/stores/businessChat'
import { expect, test } from './fixtures'

const idOf = (username: string) => people.find((person) => person.username === username)!.id
const chatButton = (page: Page) => page.getByRole('button', { name: '聊天' })
const unread = (page: Page) => chatButton(page).locator('sup')

/** Does what the buttons of a record's page do. */
async function contactColleagues(page: Page) {
  await page.evaluate(() => {
    const root = document.querySelector('#app') as unknown as {
      __vue_app__: { config: { globalProperties: { $pinia: { _s: Map<string, unknown> } } } }
    }
    const stores = root.__vue_app__.config.globalProperties.$pinia._s
    const store = stores.get('businessChat') as ReturnType<typeof useBusinessChatStore>
    const link = '/scm/sales?chatKind=salesOrder&chatId=42'
    store.open({ kind: 'salesOrder', id: '42', key: 'salesOrder:42', title: 'SO42 宏达', link, people: [] })
  })
  return page.getByRole('dialog')
}

test.beforeEach(({ demo }) => {
  demo.server.db(chatOffer).open = true
})
test.afterEach(({ demo }) => {
  demo.server.db(chatOffer).open = hasPage('chat/index')
})

test('nothing of the chat shows while the server offers none', async ({ page, demo }) => {
  demo.server.db(chatOffer).open = false
  await demo.signIn(page, 'sales')
  await page.goto('/dashboard')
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
  const say = (text: string) => demo.server.db(chat).say(idOf('luyuan'), idOf('sales'), text)
  await demo.signIn(page, 'sales')
  await page.goto('/dashboard')
  await expect(unread(page)).toBeVisible()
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

test('starts a discussion about a record and finds it again', async ({ page, demo }) => {
  await demo.signIn(page, 'sales')
  await page.goto('/dashboard')
  await expect(unread(page)).toBeVisible()
  const dialog = await contactColleagues(page)
  const search = dialog.getByPlaceholder('搜索员工')
  for (const name of ['陆远', '何静']) {
    await search.fill(name)
    await dialog.getByRole('checkbox', { name }).check()
  }
  await dialog.getByRole('button', { name: '发起讨论' }).click()
  await expect(page.getByRole('dialog', { name: 'SO42 宏达 · 讨论' })).toBeVisible()

  await page.reload()
  await expect(unread(page)).toBeVisible()
  await (await contactColleagues(page)).getByRole('button', { name: '进入已有讨论' }).click()
  await expect(page.getByRole('dialog', { name: 'SO42 宏达 · 讨论' })).toBeVisible()
})
