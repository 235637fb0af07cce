/*
 * Drives the chat page as the admin, once through the conversation list and once through the files
 * and forwarded messages in it. The first test changes everything through the page and reloads to
 * see what was kept. The second puts its files and messages into the demo server's chat service
 * before the page opens, then previews them one by one. Planted markup has to be shown as plain
 * text throughout.
 */
import { storeFile } from '../demo-server/chat/media.ts'
import { lineVideo, testBeeps } from '../demo-server/chat/seedFiles.ts'
import { chatUserId } from '../demo-server/chat/users.ts'
import { chat } from '../demo-server/modules/system/chat.ts'
import { people } from '../demo-server/people.ts'
import { openChatHost } from './chatHost.ts'
import { expect, test, wholeBrowser } from './fixtures.ts'
import { MARKUP, plantMarkup, watchMarkup } from './markup.ts'

test.use(wholeBrowser)

test('somebody tidies the conversation list, finds a draft again and starts a poll', async ({ page }) => {
  await openChatHost(page, 'admin')
  const rows = page.getByRole('navigation', { name: '会话列表' }).locator('.osl-conversation')
  const row = (name: string) => rows.filter({ has: page.getByText(name, { exact: true }) })
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  const editor = page.getByPlaceholder('输入消息')

  // The copy command needs clipboard access, so it is granted before the menu is used.
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write', 'local-network-access'])
  await row('郑凯').click({ button: 'right' })
  await button('复制 ID').click()
  await expect(page.locator('.osl-action-toast')).toHaveText('已复制')
  // The menu must close by itself after copying; the next right click then opens a new one.
  await expect(button('置顶聊天')).toBeHidden()
  await row('郑凯').click({ button: 'right' })
  await button('置顶聊天').click()
  await expect(rows.first()).toContainText('郑凯')

  await row('郑凯').click()
  await editor.fill('还没写完')
  await button('聊天详情').click()
  // Pinning was done from the menu of the list, and the switch in the details must agree with it.
  await expect(page.getByRole('switch', { name: '置顶聊天' })).toBeChecked()
  await page.getByRole('switch', { name: '消息免打扰' }).click()
  await expect(page.getByRole('switch', { name: '消息免打扰' })).toBeChecked()
  await button('清空聊天记录').click()
  await button('确定').click()
  await expect(button('确定')).toBeHidden()
  await expect(page.locator('.osl-message')).toHaveCount(0)
  await page.keyboard.press('Escape')
  await expect(button('聊天详情')).toBeFocused()

  await row('陆远').click()
  // The unfinished text belongs to the other conversation and must not follow into this one.
  await expect(editor).toHaveValue('')
  await row('陆远').click({ button: 'right' })
  await button('删除该聊天').click()
  // Escape calls the deletion off and puts the focus back on the row. The second round confirms
  // it.
  await page.keyboard.press('Escape')
  await expect(row('陆远')).toBeFocused()
  await row('陆远').click({ button: 'right' })
  await button('删除该聊天').click()
  await button('删除').click()
  await expect(page.getByText('请选择会话')).toBeVisible()

  // The draft, the muting and the deletion must all survive a reload. The draft was typed before
  // the history was cleared, so clearing must not take it along.
  await page.reload()
  await row('郑凯').click()
  await expect(editor).toHaveValue('还没写完')
  await expect(row('郑凯').getByRole('img', { name: '免打扰' })).toBeVisible()
  await expect(row('陆远')).toHaveCount(0)

  await row('订单交付协调').click()
  // The handler has to be set before the click, because Playwright dismisses a prompt that nobody
  // listens for.
  page.once('dialog', (prompt) => void prompt.accept('周五聚餐'))
  await button('群投票').click()
  await expect(button('周五聚餐')).toBeVisible()
})

test('files and forwarded messages are looked at and listened to in the chat', async ({ page, demo }) => {
  const service = demo.server.db(chat)
  plantMarkup(service.state)
  await watchMarkup(page)
  const userId = (username: string) => chatUserId(people.find((each) => each.username === username)!.id)
  // A file's name has no slashes.
  const quotation = '报价"><img src=x onerror=planted()>.pdf'
  // The last entry is a PDF by name and type only. Its content starts differently, so the preview
  // must refuse it, while the first one opens.
  const files = {
    [quotation]: { mime: 'application/pdf', data: Buffer.from('%PDF-1.4\n%%EOF') },
    '报警.wav': { mime: 'audio/wav', data: testBeeps(2) },
    '产线.webm': { mime: 'video/webm', data: lineVideo },
    '假.pdf': { mime: 'application/pdf', data: Buffer.from('<script>') },
  }
  for (const [name, { mime, data }] of Object.entries(files)) {
    // The file is stored first because the message refers to it by the id it gets. The file name
    // doubles as the client's message id, which is different for each entry.
    const { id } = storeFile(service.state, { name, mime, data })
    service.post({
      senderId: userId('zhengkai'),
      target: userId('admin'),
      toGroup: false,
      clientMsgId: name,
      type: 'file',
      content: { ossId: id, name, mime, size: data.length },
    })
  }
  await openChatHost(page, 'admin')
  await page.locator('.osl-conversation', { hasText: '郑凯' }).click()

  await page.getByRole('button', { name: '打开聊天记录' }).click()
  await expect(page.getByRole('dialog')).toContainText(`我转告车间。${MARKUP}`)
  await page.keyboard.press('Escape')

  const dialog = page.getByRole('dialog', { name: /^文件预览/ })
  const open = (name: string) => page.getByRole('button', { name: `预览文件 ${name}` }).click()
  // The duration is NaN until the player has read the file, and NaN is not greater than 1, so the
  // poll goes on until the media is really decoded. The beeps were made with a length of 2.
  const isPlayable = (selector: string) =>
    expect
      .poll(() => dialog.locator(selector).evaluate((player: HTMLMediaElement) => player.duration))
      .toBeGreaterThan(1)
  await open('报警.wav')
  await isPlayable('audio')
  await page.keyboard.press('Escape')
  await open('产线.webm')
  await isPlayable('video')
  await page.keyboard.press('Escape')
  await open('假.pdf')
  await expect(dialog).toContainText('此格式暂不支持内置预览')
  await page.keyboard.press('Escape')
  await open(quotation)
  await expect(dialog.locator('iframe')).toHaveAttribute('src', /^blob:/)
  // The wait starts before the click, otherwise a fast download could be missed.
  const saving = page.waitForEvent('download')
  await page.getByRole('link', { name: '保存文件' }).click()
  // The middle is left open, as a browser may replace characters that file names can't hold.
  expect((await saving).suggestedFilename()).toMatch(/^报价.*\.pdf$/)
})
