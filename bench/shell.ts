/*
 * Measures the frame around the pages: what the first visits transfer in each language, how fast
 * signing in and opening lists are, also on a slow line, and the heap over many page switches. The
 * material and warehouse lists serve as the two pages throughout.
 */
import { BUDGETS } from '../scripts/bench/measure.ts'
import { HOME, type Case, type Visit } from '../scripts/bench/visit.ts'

const SUBMIT = 'button[type="submit"]'
const LISTS = ['/wms/material', '/wms/warehouse'] as const

/**
 * Tied to the page's own address, so that rows of another page still in the document do not count.
 */
const rowsOf = (path: string) => `[data-page="${path}"] .ant-table-row`

const fillInAccount = ({ page }: Visit) => page.getByRole('button', { name: /^admin/ }).click()

const openList = (visit: Visit, name: string, path: string, budget: number) =>
  visit.untilShown(name, () => visit.follow(path), rowsOf(path), budget)

/**
 * Three cases for each of two languages make six.
 */
const weights = (['zh-CN', 'en-US'] as const).flatMap((locale): Case[] => [
  {
    name: `sign-in form, ${locale}`,
    locale,
    user: null,
    async run(visit) {
      const { kilobytes, requests, ms } = await visit.open('/', SUBMIT)
      visit.record('transferred', kilobytes, 'KB', 230)
      visit.record('requests', requests, '', 15)
      visit.record('ready', ms, 'ms', 400)
    },
  },
  {
    name: `home page with a stored token, ${locale}`,
    locale,
    run: async (visit) => visit.record('transferred', (await visit.open()).kilobytes, 'KB', 460),
  },
  {
    name: `material list by its address, ${locale}`,
    locale,
    run: async (visit) => visit.record('transferred', (await visit.open(LISTS[0])).kilobytes, 'KB', 800),
  },
])

export default [
  ...weights,
  {
    name: 'clicks',
    user: null,
    async run(visit) {
      await visit.open('/', SUBMIT)
      await fillInAccount(visit)
      await visit.untilShown('home page after signing in', () => visit.page.click(SUBMIT), HOME, 220)
      // The time in which somebody looks at the home page.
      await visit.page.waitForTimeout(3000)
      // The order matters: the first list opens with no table page before it, the second after
      // one, and the third step returns to the list that is still open. Each has its own budget.
      await openList(visit, 'first table page', LISTS[0], BUDGETS.firstList)
      await openList(visit, 'next table page', LISTS[1], BUDGETS.nextList)
      await openList(visit, 'table page still open', LISTS[0], BUDGETS.openList)
    },
  },
  {
    name: 'signing in on a slow line',
    user: null,
    async run(visit) {
      const { page } = visit
      await visit.open('/', SUBMIT)
      await fillInAccount(visit)
      // Latency is in milliseconds and throughput in bytes a second, so 200,000 is 1.6 Mbit/s. It
      // is set after the form has loaded, so only signing in and the home page are slowed.
      const line = { offline: false, latency: 150, downloadThroughput: 200_000, uploadThroughput: 200_000 }
      const cdp = await page.context().newCDPSession(page)
      await cdp.send('Network.emulateNetworkConditions', line)
      await visit.untilShown('figures of the home page', () => page.click(SUBMIT), `${HOME} .trend`, 720)
    },
  },
  {
    name: 'page switches',
    heap: true,
    async run(visit) {
      // Starts on the second list, because round 0 goes to the first. Starting there would make
      // that round no switch at all.
      await visit.open(LISTS[1])
      await visit.heap(async (round) => {
        const path = LISTS[round % 2]!
        await visit.follow(path)
        await visit.page.locator(rowsOf(path)).first().waitFor()
      })
    },
  },
] satisfies Case[]
