import { test as base, type Page } from '@playwright/test'
import { createServer } from '../demo-server/server.ts'

export { expect } from '@playwright/test'

type DemoServer = Awaited<ReturnType<typeof createServer>>

interface Demo {
  url: string
  server: DemoServer
  /** Signs an account in through the API and puts its token where the client looks for it. */
  signIn: (page: Page, username: string, options?: { locale?: 'zh-CN' | 'en-US' }) => Promise<void>
}

/** Each browser worker has a demo server of its own, so that journeys don't disturb each other. */
export const test = base.extend<{ demo: Demo }, { demoServer: { url: string; server: DemoServer } }>({
  demoServer: [
    // oxlint-disable-next-line no-empty-pattern -- Playwright reads the fixture's needs from this pattern
    async ({}, use) => {
      const server = await createServer()
      const url = await server.listen({ port: 0, host: '127.0.0.1' })
      await use({ url, server })
      await server.close()
    },
    { scope: 'worker' },
  ],
  baseURL: async ({ demoServer }, use) => use(demoServer.url),
  demo: async ({ demoServer: { url, server } }, use) => {
    await use({
      url,
      server,
      async signIn(page, username, { locale = 'zh-CN' } = {}) {
        const config = (await (await fetch(`${url}/api/auth/config`)).json()) as {
          data: { demoPassword: string }
        }
        const answer = await fetch(`${url}/api/auth/login`, {
          method: 'POST',
          headers: { 'content-type': 'application/json' },
          body: JSON.stringify({ username, password: config.data.demoPassword }),
        })
        const { data } = (await answer.json()) as { data: { token: string } }
        await page.addInitScript(
          ([token, language]) => {
            if (sessionStorage.getItem('signed-in')) return
            sessionStorage.setItem('signed-in', '1')
            localStorage.setItem('kesto_erp_token', token!)
            localStorage.setItem('kesto_erp_locale', JSON.stringify(language))
          },
          [data.token, locale],
        )
      },
    })
  },
})
