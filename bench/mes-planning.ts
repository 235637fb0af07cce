/*
 * Measures two planning pages on enlarged answers: an MRP result of 2,000 lines and a capacity
 * grid of 40 centres. Both replace what the server answers before the page opens, so the demo data
 * itself stays small.
 */
import type { CapacityLoadRow } from '../src/api/mes/capacity.ts'
import type { MrpResult } from '../src/api/mes/plan.ts'
import { addDays, day } from '../demo-server/clock.ts'
import { repeat, type Case } from '../scripts/bench/visit.ts'

const RESULTS = '.mrp-results .ant-table-row'

export default [
  {
    name: 'an MRP result of 2,000 lines',
    async run(visit) {
      const { page } = visit
      const path = '/mes/mrp/2/results'
      await visit.answer<MrpResult[]>(path, (lines) =>
        repeat(lines, 2000, () => ({ status: 'NEW' as const })),
      )
      // Saving a line gets an empty success at once, so the typing and ticking below change
      // nothing on the server.
      await page.route('**/api/mes/mrp/result/*', (route) =>
        route.fulfill({ json: { code: 200, data: null } }),
      )
      await visit.firstRows('/mes/mrp', path, RESULTS)
      await visit.keystroke(page.locator(RESULTS).getByRole('spinbutton').first())
      await visit.input('tick', () => page.locator(RESULTS).getByRole('checkbox').first().click())
      await visit.scroll(page.locator(RESULTS))
    },
  },
  {
    name: 'capacity of 40 centres on 92 days',
    async run(visit) {
      const { page } = visit
      await visit.answer<CapacityLoadRow[]>('/mes/capacity/load', (rows) =>
        repeat(rows, 40, (index) => ({ workCenterId: index + 1 })),
      )
      await visit.open('/mes/capacity')
      // 91 days after the first day makes 92 columns, as both ends count. Waiting for the title of
      // this last day shows that the grid has reached the full range.
      const last = addDays(day(), 91)
      const ends = page.locator('.ant-picker-range input')
      await ends.first().click()
      await page.keyboard.press('Enter')
      await ends.last().fill(last)
      await visit.untilShown('grid', () => page.keyboard.press('Enter'), `.days [title^="${last}"]`, 500)
      await visit.scroll()
    },
  },
] satisfies Case[]
