/*
 * Answers the opportunity request with 500 rows, then times the first cards, typing in the search
 * field and scrolling over the board.
 */
import type { Case } from '../scripts/bench/visit.ts'

const CARDS = '.opportunity-card'

export default [
  {
    name: 'the opportunity board, 500 cards',
    async run(visit) {
      const { page } = visit
      await visit.answerRows('/crm/opportunity', 500)
      await visit.firstRows('/crm/opportunity', '/crm/opportunity', CARDS)
      await visit.keystroke(page.getByRole('textbox', { name: '商机' }))
      await visit.scroll(page.locator(CARDS))
    },
  },
] satisfies Case[]
