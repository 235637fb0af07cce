// What the home page counts is what its link opens.
import { users } from '../demo-server/access.ts'
import { day } from '../demo-server/clock.ts'
import type { DashboardTodo } from '../demo-server/module.ts'
import { leaves } from '../demo-server/modules/hr/timeBook.ts'
import { tenders } from '../demo-server/modules/scm/sourcing/tenderBook.ts'
import type { Row, State, Table } from '../demo-server/state.ts'
import { expect, test, tokenOf, type Demo } from './fixtures.ts'
import { colleagues, dialog } from './steps.ts'

/** What is counted where a page has no list of its own for it; elsewhere the pager tells. */
const PARTS: Record<string, string> = {
  已过预计成交日的商机: '.opportunity-card',
  '待下达的 MRP 建议': '.ant-table-row:has-text("待下达")',
  缺货待计划的销售订单: '.ant-select-item-option',
  工资待发放: '.run-list > button:has-text("已确认")',
  我的逾期任务: '.ant-table-row:has-text("逾期")',
  考核表待评分: '.ant-table-row:has-text("待评分")',
  待自评: '.ant-table-row:has-text("待自评")',
}

/** Records of one status of which only some are to be dealt with: there are both kinds then. */
const HALF_WAITING = ['待开标的招标', '请假加班待审批']

function addHalfWaiting({ server: { db } }: Demo): void {
  function addLike<T extends Row & { status: string }>(
    table: State<Table<T>>,
    status: string,
    other: Partial<T>,
  ) {
    const { id: _id, ...row } = db(table).rows.find((each) => each.status === status)!
    db(table).insert({ ...row, ...other } as never)
  }
  addLike(tenders, 'BIDDING', { deadline: `${day(-1)} 17:00:00` })
  addLike(leaves, 'APPROVING', { flowInstanceId: null })
}

async function todosOf({ url }: Demo, username: string): Promise<DashboardTodo[]> {
  const headers = { authorization: `Bearer ${await tokenOf(url, username)}` }
  const answer = await fetch(`${url}/api/dashboard/todos`, { headers })
  // Partners have no home page.
  return ((await answer.json()) as { data: DashboardTodo[] | null }).data ?? []
}

test('each to-do of the home page counts what it opens', async ({ browser, demo }) => {
  test.slow()
  addHalfWaiting(demo)
  const as = colleagues(browser, demo)
  const opened = new Set<string>()
  for (const { username } of demo.server.db(users).rows) {
    for (const { title, count, link } of await todosOf(demo, username)) {
      if (opened.has(title)) continue
      opened.add(title)
      const page = await as(username)
      await page.goto(link)
      if (title === '缺货待计划的销售订单') await dialog(page).getByRole('combobox').click()
      const part = PARTS[title]
      const total = page.locator('.ant-pagination-total-text').first()
      if (part) await expect(page.locator(part), title).toHaveCount(count)
      else await expect(total, title).toHaveText(`共 ${count} 条`)
    }
  }
  expect(opened.size).toBeGreaterThan(40)
  expect([...opened]).toEqual(expect.arrayContaining(HALF_WAITING))
})
