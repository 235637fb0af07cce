/*
 * Times a ledger of 10,000 rows from the click on an account to its total row, then measures
 * scrolling through it.
 */
import type { Case } from '../scripts/bench/visit.ts'

export default [
  {
    name: 'a ledger of 10,000 rows',
    async run(visit) {
      const { page } = visit
      await visit.answerRows('/fin/report/ledger', 10_000)
      await visit.open('/fin/book')
      await visit.untilRows(
        () => page.getByRole('button', { name: '1002', exact: true }).click(),
        '/fin/report/ledger',
        'tbody tr.total-row',
      )
      await visit.scroll()
    },
  },
] satisfies Case[]
