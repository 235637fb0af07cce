import type { Page } from '@playwright/test'
import { expect } from './fixtures.ts'

/** Ends an attribute or a text, and then runs and fetches wherever it is taken for more than text. */
export const MARKUP = `"'><img src="/planted/image" onerror="planted()"><script>planted()</script>![](/planted/markdown)`

const fail = (fault: string) => expect.soft(fault).toBe('')

/** Tells when markup in a text runs or fetches; by itself the test fails. */
export async function watchMarkup(page: Page, tell: (fault: string) => void = fail): Promise<void> {
  await page.exposeFunction('planted', () => tell('markup in a text ran'))
  page.on('request', (request) => {
    if (request.url().includes('/planted/')) tell(`markup in a text fetched ${request.url()}`)
  })
}

/** Watches a page whose server answers with markup in every name and remark. */
export async function answerWithMarkup(page: Page, tell?: (fault: string) => void): Promise<void> {
  await watchMarkup(page, tell)
  await alterAnswers(page, plantMarkup)
}

/** Adds markup to every name and remark that the object holds. */
export function plantMarkup<Holder extends object>(holder: Holder, seen = new Set<object>()): Holder {
  if (seen.has(holder) || ArrayBuffer.isView(holder)) return holder
  seen.add(holder)
  const members = holder as Record<string, unknown>
  for (const [name, member] of Object.entries(members)) {
    if (typeof member === 'string') members[name] = withMarkup(member)
    else if (member && typeof member === 'object') plantMarkup(member, seen)
  }
  if (holder instanceof Map) for (const value of holder.values()) plantMarkup(value, seen)
  return holder
}

function withMarkup(text: string): string {
  // Forms, designs and forwarded messages are kept as JSON.
  if (/^\[?\{"/.test(text)) return JSON.stringify(plantMarkup(JSON.parse(text)))
  return /^[^[{]*\p{Script=Han}/u.test(text) ? text + MARKUP : text
}

/** Changes all that the page reads from the server. */
export async function alterAnswers(
  page: Page,
  alter: (envelope: { data: unknown }) => unknown,
): Promise<void> {
  await page.route(/\/api\//, async (route) => {
    const request = route.request()
    if (request.method() !== 'GET' || request.resourceType() === 'eventsource') return route.fallback()
    const response = await route.fetch().catch(() => undefined)
    // The page has been left.
    if (!response) return route.abort().catch(() => undefined)
    if (!response.headers()['content-type']?.includes('json')) return route.fulfill({ response })
    return route.fulfill({ response, json: alter(await response.json()) })
  })
}
