import type { Locator, Page, Request } from '@playwright/test'
import type { Database } from '../../demo-server/state.ts'
import { addressOfRoute, drawnRoute, follow, rest } from './inBrowser.ts'
import type { PageEntry } from './pages.ts'

const PATIENCE = 30_000

/** Brings pages to the screen and knows when they have come to rest. */
export class Guide {
  private readonly underWay = new Set<Request>()
  private requestCount = 0

  constructor(
    readonly page: Page,
    /** The lightest page that the account can see, on which the client starts. */
    private readonly start: string,
  ) {
    page.on('domcontentloaded', () => this.underWay.clear())
    page.on('request', (request) => {
      if (request.resourceType() === 'eventsource' || !request.url().startsWith('http')) return
      this.underWay.add(request)
      this.requestCount += 1
    })
    page.on('requestfailed', (request) => this.underWay.delete(request))
    page.on('requestfinished', (request) => this.underWay.delete(request))
  }

  get content(): Locator {
    return this.page.locator('#app, main').filter({ visible: true }).last()
  }

  /** Only the running client knows the addresses of the menus. */
  async addressOf({ file, route, prepare }: PageEntry, db: Database): Promise<string> {
    if (prepare) return prepare(db)
    const routeAddress = () => this.page.evaluate(addressOfRoute, route).catch(() => undefined)
    if (!(await routeAddress())) await this.load(this.start)
    const address = await routeAddress()
    if (!address) throw new Error('the client has no route for it')
    if (address.includes(':'))
      throw new Error(`its address needs a value: give '${file}' one under \`addresses\` of its demo module`)
    return address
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
      const before = this.underWay.size ? -1 : this.requestCount
      const isLoading = await this.page.evaluate(rest)
      if (!isLoading && before === this.requestCount) return
    }
    const waiting = [...this.underWay].map((request) => request.url()).join(', ')
    throw new Error(`it never comes to rest: ${waiting || 'it goes on loading'}`)
  }
}
