/*
 * Has the material list answer 5,000 rows, then measures the first rows, scrolling and typing in a
 * field.
 */
import type { Case } from '../scripts/bench/visit.ts'

export default [
  {
    name: '5,000 materials',
    async run(visit) {
      await visit.answerRows('/wms/material', 5000)
      await visit.firstRows('/wms/material', '/wms/material')
      await visit.scroll()
      await visit.keystroke(visit.page.locator('main').getByRole('textbox').first())
    },
  },
] satisfies Case[]
