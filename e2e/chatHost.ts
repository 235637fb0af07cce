import type { Page } from '@playwright/test'
import vue from '@vitejs/plugin-vue'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { build } from 'vite'

const BASE = '/kit-host/'

let built: Promise<string> | undefined

/** Opens the messaging kit's own page, which is no part of the client's build, as a demo account. */
export async function openChatHost(page: Page, user: string, settings: Record<string, string> = {}) {
  const folder = await (built ??= buildHost())
  // Newer browsers take a page that came from no server for a public one, which needs leave to reach the demo server.
  await page
    .context()
    .grantPermissions(['local-network-access'])
    .catch(() => undefined)
  await page.route(`**${BASE}**`, (route) => {
    const file = new URL(route.request().url()).pathname.slice(BASE.length) || 'index.html'
    return route.fulfill({ path: join(folder, file) })
  })
  await page.goto(`${BASE}?${new URLSearchParams({ user, ...settings })}`)
}

async function buildHost(): Promise<string> {
  const outDir = mkdtempSync(join(tmpdir(), 'kit-host-'))
  process.once('exit', () => rmSync(outDir, { recursive: true, force: true }))
  await build({
    configFile: false,
    root: resolve(import.meta.dirname, '../packages/ostrel/src/host'),
    base: BASE,
    logLevel: 'error',
    plugins: [vue()],
    build: { outDir, emptyOutDir: true, minify: false, reportCompressedSize: false },
  })
  return outDir
}
