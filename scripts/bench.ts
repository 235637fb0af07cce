import { chromium, type Browser, type CDPSession, type Page } from '@playwright/test'
import { createServer } from '../demo-server/server.ts'
import { measureMessaging } from '../packages/ostrel/bench.ts'
import { buildWhenNeeded } from './build.ts'
import { findChromium } from './chromium.ts'

/** One figure against its budget; the smaller the better. */
export interface Measure {
  name: string
  value: number
  unit: string
  budget: number
}

const RUNS = 5
/** Two pages with a table each. */
const LISTS = ['/wms/material', '/wms/warehouse']

const median = (values: number[]) => [...values].sort((a, b) => a - b)[Math.floor(values.length / 2)]!

interface Traffic {
  bytes: number
  requests: number
}

async function watchTraffic(page: Page): Promise<{ traffic: Traffic; cdp: CDPSession }> {
  const traffic = { bytes: 0, requests: 0 }
  const cdp = await page.context().newCDPSession(page)
  await cdp.send('Network.enable')
  cdp.on('Network.requestWillBeSent', ({ request }) => {
    if (request.url.startsWith('http')) traffic.requests += 1
  })
  cdp.on('Network.loadingFinished', ({ encodedDataLength }) => {
    traffic.bytes += encodedDataLength
  })
  return { traffic, cdp }
}

/** Milliseconds until the selector shows something, counted inside the page. */
async function untilVisible(page: Page, selector: string, start: () => Promise<unknown>): Promise<number> {
  const shown = page.evaluate(
    (wanted) =>
      new Promise<number>((resolve) => {
        const look = () => {
          const element = document.querySelector(wanted)
          if (element?.getClientRects().length) resolve(performance.now())
          else requestAnimationFrame(look)
        }
        addEventListener('click', () => look(), { capture: true, once: true })
        addEventListener(
          'click',
          (event) => ((window as { clickedAt?: number }).clickedAt = event.timeStamp),
          {
            capture: true,
            once: true,
          },
        )
      }),
    selector,
  )
  await start()
  const at = await shown
  return at - (await page.evaluate(() => (window as { clickedAt?: number }).clickedAt ?? 0))
}

const ROWS = '.ant-table-tbody .ant-table-row'

async function openFromMenu(page: Page, path: string): Promise<number> {
  return untilVisible(page, `[data-page="${path}"] ${ROWS}`, () =>
    page.locator(`a[href="${path}"]`).first().click(),
  )
}

/** Runs in the page from its start: notes when the sign-in form stands there. */
function noteForm() {
  const look = () => {
    if (document.querySelector('button[type="submit"]')?.getClientRects().length) {
      ;(window as { formAt?: number }).formAt = performance.now()
    } else requestAnimationFrame(look)
  }
  look()
}

/** What the page had asked for when the form stood there. */
function trafficUntilForm() {
  const { formAt = 0 } = window as { formAt?: number }
  const entries = performance.getEntries().filter((entry): entry is PerformanceResourceTiming => {
    return ['navigation', 'resource'].includes(entry.entryType) && entry.startTime < formAt
  })
  return {
    form: formAt,
    requests: entries.length,
    bytes: entries.reduce((sum, { transferSize }) => sum + transferSize, 0),
  }
}

async function firstVisit(browser: Browser, url: string) {
  const context = await browser.newContext({
    locale: 'zh-CN',
    viewport: { width: 1440, height: 900 },
    extraHTTPHeaders: { 'accept-encoding': 'gzip' },
  })
  const page = await context.newPage()
  // tsx marks functions with a helper that the page doesn't know.
  await page.addInitScript('globalThis.__name = (value) => value')
  await page.addInitScript(noteForm)
  const { traffic } = await watchTraffic(page)
  await page.goto(url, { waitUntil: 'commit' })
  const submit = page.locator('button[type="submit"]')
  await submit.waitFor()
  await page.waitForLoadState('networkidle')
  return { context, page, submit, traffic, atForm: await page.evaluate(trafficUntilForm) }
}

async function measureVisit(browser: Browser, url: string) {
  const { context, page, submit, atForm, traffic } = await firstVisit(browser, url)
  const home = await untilVisible(page, '[data-page="/dashboard"]', () => submit.click())
  await page.waitForLoadState('networkidle')
  const atHome = { ...traffic }
  const first = await openFromMenu(page, LISTS[0]!)
  const next = await openFromMenu(page, LISTS[1]!)
  const again = await openFromMenu(page, LISTS[0]!)
  await context.close()
  return { atForm, home, atHome, first, next, again }
}

/**
 * Garbage goes after every switch. Else the engine's weak tables grow by a megabyte to hold it, sooner or later as the
 * collector pleases, and stay that large.
 */
async function heapAfter(page: Page, cdp: CDPSession, switches: number): Promise<number> {
  for (let i = 0; i < switches; i += 1) {
    await openFromMenu(page, LISTS[i % 2]!)
    await cdp.send('HeapProfiler.collectGarbage')
  }
  await page.waitForLoadState('networkidle')
  for (let i = 0; i < 3; i += 1) await cdp.send('HeapProfiler.collectGarbage')
  const { usedSize } = await cdp.send('Runtime.getHeapUsage')
  return usedSize / 2 ** 20
}

/** Without compiled machine code, whose growth is the engine's own business, a leak of ours stands out. */
async function measureHeap(url: string): Promise<{ early: number; late: number }> {
  const browser = await chromium.launch({
    executablePath: findChromium(),
    args: ['--js-flags=--jitless --no-flush-bytecode'],
  })
  try {
    const page = await browser.newPage({ viewport: { width: 1440, height: 900 } })
    await page.addInitScript('globalThis.__name = (value) => value')
    const cdp = await page.context().newCDPSession(page)
    await page.goto(url)
    await page.locator('button[type="submit"]').click()
    await page.locator('[data-page="/dashboard"]').waitFor()
    // While the welcome message shows it still counts, and would hide a leak of its size.
    await page.locator('.ant-message-notice').waitFor({ state: 'detached' })
    const early = await heapAfter(page, cdp, 10)
    return { early, late: await heapAfter(page, cdp, 90) }
  } finally {
    await browser.close()
  }
}

async function measureClient(browser: Browser, url: string): Promise<Measure[]> {
  const runs: Awaited<ReturnType<typeof measureVisit>>[] = []
  for (let i = 0; i < RUNS; i += 1) runs.push(await measureVisit(browser, url))
  const of = (pick: (run: (typeof runs)[number]) => number) => median(runs.map(pick))
  const heap = await measureHeap(url)
  return [
    {
      name: 'sign-in form: transferred',
      value: of((run) => run.atForm.bytes / 1024),
      unit: 'KB',
      budget: 260,
    },
    { name: 'sign-in form: requests', value: of((run) => run.atForm.requests), unit: '', budget: 15 },
    { name: 'sign-in form: ready', value: of((run) => run.atForm.form), unit: 'ms', budget: 400 },
    {
      name: 'first page: transferred in all',
      value: of((run) => run.atHome.bytes / 1024),
      unit: 'KB',
      budget: 700,
    },
    { name: 'first page: from the click', value: of((run) => run.home), unit: 'ms', budget: 350 },
    { name: 'first table page: click to rows', value: of((run) => run.first), unit: 'ms', budget: 500 },
    { name: 'next table page', value: of((run) => run.next), unit: 'ms', budget: 300 },
    { name: 'table page still open', value: of((run) => run.again), unit: 'ms', budget: 100 },
    { name: 'heap after 100 page switches', value: heap.late, unit: 'MB', budget: heap.early * 1.02 },
  ]
}

function print(measures: Measure[]): void {
  for (const { name, value, unit, budget } of measures) {
    const figure = (number: number) =>
      `${number.toFixed(number < 20 && unit ? 1 : 0)} ${unit}`.trim().padStart(9)
    console.log(
      `${value <= budget ? '✓' : '✗'} ${name.padEnd(48)} ${figure(value)}   budget ${figure(budget)}`,
    )
  }
}

buildWhenNeeded()
const server = await createServer({ settings: { demoMode: true } })
const url = await server.listen({ port: 0, host: '127.0.0.1' })
const browser = await chromium.launch({ executablePath: findChromium() })
try {
  print([...(await measureClient(browser, url)), ...(await measureMessaging(browser))])
} finally {
  await browser.close()
  await server.close()
}
