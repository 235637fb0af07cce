/*
 * Sets every price level to status 1 before the page opens, has the goods price list answer 100
 * rows, then measures the first price cells, typing in one and scrolling.
 */
import { priceLevels } from '../demo-server/modules/wms/priceLevels.ts'
import type { Case } from '../scripts/bench/visit.ts'

export default [
  {
    name: 'the price grid, 100 rows of 9 prices',
    async run(visit) {
      const { page, server } = visit
      for (const level of server.db(priceLevels)) level.status = 1
      await visit.answerRows('/scm/goods-price', 100)
      await visit.firstRows('/scm/goods-price', '/scm/goods-price', '.price-cell')
      await visit.keystroke(page.locator('.price-cell input').first())
      await visit.scroll()
    },
  },
] satisfies Case[]
