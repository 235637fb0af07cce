/*
 * Photographs pages as they look when their figures are zero or absent. The calls for analysis and
 * cockpit go to the real server and have their data zeroed by `zero`, while the one for opening
 * stock is answered without asking it. The routes are set before the first page is opened, as they
 * catch only requests made afterwards.
 */
import { expect, test } from './fixtures'
/**
 * Numbers become 0 at any depth, while values under keys such as `period`, `customerId` or
 * `startDate` stay whole: { id: 7, amount: 12 } becomes { id: 7, amount: 0 }.
 */
const zero = (value: unknown): unknown =>
  Array.isArray(value) ? value.map(zero)
  : value && typeof value === 'object' ? Object.fromEntries(Object.entries(value).map(([k, v]) => [k, /period|^id$|Id$|date/i.test(k) ? v : zero(v)]))
  : typeof value === 'number' ? 0 : value
test('see', async ({ page, demo }) => {
  await demo.signIn(page, 'admin')
  await page.route('**/api/crm/analysis**', async (route) => { const r = await route.fetch(); const j = await r.json(); await route.fulfill({ json: { ...j, data: zero(j.data) } }) })
  await page.route('**/api/bi/cockpit', async (route) => { const r = await route.fetch(); const j = await r.json(); await route.fulfill({ json: { ...j, data: { ...(zero(j.data) as object), topCustomers: [], topMaterials: [], inventory: [] } } }) })
  await page.route('**/api/fin/opening/stock', (route) => route.fulfill({ json: { code: 200, data: { startPeriod: null, locked: false, checks: [], rows: [] } } }))
  await page.setViewportSize({ width: 1440, height: 1500 })
  for (const [name, path] of [['crm', '/crm/analysis'], ['cockpit', '/bi/cockpit'], ['home', '/'], ['screen', '/screen']] as const) {
    await page.goto(path)
    await page.waitForTimeout(5000)
    await page.screenshot({ path: `/tmp/dh/${name}.png` })
  }
  await page.goto('/fin/opening')
  await page.getByRole('tab', { name: '期初存货' }).click()
  await page.waitForTimeout(1500)
  await page.screenshot({ path: '/tmp/dh/opening.png' })
})
