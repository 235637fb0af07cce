/*
 * Walks one page at a time: opens it through a `Guide`, hands it to the subclass's `tryPart`, then
 * does the same for its tabs one after another. The file, step and tab in hand are kept in fields,
 * so that `note` can say where a fault arose and `load` can choose the right tab again. A failure
 * ends the walk of that page only and is added to `faults`, which gathers over all walks of one
 * explorer.
 */
import type { Locator, Page } from '@playwright/test'
import type { DemoServer } from '../../demo-server/server.ts'
import { Guide } from './guide.ts'
import type { PageEntry } from './pages.ts'

const LAYERS = '.sub-page, .ant-drawer-open .ant-drawer-content-wrapper, .ant-modal'
/** A switch between two views has forms behind it, too. */
const TABS = '[role=tab]:not([aria-disabled=true]), .ant-radio-button-wrapper:not(form *)'
const CHOSEN = '[aria-selected=true], .ant-radio-button-wrapper-checked'
/**
 * Choosing a tab may bring up others that were not there before, so the search for new ones ends
 * after 12 rounds at the latest.
 */
const MAX_TABS = 12

/** Tries what the buttons of a page and its tabs open, and finds back each time. */
export abstract class Explorer {
  readonly faults: string[] = []
  protected readonly guide: Guide
  protected file = ''
  protected step = ''
  private tab = ''

  constructor(
    protected readonly page: Page,
    protected readonly server: DemoServer,
  ) {
    this.guide = new Guide(page, '/nowhere')
  }

  async walk(entry: PageEntry): Promise<void> {
    this.file = entry.file
    this.step = 'opening'
    this.tab = ''
    try {
      await this.guide.open(entry, this.server.db)
      await this.guide.settle()
      const opened = new Set<string>()
      await this.tryPart('', opened)
      await this.eachTab((step) => this.tryPart(`${step} › `, opened))
    } catch (error) {
      this.note((error as Error).message.split('\n')[0]!)
      // Leaves behind whatever dialog or half-done step made the walk fail. No client runs on the
      // blank page, so the next entry loads it anew.
      await this.page.goto('about:blank')
    }
  }

  /** The page itself at depth 0, or what lies on it; `opened` has the buttons that were tried. */
  protected abstract tryPart(prefix: string, opened: Set<string>, depth?: number): Promise<void>

  protected note(cause: string): void {
    this.faults.push(`${this.file} › ${this.step}: ${cause}`)
  }

  protected get layers(): Locator {
    return this.page.locator(LAYERS).filter({ visible: true })
  }

  protected async returnTo(address: string, depth: number): Promise<void> {
    for (let count = 0; count < 3 && (await this.layers.count()) > depth; count += 1) {
      const close = this.layers.last().locator('.back-btn, .ant-drawer-close, .ant-modal-close').first()
      if (await close.count()) await close.dispatchEvent('click')
      else await this.page.keyboard.press('Escape')
      await this.guide.settle()
    }
    // Closing layers can't mend a page that was left or a layer that closed too many, so these
    // cases load the address again.
    if ((await this.layers.count()) !== depth || this.page.url() !== address) await this.load(address)
  }

  protected async load(address: string): Promise<void> {
    await this.guide.load(address)
    if (!this.tab) return
    await this.guide.content.locator(TABS).filter({ hasText: this.tab }).first().dispatchEvent('click')
    await this.guide.settle()
  }

  private async eachTab(then: (step: string) => Promise<void>): Promise<void> {
    const tabs = this.guide.content.locator(TABS).filter({ visible: true })
    // The chosen tabs were tried with the page itself. With A chosen among A, B and C, the rounds
    // take B and C, and the third finds nothing new.
    const seen = new Set(await tabs.and(this.page.locator(CHOSEN)).allInnerTexts())
    for (let count = 0; count < MAX_TABS; count += 1) {
      const names = await tabs.allInnerTexts()
      const index = names.findIndex((name) => !seen.has(name))
      if (index < 0) return
      this.tab = names[index]!
      seen.add(this.tab)
      this.step = `tab ${this.tab.replace(/\s+/g, ' ').trim()}`
      await tabs.nth(index).dispatchEvent('click')
      await this.guide.settle()
      await then(this.step)
    }
  }
}
