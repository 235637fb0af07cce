/*
 * Counts how many answers a user waits for one after another when opening pages and details,
 * starting the app, signing in, saving and choosing a material. Each case brings a page to rest or
 * begins on an empty one, then lets a Rounds object collect the requests that follow an action.
 * The number of rounds is recorded against a budget, with the requests themselves in the name, so
 * that a result over budget shows what was asked for. The first case walks through all the admin's
 * menu pages and sums them up, while the others record one figure each.
 */
import type { Page } from '@playwright/test'
import type { App } from 'vue'
import { addressOfRoute, follow, openers } from '../e2e/walk/inBrowser.ts'
import { pagesOf } from '../e2e/walk/pages.ts'
import { Rounds, type Round } from '../scripts/bench/rounds.ts'
import type { Case, Visit } from '../scripts/bench/visit.ts'

/**
 * Budgets in rounds: for opening a page, opening a record's detail, saving a form and starting the
 * app. A round can hold several requests.
 */
const PAGE = 1
const DETAIL = 1
const SAVING = 2
const START = 2

const FIRST_OPENS = 'The first of the list opens beside it, and only the list tells which that is.'

/** The pages that wait for more answers one after another, and why. */
const PAGE_EXCEPTIONS: Record<string, [answers: number, because: string]> = {
  'bi/board/index': [3, `${FIRST_OPENS} Its charts are asked for as the board has them.`],
  'bi/olap/index': [2, 'The first analysis is of the first cube.'],
  'cloud/index': [2, 'The files are those of the first space.'],
  'hr/payroll/index': [2, FIRST_OPENS],
  'hr/self/index': [
    2,
    'The profile tells whether the user is an employee, and only these may ask for the rest.',
  ],
  'mes/mrp/index': [2, FIRST_OPENS],
  'pm/cost/index': [2, FIRST_OPENS],
  'pm/plan/index': [2, FIRST_OPENS],
  'qms/spc/index': [2, FIRST_OPENS],
  'system/dept/index': [2, FIRST_OPENS],
  'system/im/index': [2, 'Only a platform that is set up has members.'],
  'system/print-template/index': [2, FIRST_OPENS],
  'system/role/index': [2, FIRST_OPENS],
  'wms/material/index': [2, 'Plans and custom fields are asked for by the rows, which show meanwhile.'],
}

/**
 * Keyed by the same page files as above. The number takes the place of the budget, while the
 * reason is for the reader and does not appear in the results.
 */
const DETAIL_EXCEPTIONS: typeof PAGE_EXCEPTIONS = {
  'cloud/index': [2, 'The answer names the editor that opens the file.'],
  'dealer/report/index': [2, 'The form finds the report by its month, which can be changed there.'],
}

/**
 * Names a request once per round, however often it was sent: the rounds [a, b, a] and [c] become
 * "a, b → c".
 */
const inWords = (rounds: Round[]) => rounds.map((round) => [...new Set(round)].join(', ')).join(' → ')

/** Says how many steps wait for one answer, how many for two, and so on, and names those that wait for too many. */
function recordAll(
  visit: Visit,
  name: string,
  budget: number,
  steps: Map<string, Round[]>,
  exceptions: typeof PAGE_EXCEPTIONS,
): void {
  const numbers = [...steps.values()].map(({ length }) => length)
  // Steps of 1, 1 and 2 rounds become "2 × 1, 1 × 2".
  const spread = [...new Set(numbers)]
    .toSorted()
    .map((number) => `${numbers.filter((each) => each === number).length} × ${number}`)
  // A page's own exception wins over the budget. With a budget of 1, a page with two rounds is a
  // fault unless its exception allows two.
  const faults = [...steps].filter(([file, { length }]) => length > (exceptions[file]?.[0] ?? budget))
  visit.record(`${name}: ${spread.join(', ')}; too many`, faults.length, '', 0)
  // A fault is recorded again under its own name with the limit that it broke, since the sum above
  // tells only how many there are.
  for (const [file, rounds] of faults)
    visit.record(`${name} ${file}: ${inWords(rounds)}`, rounds.length, '', exceptions[file]?.[0] ?? budget)
}

/** As if no page had been opened since signing in. */
function forgetDicts(): void {
  // Playwright runs this function in the browser, where imports do not exist, so it reaches the
  // stores through the app that Vue keeps on its root element.
  const { __vue_app__: app } = document.querySelector<Element & { __vue_app__?: App }>('#app')!
  const { _s: stores } = app!.config.globalProperties.$pinia as unknown as {
    _s: Map<string, { reset: () => void }>
  }
  // Pinia lists a store only once it has been used, so there may be none to reset.
  stores.get('dict')?.reset()
}

/** A page that has done all that it does by itself after the start. */
async function settled(page: Page, address: string): Promise<Rounds> {
  await page.goto(address)
  // A quiet network is not enough, because timers may still send requests. The further two seconds
  // let these pass before the counting begins, or they would be taken for the effects of the
  // measured action.
  await page.waitForLoadState('networkidle')
  await page.waitForTimeout(2000)
  return Rounds.begin(page)
}

/**
 * A count of rounds needs no repetition, hence the single run. Only the sign-in case passes null
 * as its user; for the others the field stays undefined.
 */
const oneRun = (name: string, run: Case['run'], user?: null): Case => ({ name, run, user, runs: 1 })

export default [
  oneRun('answers one after another', async (visit) => {
    const { page, server } = visit
    const rounds = await settled(page, '/dashboard')
    const pages = new Map<string, Round[]>()
    const details = new Map<string, Round[]>()
    for (const { file, route, prepare } of pagesOf('admin')) {
      if (!route.startsWith('Menu')) continue
      // Some pages need an address of their own, for which prepare is given the database. For the
      // rest, the running app is asked for the address of the route.
      const address = prepare?.(server.db) ?? (await page.evaluate(addressOfRoute, route))!
      // Without this, the first page visited would bear the cost of a dictionary and later ones
      // would seem to need fewer answers.
      await page.evaluate(forgetDicts)
      pages.set(file, await rounds.until(() => page.evaluate(follow, address)))
      const content = page.locator('main')
      // Without a step, openers only lists what the page offers; with one, as below, it carries
      // the step out.
      const steps = await content.evaluate(openers, undefined)
      // Pages without a detail are left out rather than counted as zero, so the spread covers only
      // those that have one.
      if (steps.some(({ step }) => step === 'detail'))
        details.set(file, await rounds.until(() => content.evaluate(openers, 'detail' as const)))
    }
    recordAll(visit, 'page', PAGE, pages, PAGE_EXCEPTIONS)
    recordAll(visit, 'detail', DETAIL, details, DETAIL_EXCEPTIONS)
  }),
  ...[
    ['the home page', '/dashboard'],
    ['a list', '/scm/sales'],
    ['a list with an open record', '/scm/sales?id=3'],
  ].map(([name, address]) =>
    oneRun(`start with ${name}`, async (visit) => {
      // Counting begins before the address is opened, unlike in settled, because the requests of
      // the start are what is measured.
      const rounds = await Rounds.begin(visit.page)
      // With 'commit', goto returns as soon as the document begins to arrive, and the wait for the
      // requests is left to the rounds.
      const found = await rounds.until(() => visit.page.goto(address!, { waitUntil: 'commit' }))
      visit.record(`answers: ${inWords(found)}`, found.length, '', START)
    }),
  ),
  oneRun(
    'signing in',
    async (visit) => {
      const { page } = visit
      const rounds = await settled(page, '/login')
      await page.getByRole('button', { name: /^admin/ }).click()
      const found = await rounds.until(() => page.click('button[type="submit"]'))
      // The sign-in itself, then a start.
      visit.record(`answers: ${inWords(found)}`, found.length, '', 1 + START)
    },
    null,
  ),
  oneRun('saving', async (visit) => {
    const { page } = visit
    const rounds = await settled(page, '/scm/supplier')
    // Opening the form sends requests too. They are collected here and dropped, so that the next
    // call sees only those of saving.
    await rounds.until(() => page.locator('main').evaluate(openers, 'edit' as const))
    await page.locator('textarea:visible').last().fill('测试')
    // The selector names the open form, whether drawer or sub-page, whose closing ends the count.
    const found = await rounds.until(
      () => page.keyboard.press('Control+Enter'),
      '.ant-drawer-open, .sub-page',
    )
    visit.record(`answers until the form closes: ${inWords(found)}`, found.length, '', SAVING)
  }),
  oneRun('a material into a sales line', async (visit) => {
    const { page } = visit
    const rounds = await settled(page, '/scm/sales')
    // Returns the rounds of the search followed by those of the choice, as one list. Of several
    // fields with the same name the last is filled, which is the one in the newest line.
    const choose = async (name: string, text: string) => [
      ...(await rounds.until(async () => {
        await page.getByRole('combobox', { name, exact: true }).last().fill(text)
        // The search waits until the typing rests.
        await page.waitForTimeout(500)
      })),
      ...(await rounds.until(() => page.keyboard.press('Enter'))),
    ]
    await rounds.until(() => page.getByRole('button', { name: '新增销售订单' }).click())
    await choose('客户', 'C0009')
    await rounds.until(() => page.getByRole('button', { name: '添加物料' }).click())
    // Only this choice is counted. The rounds of the new order, the customer and the added line
    // have been collected above and dropped.
    const found = await choose('物料', 'SKP-GY')
    // Those of the search and the prices.
    visit.record(`answers: ${inWords(found)}`, found.length, '', 2)
  }),
] satisfies Case[]
