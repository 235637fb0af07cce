/*
 * Walks the pages listed for admin, opens the first link or text button of a table where there is
 * one, and prints which paths logged one of two console errors. Failed navigations, waits and
 * clicks are swallowed so that one page doesn't end the walk.
 */
import { test } from './fixtures.ts'
import { pagesOf } from './walk/pages.ts'

test('twins', async ({ page, demo }) => {
  test.setTimeout(900_000)
  const found = new Map<string, string>()
  // The console listener files an error under this path, so it has to change before the navigation
  // starts.
  let at = ''
  page.on('console', (line) => {
    if (line.type() === 'error' && /Two records|no page has read/.test(line.text())) found.set(at, line.text().slice(0, 60))
  })
  await demo.signIn(page, 'admin')
  for (const entry of pagesOf('admin') as unknown as { path: string }[]) {
    at = entry.path
    await page.goto(entry.path).catch(() => undefined)
    await page.waitForLoadState('networkidle').catch(() => undefined)
    const link = page.locator('tbody .text-button, tbody a').first()
    if (await link.count()) {
      await link.click({ timeout: 1500 }).catch(() => undefined)
      await page.waitForTimeout(500)
    }
  }
  console.log(JSON.stringify([...found], null, 1))
})
