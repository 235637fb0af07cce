import { test as base, type Page } from '@playwright/test'
import { setClock } from '../demo-server/clock.ts'
import { createServer, type DemoServer } from '../demo-server/server.ts'
import { findChromium } from '../scripts/chromium.ts'
import { selection } from '../scripts/selection.ts'

export { expect } from '@playwright/test'

export interface Demo {
  url: string
  server: DemoServer
  /** Signs an account in through the API and puts its token where the client looks for it. */
  signIn: (page: Page, username: string, options?: { locale?: 'zh-CN' | 'en-US' }) => Promise<void>
}

/** Of somebody who signs in; nothing for those who may not. */
export async function tokenOf(url: string, username: string): Promise<string | undefined> {
  const config = (await (await fetch(`${url}/api/auth/config`)).json()) as { data: { demoPassword: string } }
  const answer = await fetch(`${url}/api/auth/login`, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ username, password: config.data.demoPassword }),
  })
  const { data } = (await answer.json()) as { data: { token: string } | null }
  return data?.token
}

/** Each journey has a demo server of its own with fresh seeds, so that none depends on what another did. */
export const test = base.extend<{ demo: Demo; demoServer: DemoServer; now: string | null }>({
  /** The day on which the demo company's history ends: `test.use({ now: '2027-03-31 09:00:00' })`. */
  now: [null, { option: true }],
  demoServer: async ({ now }, use) => {
    setClock(now)
    const server = await createServer({ dist: selection.dist })
    server.url = await server.listen({ port: 0, host: '127.0.0.1' })
    await use(server)
    await server.close()
  },
  baseURL: async ({ demoServer }, use) => use(demoServer.url),
  demo: async ({ browser, context, demoServer: server }, use) => {
    const { url } = server
    await use({
      url,
      server,
      async signIn(page, username, { locale = 'zh-CN' } = {}) {
        const token = await tokenOf(url, username)
        await page.addInitScript(
          ([token, language]) => {
            if (location.protocol === 'about:' || window !== top) return
            // Nobody waits for the pages that the client would fetch ahead.
            Object.defineProperty(navigator, 'connection', { value: { saveData: true } })
            if (sessionStorage.getItem('signed-in')) return
            sessionStorage.setItem('signed-in', '1')
            localStorage.setItem('kesto_erp_token', token!)
            localStorage.setItem('kesto_erp_locale', JSON.stringify(language))
          },
          [token, locale],
        )
      },
    })
    setClock(null)
    // Colleagues' pages would go on in the tests to come.
    for (const other of browser.contexts()) if (other !== context) await other.close()
  },
})

/** For `test.use` in journeys with PDF files, which the headless shell doesn't show. */
export const wholeBrowser: Parameters<typeof test.use>[0] = {
  launchOptions: [
    ({ launchOptions }, use) => use({ ...launchOptions, executablePath: findChromium() }),
    { scope: 'worker' },
  ],
}
