import type { Locator, Page } from '@playwright/test'
import type { DemoServer } from '../../demo-server/server.ts'
import { Explorer } from './explorer.ts'
import type { PageEntry } from './pages.ts'

/** Whoever may read data may have it examined, too, and so ends what they have begun. */
const OWN_TASKS = 'ai/cleanse/index'

const pathOf = (url: string) => new URL(url).pathname

/** Presses the buttons that are left to somebody who may only look: each must show something, and nothing else. */
export class Onlooker extends Explorer {
  private entry?: PageEntry
  /** What stands in many details and only shows something, such as a print preview, is pressed in the first one. */
  private readonly harmless = new Set<string>()
  /** The pages with buttons that lead to another one. */
  readonly leading = new Set<PageEntry>()

  constructor(page: Page, server: DemoServer) {
    super(page, server)
    page.on('popup', (popup) => void popup.close())
    page.on('filechooser', () => this.note('it asks for a file'))
    page.on('response', (response) => {
      if (response.status() !== 403) return
      this.note(`${response.request().method()} ${pathOf(response.url())} is refused`)
    })
  }

  override async walk(entry: PageEntry): Promise<void> {
    this.entry = entry
    await super.walk(entry)
  }

  /** After a change of the user's rights. */
  renewRights(change: () => void): Promise<void> {
    return this.guide.renewRights(change)
  }

  protected async tryPart(prefix: string, opened: Set<string>, depth = 0): Promise<void> {
    const address = this.page.url()
    const part = () => (depth ? this.layers.last() : this.guide.content)
    if (depth) await this.openTabs(part())
    const offers = this.file === OWN_TASKS ? [] : await part().evaluate(changesOffered)
    for (const offer of offers) this.note(`it offers "${offer}"`)
    if (depth === 2) return
    const pressed = depth ? this.harmless : opened
    for (const name of await part().evaluate(looks, undefined)) {
      if (pressed.has(name)) continue
      this.step = prefix + name
      const faultCount = this.faults.length
      await part().evaluate(looks, name)
      await this.guide.settle()
      const hasLeft = pathOf(this.page.url()) !== pathOf(address)
      if (hasLeft) this.leading.add(this.entry!)
      if (await this.page.locator('.ant-result-404').count())
        this.note(`it leads to a page that this user doesn't have`)
      if (!hasLeft && (await this.layers.count()) > depth)
        await this.tryPart(`${this.step} › `, opened, depth + 1)
      if (!depth || (!hasLeft && this.faults.length === faultCount)) pressed.add(name)
      await this.returnTo(address, depth)
      // A dialog has no address by which it could be opened anew.
      if ((await this.layers.count()) < depth) return
    }
  }

  private async openTabs(part: Locator): Promise<void> {
    const tabs = part.locator('[role=tab][aria-selected=false]:not([aria-disabled=true])')
    if (!(await tabs.count())) return
    await tabs.evaluateAll(async (all) => {
      for (const tab of all) {
        ;(tab as HTMLElement).click()
        await new Promise(requestAnimationFrame)
      }
    })
    await this.guide.settle()
  }
}

// These functions run inside the page, so each stands alone.

/** The buttons of this part by name, with one for each column and each kind of entry; the one called `press` is pressed. */
function looks(part: Element, press?: string): string[] {
  const elsewhere =
    '[inert], form, .filter-bar, .ant-pagination, .ant-tabs-nav, .ant-select, .ant-picker, .table-toolbar-end'
  const useless = ':disabled, .more-actions, .back-btn, .ant-drawer-close, .ant-modal-close'
  const found = new Map<string, HTMLElement>()
  for (const button of part.querySelectorAll<HTMLElement>('button, [role=switch]')) {
    // A row's hidden buttons stand in its menu, which presses them. Tabs that were opened keep theirs.
    const isShown =
      button.checkVisibility() || button.matches('.row-actions > [data-spare], [role=tabpanel] *')
    if (!isShown || button.matches(useless) || button.closest(elsewhere)) continue
    const text = button.innerText.replace(/\s/g, '') || button.ariaLabel || ''
    const cell = button.closest('td')
    const isEntry = !button.matches('.ant-btn, .text-button, [role=switch]')
    // What a document's detail offers depends on how far it is.
    const isFirst = button.matches('.row-actions > :first-child')
    const tags = isFirst ? button.closest('.ant-table-row')?.querySelectorAll('.ant-tag') : undefined
    const status = tags?.[tags.length - 1]
    const name = button.closest('.row-actions')
      ? `${text} ${status?.textContent ?? ''}`
      : cell
        ? `column ${cell.cellIndex}`
        : isEntry
          ? `entry ${button.className}`
          : text
    if (name && !found.has(name)) found.set(name, button)
  }
  if (press) found.get(press)?.click()
  return [...found.keys()]
}

/** What would change something here: a question's answer, or what sends a form. */
function changesOffered(part: Element): string[] {
  const shown = (selector: string) =>
    [...part.querySelectorAll<HTMLElement>(selector)].filter(
      (element) => element.checkVisibility() && !element.closest('[inert]'),
    )
  const isQuestion = part.querySelector('.ant-modal-confirm-btns')
  // Everybody may write to a colleague.
  const isForm =
    !part.matches('main, #app, :has(.contact-colleagues)') && shown('input:enabled, textarea:enabled').length
  const offers = shown('button.ant-btn-primary, .ant-btn-dangerous').filter((button) => {
    const text = button.innerText.replace(/\s/g, '')
    if (/^(?:搜索|查询|打印)$/.test(text)) return false
    const isSave = text.startsWith('保存') && button.matches(':enabled')
    return isQuestion || isForm || isSave || button.matches('.ant-btn-dangerous')
  })
  return [...new Set(offers.map((button) => button.innerText.replace(/\s/g, '')))]
}
