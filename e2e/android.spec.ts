/*
 * Plays the Android app around the web page: the user agent names the app, and a message channel
 * stands in for its native side. What the page says gathers in `window.shell.heard`, `say` answers
 * it, and `pressBack` calls the function that the page offers for the back button. All of this
 * lives on `window`, so `connectShell` has to run again after each full page load.
 */
import type { Page } from '@playwright/test'
import { expect, test } from './fixtures'

test.use({
  userAgent: 'Mozilla/5.0 (Linux; Android 14) TavoraApp/2.5.57',
  viewport: { width: 390, height: 844 },
})

/**
 * `port` is the app's end of the channel; the page gets the other one. `heard` keeps the messages
 * in the order they arrived.
 */
interface Shell {
  port: MessagePort
  heard: string[]
}
declare global {
  interface Window {
    shell: Shell
  }
}

/** Plays the app's side of the message port. */
async function connectShell(page: Page) {
  // Runs inside the page. Setting `onmessage` also starts the port, so no call to `start` is
  // needed.
  await page.evaluate(() => {
    const { port1, port2 } = new MessageChannel()
    const heard: string[] = []
    port1.onmessage = ({ data }) => heard.push(data as string)
    window.shell = { port: port1, heard }
    dispatchEvent(new MessageEvent('message', { data: 'tavora:system-bars', ports: [port2] }))
  })
}

/**
 * The list comes back as a copy, so waiting for a message means asking again, as the polls do.
 */
const heard = (page: Page) => page.evaluate(() => window.shell.heard)
const lastHeard = async (page: Page) => (await heard(page)).at(-1)
// oxlint-disable-next-line unicorn/require-post-message-target-origin -- only windows have one
const say = (page: Page, text: string) => page.evaluate((text) => window.shell.port.postMessage(text), text)
/**
 * Answers true when the page has used the press itself, and false when nothing is left to close or
 * go back to.
 */
const pressBack = (page: Page) => page.evaluate(() => window.tavoraAndroidBack!())

test('the system bars continue the colours of the page', async ({ page, demo }) => {
  await page.goto('/login')
  await connectShell(page)
  await expect
    .poll(() => heard(page))
    .toEqual(['tavora:wifi-info', 'tavora:app-update-info', '#f3f8ff,#f3f8ff'])

  await demo.signIn(page, 'sales')
  await page.goto('/dashboard')
  await connectShell(page)
  await expect.poll(() => lastHeard(page)).toBe('#ffffff,#ffffff')
  await page.getByRole('button', { name: '更多' }).click()
  await page.getByRole('menuitem', { name: '我的' }).click()
  await page.getByRole('switch', { name: '暗黑模式' }).click()
  await expect.poll(() => lastHeard(page)).toBe('#191b20,#191b20')
  await page.setViewportSize({ width: 1024, height: 768 })
  await page.getByRole('banner').getByText('首页').click()
  // On a wide screen the two colours differ, while the phone layout gave the same one twice.
  await expect.poll(() => lastHeard(page)).toBe('#191b20,#101114')
})

test('the profile shows the app’s version and asks it for a newer one', async ({ page, demo }) => {
  await demo.signIn(page, 'sales')
  await page.goto('/profile')
  await page.getByRole('button', { name: '检查更新' }).click()
  // No port is connected yet, so the page can only ask for the app to be upgraded first.
  await expect(page.getByRole('dialog', { name: '先升级一次 App' })).toBeVisible()
  await page.keyboard.press('Escape')

  await connectShell(page)
  await say(page, 'tavora:app-update-ready:{"versionName":"2.5.57","versionCode":257}')
  // The version becomes part of the button's name once the message has been handled, so this click
  // cannot come too early.
  await page.getByRole('button', { name: /检查更新.*2\.5\.57/ }).click()
  await expect.poll(() => lastHeard(page)).toBe('tavora:app-update-check')
})

test('the back button closes what is open, then goes back, and ends on the home page', async ({
  page,
  demo,
}) => {
  await demo.signIn(page, 'sales')
  await page.goto('/dashboard')
  await connectShell(page)
  await expect(page.getByRole('navigation', { name: '底部导航' })).toBeVisible()
  // Nothing is open on the home page, so the press is left to the app.
  expect(await pressBack(page)).toBe(false)

  const menu = page.getByRole('dialog')
  await page.getByRole('button', { name: '打开业务菜单' }).click()
  await expect(menu).toBeVisible()
  expect(await pressBack(page)).toBe(true)
  await expect(menu).toBeHidden()

  const profile = page.getByRole('menuitem', { name: '我的' })
  await page.getByRole('button', { name: '更多' }).click()
  await expect(profile).toBeVisible()
  expect(await pressBack(page)).toBe(true)
  await expect(profile).toBeHidden()

  await page.getByRole('button', { name: '更多' }).click()
  await profile.click()
  await page.waitForURL('**/profile')
  expect(await pressBack(page)).toBe(true)
  await page.waitForURL('**/dashboard')

  await page.getByRole('button', { name: '通知' }).click()
  await page.waitForURL('**/messages')
  expect(await pressBack(page)).toBe(true)
  await page.waitForURL('**/dashboard')

  await page.locator('main a[href="/crm/customer"]').click()
  await page.getByRole('button', { name: '新增客户' }).click()
  const level = page.getByRole('dialog').getByRole('combobox', { name: '等级' })
  await level.click()
  await expect(level).toHaveAttribute('aria-expanded', 'true')
  // The innermost thing closes first: one press shuts the list of options and leaves the dialog,
  // and the next shuts the dialog with the field in it.
  expect(await pressBack(page)).toBe(true)
  await expect(level).toHaveAttribute('aria-expanded', 'false')
  expect(await pressBack(page)).toBe(true)
  await expect(level).toBeHidden()
})
