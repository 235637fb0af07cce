/*
 * Measures two long lists of the finance module: an asset count in which one item is marked, and a
 * budget execution. The count is enlarged in the demo server itself, so that marking an item works
 * there too, while the execution only needs a replaced answer.
 */
import { assetChecks } from '../demo-server/modules/fin/assets/counts.ts'
import { repeat, type Case } from '../scripts/bench/visit.ts'

const ITEMS = '.sub-page .ant-table-row'

export default [
  {
    name: 'marking one of 2,000 assets in a count',
    async run(visit) {
      const { page, server } = visit
      const check = server.db(assetChecks).rows.find(({ status }) => status === 'CHECKING')!
      // Each copy gets its own id and starts as pending, so its buttons can still be pressed.
      check.items = repeat(check.items, 2000, (index) => ({ id: index + 1, result: 'PENDING' as const }))
      await visit.open('/fin/asset-check')
      await visit.untilShown('count can be marked', () => page.getByText(check.checkNo).click(), ITEMS)
      await visit.scroll(page.locator(ITEMS))

      const body = page.locator('.sub-page .ant-table-body')
      await body.evaluate((element) => (element.scrollTop = 40_000))
      await page.waitForTimeout(300)
      const shown = await page.locator(ITEMS).count()
      // Taken from the middle of the rows present after scrolling, away from the edges of the
      // list.
      const mark = page
        .locator(ITEMS)
        .nth(Math.floor(shown / 2))
        .getByRole('button', { name: '正常' })
      await mark.scrollIntoViewIfNeeded()
      const position = await body.evaluate((element) => element.scrollTop)
      await visit.untilShown('click to its result', () => mark.click(), `${ITEMS} button:disabled`, 500)
      const moved = Math.abs((await body.evaluate((element) => element.scrollTop)) - position)
      // Marking must leave the list where it was; up to 2 px are put down to rounding.
      if (moved > 2) throw new Error(`The list has jumped by ${moved} px`)
    },
  },
  {
    name: 'a budget execution of 500 rows',
    async run(visit) {
      await visit.answerRows('/fin/budget/execution', 500, (index) => ({ budgetId: index + 1 }))
      await visit.firstRows('/fin/budget', '/fin/budget/execution')
      await visit.scroll()
    },
  },
] satisfies Case[]
