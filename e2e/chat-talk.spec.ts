/*
 * Tests conversations between colleagues on the chat page: sending, reading, reconnecting, groups,
 * drafts, uploads that outlive the page, several tabs, and the layouts for phone and app. The
 * helpers below work on any page, so one test can drive two people or two tabs with them. Messages
 * are either typed in the page or put in through the demo server's chat service, which the tests
 * also use to cut connections and flip switches. Within a test, the steps build on what the
 * earlier ones left behind.
 */
import type { Page, Route } from '@playwright/test'
import { chatUserId } from '../demo-server/chat/users.ts'
import { chat } from '../demo-server/modules/system/chat.ts'
import { people } from '../demo-server/people.ts'
import { expect, test } from './fixtures'
import { MARKUP, watchMarkup } from './markup.ts'

/**
 * The exclamation mark only silences the type checker. An unknown user name gives undefined and
 * fails where a field is first read.
 */
const person = (username: string) => people.find((each) => each.username === username)!
const [SHE, HE] = [person('sales'), person('hr')]
/**
 * The first test relies on this picture being one pixel wide.
 */
const PICTURE = {
  name: '样品.png',
  mimeType: 'image/png',
  buffer: Buffer.from(
    'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
    'base64',
  ),
}

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })
const editor = (page: Page) => page.getByRole('textbox', { name: '消息内容' })
const rows = (page: Page) => page.locator('.osl-virtual-row')
const row = (page: Page, text: string | RegExp) => rows(page).filter({ hasText: text })
const conversation = (page: Page, name: string) =>
  page.locator('.osl-conversation').filter({ has: page.getByText(name, { exact: true }) })

/**
 * Fills the editor, sends with Enter and waits until the field is empty. That shows the page has
 * taken the message, not that the server has accepted it: a refused message also passes here and
 * is marked as failed in its row.
 */
async function write(page: Page, text: string) {
  await editor(page).fill(text)
  await editor(page).press('Enter')
  await expect(editor(page)).toHaveValue('')
}

/**
 * Takes the newest row with that text, since a quote or a forwarded copy can repeat it.
 */
async function act(page: Page, text: string, action: string) {
  await row(page, text).last().locator('.osl-bubble').click({ button: 'right' })
  await button(page, action).click()
}

async function sendPicture(page: Page) {
  await page.locator('.osl-attach').click()
  // The promise is created before the click and awaited after it. Awaiting it at once would block
  // the click that opens the chooser.
  const chooser = page.waitForEvent('filechooser')
  await page.getByRole('menuitem', { name: '相册' }).click()
  await (await chooser).setFiles(PICTURE)
}

async function paste(page: Page, name: string) {
  await editor(page).evaluate((field, fileName) => {
    // The paste event is built by hand, with a tiny file in it, so neither the system's clipboard
    // nor a real file is involved.
    const clipboardData = new DataTransfer()
    clipboardData.items.add(new File(['x'], fileName))
    field.dispatchEvent(new ClipboardEvent('paste', { clipboardData }))
  }, name)
}

async function sendCloudFile(page: Page) {
  await button(page, '云盘文件').click()
  const picker = page.getByRole('dialog')
  // Takes the first file that can be chosen and skips those that are disabled.
  await picker.getByRole('radio', { disabled: false }).first().check()
  await picker.getByRole('button', { name: '发送' }).click()
  await expect(page.locator('.cloud-message-card')).toBeVisible()
}

/**
 * Picks the receiver in the open dialog by exact name, confirms, and waits until no dialog is left
 * so that the next step doesn't click into it.
 */
async function forwardTo(page: Page, name: string) {
  await page
    .getByRole('dialog')
    .getByRole('button')
    .filter({ has: page.getByText(name, { exact: true }) })
    .click()
  await button(page, '确定').click()
  await expect(page.getByRole('dialog')).toHaveCount(0)
}

/** Scrolls up through the whole history and gives the numbers of the lines, in the order shown. */
async function numberedLines(page: Page, first: string): Promise<number[]> {
  // The same row is met again after a small scroll, so lines are kept by row id. Setting a known
  // key leaves its place in the map unchanged. A message shown twice under two ids would still
  // count twice, and the comparison in the test would fail.
  const lines = new Map<string, number>()
  // The wheel acts on whatever is under the mouse, so the pointer has to be over the list.
  await rows(page).last().hover()
  // The failing expectation at the end is what repeats this block: each pass notes the rows
  // present and scrolls up, until the first message is among them.
  await expect(async () => {
    const shown = await rows(page).evaluateAll((all) =>
      all.map((each) => [each.getAttribute('data-row-id')!, each.textContent!] as const),
    )
    // Rows are taken from the bottom up, so the map runs from newest to oldest. If 118 to 120 are
    // shown first and 116 to 118 next, it holds 120, 119, 118, 117, 116, and the final reverse
    // gives 116 to 120.
    for (const [id, text] of shown.reverse()) {
      // Rows without a number, such as the greeting or a picture, are passed over.
      const number = /第 (\d+) 项/.exec(text)?.[1]
      if (number) lines.set(id, Number(number))
    }
    await page.mouse.wheel(0, -400)
    expect(shown.some(([, text]) => text.includes(first))).toBe(true)
  }).toPass({ intervals: [50] })
  return [...lines.values()].reverse()
}

test('two colleagues talk, through a lost connection and in a new group', async ({
  page: she,
  browser,
  demo,
}) => {
  // Triples the time limit, as two people go through many steps here.
  test.slow()
  const service = demo.server.db(chat)
  // A separate context keeps his session apart from hers.
  const he = await (await browser.newContext({ baseURL: demo.url })).newPage()
  await demo.signIn(she, SHE.username)
  await demo.signIn(he, HE.username)
  await Promise.all([watchMarkup(she), watchMarkup(he)])
  // Both have the chat open before the first message, so he must receive it without loading the
  // page again.
  await Promise.all([she.goto('/chat'), he.goto('/chat')])

  await test.step('she writes to a colleague for the first time', async () => {
    await button(she, '通讯录').click()
    await she.getByPlaceholder('搜索员工').fill(HE.name)
    await she.getByRole('region', { name: '通讯录' }).getByRole('button', { name: HE.name }).click()
    await button(she, '全部').click()
    await expect(conversation(she, HE.name)).toBeVisible()
    await write(she, `展会的人员名单定了吗${MARKUP}`)

    await sendPicture(she)
    // Her text and the picture. The cloud file that follows makes three, the number that his badge
    // has to show.
    await expect(rows(she)).toHaveCount(2)

    await sendCloudFile(she)
  })

  await test.step('he sees the badge and reads', async () => {
    const badge = conversation(he, SHE.name).locator('.osl-unread')
    await expect(badge).toHaveText('3')
    await expect(conversation(he, SHE.name)).toContainText('[云盘文件]')
    await conversation(he, SHE.name).click()
    await expect(he.locator('.cloud-message-card')).toContainText(/\.\w+/)
    // A picture that failed to load has a natural width of 0, so this shows that it arrived and
    // was decoded.
    await expect(rows(he).nth(1).locator('img').last()).toHaveJSProperty('naturalWidth', 1)
    await expect(badge).toHaveCount(0)
  })

  await test.step('he gets all that came while his connection was cut, once', async () => {
    // The connection is cut first and the lines are posted on the server right after, so he has to
    // catch up once he is connected again. This call takes the chat's user id, while say takes the
    // id of the person.
    service.cutConnections(chatUserId(HE.id))
    const numbers = Array.from({ length: 120 }, (_, index) => index + 1)
    for (const number of numbers) service.say(SHE.id, HE.id, `清单第 ${number} 项`)
    // The longer limit leaves time for reconnecting.
    await expect(row(he, '第 120 项')).toBeVisible({ timeout: 20_000 })
    // Equality with 1 to 120 means that none is missing, doubled or out of order.
    expect(await numberedLines(he, '人员名单')).toEqual(numbers)
  })

  await test.step('she makes a group, mentions, quotes, revokes, forwards and mutes', async () => {
    await button(she, '发起群聊').click()
    for (const { name } of [HE, person('buyer')]) {
      await she.getByPlaceholder('搜索员工').fill(name)
      await she.getByRole('checkbox', { name }).check()
    }
    await button(she, '创建群聊').click()
    await expect(button(she, '群详情')).toBeVisible()

    await editor(she).pressSequentially('@')
    await she.getByRole('group', { name: '选择提醒的人' }).getByRole('checkbox', { name: HE.name }).click()
    // Inserting text at the cursor keeps the mention that was just chosen; filling the field would
    // replace it.
    await she.keyboard.insertText(`周五布展${MARKUP}`)
    await editor(she).press('Enter')
    // He finds the new group by the mark that a mention leaves in the list, as the group was given
    // no name.
    const group = he.locator('.osl-conversation').filter({ has: he.locator('.osl-attention') })
    await group.first().click()
    await expect(row(he, `@${HE.name} 周五布展${MARKUP}`)).toBeVisible()

    await act(she, '周五布展', '引用')
    await write(she, '改到周六')
    // Only the beginning of the markup is compared, so the quote may be shortened.
    await expect(row(he, '改到周六')).toContainText(`周五布展${MARKUP.slice(0, 20)}`)
    await act(she, '改到周六', '撤回')
    await expect(row(he, '改到周六')).toHaveCount(0)

    const toolbar = she.getByRole('toolbar', { name: /^多选/ })
    await act(she, '周五布展', '多选')
    await expect(toolbar).toBeVisible()
    await she.keyboard.press('Escape')
    await expect(toolbar).toBeHidden()

    await button(she, '群详情').click()
    await she.getByRole('button', { name: /^群资料/ }).click()
    await she.getByLabel('群简介').fill('布展')
    // Leaving with an unsaved change must ask first, and she chooses to go on editing. Once the
    // field is empty again, Escape must close the panel without a question.
    await she.getByRole('navigation').getByRole('link').first().click()
    await button(she, '继续编辑').click()
    await she.getByLabel('群简介').fill('')
    await she.keyboard.press('Escape')
    await expect(she.getByLabel('群简介')).toBeHidden()

    await act(she, '周五布展', '转发')
    await forwardTo(she, HE.name)
    await expect(conversation(he, SHE.name)).toContainText('周五布展')

    await conversation(she, HE.name).click()
    await button(she, '聊天详情').click()
    await she.getByRole('switch', { name: '消息免打扰' }).click()
    await expect(conversation(she, HE.name)).toHaveAccessibleName(/免打扰/)
  })

  await test.step('he searches and jumps to an old hit', async () => {
    await he.getByPlaceholder('搜索消息').fill('人员名单')
    await he.getByRole('button', { name: '1 条相关聊天记录' }).click()
    await he.getByRole('button', { name: `人员名单定了吗${MARKUP}` }).click()
    // The hit lies above the 120 numbered lines, so the list has to jump there instead of staying
    // at the newest one.
    await expect(row(he, '人员名单')).toBeInViewport()
  })
  await he.context().close()
})

test('older messages come by themselves while somebody scrolls up', async ({ page, demo }) => {
  await demo.signIn(page, HE.username)
  await page.goto('/chat')
  await expect(page.locator('.osl-conversation').first()).toBeVisible()
  const numbers = Array.from({ length: 150 }, (_, index) => index + 1)
  for (const number of numbers) demo.server.db(chat).say(SHE.id, HE.id, `清单第 ${number} 项`)
  // All lines are posted while the conversation is closed. Seeing the last one in the list means
  // that the whole series is in before it is opened.
  await expect(conversation(page, SHE.name)).toContainText('第 150 项')
  await conversation(page, SHE.name).click()
  await expect(row(page, '第 150 项')).toBeVisible()
  // The space after the 1 keeps the search from stopping at 10 or 100.
  expect(await numberedLines(page, '第 1 项')).toEqual(numbers)
})

test('a contact card leads to a chat with its person', async ({ page, demo }) => {
  await demo.signIn(page, SHE.username)
  await page.goto('/chat')
  await conversation(page, person('planner').name).click()
  await editor(page).fill('还没写完')
  await page.locator('.osl-attach').click()
  await page.getByRole('menuitem', { name: '名片' }).click()
  await page.getByPlaceholder('搜索员工').fill(HE.name)
  await page.getByRole('dialog').getByRole('button', { name: HE.name }).click()
  // Sending a card must leave the half-written text alone.
  await expect(editor(page)).toHaveValue('还没写完')

  await rows(page).getByRole('button', { name: HE.name }).click()
  await button(page, '发消息').click()
  // Any value that isn't empty will do: the row only has to be marked as the current one.
  await expect(conversation(page, HE.name)).toHaveAttribute('aria-current', /./)
  // The draft stays with the planner and must not appear in the chat opened from the card.
  await expect(editor(page)).toHaveValue('')
})

test('a failed upload and a draft wait while the page is left, and a cloud file is forwarded as a copy', async ({
  page,
  demo,
}) => {
  const planner = conversation(page, person('planner').name)
  await demo.signIn(page, SHE.username)
  await page.goto('/chat')
  await planner.click()
  // Only the first upload is refused, so the retry reaches the real server.
  await page.route('**/oss/upload*', (route) => route.fulfill({ status: 413 }), { times: 1 })
  await sendPicture(page)
  await expect(button(page, '重试')).toBeVisible()
  await editor(page).fill('还没写完')
  // This leaves the chat through a link of the page, without a reload. The conversation vanishes
  // from the screen, yet the failed file and the draft have to be there on return.
  await page.getByRole('banner').getByText('首页').click()
  await expect(planner).toHaveCount(0)
  await page.goBack()
  await expect(planner).toContainText(`[发送失败] ${PICTURE.name}`)
  await planner.click()
  await expect(editor(page)).toHaveValue('还没写完')
  await button(page, '重试').click()
  // Exactly one picture: the retry replaces the failed attempt.
  await expect(page.locator('.mine .osl-bubble img')).toHaveCount(1)

  await sendCloudFile(page)
  await act(page, '云盘文件', '转发')
  await forwardTo(page, person('warehouse').name)
  await conversation(page, person('warehouse').name).click()
  // The card must still carry a file name with an extension in the receiver's conversation.
  await expect(page.locator('.cloud-message-card')).toContainText(/\.\w+/)
})

test('what is not sent is marked in the list, and named before the window goes', async ({ page, demo }) => {
  const group = conversation(page, '订单交付协调')
  const colleague = conversation(page, SHE.name)
  await demo.signIn(page, 'warehouse')
  await page.goto('/chat')
  await group.click()
  await expect(editor(page)).toBeEnabled()
  const groups = [...demo.server.db(chat).state.groups.values()]
  // The ban is set in the server's state once the editor is already open, so the message can be
  // typed as usual and is refused only on sending.
  groups.find(({ name }) => name === '订单交付协调')!.switches.allPersonProhibitMsg = 1
  await write(page, '我周五到')
  await expect(row(page, '我周五到')).toContainText('发送失败')

  await colleague.click()
  await expect(group).toContainText('[发送失败] 我周五到')
  await paste(page, '样品.txt')
  await group.click()
  // A pasted file that hasn't been sent counts as a draft, just like text.
  await expect(colleague).toContainText('[草稿] 样品.txt')
  await page.getByRole('banner').getByText(person('warehouse').name).click()
  await page.getByText('退出登录').click()
  // Confirms signing out. The optional space allows for the one that Ant Design puts into short
  // labels.
  await page
    .getByRole('dialog')
    .getByRole('button', { name: /退\s*出/ })
    .click()
  // A second dialog must name the unsent file together with the conversation it waits in.
  await expect(page.getByRole('dialog', { name: '仍要离开' })).toContainText(`样品.txt（${SHE.name}）`)
})

test('a running upload goes on while the page is left, and stays with its conversation', async ({
  page,
  demo,
}) => {
  const planner = conversation(page, person('planner').name)
  const pictures = page.locator('.mine .osl-bubble img')
  const held: Route[] = []
  await demo.signIn(page, SHE.username)
  await page.goto('/chat')
  await planner.click()
  // The requests are neither answered nor passed on, so the upload hangs until the test continues
  // it.
  await page.route('**/oss/upload*', (route) => void held.push(route))
  await sendPicture(page)
  await expect.poll(() => held.length).toBe(1)
  await page.getByRole('banner').getByText('首页').click()
  await expect(planner).toHaveCount(0)
  await page.goBack()
  await planner.click()
  await expect(page.getByText(PICTURE.name)).toBeVisible()

  await conversation(page, person('warehouse').name).click()
  await expect(page.locator('.osl-upload-task')).toHaveCount(0)
  await expect(planner).toContainText(`[待发送] ${PICTURE.name}`)
  // The upload is released while another conversation is open. The picture must go to the planner,
  // and none may appear in the one on the screen.
  await held[0]!.continue()
  await expect(planner).toContainText('[图片]')
  await expect(pictures).toHaveCount(0)
  await planner.click()
  await expect(pictures).toHaveCount(1)
  // Leaving and coming back must not have started the upload a second time.
  expect(held).toHaveLength(1)
})

test('a drawing arrives before another tab gets the chat, which says why it waits', async ({
  page,
  demo,
  context,
}) => {
  const planner = (tab: Page) => conversation(tab, person('planner').name)
  const held: Route[] = []
  await demo.signIn(page, SHE.username)
  await page.goto('/chat')
  await planner(page).click()
  await page.route('**/oss/upload*', (route) => void held.push(route))
  await page.locator('.osl-attach').click()
  const chooser = page.waitForEvent('filechooser')
  await page.getByRole('menuitem', { name: '文件' }).click()
  await (
    await chooser
  ).setFiles({ name: '图纸.dwg', mimeType: 'image/vnd.dwg', buffer: Buffer.from('AC1032') })
  await expect.poll(() => held.length).toBe(1)
  await page.getByRole('banner').getByText('首页').click()

  // A page of the same context shares the session, so it counts as a second tab of the same
  // person.
  const other = await context.newPage()
  await other.goto('/chat')
  // The first tab has even left the chat page, but its upload is still held, so the new tab must
  // wait and give the reason.
  await expect(other.getByText('另一个标签页正在发送文件')).toBeVisible()
  await held[0]!.continue()
  await planner(other).click()
  await expect(other.locator('.osl-file-card')).toContainText('图纸.dwg')
})

test('an announcement is finished before another tab gets the chat, and pasted files wait in theirs', async ({
  page,
  demo,
  context,
}) => {
  // Else every page believes that it has the focus, and keeps the chat.
  await context.addInitScript(() => void (document.hasFocus = () => false))
  const group = (tab: Page) => conversation(tab, '订单交付协调')
  await demo.signIn(page, SHE.username)
  await page.goto('/chat')
  await group(page).click()
  await paste(page, '样品.txt')
  // The first tab is left in the middle of editing the announcement, which is the unsaved content
  // that makes the other tab wait.
  for (const name of ['群详情', /^群公告/, '编辑群公告']) await page.getByRole('button', { name }).click()
  await page.getByRole('textbox', { name: '群公告' }).fill('周五前交齐资料')

  const other = await context.newPage()
  await other.goto('/chat')
  await expect(other.getByText('有内容尚未保存')).toBeVisible()
  // Saving finishes the edit; only then can the other tab show the conversation, with the
  // announcement as its last line.
  await button(page, '保存').click()
  await group(other).click()
  await expect(rows(other).last()).toContainText('周五前交齐资料')

  await page.bringToFront()
  // As the page is told that it never has the focus, the event is sent by hand. It is repeated
  // until the first tab has the chat back.
  await expect(async () => {
    await page.evaluate(() => dispatchEvent(new Event('focus')))
    await expect(group(page)).toBeVisible({ timeout: 1000 })
  }).toPass()
  await group(page).click()
  // The pasted file was never sent and must still wait in the tab where it was pasted.
  await expect(page.locator('.osl-pasted-files')).toContainText('样品.txt')
})

test.describe('in the browser of a phone', () => {
  // Playwright allows tap() only in a context with touch.
  test.use({ viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true })

  test('the back button leaves the conversation, and a long press opens the menu', async ({ page, demo }) => {
    const planner = conversation(page, person('planner').name)
    await demo.signIn(page, SHE.username)
    await page.goto('/dashboard')
    await page.getByRole('navigation', { name: '底部导航' }).getByText('聊天').tap()
    await planner.tap()
    await expect(editor(page)).toBeVisible()
    const opener = rows(page).last().locator('summary')
    // The opener of the menu is invisible on a phone, so the long press has to do its work.
    await expect(opener).toHaveCSS('opacity', '0')
    // A long press reaches the page as a contextmenu event, which is sent here directly.
    await rows(page).last().locator('.osl-bubble').dispatchEvent('contextmenu')
    await expect(button(page, '转发')).toBeVisible()

    // The browser's back button must lead to the list, not out of the chat, and the page's own
    // button must do the same with the address back at /chat.
    await page.goBack()
    await expect(planner).toBeVisible()
    await planner.tap()
    await button(page, '返回').tap()
    await expect(planner).toBeVisible()
    await expect(page).toHaveURL(/\/chat$/)
  })
})

test.describe('in the Android app', () => {
  test.use({
    userAgent: 'Mozilla/5.0 (Linux; Android 14) TavoraApp/2.5.57',
    viewport: { width: 390, height: 844 },
  })

  test('the app records the voice, and its back button leaves step by step', async ({ page, demo }) => {
    const tabs = page.getByRole('navigation', { name: '底部导航' })
    await demo.signIn(page, SHE.username)
    await page.goto('/chat')
    await expect(tabs).toBeVisible()
    await conversation(page, person('planner').name).click()
    await expect(tabs).toBeHidden()
    // This plays the app's side of the conversation over a message channel. The page receives one
    // port with the event at the end and sends its commands there. A command with the id 7 to stop
    // recording is answered with that id, the length of 2 seconds and the sound in Base64.
    await page.evaluate((audio) => {
      const { port1: app, port2 } = new MessageChannel()
      const say = app.postMessage.bind(app)
      // Assigning onmessage also starts the port; a listener added in another way would need an
      // explicit start.
      app.onmessage = ({ data }: MessageEvent<string>) => {
        const [, command, id] = data.split(':')
        if (command === 'voice-start') say(`tavora:voice-started:${id}`)
        if (command === 'voice-stop') say(`tavora:voice-recorded:${id}:2:${audio}`)
      }
      // The handler is ready before the port is handed over, so no early command is lost.
      dispatchEvent(new MessageEvent('message', { data: 'tavora:system-bars', ports: [port2] }))
    }, silence(2))
    await button(page, '录音').click()
    await button(page, '结束并发送').click()
    await button(page, '播放语音，2秒').click()
    await expect(page.getByRole('button', { name: '暂停语音' })).toBeVisible()

    // Calls the page's global function for the back button, with no device involved.
    const pressBack = () => page.evaluate('tavoraAndroidBack()')
    // Each press may undo one step only: first it closes the dialog and leaves the conversation
    // open. The press after the loop then leaves the conversation, and the tabs return.
    for (const open of [() => button(page, '聊天详情').click(), () => act(page, '加急单', '转发')]) {
      await open()
      await expect(page.getByRole('dialog')).toBeVisible()
      await pressBack()
      await expect(page.getByRole('dialog')).toHaveCount(0)
      await expect(editor(page)).toBeVisible()
    }
    await pressBack()
    await expect(conversation(page, person('planner').name)).toBeVisible()
    await expect(tabs).toBeVisible()
  })
})

/** A sound file in Base64: one channel of 8,000 bytes a second. */
function silence(seconds: number): string {
  // A header of 44 bytes and then the samples, so two seconds make 16,044 bytes. 128 is the middle
  // of the range of unsigned 8-bit sound and therefore silent.
  const file = Buffer.alloc(44 + 8000 * seconds, 128)
  file.write('RIFF....WAVEfmt ')
  // The dots above only hold the place of this size, which leaves out the first 8 bytes: 16,036
  // for two seconds.
  file.writeUInt32LE(file.length - 8, 4)
  // These 48 hex digits are 24 bytes and fill positions 16 to 39, so the size of the samples comes
  // right after them at 40.
  file.write('1000000001000100401f0000401f00000100080064617461', 16, 'hex')
  file.writeUInt32LE(file.length - 44, 40)
  return file.toString('base64')
}
