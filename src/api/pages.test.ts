import { readdirSync, readFileSync } from 'node:fs'
import { expect, it } from 'vitest'

/** They can't have more than that. */
const SHORT = [
  // A month's cost is calculated once.
  'views/fin/cost/index.vue',
  // One person's labour contracts.
  'views/hr/employee/EmployeeDetail.vue',
  // `CustomerTrade.vue` shows them, and tells.
  'views/crm/customer/customerLists.ts',
]

/** So many are asked for by who wants them all. */
const WHOLE = /\bsize: (?:[5-9]\d|\d{3,})\b/
/** Reads on by itself, is asked anew for each text that is typed, or tells how many are missing. */
const KNOWS_BETTER = /allPages|text \|\| undefined|<part-of-list/

it('one page of a list is never taken for all of it', () => {
  const files = readdirSync('src', { recursive: true, encoding: 'utf8' })
  const taken = files.filter((file) => {
    if (!/\.(ts|vue)$/.test(file) || file.endsWith('.test.ts')) return false
    const source = readFileSync(`src/${file}`, 'utf8')
    return WHOLE.test(source) && !KNOWS_BETTER.test(source)
  })
  expect(taken.toSorted()).toEqual(SHORT.toSorted())
})
