/*
 * Times how long a large pivot table takes from the click on the query button to its first group.
 * The page is opened with the demo server's data, and only then is the pivot request answered with
 * a prepared result. That result is built and serialised beforehand, so this work does not count.
 */
import type { PivotResult } from '../src/api/bi/olap.ts'
import type { Case } from '../scripts/bench/visit.ts'

/**
 * The figures agree with each other: a seed of 2 gives an amount of 25, a cost of 14 and a profit
 * of 11, which is 44 % of the amount.
 */
const figures = (seed: number) => ({
  amount: seed * 12.5,
  cost: seed * 7,
  profit: seed * 5.5,
  margin: 44,
  qty: seed,
  documents: 3,
})

function widePivot(): PivotResult {
  const rowTotals = Array.from({ length: 1000 }, (_, row) => ({ r: `物料 ${row}`, ...figures(row) }))
  const colTotals = Array.from({ length: 36 }, (_, column) => ({ c: `客户 ${column}`, ...figures(column) }))
  // Every row meets every column, which makes 36,000 cells. They carry the same names as the
  // totals.
  const cells = rowTotals.flatMap(({ r }, row) =>
    colTotals.map(({ c }, column) => ({ r, c, ...figures(row + column) })),
  )
  return { rowTotals, colTotals, cells, total: figures(9999) }
}

export default [
  {
    name: 'a pivot of 1,000 rows, 36 columns and 6 measures',
    async run(visit) {
      const { page } = visit
      await visit.open('/bi/olap', '.pivot')
      const body = JSON.stringify({ code: 200, data: widePivot() })
      await page.route('**/api/bi/olap/pivot', (route) =>
        route.fulfill({ contentType: 'application/json', body }),
      )
      await page.getByLabel('列维度').click()
      await page.locator('.ant-select-item-option', { hasText: '客户' }).click()
      // Once in a session, 1.5 s after the first click, the page waits for the sound device (useNotifier.ts).
      await page.waitForTimeout(2500)
      await visit.untilShown(
        'the first page',
        () => page.getByRole('button', { name: '查询' }).click(),
        '.pivot .group',
      )
    },
  },
] satisfies Case[]
