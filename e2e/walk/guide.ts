import type { Locator, Page, Request } from '@playwright/test'
import type { Database } from '../../demo-server/state.ts'
import { addressOfRoute, drawnRoute, follow, renewRights, rest } from './inBrowser.ts'
import type { PageEntry } from './pages.ts'

const PATIENCE = 60_000
/** The browser may never tell that a file fetched ahead has come. */
const PATIENCE_WITH_FILES = 10_000

/** Brings pages to the screen and knows when they have come to rest. */
export class Guide {
  /** With the time when they began. */
  private readonly underWay = new Map<Request, number>()
  private requestCount = 0

  constructor(
    readonly page: Page,
    /** The client's lightest page: it starts there, since only the running client knows the addresses. */
    private readonly start: string,
    /** Hears of every answer before the page counts as come to rest. */
    private readonly onAnswer?: (request: Request) => Promise<void>,
  ) {
    page.on('dialog', (dialog) => void dialog.accept())
    page.on('domcontentloaded', () => this.underWay.clear())
    page.on('request', (request) => {
      if (request.resourceType() === 'eventsource' || !request.url().startsWith('http')) return
      this.underWay.set(request, Date.now())
      this.requestCount += 1
    })
    page.on('requestfailed', (request) => this.underWay.delete(request))
    page.on('requestfinished', async (request) => {
      await this.onAnswer?.(request)
      this.underWay.delete(request)
    })
  }

  get content(): Locator {
    return this.page.locator('#app, main').filter({ visible: true }).last()
  }

  /** Opens a page of the menus or routes and returns its address. */
  async open({ file, route, prepare }: PageEntry, db: Database): Promise<string> {
    const address = prepare?.(db) ?? (await this.addressOf(file, route))
    if (prepare) await this.load(address)
    else await this.goTo(address)
    if ((await this.drawn()) !== route) throw new Error(`it leads to ${this.page.url()}`)
    return address
  }

  private async addressOf(file: string, route: string): Promise<string> {
    const routeAddress = () => this.page.evaluate(addressOfRoute, route).catch(() => undefined)
    if (!(await routeAddress())) await this.load(this.start)
    const address = await routeAddress()
    if (!address) throw new Error('the client has no route for it')
    if (address.includes(':'))
      throw new Error(`its address needs a value: give '${file}' one under \`addresses\` of its demo module`)
    return address
  }

  /** Has the client take over the rights that its user has after the change. */
  async renewRights(change: () => void): Promise<void> {
    // The page is left before, since it may ask for more a moment later.
    await this.page.evaluate(renewRights).catch(() => undefined)
    change()
    // Where no client runs yet, it begins with them.
    await this.page.evaluate(renewRights).catch(() => undefined)
  }

  async load(address: string): Promise<void> {
    await this.page.goto(address)
    await this.drawn()
    await this.settle()
  }

  async goTo(address: string): Promise<void> {
    if (!(await this.page.evaluate(follow, address))) await this.load(address)
  }

  async drawn(): Promise<string | false> {
    const route = await this.page.waitForFunction(drawnRoute, null, { timeout: PATIENCE }).catch(() => {
      throw new Error('the page is never drawn')
    })
    return route.jsonValue()
  }

  async settle(): Promise<void> {
    const deadline = Date.now() + PATIENCE
    while (Date.now() < deadline) {
      const before = this.awaited().length ? -1 : this.requestCount
      const isLoading = await this.page.evaluate(rest)
      if (!isLoading && before === this.requestCount) return
    }
    throw new Error(`it never comes to rest: ${this.awaited().join(', ') || 'it goes on loading'}`)
  }

  private awaited(): string[] {
    return [...this.underWay]
      .map(([request, began]) => ({ url: request.url(), age: Date.now() - began }))
      .filter(({ url, age }) => !url.includes('/assets/') || age < PATIENCE_WITH_FILES)
      .map(({ url }) => url)
  }
}
