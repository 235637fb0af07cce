/*
 * Leads a browser through the pages of the app for one tour and gathers what goes wrong as lines
 * of text. `walk` opens a page through the guide, inspects it, and on a thorough walk goes on to
 * its forms and tabs, inspecting after each step. Browser events, failed answers and the checks
 * all end in `note`, which labels them with the current file, address and step. These fields
 * therefore have to be set before anything that can fail, and one walker can't walk two pages at
 * once.
 */
import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { join } from 'node:path'
import type { Locator, Page, Request } from '@playwright/test'
import type { DemoServer } from '../../demo-server/server.ts'
import { selection } from '../../scripts/selection.ts'
import { exportFaults } from './exportFaults.ts'
import { Guide } from './guide.ts'
import { accessibilityFaults, openers, openSelects, screenFaults } from './inBrowser.ts'
import { textModules, type PageEntry } from './pages.ts'
import { tableFaults } from './tableFaults.ts'

export interface Tour {
  /** Also in the names of its screenshots. */
  name: string
  /** Without one, nobody is signed in. */
  username?: string
  locale: 'zh-CN' | 'en-US'
  /** Of the window; up to 767 px it is a phone's. */
  width: number
  /** What axe-core looks at: each page, or its tabs, forms and details as well. */
  axe?: 'pages' | 'steps'
  /** It is about rights: selects are opened, too, and how tables look is left to the others. */
  rights?: boolean
  /** Its server is older or newer than the client. */
  otherRelease?: boolean
}

const AXE = readFileSync(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8')
/**
 * The kinds of surfaces that can lie over a page: sub-pages, open drawers and dialogs.
 */
const LAYERS = '.sub-page, .ant-drawer-open .ant-drawer-content-wrapper, .ant-modal'
/**
 * Bounds the loop over tabs, which would otherwise not end on a page that keeps bringing new
 * names.
 */
const MAX_TABS = 12

/** Opens pages with their tabs, forms and details, saves nothing, and notes what is wrong. */
export class Walker {
  /** Each cause of a page once, with the step that first showed it. */
  readonly faults: string[] = []
  /**
   * Keys of file and cause without the step, so that a fault seen on the page isn't told again for
   * each of its tabs and forms.
   */
  private readonly noted = new Set<string>()
  private readonly guide: Guide
  private file = ''
  private address = ''
  private step = ''
  private shotCount = 0
  /**
   * Turns true with the first accessibility check and stays so for all later pages of this walker.
   */
  private isFrameChecked = false

  constructor(
    private readonly page: Page,
    private readonly server: DemoServer,
    private readonly tour: Tour,
  ) {
    // Drops the server's address and all but three lines, which also keeps the causes short enough
    // to compare.
    const brief = (text: string) => text.replaceAll(server.url, '').split('\n').slice(0, 3).join('\n  ')
    page.on('pageerror', (error) => this.note(`uncaught ${brief(error.stack ?? String(error))}`))
    page.on('console', (message) => {
      // The browser logs these for bad answers, which the guide's callback below reports with more
      // detail.
      const isAboutRequest = message.text().startsWith('Failed to load resource')
      if (message.type() === 'error' && !isAboutRequest) this.note(`console error: ${brief(message.text())}`)
      if (message.text().startsWith('No text for')) this.note(message.text())
    })
    page.on('requestfailed', (request) => {
      const reason = request.failure()?.errorText
      // Requests are aborted in the normal course of things when a page is left while they are
      // still running.
      if (reason !== 'net::ERR_ABORTED')
        this.note(`${request.method()} ${brief(request.url())} failed: ${reason}`)
    })
    this.guide = new Guide(page, tour.username ? '/nowhere' : '/login', async (request) => {
      // The answer is gone when its page has been left.
      const fault = await faultOfAnswer(request).catch(() => undefined)
      if (fault) this.note(`${request.method()} ${brief(request.url())} ${fault}`)
    })
  }

  async walk(entry: PageEntry, isThorough: boolean): Promise<void> {
    this.file = entry.file
    // Emptied first, or a page that fails to open would be reported with the address of the one
    // before.
    this.address = ''
    this.step = 'opening'
    this.shotCount = 0
    try {
      this.address = await this.guide.open(entry, this.server.db)
      await this.inspect('page')
      if (!isThorough) return
      if (this.tour.axe === 'steps') await this.checkExport()
      // Shared by the page and all its tabs, so that a form which can be reached from several of
      // them is opened once.
      const opened = new Set<string>()
      await this.openForms('', opened)
      await this.eachTab(this.content, '', (step) => this.openForms(`${step} › `, opened))
    } catch (error) {
      // A step that throws ends this page but not the tour: it becomes a fault like any other.
      // What the demo server couldn't handle is noted with it, and the blank page keeps leftovers
      // out of the next walk.
      this.note((error as Error).message.split('\n')[0]!)
      this.noteServerGaps()
      await this.page.goto('about:blank')
    }
  }

  renewRights(change: () => void): Promise<void> {
    return this.guide.renewRights(change)
  }

  private get content(): Locator {
    return this.guide.content
  }

  /**
   * The last match in the document is taken for the topmost. The locator is resolved anew at each
   * use, so after closing a drawer it means whatever lies below.
   */
  private get layer(): Locator {
    return this.page.locator(LAYERS).filter({ visible: true }).last()
  }

  private note(cause: string): void {
    if (this.noted.has(this.file + cause)) return
    this.noted.add(this.file + cause)
    this.faults.push(`${this.file} (${this.address}) › ${this.step}: ${cause}`)
  }

  private noteServerGaps(): void {
    // Splicing empties the server's list, so a gap is told under the step in which it came up and
    // not again later.
    for (const gap of this.server.unhandled.splice(0))
      this.note(`demo server: ${gap.split('\n').slice(0, 3).join('\n  ')}`)
  }

  private async inspect(step: string): Promise<void> {
    const { name, axe, width, rights } = this.tour
    // Set before waiting, so that errors which arrive meanwhile are put down to this step.
    this.step = step
    await this.guide.settle()
    this.noteServerGaps()
    const isPhone = width < 768
    for (const fault of await this.page.evaluate(screenFaults, { textModules, isPhone })) this.note(fault)
    // With something open over the page, the tables and accessibility of that layer are looked at,
    // not those of the page beneath.
    const top = (await this.layer.count()) ? this.layer : this.content
    for (const { column, cause, text } of rights ? [] : await this.lastingTableFaults(top))
      this.note(`${column} ${cause}: ${text}`)
    if (axe === 'steps' || (axe && step === 'page')) await this.checkAccessibility(top)
    if (!selection.shots) return
    // The running number keeps the names of two steps apart when they differ in punctuation alone,
    // as each run of other characters becomes one hyphen.
    this.shotCount += 1
    const words = `${this.file.replace(/\/index$/, '')} ${name} ${this.shotCount} ${step}`
    await this.page.screenshot({ path: join(selection.shots, `${words.replace(/[^\p{L}\d]+/gu, '-')}.png`) })
  }

  /** Columns take their last widths a moment after the rows have come. */
  private async lastingTableFaults(top: Locator) {
    // A part without faults is measured once and costs no wait. With faults, the second
    // measurement is the one that counts.
    if (!(await top.evaluate(tableFaults)).length) return []
    await this.page.waitForTimeout(500)
    return top.evaluate(tableFaults)
  }

  private async checkAccessibility(top: Locator): Promise<void> {
    // A full load of a page drops the script, so its presence is asked for each time.
    if (!(await this.page.evaluate(() => 'axe' in window))) await this.page.evaluate(AXE)
    // The first check covers the whole document with its frame of menus and header; later ones are
    // limited to the part that changed.
    const part = this.isFrameChecked ? top : this.page.locator('html')
    this.isFrameChecked = true
    for (const fault of await part.evaluate(accessibilityFaults)) this.note(fault)
  }

  private async checkExport(): Promise<void> {
    this.step = 'export'
    for (const fault of await exportFaults(this.content)) this.note(fault)
  }

  private async eachTab(
    part: Locator,
    prefix: string,
    then?: (step: string) => Promise<void>,
  ): Promise<void> {
    const tabs = part.locator('[role=tab]:not([aria-disabled=true])').filter({ visible: true })
    // The tab that is selected at the start has been inspected along with its page or form
    // already.
    const seen = new Set(await tabs.and(part.locator('[aria-selected=true]')).allInnerTexts())
    for (let count = 0; count < MAX_TABS; count += 1) {
      // Read anew in each round, because inspecting a tab can redraw the list and shift positions.
      // Tabs are told apart by their names, so of two with the same name just one is opened.
      const names = await tabs.allInnerTexts()
      const index = names.findIndex((name) => !seen.has(name))
      if (index < 0) return
      seen.add(names[index]!)
      const step = (this.step = `${prefix}tab ${names[index]!.replace(/\s+/g, ' ').trim()}`)
      // A dispatched event reaches the tab even when something lies over it or it is out of view.
      await tabs.nth(index).dispatchEvent('click')
      await this.inspect(step)
      await then?.(step)
    }
  }

  private async openForms(prefix: string, opened: Set<string>): Promise<void> {
    // Without a step, the function lists what can be opened; with one, further down, it opens it.
    const steps = await this.content.evaluate(openers, undefined)
    const hasCreated = steps[0]?.step === 'create'
    for (const { step, identity } of steps) {
      if (opened.has(identity)) continue
      // It is the form that has been opened for a new record.
      if (this.tour.rights && step === 'edit' && hasCreated) continue
      opened.add(identity)
      // Remembered before opening, since a form may change the address and the next one has to
      // start from the same place.
      const { pathname, search } = new URL(this.page.url())
      this.step = prefix + step
      await this.content.evaluate(openers, step)
      await this.inspect(prefix + step)
      if (this.tour.rights && step !== 'detail') await this.openSelects()
      // No follow-up is passed here, so forms within forms stay closed.
      if (await this.layer.count()) await this.eachTab(this.layer, `${prefix}${step} › `)
      this.step = `${prefix}${step} › closing`
      await this.returnTo(pathname + search)
    }
  }

  private async openSelects(): Promise<void> {
    if (!(await this.layer.count())) return
    await this.layer.evaluate(openSelects)
    await this.guide.settle()
  }

  private async returnTo(address: string): Promise<void> {
    const close = this.layer.locator('.back-btn, .ant-drawer-close, .ant-modal-close').first()
    if (await close.count()) await close.dispatchEvent('click')
    else await this.page.keyboard.press('Escape')
    await this.guide.settle()
    // A layer that survives closing is got rid of by loading the page. If it has gone but the
    // address differs, the guide goes back to the old one.
    if (await this.layer.count()) await this.guide.load(address)
    else if (!this.page.url().endsWith(address)) {
      await this.guide.goTo(address)
      await this.guide.drawn()
      await this.guide.settle()
    }
  }
}

async function faultOfAnswer(request: Request): Promise<string | undefined> {
  // A request without an answer makes this throw later on, which the caller catches.
  const response = (await request.response())!
  // JSON from the API carries its own code in the body, and that decides instead of the HTTP
  // status: a code of 403 is a fault even with status 200. Other answers are judged by their
  // status.
  const isEnvelope = request.url().includes('/api/') && response.headers()['content-type']?.includes('json')
  if (!isEnvelope) return response.status() >= 400 ? `answered status ${response.status()}` : undefined
  const { code, msg } = (await response.json()) as { code?: number; msg?: string }
  return code === 200 ? undefined : `answered code ${code}: ${msg}`
}
