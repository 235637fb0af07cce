// Covers: dashboard, messages, profile
import type { Page } from '@playwright/test'
import { users } from '../demo-server/access.ts'
import { materials } from '../demo-server/modules/wms/catalogue.ts'
import { notify } from '../demo-server/messages.ts'
import { configure } from '../demo-server/settings.ts'
import { expect, test } from './fixtures'
import { button, press, row } from './steps.ts'

test('nothing typed is lost without a question, whichever way the user leaves', async ({ page, demo }) => {
  await demo.signIn(page, 'admin')
  await page.goto('/wms/location')
  await page.getByRole('navigation').getByRole('link', { name: '物料管理' }).click()
  await button(page, '新增物料').click()
  const name = page.getByLabel('物料名称')
  await name.fill('智能窗帘电机')

  // Filtered by its text, because signing out opens a confirmation of its own before this
  // question.
  const question = page.getByRole('dialog').filter({ hasText: '放弃未保存的修改？' })
  // The keys serve as step names. Each function only starts to leave and doesn't wait for the
  // question, which the loop below answers.
  const ways: Record<string, () => Promise<void>> = {
    'another page': () => page.getByRole('navigation').getByRole('link', { name: '库位管理' }).click(),
    'the back button of the browser': async () => void (await page.evaluate(() => history.back())),
    'closing the tab': () => page.getByTitle('关闭 物料管理').click(),
    'reloading the page': () => button(page, '刷新当前页').click(),
    'closing the form': () => button(page, '返回').click(),
    'another language': async () => {
      await button(page, '切换语言').click()
      await page.getByRole('menuitem', { name: 'English' }).click()
    },
    'signing out': async () => {
      await page.getByRole('banner').getByTitle('沈嘉禾').hover()
      await page.getByRole('menuitem', { name: '退出登录' }).click()
      await button(page, '退出').click()
    },
  }
  // Every way must lead to the same question, and staying must keep both the address and the text.
  // The ways can therefore run one after another on a single form: whatever one of them lost would
  // be noticed right there.
  for (const [way, leave] of Object.entries(ways)) {
    await test.step(way, async () => {
      await leave()
      await question.getByRole('button', { name: '继续编辑' }).click()
      await expect(question).toBeHidden()
      await expect(page).toHaveURL(/\/wms\/material$/)
      await expect(name).toHaveValue('智能窗帘电机')
    })
  }
  // Declining must undo nothing halfway: the language chosen in the menu may not have been stored
  // already.
  expect(await page.evaluate(() => localStorage.getItem('kesto_erp_locale'))).not.toContain('en-US')

  await test.step('closing the window', async () => {
    // The browser's own dialog stops the page until it is answered, so the wait begins before the
    // close.
    const asked = page.waitForEvent('dialog')
    // Without runBeforeUnload the page would close and skip its beforeunload handlers. With it,
    // close() doesn't wait for the page to go, and dismissing the dialog keeps the page open.
    await page.close({ runBeforeUnload: true })
    const dialog = await asked
    expect(dialog.type()).toBe('beforeunload')
    await dialog.dismiss()
    await expect(name).toHaveValue('智能窗帘电机')
  })

  // Comes last, since giving up the edits ends the form on which the other steps rely.
  await test.step('who wants to leave can', async () => {
    await ways['another page']!()
    await question.getByRole('button', { name: '放弃修改' }).click()
    await expect(button(page, '新增库位')).toBeVisible()
    await expect(name).toHaveCount(0)
  })
})

test('a file on its way arrives though its dialog closes, and nobody cuts it short unasked', async ({
  page,
  demo,
}) => {
  await demo.signIn(page, 'admin')
  await page.goto('/wms/material')
  await press(row(page, 'SKP-GD'), '资料')
  // Replaced by the route below with the function that lets the waiting upload go on. Until a
  // request has come in, calling it does nothing.
  let arrive = () => {}
  // Stops each upload until arrive() is called. The route has no limit on its uses, so the second
  // upload further down is held as well. fallback() then hands the request on as if this handler
  // weren't there.
  await page.route('**/api/system/attachment', async (route) => {
    await new Promise<void>((resolve) => (arrive = resolve))
    await route.fallback()
  })
  const file = { name: '图纸.pdf', mimeType: 'application/pdf', buffer: Buffer.from('x') }
  await page.locator('input[type=file]').setInputFiles(file)
  // Closing the dialog must not cancel the upload, and no question is asked for it, because the
  // file can still arrive.
  await page.getByRole('dialog').getByRole('button', { name: '关闭' }).click()
  await expect(page.getByRole('dialog')).toHaveCount(0)

  // A different question from the one about unsaved edits: here an operation is still running.
  const question = page.getByRole('dialog').filter({ hasText: '还有操作没有完成' })
  await button(page, '切换语言').click()
  await page.getByRole('menuitem', { name: 'English' }).click()
  // Waiting is chosen both times, for the language and for signing out, so the user stays signed
  // in and the upload goes on.
  await question.getByRole('button', { name: '继续等待' }).click()
  await page.getByRole('banner').getByTitle('沈嘉禾').hover()
  await page.getByRole('menuitem', { name: '退出登录' }).click()
  await button(page, '退出').click()
  await question.getByRole('button', { name: '继续等待' }).click()
  await expect(question).toHaveCount(0)

  arrive()
  await expect(page.getByText('图纸.pdf 已上传')).toBeVisible()
  // The message alone isn't enough; opening the dialog again shows that the file is really
  // attached.
  await press(row(page, 'SKP-GD'), '资料')
  await expect(page.getByRole('button', { name: '图纸.pdf', exact: true })).toBeVisible()

  // Whoever agrees to lose it isn't asked by the browser as well.
  const asked: string[] = []
  // With a listener in place Playwright no longer dismisses dialogs by itself, so each has to be
  // answered here or the page would hang.
  page.on('dialog', (dialog) => {
    asked.push(dialog.type())
    void dialog.accept()
  })
  // arrive() isn't called for this upload, so it is still under way when the user agrees to leave.
  await page.locator('input[type=file]').setInputFiles(file)
  await page.getByRole('dialog').getByRole('button', { name: '关闭' }).click()
  await button(page, '切换语言').click()
  await page.getByRole('menuitem', { name: 'English' }).click()
  await question.getByRole('button', { name: '仍要离开' }).click()
  // The English label shows that the switch went through this time.
  await expect(button(page, 'New Material')).toBeVisible()
  expect(asked).toEqual([])
})

test.describe('on a phone', () => {
  // The low height makes the dashboard long enough to scroll by 240 pixels.
  test.use({ viewport: { width: 390, height: 600 }, hasTouch: true, isMobile: true })

  test('the pages of the bottom bar stay as they were left', async ({ page, demo }) => {
    await demo.signIn(page, 'admin')
    await page.goto('/dashboard')
    const bar = page.getByRole('navigation', { name: '底部导航' })
    // Finds whichever pane is visible at the moment, so the same constant means the dashboard
    // again after the return to it.
    const pane = page.locator('main .pane:visible')
    await expect(page.getByText('本月销售额')).toBeVisible()
    await pane.evaluate((element) => element.scrollTo(0, 240))

    await bar.getByRole('button', { name: '通知' }).click()
    await page.getByText('未读', { exact: true }).first().click()
    // The unread filter hides this message. Its absence later shows that the filter is still
    // applied and not merely ticked.
    await expect(page.getByText('系统将于本周六 22:00 升级')).toHaveCount(0)

    await bar.getByRole('button', { name: '工作台' }).click()
    await expect(page.getByText('本月销售额')).toBeVisible()
    // Read once, without waiting, after the dashboard's text is visible: the position has to be
    // there as soon as the pane is.
    expect(await pane.evaluate((element) => element.scrollTop)).toBe(240)

    await bar.getByRole('button', { name: '通知' }).click()
    await expect(page.getByRole('radio', { name: '未读' })).toBeChecked()
    await expect(page.getByText('系统将于本周六 22:00 升级')).toHaveCount(0)
  })

  // Takes one step back in the page's history and returns without waiting for the result. The
  // tests therefore follow each call with a check or click that waits.
  const goBack = (page: Page) => page.evaluate(() => history.back())

  test('a form outlives the turning of the phone, and Back asks before it closes', async ({ page, demo }) => {
    await demo.signIn(page, 'admin')
    await page.goto('/dashboard')
    await page.locator('main a[href="/hr/self"]').first().click()
    await button(page, '请假加班').click()
    await button(page, '申请请假').click()
    const reason = page.getByLabel('事由')
    await reason.fill('搬家')
    // At 844 wide the bottom bar goes, at 390 it returns, the limit being 768. The form must keep
    // its text through both changes of layout.
    for (const [width, height] of [
      [844, 390],
      [390, 844],
    ] as const) {
      await page.setViewportSize({ width, height })
      await expect(page.getByRole('navigation', { name: '底部导航' })).toBeVisible({ visible: width < 768 })
      await expect(reason).toHaveValue('搬家')
    }

    const question = page.getByRole('dialog').filter({ hasText: '放弃未保存的修改？' })
    // The first Back asks, the second only closes the question and keeps the form, and the third
    // asks again so that the edits can be given up.
    await goBack(page)
    await expect(question).toBeVisible()
    await goBack(page)
    await expect(question).toBeHidden()
    await expect(reason).toHaveValue('搬家')
    await goBack(page)
    await button(page, '放弃修改').click()
    await expect(reason).toBeHidden()
    // Closing the form used up that Back without leaving the page; the next one leads to the
    // dashboard.
    await expect(page).toHaveURL(/\/hr\/self$/)
    await goBack(page)
    await expect(page).toHaveURL(/\/dashboard$/)
  })

  // The two ways into a list: from a link on the dashboard, and as the first page opened in the
  // tab, where only the blank page lies before it.
  for (const [list, before] of [
    ['/fin/claim', '/dashboard'],
    ['/scm/sales', 'about:blank'],
  ] as const) {
    test(`Back closes what is open before it leaves ${list} for ${before}`, async ({ page, demo }) => {
      await demo.signIn(page, 'admin')
      if (before === 'about:blank') await page.goto(list)
      else {
        await page.goto(before)
        await page.locator(`main a[href="${list}"]`).last().click()
      }
      // Opens the first document by its number, taken to be capital letters followed by at least
      // eight digits.
      await page
        .getByRole('main')
        .getByText(/^[A-Z]+\d{8,}$/)
        .first()
        .click()
      await expect(button(page, '返回')).toBeVisible()
      await goBack(page)
      await expect(button(page, '返回')).toBeHidden()
      await expect(page).toHaveURL(list)

      await page.getByRole('main').getByRole('button', { name: /新增/ }).click()
      const choice = page.getByRole('combobox').last()
      await choice.click()
      await expect(choice).toHaveAttribute('aria-expanded', 'true')
      // Three layers lie on top of each other: the open list, the form and the page. Each Back may
      // take away one of them, from the top down.
      await goBack(page)
      await expect(choice).toHaveAttribute('aria-expanded', 'false')
      // Nobody presses again while the list is still closing.
      await expect(page.locator('.ant-select-dropdown:visible')).toHaveCount(0)
      await goBack(page)
      await expect(choice).toBeHidden()
      await expect(page).toHaveURL(list)
      await goBack(page)
      await expect(page).toHaveURL(before)
    })
  }
})

test('a list that could not be loaded says so and tries again', async ({ page, demo }) => {
  await demo.signIn(page, 'admin')
  // Only the first request fails, so the retry reaches the server.
  await page.route('**/api/wms/location?*', (route) => route.abort(), { times: 1 })
  await page.goto('/wms/location')
  await expect(page.getByText('加载失败')).toBeVisible()
  await button(page, '重试').click()
  await expect(page.getByRole('row', { name: /A-01-01/ }).first()).toBeVisible()
  await expect(page.getByText('加载失败')).toHaveCount(0)
})

test('columns are hidden by their names, one after another', async ({ page, demo }) => {
  await demo.signIn(page, 'admin')
  await page.goto('/wms/warehouse')
  await button(page, '列设置').click()
  for (const name of ['类型', '地址']) {
    // The panel is opened once, before the loop. It has to stay open after the first column is
    // hidden, or the second label couldn't be clicked.
    await page.locator('.drop-panel label', { hasText: name }).click()
    await expect(page.getByRole('columnheader', { name })).toHaveCount(0)
  }
})

test('everything in the frame works by keyboard, and Escape closes only what is on top', async ({
  page,
  demo,
}) => {
  await demo.signIn(page, 'admin')
  await page.goto('/dashboard')
  // Chains the keys so that each is pressed after the previous one has finished. It hides the
  // imported press within this test.
  const press = (...keys: string[]) =>
    keys.reduce((before, key) => before.then(() => page.keyboard.press(key)), Promise.resolve())
  await expect(page.getByText('本月销售额')).toBeVisible()
  // The first Tab on the page must reach the link that skips to the content.
  await press('Tab')
  await expect(button(page, '跳到内容')).toBeFocused()

  await press('Control+k')
  await expect(page.getByRole('combobox', { name: '搜索菜单' })).toBeFocused()
  await page.keyboard.type('库位')
  await press('Enter')
  await button(page, '新增库位').focus()
  await press('Enter')
  const form = page.getByRole('dialog', { name: '新增库位' })
  // Opens a select inside the dialog, so that Escape has two things to close. The first press may
  // close only the list, the second the form, and the focus then goes back to the button that
  // opened it.
  await form.getByLabel('类型').focus()
  await press('Enter')
  const choice = page.getByTitle('拣货位', { exact: true })
  await expect(choice).toBeVisible()
  await press('Escape')
  await expect(choice).toBeHidden()
  await expect(form).toBeVisible()
  await press('Escape')
  await expect(form).toBeHidden()
  await expect(button(page, '新增库位')).toBeFocused()

  await button(page, /^消息/).focus()
  await press('Enter')
  // Opening the panel moves the focus into it; Escape gives it back to the button.
  await expect(button(page, '全部已读')).toBeFocused()
  await press('Escape')
  await expect(button(page, /^消息/)).toBeFocused()

  await page.getByRole('banner').getByTitle('沈嘉禾').focus()
  await press('Enter', 'ArrowDown')
  await expect(page.getByRole('menuitem', { name: '我的消息' })).toBeFocused()
  await press('Escape')
  await button(page, '切换语言').focus()
  // Opens the menu, moves to an entry and chooses it, all without the mouse. The tab's English
  // name shows the result.
  await press('Enter', 'ArrowDown', 'Enter')
  await expect(page.getByRole('tab', { name: 'Home' })).toBeVisible()
})

test('texts from users stay texts, wherever they are shown', async ({ page, demo }) => {
  const { db } = demo.server
  // Made so that it does something only if taken for markup: the quotes and the bracket end an
  // attribute or tag, and the image then leaves two traces, a request for nasty.png and a
  // variable. Setting it on top makes it visible from inside a frame as well, such as the label
  // preview.
  const nasty = (what: string) => `${what}'"><img src="/nasty.png" onerror="top.nasty=1">`
  const admin = db(users).rows.find(({ username }) => username === 'admin')!
  const newest = db(materials).rows.at(-1)!
  // Copies the two original names before the rows are changed in place.
  const before = [admin.nickname, newest.name] as const
  admin.nickname = nasty('沈')
  newest.name = nasty('面板')
  notify(db, [admin.id], { title: nasty('标题'), content: nasty('内容'), category: 'REMIND' })
  configure(db, { watermark: true })
  const fetched: string[] = []
  // Listens before the first page is opened, so that no request is missed.
  page.on('request', (request) => request.url().includes('nasty') && fetched.push(request.url()))

  // The names and the watermark are changed in the server itself, so they are put back even if an
  // expectation fails.
  try {
    await demo.signIn(page, 'admin')
    await page.goto('/dashboard')
    await expect(page.getByRole('heading', { name: admin.nickname })).toBeVisible()
    await expect(page.getByText(nasty('标题'))).toBeVisible()
    // The watermark is drawn as an image in a data address, so its text can't be searched for; it
    // is enough that the image is there.
    await expect(page.locator('.watermark')).toHaveCSS('background-image', /^url\("data:image/)
    await button(page, /^消息/).click()
    await expect(page.getByRole('dialog').getByText(nasty('内容'))).toBeVisible()

    await page.goto('/messages')
    await expect(page.getByRole('row', { name: nasty('内容') })).toBeVisible()

    await page.goto('/wms/material')
    // Hides the imported row within this block and finds the material by its full text.
    const row = page.getByRole('row').filter({ hasText: newest.name })
    await row.getByText(newest.name).hover()
    await row.getByRole('checkbox').check()
    await button(page, /^打印标签/).click()
    await expect(page.frameLocator('iframe[title=标签预览]').getByText(newest.name)).toBeVisible()
    await page.keyboard.press('Escape')
    await row.getByRole('button', { name: '更多' }).click()
    await row.getByRole('menuitem', { name: '删除' }).click()
    await expect(page.getByRole('dialog', { name: newest.name })).toBeVisible()

    expect(fetched).toEqual([])
    // No image was requested, and the variable wasn't set either.
    expect(await page.evaluate(() => 'nasty' in window)).toBe(false)
  } finally {
    ;[admin.nickname, newest.name] = before
    configure(db, { watermark: false })
  }
})

for (const colorScheme of ['light', 'dark'] as const) {
  test(`our styles and the kit's components share one theme: ${colorScheme}`, async ({ page, demo }) => {
    // The dark run also asks for reduced motion; null leaves that preference unset in the light
    // one.
    await page.emulateMedia({ colorScheme, reducedMotion: colorScheme === 'dark' ? 'reduce' : null })
    await demo.signIn(page, 'admin')
    await page.goto('/wms/warehouse')
    // Opens the confirmation only for its warning icon, whose colour comes from the component kit.
    // Nothing is confirmed.
    await page.getByRole('button', { name: '删除' }).first().click()
    const icon = page.getByRole('dialog').locator('.anticon-exclamation-circle')
    await expect(icon).toHaveCSS('color', colorScheme === 'dark' ? 'rgb(232, 179, 57)' : 'rgb(173, 79, 8)')

    // Text on a solid colour turns dark in the dark, except where the theme keeps it white.
    await expect(button(page, '新增仓库')).toHaveCSS(
      'color',
      colorScheme === 'dark' ? 'rgb(11, 18, 32)' : 'rgb(255, 255, 255)',
    )
    await expect(page.getByRole('banner').locator('.ant-avatar')).toHaveCSS('color', 'rgb(255, 255, 255)')
  })
}
