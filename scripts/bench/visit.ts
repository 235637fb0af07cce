import type { Locator, Page } from '@playwright/test'
import type { DemoServer } from '../../demo-server/server.ts'
import { installMarks, longestTaskScrolling, sinceAnswer, trafficUntilShown } from './inPage.ts'
import { BUDGETS, median, type Measure } from './measure.ts'

export const ROWS = 'main .ant-table-row'
export const HOME = '[data-page="/dashboard"] .workbench'

type Step = () => Promise<unknown>
type Row = Record<string, unknown>

/** `count` copies of the rows, each with an id of its own. */
export function repeat<T extends object>(
  rows: T[],
  count: number,
  vary?: (index: number) => Partial<T>,
): T[] {
  if (!rows.length) throw new Error('There is no row to repeat.')
  return Array.from({ length: count }, (_, index) => ({
    ...rows[index % rows.length]!,
    id: 1_000_000 + index,
    ...vary?.(index),
  }))
}

/** One run of a case, with a browser context and a demo server of its own. What it measures is printed. */
export class Visit {
  readonly measures: Measure[] = []

  constructor(
    readonly page: Page,
    readonly server: DemoServer,
  ) {}

  record(name: string, value: number, unit: string, budget: number): void {
    this.measures.push({ name, value, unit, budget })
  }

  /** Changes the data that the demo server answers at a path below `/api`. */
  async answer<Data>(path: string, change: (data: Data) => unknown): Promise<void> {
    await this.page.route(
      ({ pathname }) => pathname === `/api${path}`,
      async (route) => {
        const envelope = await (await route.fetch()).json()
        await route.fulfill({ json: { ...envelope, data: change(envelope.data) } })
      },
    )
  }

  /** Makes a list, paged or not, answer with so many rows. */
  answerRows(path: string, count: number, vary?: (index: number) => Row): Promise<void> {
    return this.answer<Row[] | { records: Row[] }>(path, (data) =>
      Array.isArray(data)
        ? repeat(data, count, vary)
        : { ...data, records: repeat(data.records, count, vary), total: count, size: count },
    )
  }

  /** Opens the client at an address, once per run, and tells what it took until the selector showed. */
  async open(address = '/dashboard', shows = address === '/dashboard' ? HOME : ROWS) {
    await this.page.addInitScript(installMarks, shows)
    await this.page.goto(address, { waitUntil: 'commit' })
    await this.page.evaluate(() => marks.shownAt)
    await this.page.waitForLoadState('networkidle')
    return this.page.evaluate(trafficUntilShown)
  }

  /** Clicks the link to a page, in the menu or on the home page. */
  async follow(path: string): Promise<void> {
    await this.page.locator(`a[href="${path}"]:visible`).first().click()
  }

  /** From the step's last click or key until the selector, which mustn't show before, has been drawn. */
  async untilShown(name: string, step: Step, shows: string, budget = BUDGETS.document): Promise<void> {
    await this.page.evaluate((selector) => marks.waitFor(selector), shows)
    await step()
    const ms = await this.page.evaluate(async () => (await marks.shownAt) - marks.inputAt)
    if (ms < 0) throw new Error(`${shows} showed before the click.`)
    this.record(name, ms, 'ms', budget)
  }

  /** From the answer at a path below `/api`, which the step asks for, until its first rows have been drawn. */
  async untilRows(step: Step, path: string, shows = ROWS): Promise<void> {
    await this.page.evaluate((selector) => marks.waitFor(selector), shows)
    await step()
    const ms = await this.page.evaluate(sinceAnswer, `/api${path}`)
    this.record('answer to first rows', ms, 'ms', BUDGETS.firstRows)
  }

  /** The same for a page that is opened from the home page. */
  async firstRows(address: string, path: string, shows?: string): Promise<void> {
    await this.open()
    const go = (to: string) => {
      history.pushState(null, '', to)
      dispatchEvent(new PopStateEvent('popstate'))
    }
    await this.untilRows(() => this.page.evaluate(go, address), path, shows)
  }

  async scroll(inside: Locator = this.page.locator(ROWS)): Promise<void> {
    // Once in a session, 1.5 s after the first click, the page waits for the sound device (useNotifier.ts).
    await this.page.waitForTimeout(2000)
    const ms = await inside.first().evaluate(longestTaskScrolling)
    this.record('longest task while scrolling', ms, 'ms', BUDGETS.scrollTask)
  }

  /** A click or key until it is drawn: the median of several. */
  async input(name: string, step: (round: number) => Promise<unknown>, rounds = 7): Promise<void> {
    const times: number[] = []
    for (let round = 0; round < rounds; round += 1) {
      await step(round)
      times.push(await this.page.evaluate(async () => (await marks.drawnAt) - marks.inputAt))
    }
    this.record(name, median(times), 'ms', BUDGETS.input)
  }

  async keystroke(field: Locator, text = '12345'): Promise<void> {
    await field.clear()
    await this.input('keystroke', (round) => this.page.keyboard.press(text[round]!), text.length)
  }

  /**
   * The heap after many rounds against that after ten, in a case with `heap: true`. Garbage goes after every round. Else
   * the engine's weak tables grow by a megabyte to hold it, sooner or later as the collector pleases, and stay that large.
   */
  async heap(step: (round: number) => Promise<unknown>, rounds = 100): Promise<void> {
    const cdp = await this.page.context().newCDPSession(this.page)
    const sizeAfter = async (from: number, to: number) => {
      for (let round = from; round < to; round += 1) {
        await step(round)
        await cdp.send('HeapProfiler.collectGarbage')
      }
      await this.page.waitForTimeout(2500)
      for (let i = 0; i < 3; i += 1) await cdp.send('HeapProfiler.collectGarbage')
      return (await cdp.send('Runtime.getHeapUsage')).usedSize / 2 ** 20
    }
    const early = await sizeAfter(0, 10)
    this.record(`heap after ${rounds} rounds`, await sizeAfter(10, rounds), 'MB', early * 1.02)
  }
}

export interface Case {
  name: string
  run: (visit: Visit) => Promise<unknown>
  /** The account that is signed in, `admin` by itself; null for nobody. */
  user?: string | null
  locale?: 'zh-CN' | 'en-US'
  phone?: boolean
  /** For a case that takes medians itself. */
  runs?: number
  /** Runs once, without compiled machine code, whose growth is the engine's own business and would hide a leak. */
  heap?: boolean
}
