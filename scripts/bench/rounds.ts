import type { Page, Request, Route } from '@playwright/test'
import { lookOf, rest } from './inRounds.ts'

/** What was asked for in one round. */
export type Round = string[]

/**
 * Holds the server's answers and lets out together all that are awaited. The number of such rounds until the screen has
 * settled is how many answers somebody waits for one after another, on any machine and any line.
 */
export class Rounds {
  private held: Route[] = []
  /** Files, and answers that were let out. */
  private readonly underWay = new Set<Request>()
  private asked = 0

  private constructor(private readonly page: Page) {}

  static async begin(page: Page): Promise<Rounds> {
    const rounds = new Rounds(page)
    page.on('request', (request) => {
      rounds.asked += 1
      if (request.resourceType() !== 'eventsource' && !isAnswer(request.url())) rounds.underWay.add(request)
    })
    const end = (request: Request) => void rounds.underWay.delete(request)
    page.on('requestfinished', end).on('requestfailed', end)
    await page.route(
      (url) => isAnswer(url.href),
      (route) => void rounds.held.push(route),
    )
    return rounds
  }

  /**
   * The rounds from a step until the screen shows all that it has to, or until what the selector finds is gone. Answers that
   * change nothing there aren't waited for.
   */
  async until(step: () => Promise<unknown>, gone?: string): Promise<Round[]> {
    // What the step before has asked for without waiting for it.
    while (this.held.length) {
      await this.letOut()
      await this.rest()
    }
    const state = { isOver: false }
    const done = step().finally(() => (state.isOver = true))
    done.catch(() => undefined)
    const rounds: Round[] = []
    let counted = 0
    let look = await this.rest()
    while (this.held.length || !state.isOver) {
      if (this.held.length) rounds.push(await this.letOut())
      const next = await this.rest()
      if (next !== look) counted = rounds.length
      look = next
      if (gone && state.isOver && !(await this.page.locator(gone).count())) break
    }
    await done
    return rounds.slice(0, counted)
  }

  private async letOut(): Promise<Round> {
    const routes = this.held
    this.held = []
    await Promise.all(
      routes.map(async (route) => {
        const request = route.request()
        this.underWay.add(request)
        // The page may have given it up.
        await route.continue().catch(() => this.underWay.delete(request))
      }),
    )
    return routes.map((route) => nameOf(route.request()))
  }

  /** Waits until everything has come that isn't held, and the page has done with it. */
  private async rest(): Promise<string> {
    let before: number
    do {
      before = this.asked
      // A page that is just being left can't tell.
      await this.page.evaluate(rest).catch(() => this.page.waitForLoadState('domcontentloaded'))
    } while (this.underWay.size || before !== this.asked)
    return this.page.evaluate(lookOf)
  }
}

/** Whether there are new messages is asked from time to time, and belongs to no step. */
function isAnswer(url: string): boolean {
  const { pathname, searchParams } = new URL(url)
  return pathname.startsWith('/api/') && !(pathname === '/api/system/message' && searchParams.has('unread'))
}

function nameOf(request: Request): string {
  const { pathname } = new URL(request.url())
  return `${request.method()} ${pathname.slice('/api'.length)}`
}
