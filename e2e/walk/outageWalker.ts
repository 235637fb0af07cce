/*
 * Opens pages while their API reads are answered with failures, and gathers in one list what they
 * then say wrongly. The start method has to finish before the first walk, because it registers the
 * route handler and learns which requests belong to the frame. A walk goes from status 500 to
 * answers of null and on to proper answers, pressing the retries that the page offers. The route
 * handler keeps the set of paths that the page still lacks, and the inspections hold the page's
 * text against that set.
 */
import type { Page, Route } from '@playwright/test'
import { chat } from '../../demo-server/modules/system/chat.ts'
import type { DemoServer } from '../../demo-server/server.ts'
import { answerWithMarkup, plantMarkup } from '../markup.ts'
import { Guide } from './guide.ts'
import { retryAll, statementOf } from './outage.ts'
import type { PageEntry } from './pages.ts'

/**
 * A key picks the answer and also names the step in a fault. The second answer succeeds by status
 * and code, and yet brings no data.
 */
const OUTAGES = {
  'status 500': { status: 500, json: { code: 500, msg: '服务器出错' } },
  'data: null': { status: 200, json: { code: 200, data: null } },
}
type Outage = keyof typeof OUTAGES

/** Without these a page lacks a name or an option, which the next refresh brings. */
const SIDE_REQUESTS =
  /\/dict\/data\/|\/options$|\/custom-field$|\/biz-rule\/values$|\/ai\/config\/status$|\/price-level$|\/fin\/currency$|\/chat\/contacts$/

/** Where an answer of null is true, and what it says. */
const TRUE_NULLS: [RegExp, string][] = [
  [/^\/api\/system\/print-template$/, 'every template is as delivered'],
  [/^\/api\/fin\/commission\/\d+$/, 'the month has no sheet yet'],
  [/^\/api\/pm\/accounting\/\d+$/, 'the project has no figures yet'],
]

const MAX_RETRIES = 4
const MAX_TABS = 8

/**
 * Opens pages while the server fails, and sees what they say and whether a retry brings everything back. What comes back
 * has markup in every name and remark, which must stay text.
 */
export class OutageWalker {
  readonly faults: string[] = []
  private readonly guide: Guide
  /** What the frame asks for by itself; it is always answered. */
  private readonly askedByFrame = new Set<string>()
  private isStarting = true
  private outage: Outage | undefined
  /** What the page still lacks. */
  private readonly lacking = new Set<string>()
  private file = ''
  private step = ''

  constructor(
    private readonly page: Page,
    private readonly server: DemoServer,
  ) {
    this.guide = new Guide(page, '/nowhere')
    page.on('pageerror', ({ stack }) => this.noteError(`uncaught ${stack}`))
    page.on('console', (message) => {
      if (message.type() === 'error') this.noteError(`console error: ${message.text()}`)
    })
  }

  async start(): Promise<void> {
    plantMarkup(this.server.db(chat).state)
    await answerWithMarkup(this.page, (fault) => this.note(fault))
    // Playwright asks the handler registered last first, so the outage is decided here before a
    // fallback reaches any earlier one. The frame's requests are collected until the load below is
    // over.
    await this.page.route(/\/api\//, (route) => this.answer(route))
    await this.guide.load('/nowhere')
    this.isStarting = false
  }

  async walk(entry: PageEntry): Promise<void> {
    this.file = entry.file
    this.lacking.clear()
    try {
      // The outage begins before the page opens, so that its very first requests fail already. The
      // round with null needs a retry to ask again; where none shows, there is nothing new to
      // inspect.
      this.begin('status 500')
      await this.guide.open(entry, this.server.db)
      await this.inspect()
      await this.eachTab()
      this.begin('data: null')
      if (await this.retry()) await this.inspect()
      this.begin(undefined)
      let retries = 0
      while (retries < MAX_RETRIES && (await this.retry())) retries += 1
      if (retries === MAX_RETRIES) this.note('it still says that something failed')
      if (retries && this.lacking.size) this.note(`the retry leaves out ${[...this.lacking].join(', ')}`)
      await this.hoverCharts()
    } catch (error) {
      this.note((error as Error).message.split('\n')[0]!)
      await this.page.goto('about:blank')
    }
  }

  private begin(outage: Outage | undefined): void {
    this.outage = outage
    this.step = outage ?? 'recovered'
  }

  private note(cause: string): void {
    this.faults.push(`${this.file} › ${this.step}: ${cause}`)
  }

  /** Code that meets null where it expects a record may say so, as long as the page does, too. */
  private noteError(text: string): void {
    if (this.outage === 'data: null' || text.includes('Failed to load resource')) return
    this.note(text.replaceAll(this.server.url, '').split('\n').slice(0, 3).join('\n  '))
  }

  private answer(route: Route): Promise<void> {
    const request = route.request()
    const { pathname, search } = new URL(request.url())
    if (request.method() !== 'GET' || request.resourceType() === 'eventsource') return route.fallback()
    if (this.isStarting) this.askedByFrame.add(pathname + search)
    const isTrue = this.outage === 'data: null' && TRUE_NULLS.some(([path]) => path.test(pathname))
    // The frame's requests are known by path and query, but what is lacking by path alone: after
    // /api/x?page=1 has failed, an answered /api/x?page=2 takes /api/x off the list.
    if (!this.outage || isTrue || this.askedByFrame.has(pathname + search)) {
      this.lacking.delete(pathname)
      return route.fallback()
    }
    this.lacking.add(pathname)
    return route.fulfill(OUTAGES[this.outage])
  }

  private async inspect(): Promise<void> {
    await this.guide.settle()
    const { saysSo, claims } = await this.guide.content.evaluate(statementOf)
    // Side requests don't oblige the page to admit a failure, but a claim of nothing or zero is
    // noted while even one of them is lacking.
    const main = [...this.lacking].filter((path) => !SIDE_REQUESTS.test(path))
    if (main.length && !saysSo) this.note(`it doesn't say that it lacks ${main.join(', ')}`)
    if (this.lacking.size) for (const claim of claims) this.note(`it says "${claim}"`)
  }

  private async eachTab(): Promise<void> {
    const tabs = this.guide.content.locator('[role=tab]:not([aria-disabled=true])').filter({ visible: true })
    const seen = new Set(await tabs.and(this.page.locator('[aria-selected=true]')).allInnerTexts())
    for (let count = 0; count < MAX_TABS; count += 1) {
      // The names are read anew at each turn, as opening a tab may change which ones show. Tabs
      // are told apart by their text, so two of the same name count as one.
      const names = await tabs.allInnerTexts()
      const index = names.findIndex((name) => !seen.has(name))
      if (index < 0) return
      seen.add(names[index]!)
      this.step = `${this.outage}, tab ${names[index]}`
      // Cleared before the click, so that a tab is judged by its own requests and not by those of
      // the tab before.
      this.lacking.clear()
      await tabs.nth(index).dispatchEvent('click')
      await this.inspect()
    }
  }

  private async retry(): Promise<number> {
    const count = await this.guide.content.evaluate(retryAll)
    if (count) await this.guide.settle()
    return count
  }

  private async hoverCharts(): Promise<void> {
    for (const chart of await this.guide.content.locator('canvas').filter({ visible: true }).all()) {
      const box = await chart.boundingBox()
      if (!box) continue
      // Shares of the chart's width and height: a canvas that starts at 100 and is 400 wide is met
      // at 220, 300 and 300. What its code throws meanwhile reaches the listeners of the
      // constructor.
      for (const [x, y] of [
        [0.3, 0.5],
        [0.5, 0.5],
        [0.5, 0.75],
      ] as const)
        await this.page.mouse.move(box.x + box.width * x, box.y + box.height * y)
    }
  }
}
