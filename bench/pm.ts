/*
 * Adds 500 copies of one task to project 2 before the plan page opens, then times the switch to
 * the Gantt chart and scrolls it.
 */
import { addDays, day } from '../demo-server/clock.ts'
import { projectTasks } from '../demo-server/modules/pm/projectBook.ts'
import type { Case } from '../scripts/bench/visit.ts'

export default [
  {
    name: 'a Gantt chart of 500 tasks over three years',
    async run(visit) {
      const tasks = visit.server.db(projectTasks)
      const { id: _id, ...model } = tasks.rows.find(({ projectId, parentId }) => projectId === 2 && parentId)!
      for (let turn = 0; turn < 500; turn++) {
        // Turn 0 starts at day -60 and turn 499 at 1048 - 60 = 988; with 45 days for the last
        // task, the chart spans 1,093 days.
        const planStart = day(Math.round(turn * 2.1) - 60)
        tasks.insert({ ...model, name: `任务 ${turn}`, planStart, planEnd: addDays(planStart, 45) })
      }
      await visit.open('/pm/plan')
      await visit.page.getByText('任务 1', { exact: true }).waitFor()
      await visit.untilShown('first paint', () => visit.page.getByText('甘特图').click(), '.gantt .bar', 500)
      await visit.scroll(visit.page.locator('.gantt .body'))
    },
  },
] satisfies Case[]
