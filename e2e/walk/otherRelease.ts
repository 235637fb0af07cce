import type { Page } from '@playwright/test'

const IS_TIME = /^\d{4}-\d\d-\d\d \d\d:\d\d:\d\d$/
const IS_DAY = /^\d{4}-\d\d-\d\d$/
/** What servers that calculate with exact decimals send as texts. */
const IS_FIGURE = /(?:amount|price|qty|quantity|cost|balance|salary|debit|credit|paid|total\w+|\w+Total)$/i

/** The page meets a server of another release, which tells the same facts in other shapes. */
export async function answerAsOtherRelease(page: Page): Promise<void> {
  await page.route(/\/api\//, async (route) => {
    const request = route.request()
    if (request.method() !== 'GET' || request.resourceType() === 'eventsource') return route.fallback()
    const response = await route.fetch().catch(() => undefined)
    // The page has been left.
    if (!response) return route.abort().catch(() => undefined)
    if (!response.headers()['content-type']?.includes('json')) return route.fulfill({ response })
    const { data, ...envelope } = (await response.json()) as { data: unknown }
    return route.fulfill({
      response,
      json: { ...envelope, data: Array.isArray(data) ? data.map((row) => altered(row)) : altered(data) },
    })
  })
}

function altered(value: unknown, name = ''): unknown {
  if (Array.isArray(value))
    return value.length || name === 'records' ? value.map((part) => altered(part)) : null
  if (value && typeof value === 'object')
    return Object.fromEntries(Object.entries(value).map(([key, member]) => [key, altered(member, key)]))
  if (typeof value === 'number')
    return IS_FIGURE.test(name) || !Number.isInteger(value) ? String(value) : value
  if (typeof value !== 'string') return value
  if (IS_TIME.test(value)) return value.replace(' ', 'T')
  return IS_DAY.test(value) ? `${value}T00:00:00` : value
}
