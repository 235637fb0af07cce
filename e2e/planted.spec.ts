/*
 * Walks the admin's pages with marked text in the demo database and records where that text is
 * shown, fetched or run. Listeners set before sign-in write an entry as soon as something happens,
 * and the walk adds a summary for each page. Both append JSON lines to one file, and nothing is
 * asserted, so the results have to be read there.
 */
import { appendFileSync } from 'node:fs'
import { test } from './fixtures'
import { Guide } from './walk/guide.ts'
import { pagesOf } from './walk/pages.ts'
import { plantMarkup } from './walk/planted.ts'

const OUT = process.env.FAULTS_OUT ?? '/tmp/faults/planted'
const pages = pagesOf('admin').filter(({ route }) => route !== 'Login')
const SHARE = 64

// Each test takes 64 pages at most: 130 pages would give tests starting at 0, 64 and 128, the last
// with two pages.
for (let first = 0; first < pages.length; first += SHARE) {
  test(`planted ${first}`, async ({ page, demo }) => {
    test.setTimeout(1_200_000)
    const log = (record: object) => appendFileSync(`${OUT}/records.jsonl`, `${JSON.stringify(record)}\n`)
    // The listeners read these two when an event arrives, so the loop must set them before it
    // opens a page. An event that comes late is booked under the page then being visited.
    let file = ''
    let step = ''
    page.on('request', (request) => {
      if (request.url().includes('/planted/')) log({ file, step, fetched: request.url() })
    })
    await page.exposeFunction('planted', () => log({ file, step, ran: true }))
    page.on('pageerror', (error) => log({ file, step, error: (error.stack ?? '').split('\n').slice(0, 3).join(' ') }))
    // Once a dialog has a listener, Playwright leaves it open until it is answered, and the page
    // would stall.
    page.on('dialog', (dialog) => void dialog.accept())
    await demo.signIn(page, 'admin')
    plantMarkup(demo.server.db)
    const guide = new Guide(page, '/nowhere')
    for (const entry of pages.slice(first, first + SHARE)) {
      file = entry.file
      step = 'page'
      // A page that can't be opened or read is recorded as failed, and the walk goes on with the
      // next.
      try {
        const address = await guide.addressOf(entry, demo.server.db)
        if (entry.prepare) await guide.load(address)
        else await guide.goTo(address)
        await guide.drawn()
        await guide.settle()
        await page.screenshot({ path: `${OUT}/${entry.file.replaceAll('/', '-')}.png` })
        const shown = (await guide.content.innerText()).includes('/planted/')
        let charts = 0
        let tips = 0
        // The undefined entry stands for the view as loaded, and up to six visible unselected tabs
        // follow.
        for (const tab of [undefined, ...(await guide.content.locator('[role=tab][aria-selected=false]').filter({ visible: true }).all()).slice(0, 6)]) {
          if (tab) {
            step = 'tab'
            await tab.dispatchEvent('click').catch(() => undefined)
            await guide.settle()
          }
          for (const canvas of await guide.content.locator('canvas').filter({ visible: true }).all()) {
            charts += 1
            await canvas.scrollIntoViewIfNeeded().catch(() => undefined)
            const box = await canvas.boundingBox()
            if (!box) continue
            // These are shares of the canvas size: on a canvas of 400 by 200, the first point lies
            // 120 from the left and 100 from the top.
            for (const [x, y] of [[0.3, 0.5], [0.5, 0.6], [0.5, 0.3], [0.7, 0.8], [0.25, 0.15]]) {
              await page.mouse.move(box.x + box.width * x!, box.y + box.height * y!)
              await page.waitForTimeout(30)
              // The sum runs over all points, so a tooltip that stays open can count more than
              // once.
              tips += await page.evaluate(() => [...document.querySelectorAll<HTMLElement>('.chart-tooltip, [class*=tooltip], div[style*="z-index: 9999999"]')].filter((e) => e.checkVisibility() && e.innerText.includes('/planted/')).length)
            }
          }
        }
        log({ file, shown, charts, tips })
      } catch (error) {
        log({ file, failed: (error as Error).message.slice(0, 300) })
      }
    }
  })
}
