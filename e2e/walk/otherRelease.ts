import type { Page } from '@playwright/test'
import { alterAnswers } from '../markup.ts'

const IS_TIME = /^\d{4}-\d\d-\d\d \d\d:\d\d:\d\d$/
const IS_DAY = /^\d{4}-\d\d-\d\d$/
/** What servers that calculate with exact decimals send as texts. */
const IS_FIGURE = /(?:amount|price|qty|quantity|cost|balance|salary|debit|credit|paid|total\w+|\w+Total)$/i

/** The page meets a server of another release, which tells the same facts in other shapes. */
export const answerAsOtherRelease = (page: Page): Promise<void> =>
  alterAnswers(page, ({ data, ...envelope }) => ({
    ...envelope,
    data: Array.isArray(data) ? data.map((row) => altered(row)) : altered(data),
  }))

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
