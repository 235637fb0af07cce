/*
 * Times the monthly attendance summary from the click on its tab to its first rows, then measures
 * scrolling and typing in its search field.
 */
import type { Case } from '../scripts/bench/visit.ts'

export default [
  {
    name: 'a summary of 2,000 employees',
    async run(visit) {
      const { page } = visit
      await visit.answerRows('/hr/attendance/summary', 2000, (index) => ({ employeeId: index + 1 }))
      await visit.open('/hr/attendance')
      // The page holds two lists next to each other, and this matches the second.
      const summary = '.list-page + .list-page'
      const showTab = () => page.getByRole('tab', { name: '月度汇总' }).click()
      await visit.untilShown('click to first rows', showTab, `${summary} .ant-table-row`, 500)
      await visit.scroll(page.locator(`${summary} .ant-table-row`))
      await visit.keystroke(page.locator(summary).getByPlaceholder('工号或姓名'))
    },
  },
] satisfies Case[]
