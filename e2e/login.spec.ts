/*
 * Signs in through the login page under good and bad conditions: after a wrong password, with an
 * expired session, beside a second tab, without storage and with a server or network that fails.
 * Small helpers fill in and submit the form. Sessions are ended by emptying the server's table, so
 * the browser still holds a sign-in that the server no longer knows, and faults are produced by
 * routes that are lifted again before the next try. Tests that watch the console start doing so
 * before they open a page and look at the collected faults at the end.
 */
import type { Page, Route } from '@playwright/test'
import { sessions } from '../demo-server/access.ts'
import { chatOffer } from '../demo-server/modules/system/chat.ts'
import { configure, demoPassword } from '../demo-server/settings.ts'
import { expect, test } from './fixtures'

/**
 * Without exact, a label that merely contains the word would match as well.
 */
const username = (page: Page) => page.getByLabel('用户名', { exact: true })
const password = (page: Page) => page.getByLabel('密码', { exact: true })
/**
 * Found by its type, so the language of its text doesn't matter.
 */
const submit = (page: Page) => page.locator('button[type="submit"]')

async function fillIn(page: Page, name: string, secret = demoPassword) {
  await username(page).fill(name)
  await password(page).fill(secret)
}

/** The demo server draws its captcha as text. */
async function readCaptcha(page: Page): Promise<string> {
  const image = await page.getByAltText('验证码').getAttribute('src')
  // The image is a data URL: what follows the comma is the drawing in base64. Each character
  // stands in a text element of its own, so '>7</text>' yields '7', and the matches are joined in
  // their order.
  const drawing = Buffer.from(image!.split(',')[1]!, 'base64').toString()
  return [...drawing.matchAll(/>(\w)<\/text>/g)].map((letter) => letter[1]).join('')
}

/** Faults of the client itself; the browser's own notes on failed requests are expected here. */
function watchConsole(page: Page): string[] {
  // The list is returned at once and goes on filling, so it has to be read after the actions it
  // should cover.
  const faults: string[] = []
  page.on('pageerror', (error) => faults.push(String(error)))
  page.on('console', (entry) => {
    if (entry.type() === 'error' && !entry.text().startsWith('Failed to load resource'))
      faults.push(entry.text())
  })
  return faults
}

test('mistypes the password, signs in with a captcha, changes the language and signs out', async ({
  page,
  demo,
}) => {
  // The captcha must be absent at first and asked for after one wrong password.
  configure(demo.server.db, { captchaMode: 'AFTER_FAILURE' })
  const faults = watchConsole(page)
  // A browser takes an address with two leading slashes for another host. The sign-in must end on
  // the dashboard of the same origin instead.
  await page.goto('/login?redirect=//example.com/')
  await expect(page.getByLabel('验证码')).toHaveCount(0)
  await fillIn(page, 'sales', 'wrong')
  await submit(page).click()
  await expect(page.getByText('用户名或密码错误')).toBeVisible()
  await expect(username(page)).toHaveValue('sales')

  await password(page).fill(demoPassword)
  await page.getByRole('textbox', { name: '验证码' }).fill(await readCaptcha(page))
  await page.keyboard.press('Enter')
  await page.waitForURL('**/dashboard')
  expect(new URL(page.url()).origin).toBe(demo.url)

  await page.getByRole('button', { name: '切换语言' }).click()
  await page.getByRole('menuitem', { name: 'English' }).click()
  await page.getByRole('button', { name: '林晓彤' }).hover()
  await page.getByRole('menuitem', { name: 'Log Out' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Log Out' }).click()
  await expect(page.getByRole('heading', { name: 'Welcome back' })).toBeVisible()
  expect(faults).toEqual([])
  // The setting is kept in the server's tables, so closing the page wouldn't undo it.
  configure(demo.server.db, { captchaMode: 'OFF' })
})

test('comes back to the same place when the session has expired', async ({ page, demo }) => {
  await demo.signIn(page, 'sales')
  await page.goto('/profile?tab=im')
  await expect(page.getByText('绑定后可以用')).toBeVisible()
  demo.server.db(sessions).clear()
  // Any request will do to find out that the session is gone.
  await page.getByRole('button', { name: '刷新当前页' }).click()
  await expect(page.getByText('登录已过期，请重新登录')).toBeVisible()

  await fillIn(page, 'sales')
  await submit(page).click()
  await expect(page.getByText('绑定后可以用')).toBeVisible()
  // The tab is part of the place, so the query has to come back, too.
  expect(new URL(page.url()).search).toBe('?tab=im')
})

test('keeps an open form when the session ends, until its user has signed in on another tab', async ({
  page,
  demo,
}) => {
  await demo.signIn(page, 'warehouse')
  await page.goto('/wms/warehouse')
  await page.getByRole('button', { name: '新增仓库' }).click()
  const form = page.getByRole('dialog')
  await form.getByLabel('仓库编码').fill('WH-KEPT')
  await form.getByLabel('仓库名称').fill('还没保存的仓库')
  demo.server.db(sessions).clear()
  // Saving is what meets the ended session. The dialog must stay open with both fields filled.
  await page.keyboard.press('Control+Enter')

  // The wait for the new tab starts together with the click, so that its opening can't be missed.
  const [other] = await Promise.all([
    page.waitForEvent('popup'),
    page.getByRole('link', { name: '在新标签页登录后继续' }).click(),
  ])
  await fillIn(other, 'warehouse')
  await submit(other).click()
  await other.waitForURL('**/dashboard')
  // Nothing has been touched in the first tab: it has to notice the sign-in by itself.
  await expect(page.getByText('登录已过期')).toBeHidden()
  // The same form is sent again without retyping, and the new row shows that its contents were
  // kept.
  await form.getByLabel('仓库名称').press('Control+Enter')
  await expect(page.getByRole('row', { name: /还没保存的仓库/ })).toBeVisible()
})

test('whoever signs in after a sign-out in another tab finds nothing of the user before', async ({
  page,
  demo,
  context,
}) => {
  // The chat would notice by itself.
  demo.server.db(chatOffer).open = false
  await demo.signIn(page, 'admin')
  await page.goto('/wms/warehouse')
  // The name has to be seen once, or its absence later would prove nothing.
  await expect(page.getByText('沈嘉禾').first()).toBeVisible()
  const other = await context.newPage()
  await other.goto('/dashboard')
  await other.getByRole('button', { name: '沈嘉禾' }).hover()
  await other.getByRole('menuitem', { name: '退出登录' }).click()
  await other
    .getByRole('dialog')
    .getByRole('button', { name: /^退\s?出$/ })
    .click()
  await expect(username(other)).toBeVisible()

  // This tab still shows the old user's page; the click makes it find out that the session has
  // ended.
  await page.getByRole('link', { name: '库位管理' }).click()
  await fillIn(page, 'warehouse')
  let answer = () => {}
  await page.route('**/api/auth/info', async (route) => {
    // Holds the answer back until the test calls answer(), which becomes the resolver once the
    // request is caught. Meanwhile the page knows that somebody has signed in but not who, and
    // must not fill the gap with the old name.
    await new Promise<void>((resolve) => (answer = resolve))
    await route.fallback()
  })
  const asked = page.waitForRequest('**/api/auth/info')
  await submit(page).click()
  await asked
  await expect(page.getByText('沈嘉禾')).toHaveCount(0)
  answer()
  await expect(page.getByRole('row', { name: /A-01-01/ }).first()).toBeVisible()
  await expect(page.getByText('沈嘉禾')).toHaveCount(0)
})

test('signs in with a browser that stores nothing', async ({ page }) => {
  const faults = watchConsole(page)
  await page.addInitScript(() => {
    // Merely reading the property throws, as it does in a browser that blocks storage, so guarding
    // only the calls to getItem or setItem wouldn't help the client.
    const refuse = {
      get: () => {
        throw new DOMException('denied', 'SecurityError')
      },
    }
    Object.defineProperties(window, { localStorage: refuse, sessionStorage: refuse })
  })
  await page.goto('/wms/location')
  await fillIn(page, 'warehouse')
  await submit(page).click()
  await expect(page.getByRole('row', { name: /A-01-01/ }).first()).toBeVisible()
  expect(faults).toEqual([])
})

test('says so when a page cannot be fetched, and opens it later', async ({ page, demo, context }) => {
  const faults = watchConsole(page)
  await demo.signIn(page, 'warehouse')
  // A page that was fetched ahead would open.
  await page.route('**/pages.json', (route) => route.abort())
  await page.goto('/wms/warehouse')
  await expect(page.getByRole('row', { name: /WH01/ })).toBeVisible()
  await context.setOffline(true)
  await page.getByRole('link', { name: '库位管理' }).click()
  await expect(page.getByText('网络连接失败')).toBeVisible()
  await context.setOffline(false)
  // The same link again: the failed fetch must not be remembered as the page's result.
  await page.getByRole('link', { name: '库位管理' }).click()
  await expect(page.getByRole('row', { name: /A-01-01/ }).first()).toBeVisible()
  expect(faults).toEqual([])
})

test('offers a retry when the first page cannot be fetched, and keeps the session', async ({
  page,
  demo,
}) => {
  await demo.signIn(page, 'warehouse')
  // First a script of the client is missing, then the request for the user is answered with status
  // 200 and an error code in its body.
  const failures: [string, (route: Route) => unknown][] = [
    ['**/assets/BasicLayout-*.js', (route) => route.abort()],
    ['**/api/auth/info', (route) => route.fulfill({ json: { code: 500, msg: '系统繁忙' } })],
  ]
  for (const [address, fail] of failures) {
    await page.route(address, fail)
    await page.goto('/wms/warehouse')
    await expect(page.getByText('页面加载失败')).toBeVisible()
    await page.unrouteAll()
    await page.getByRole('button', { name: '重试' }).click()
    // The page opens without the login form in between, so neither failure has cost the session.
    await expect(page.getByRole('row', { name: /WH01/ })).toBeVisible()
  }
})

/**
 * The last handler neither answers nor aborts, which leaves the request hanging until the client
 * itself gives up.
 */
const outages: [string, string, (route: Route) => unknown][] = [
  ['answers with an error', '服务异常（500）', (route) => route.fulfill({ status: 500 })],
  ['cannot be reached', '网络连接失败', (route) => route.abort('connectionrefused')],
  ['never answers', '请求超时，请稍后重试', () => undefined],
]

for (const [outage, text, answer] of outages) {
  test(`says so once and keeps the form when the server ${outage}`, async ({ page }) => {
    const faults = watchConsole(page)
    await page.goto('/login')
    await fillIn(page, 'warehouse')
    // Set after the login page has loaded, so that only the sign-in meets the outage.
    await page.route('**/api/**', answer)
    await submit(page).click()
    // The long limit is for the server that never answers, where the client's own timeout has to
    // pass first.
    await expect(page.getByText(text)).toBeVisible({ timeout: 20_000 })
    await expect(page.locator('.ant-message-notice')).toHaveCount(1)
    await expect(username(page)).toHaveValue('warehouse')
    await expect(password(page)).toHaveValue(demoPassword)

    await page.unrouteAll()
    // Sent again as it stands, which works only if both fields were really kept.
    await submit(page).click()
    await page.waitForURL('**/dashboard')
    expect(faults).toEqual([])
  })
}

test('binds an office platform and signs in with it', async ({ page, demo }) => {
  await demo.signIn(page, 'luyuan')
  await page.goto('/profile')
  await page.getByLabel('昵称').fill('陆总')
  await page.getByText('首页').first().click()
  // The changed nickname was not saved, so leaving the page asks first and goes on only after this
  // answer.
  await page.getByRole('button', { name: '放弃修改' }).click()
  await page.waitForURL('**/dashboard')

  await page.goto('/profile?tab=im')
  await page
    .getByRole('listitem')
    .filter({ hasText: '企业微信' })
    .getByRole('button', { name: /^绑\s*定$/ })
    .click()
  await page.getByRole('link', { name: '陆远' }).click()
  await expect(page.getByText('已绑定企业微信账号')).toBeVisible()
  await expect(page.getByText('已绑定 陆远')).toHaveCount(2)

  // Signs out in the browser alone; the binding on the server stays and is what the next sign-in
  // uses.
  await page.evaluate(() => localStorage.removeItem('kesto_erp_token'))
  await page.goto('/login?redirect=/messages')
  await page.getByRole('button', { name: '企业微信' }).click()
  await page.getByRole('link', { name: '陆远' }).click()
  await page.waitForURL('**/messages')
})
