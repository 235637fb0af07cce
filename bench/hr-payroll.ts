/*
 * Generates a payroll run as `hr` for the current period and has its answer repeat the items up to
 * 2,000, then measures the first rows, typing in the search box and scrolling. The generated id
 * links the enlarged answer to the page opened.
 */
import { period } from '../demo-server/clock.ts'
import { actor } from '../demo-server/access.ts'
import { generatePayroll } from '../demo-server/modules/hr/payrollBook.ts'
import { repeat, type Case } from '../scripts/bench/visit.ts'
import type { PayrollRun } from '../src/api/hr/payroll.ts'

export default [
  {
    name: 'a payroll of 2,000 rows and 23 columns',
    async run(visit) {
      const { id } = generatePayroll(actor(visit.server.db, 'hr'), period())
      await visit.answer<PayrollRun>(`/hr/payroll/${id}`, (run) => ({
        ...run,
        items: repeat(run.items, 2000),
      }))
      await visit.firstRows('/hr/payroll', `/hr/payroll/${id}`)
      await visit.keystroke(visit.page.getByPlaceholder('工号或姓名'))
      await visit.scroll()
    },
  },
] satisfies Case[]
