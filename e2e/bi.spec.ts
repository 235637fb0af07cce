// Covers: jxc
import { actor } from '../demo-server/access.ts'
import { outgoing } from '../demo-server/books/opening.ts'
import { day } from '../demo-server/clock.ts'
import { alertRules } from '../demo-server/modules/bi/decisions.ts'
import { customers } from '../demo-server/modules/scm/partners.ts'
import { postTradeDoc } from '../demo-server/modules/scm/tradeBook.ts'
import { materials } from '../demo-server/modules/wms/catalogue.ts'
import type { Database } from '../demo-server/state.ts'
import { expect, test } from './fixtures.ts'
import { button, choose, exported, pickIn } from './steps.ts'

/**
 * Posts one outgoing sale straight into the demo server's books, so the test needs no form for it.
 * The price includes 13 % tax, so 113,000,000 / 1.13 gives the net 100,000,000 that the report
 * shows. The caller uses the returned document's number to find it again.
 */
function shipLargeSale(db: Database) {
  const by = actor(db, 'admin')
  // The new customer is a copy of customer 2 with its own code and name. The id is blanked, and
  // the one that insert returns is used for the sale. The distinct name lets the page's rows be
  // matched without catching other customers.
  const { id: partnerId } = db(customers).insert({
    ...db(customers).get(2),
    id: undefined,
    code: 'BIG',
    name: '远洋机器人',
    creditLimit: null,
  } as never)
  const { id: materialId } = db(materials).rows.find(({ code }) => code === 'MOT-001')!
  // The cast only tells the type checker that a first entry exists. If there were no stock of
  // MOT-001 to take, the destructuring would throw here, before anything is posted.
  const [{ warehouseId, locationId, batchNo }] = outgoing(by, materialId, 1) as [
    ReturnType<typeof outgoing>[number],
  ]
  const items = [{ materialId, locationId, batchNo, qty: 1, price: 113_000_000, taxRate: 13 }]
  return postTradeDoc(by, 'salesOut', { partnerId, warehouseId, bizDate: day(), items } as never)
}

test('a sale shows in the trade report at once, and in the cockpit after a sync', async ({ page, demo }) => {
  const { docNo } = shipLargeSale(demo.server.db)
  await demo.signIn(page, 'admin')
  await page.goto('/jxc/sales')
  const row = page.getByRole('row', { name: /远洋机器人/ })
  await expect(row).toContainText('100,000,000.00')
  await choose(page, '客户', '远洋机器人')
  await button(page, '查询').click()
  // With the filter on one customer, the total row must equal that customer's row.
  await expect(page.getByRole('row', { name: /^合计/ })).toContainText(' 100,000,000.00')
  const summary = await exported(page, '导出汇总')
  // The period in the name runs from the first of the month to today: the slice cuts the day
  // number off day() and 01 takes its place.
  expect(summary.fileName).toBe(`销售报表_客户_${day().slice(0, 8)}01_${day()}.xlsx`)
  expect(summary.rows[0]!.slice(0, 7)).toEqual([
    '客户',
    '出库数量',
    '退货数量',
    '净数量',
    '出库金额',
    '退货金额',
    '净额',
  ])
  // One unit went out and none came back, so the net quantity is 1 and the net amount is the full
  // 100,000,000. Both rows are the same because only one customer is left.
  expect(summary.rows.slice(1).map((cells) => cells.slice(0, 7))).toEqual(
    ['远洋机器人', '合计'].map((name) => [name, 1, 0, 1, 100_000_000, 0, 100_000_000]),
  )

  // Only the request grouped by brand fails. The customer's row must then vanish instead of
  // standing under the wrong grouping, and there is nothing to export. Going back to customers
  // still reaches the real server.
  await page.route('**/api/bi/jxc/sales?*groupBy=BRAND*', (route) => route.fulfill({ status: 500 }))
  await page.locator('.ant-radio-button-wrapper', { hasText: '品牌' }).click()
  await expect(button(page, '导出汇总')).toBeDisabled()
  await expect(row).toBeHidden()
  await page.locator('.ant-radio-button-wrapper', { hasText: '客户' }).click()

  await button(row, '远洋机器人').click()
  const detail = await exported(page, '导出明细')
  expect(detail.fileName).toMatch(/^销售明细_远洋机器人_\d{12}\.xlsx$/)
  // The detail gives the price with tax, while the summary above gives the amount without it.
  expect(detail.rows[1]).toEqual(expect.arrayContaining([docNo, 113_000_000]))
  // A heading and the single sale.
  expect(detail.rows).toHaveLength(2)
  await button(page, docNo).click()
  await expect(page.locator('.sub-page:not([inert])')).toContainText('113,000,000.00')

  await page.goto('/bi/cockpit')
  const sales = page.locator('.figure-card', { hasText: '本月销售额' })
  // Waiting for the currency sign first makes the next check meaningful: a card that is still
  // empty would also lack the 亿.
  await expect(sales).toContainText('¥')
  await expect(sales).not.toContainText('亿')
  // The double click must start one run only, which the count of manual rows on the next page
  // proves.
  await button(page, '立即同步').dblclick()
  // One 亿 is 100,000,000. The pattern accepts 1.00 to 1.09, which leaves room for the month's
  // other sales.
  await expect(sales).toContainText(/¥ 1\.0\d 亿/)
  await page.goto('/bi/etl')
  await expect(page.getByRole('row', { name: /手动/ })).toHaveCount(1)
})

test('an analysis is drilled, saved and put on a board, which a colleague can only read', async ({
  page,
  browser,
  demo,
}) => {
  await demo.signIn(page, 'admin')
  await page.goto('/bi/olap')
  await expect(page.getByText('销售额 · 按月份')).toBeVisible()
  await pickIn(page.getByLabel('行维度', { exact: true }).last(), '年度')
  await button(page, '查询').click()
  await expect(page.getByText('销售额 · 按年度')).toBeVisible()
  await pickIn(page.getByLabel('点击行分组的值，查看下一级', { exact: true }).last(), '季度')
  // Drilling into a year moves the rows on to quarters, and the line checked next names the year
  // that was clicked.
  await page.locator('.pivot tbody').getByRole('button').first().dblclick()
  await expect(page.getByText(/^年度：\d{4} 年/)).toBeVisible()
  await button(page, '保存为报表').click()
  await page.getByLabel('报表名称').fill('分季度销售')
  await page.getByRole('switch').click()
  await button(page.getByRole('dialog'), '保存').click()
  await expect(page.getByText('报表：分季度销售')).toBeVisible()

  await page.goto('/bi/board')
  await button(page, '新建仪表盘').click()
  await page.getByLabel('名称').fill('季度会')
  await page.getByRole('switch').click()
  await button(page, '添加组件').click()
  // This first save is refused because the new component has no report yet. The same form is then
  // completed and saved.
  await button(page, '保存').click()
  await expect(page.getByText('请为每个组件选择报表')).toBeVisible()
  await pickIn(page.getByLabel('选择报表', { exact: true }).last(), '分季度销售')
  await button(page, '保存').click()
  await expect(page.locator('.ant-card', { hasText: '分季度销售' }).locator('canvas')).toBeVisible()

  // A page made from the browser gets a context of its own, so signing in here leaves the admin's
  // session alone. It has to be closed by hand at the end.
  const colleague = await browser.newPage({ baseURL: demo.url })
  await demo.signIn(colleague, 'accountant')
  await colleague.goto('/bi/board')
  await pickIn(colleague.getByLabel('选择仪表盘', { exact: true }).last(), '季度会')
  await expect(colleague.getByText('沈嘉禾 共享')).toBeVisible()
  // Ant Design puts a space between the two characters of a short button label. Without the
  // optional space in the pattern, the count of zero could pass although the buttons are there.
  await expect(colleague.getByRole('button', { name: /编 ?辑|删 ?除/ })).toHaveCount(0)
  await colleague.getByRole('link', { name: '分析', exact: true }).click()
  await expect(colleague.getByText('报表：分季度销售')).toBeVisible()
  await expect(button(colleague, '更新报表')).toBeHidden()
  await colleague.goto('/bi/report')
  // A list of texts also checks number and order, so neither editing nor deleting may appear among
  // the matches.
  await expect(
    colleague
      .getByRole('row', { name: /分季度销售/ })
      .getByRole('button', { name: /^(预览|分析|编辑|删除)$/ }),
  ).toHaveText(['预览', '分析'])
  await colleague.close()
})

test('a new rule raises an alert, which is analysed once; a failed load claims nothing', async ({
  page,
  demo,
}) => {
  await demo.signIn(page, 'admin')
  await page.goto('/bi/decision')
  await page.getByRole('tab', { name: '预警', exact: true }).click()
  await button(page, '新增规则').click()
  await page.getByLabel('规则名称').fill('有应付')
  await pickIn(page.getByLabel('监控指标', { exact: true }).last(), '应付余额')
  await button(page, '保存').click()
  const card = page.getByRole('region', { name: '有应付' })
  await expect(card).toContainText('警告')
  // Only the name and the metric were filled in, so the other values are what the form saves when
  // left alone.
  expect(demo.server.db(alertRules).rows.at(-1)).toMatchObject({ threshold: 0, enabled: 1, remark: null })

  let asked = 0
  // Counting starts before the first click. The second opening must show the analysis without
  // another request, which leaves the count at 1.
  page.on('request', (request) => void (request.url().endsWith('/analysis') && asked++))
  for (let time = 0; time < 2; time++) {
    await button(card, 'AI 分析').click()
    await expect(page.getByRole('dialog')).toContainText('已触发预警')
    await page.keyboard.press('Escape')
    // Otherwise the second pass could find the closing dialog of the first.
    await expect(page.getByRole('dialog')).toBeHidden()
  }
  expect(asked).toBe(1)

  await page.route(/api\/bi\/(cockpit|etl\/status)/, (route) => route.fulfill({ status: 500 }))
  for (const address of ['/bi/cockpit', '/bi/etl']) {
    await page.goto(address)
    await expect(page.locator('.load-failed')).toBeVisible()
    // A failed load must not pass for a figure of zero or for a sync that never ran. The wait for
    // the failure notice ensures that the page has finished trying.
    await expect(page.getByText(/¥ 0|尚未同步/)).toHaveCount(0)
  }
})
