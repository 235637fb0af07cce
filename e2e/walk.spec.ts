import type { Page } from '@playwright/test'
import type { MenuRecord } from '../src/utils/layout/menus'
import { expect, test } from './fixtures'

/** Every page that an account's menus name, and the frame's own pages. */
async function pagesOf(url: string, username: string): Promise<string[]> {
  const call = async <T>(path: string, init?: RequestInit) =>
    ((await (await fetch(`${url}/api${path}`, init)).json()) as { data: T }).data
  const { demoPassword } = await call<{ demoPassword: string }>('/auth/config')
  const { token } = await call<{ token: string }>('/auth/login', {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ username, password: demoPassword }),
  })
  const menus = await call<MenuRecord[]>('/auth/menus', { headers: { authorization: `Bearer ${token}` } })
  const paths: string[] = []
  const visit = (list: MenuRecord[], base: string) => {
    for (const { path, type, component, children } of list) {
      const full = path.startsWith('/') ? path : `${base}/${path}`
      if (type === 'C' && component) paths.push(full)
      visit(children ?? [], full)
    }
  }
  visit(menus, '')
  return ['/profile', '/messages', '/manuals', '/m', ...paths]
}

/** Goes to a page inside the running client, as a click on a link would. */
async function open(page: Page, path: string): Promise<void> {
  await page.evaluate((to) => {
    history.pushState({ ...history.state, current: to }, '', to)
    dispatchEvent(new PopStateEvent('popstate', { state: history.state }))
  }, path)
  await page.waitForURL(`**${path}*`)
  await page.waitForLoadState('networkidle')
}

/** A message key on the screen is a text that is missing. */
const MISSING_TEXT =
  /\b(?:ai|bi|chat|cloud|common|components|crm|dashboard|dealer|dict|fin|hr|jxc|layout|login|manuals|menu|mes|message|mobile|monitor|pm|portal|pricing|print|profile|qms|route|scm|screen|system|wms|workflow)(?:\.[a-z][A-Za-z0-9]*)+\b/g

const accounts = ['admin', 'sales', 'warehouse', 'supplier', 'dealer']
const views = [
  { name: 'desktop', viewport: { width: 1440, height: 900 } },
  { name: 'phone', viewport: { width: 390, height: 844 } },
]

for (const username of accounts) {
  for (const locale of ['zh-CN', 'en-US'] as const) {
    for (const { name, viewport } of views) {
      test(`${username} opens every page: ${locale}, ${name}`, async ({ page, demo }) => {
        test.setTimeout(180_000)
        const faults: string[] = []
        let at = '/'
        const note = (fault: string) => faults.push(`${at}: ${fault}`)
        page.on('console', (message) => message.type() === 'error' && note(message.text()))
        page.on('pageerror', (error) => note(String(error)))
        page.on('response', (response) => {
          if (response.status() >= 400) note(`${response.status()} ${response.url()}`)
        })

        await page.setViewportSize(viewport)
        await demo.signIn(page, username, { locale })
        await page.goto('/')
        await page.waitForLoadState('networkidle')
        for (at of await pagesOf(demo.url, username)) {
          await open(page, at)
          const text = await page.locator('body').innerText()
          for (const key of text.match(MISSING_TEXT) ?? []) note(`missing text ${key}`)
          if (/^\s*$/.test(text)) note('empty page')
        }
        expect(faults).toEqual([])
        expect(demo.server.unhandled).toEqual([])
      })
    }
  }
}
