// What the home page counts is what its link opens, for somebody who can deal with it.
import type { Page } from '@playwright/test'
import { users } from '../demo-server/access.ts'
import { day } from '../demo-server/clock.ts'
import type { DashboardTodo } from '../demo-server/module.ts'
import { leaves } from '../demo-server/modules/hr/timeBook.ts'
import { tenders } from '../demo-server/modules/scm/sourcing/tenderBook.ts'
import type { Row, State, Table } from '../demo-server/state.ts'
import { expect, test, tokenOf, type Demo } from './fixtures.ts'
import { button, colleagues, dialog } from './steps.ts'

/** What is counted where a page has no list of its own for it; elsewhere the pager tells. */
const PARTS: Record<string, string> = {
  已过预计成交日的商机: '.opportunity-card',
  '待下达的 MRP 建议': '.ant-table-row:has-text("待下达")',
  缺货待计划的销售订单: '.ant-select-item-option',
  待请购的物料: '.ant-table-row input:enabled',
  工资待发放: '.run-list > button:has-text("已确认")',
  我的逾期任务: '.ant-table-row:has-text("逾期")',
  考核表待评分: '.ant-table-row:has-text("待评分")',
  待自评: '.ant-table-row:has-text("待自评")',
}

/** The button that takes the step, for whoever was asked: beside the records… */
const STEPS: Record<string, string> = {
  待付款的报销单: '付款',
  待付款的借款单: '付款',
  '30 天内到期的应收票据': '处理',
  '30 天内到期的应付票据': '处理',
  待复核的冲账单: '复核',
  招聘需求待审核: '审核',
  待发料的补料申请: '发料',
  待下达的工单: '下达',
  待转工单的生产计划: '转工单',
  待检验的来料: '检验',
  待确认的检验单: '确认',
  待评审的不合格品: '评审处置',
  '待完成的 8D': '处理',
  待确认的索赔: '确认',
  待收货的采购订单: '入库',
  待收货的送货通知: '收货',
  待收货的调拨单: '收货',
  待自评: '自评',
  考核表待评分: '评分',
}
/** …or in their details. */
const DETAIL_STEPS: Record<string, string> = {
  待我方签署的销售合同: '我方签署',
  待领料的工单: '领料',
  待拣货的发货通知: '确认拣货',
  待出库的发货通知: '出库',
  待审核的采购订单: '审核订单',
  待审核的销售订单: '审核订单',
  待下单的请购单: '转采购订单',
  待定标的招标: '定标',
  待生效的工程变更: '立即生效',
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

test('each to-do of the home page counts what it opens, and whoever gets it can take the step there', async ({
  browser,
  demo,
}) => {
  test.slow()
  addHalfWaiting(demo)
  const as = colleagues(browser, demo)
  const people = await Promise.all(
    demo.server.db(users).rows.map(async ({ username }) => ({
      username,
      todos: await todosOf(demo, username),
    })),
  )
  /** Each is opened by somebody whose desk it is, and by few of them: the first two people have all rights. */
  const staff = people.splice(2).toSorted((a, b) => a.todos.length - b.todos.length)
  const asked = new Map(
    [...people, ...staff].flatMap(({ username, todos }) => todos.map(({ title }) => [title, username])),
  )

  async function openTodo(page: Page, { title, count, link }: DashboardTodo) {
    await page.goto(link)
    if (title === '缺货待计划的销售订单') await dialog(page).getByRole('combobox').click()
    const part = PARTS[title]
    const total = page.locator('.ant-pagination-total-text').first()
    if (part) await expect(page.locator(part), title).toHaveCount(count)
    else await expect(total, title).toHaveText(`共 ${count} 条`)
    const step = STEPS[title] ?? DETAIL_STEPS[title]
    if (!step) return
    const details = page.getByRole('button', { name: /^(查看|详情)$/ })
    if (!STEPS[title]) await details.first().click()
    await expect(button(page, step).first(), title).toBeEnabled()
  }
  await Promise.all(
    [...people, ...staff].map(async ({ username, todos }) => {
      const own = todos.filter(({ title }) => asked.get(title) === username)
      const page = own.length && (await as(username))
      if (page) for (const todo of own) await openTodo(page, todo)
    }),
  )
  expect(asked.size).toBeGreaterThan(40)
  expect([...asked.keys()]).toEqual(expect.arrayContaining([...HALF_WAITING, ...Object.keys(DETAIL_STEPS)]))
})
