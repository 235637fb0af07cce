/*
 * Measures two quality pages: an inspection form enlarged by changing the demo tables in place,
 * and a control chart whose answer repeats its points up to 5,000. The tables have to be changed
 * before the form is opened.
 */
import { plans } from '../demo-server/modules/qms/plans.ts'
import { inspections } from '../demo-server/modules/qms/tables.ts'
import { repeat, ROWS, type Case } from '../scripts/bench/visit.ts'
import type { SpcResult } from '../src/api/qms/analysis.ts'

export default [
  {
    name: 'an inspection of 50 items with 200 values each',
    async run(visit) {
      const { page, server } = visit
      const draft = server
        .db(inspections)
        .rows.findLast(({ status, planId }) => status === 'DRAFT' && planId)!
      const plan = server.db(plans).get(draft.planId!)
      const measured = Array.from({ length: 200 }, (_, index) => 3 + index / 1000)
      // The plan gets ids 1000 to 1049, and the draft's items are then derived from the plan, so
      // that each planItemId finds its plan item. The 200 values run from 3 to 3.199.
      plan.items = repeat([plan.items[0]!], 50, (index) => ({ id: 1000 + index, name: `尺寸 ${index + 1}` }))
      draft.items = plan.items.map((item) => ({ ...draft.items[0]!, planItemId: item.id, measured }))
      await visit.open('/qms/inspection')
      const edit = page.locator(ROWS).filter({ hasText: draft.inspNo }).getByText('编辑', { exact: true })
      await visit.untilShown(
        'form can be edited',
        () => edit.dispatchEvent('click'),
        '.line-items .ant-table-row input',
      )
      await page.getByLabel('尺寸 1', { exact: true }).press('End')
      // Types one character a round after the last value, adding 1.5 and 30 to the list. The
      // string has characters for seven rounds, 0 to 6.
      await visit.input('keystroke', (round) => page.keyboard.press(',1.5,30'[round]!))
    },
  },
  {
    name: 'a control chart of 5,000 subgroups',
    async run(visit) {
      await visit.answer<SpcResult>('/qms/analysis/spc', (result) => ({
        ...result,
        points: repeat(result.points, 5000),
      }))
      await visit.firstRows('/qms/spc', '/qms/analysis/spc', '.panel-grid > :last-child canvas')
    },
  },
] satisfies Case[]
