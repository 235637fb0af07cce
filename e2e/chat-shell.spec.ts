import { openChatHost } from './chatHost.ts'
import { expect, test } from './fixtures.ts'

test('somebody tidies the conversation list, finds a draft again and starts a poll', async ({ page }) => {
  await openChatHost(page, 'admin')
  const rows = page.getByRole('navigation', { name: '会话列表' }).locator('.osl-conversation')
  const row = (name: string) => rows.filter({ has: page.getByText(name, { exact: true }) })
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  const editor = page.getByPlaceholder('输入消息')

  await row('郑凯').click({ button: 'right' })
  await button('置顶聊天').click()
  await expect(rows.first()).toContainText('郑凯')

  await row('郑凯').click()
  await editor.fill('还没写完')
  await button('聊天详情').click()
  await expect(page.getByRole('switch', { name: '置顶聊天' })).toBeChecked()
  await page.getByRole('switch', { name: '消息免打扰' }).click()
  await expect(page.getByRole('switch', { name: '消息免打扰' })).toBeChecked()
  await button('清空聊天记录').click()
  await button('确定').click()
  await expect(page.locator('.osl-message')).toHaveCount(0)
  await page.keyboard.press('Escape')
  await expect(button('聊天详情')).toBeFocused()

  await row('陆远').click()
  await expect(editor).toHaveValue('')
  await row('陆远').click({ button: 'right' })
  await button('删除该聊天').click()
  await page.keyboard.press('Escape')
  await expect(row('陆远')).toBeFocused()
  await row('陆远').click({ button: 'right' })
  await button('删除该聊天').click()
  await button('删除').click()
  await expect(page.getByText('请选择会话')).toBeVisible()

  await page.reload()
  await row('郑凯').click()
  await expect(editor).toHaveValue('还没写完')
  await expect(row('郑凯').getByRole('img', { name: '免打扰' })).toBeVisible()
  await expect(row('陆远')).toHaveCount(0)

  await row('订单交付协调').click()
  page.once('dialog', (prompt) => void prompt.accept('周五聚餐'))
  await button('群投票').click()
  await expect(button('周五聚餐')).toBeVisible()
})
