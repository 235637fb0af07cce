/*
 * Takes a project through the browser from its sales order to the month close, and then checks
 * narrower rules of the project pages. The long test passes the work between several signed-in
 * users, and each step builds on figures entered earlier: hours and rate become labour cost, the
 * budget limits the expenses, and the milestone's payment becomes a bill. Expected values are
 * partly read from the demo server's database, which the tests reach directly, and the books are
 * audited at the end.
 */
import { auditBooks } from '../demo-server/books/audit.ts'
import { bills } from '../demo-server/books/bills.ts'
import { day } from '../demo-server/clock.ts'
import { billingItems } from '../demo-server/modules/pm/accounting.ts'
import { projectCosts, projects } from '../demo-server/modules/pm/projectBook.ts'
import { orders } from '../demo-server/modules/scm/orderBook.ts'
import { customers } from '../demo-server/modules/scm/partners.ts'
import { materials } from '../demo-server/modules/wms/catalogue.ts'
import { warehouses } from '../demo-server/modules/wms/places.ts'
import { expect, test } from './fixtures.ts'
import { button, choose, dialog, enterDate, finish, openTab, pick, press, row } from './steps.ts'

test('a project from its sales order to its bill and month close', async ({ page, browser, demo }) => {
  test.setTimeout(240_000)
  const { db } = demo.server
  // Every user gets a context of their own, because sign-ins within one context would replace each
  // other. These contexts run on New York time.
  const as = async (username: string) => {
    const own = await (
      await browser.newContext({ baseURL: demo.url, timezoneId: 'America/New_York' })
    ).newPage()
    await demo.signIn(own, username)
    return own
  }
  // Takes the last completed order in CNY, and the test can't run without one.
  const order = db(orders.sales).rows.findLast(
    ({ status, currency }) => status === 'COMPLETED' && currency === 'CNY',
  )!

  await demo.signIn(page, 'admin')
  await page.goto(`/scm/sales?id=${order.id}`)
  // The button is either in view or behind the menu. Waiting for whichever appears first keeps the
  // isVisible check, which doesn't wait, from running on a page still loading.
  await button(page, '创建项目').or(button(page, '更多')).first().waitFor()
  if (!(await button(page, '创建项目').isVisible())) await button(page, '更多').click()
  await page.getByText('创建项目').click()
  await expect(dialog(page).getByRole('textbox', { name: '来源销售订单' })).toHaveValue(order.orderNo)
  await page.getByRole('textbox', { name: '项目编码' }).fill('PJ-NEW')
  await page.getByRole('textbox', { name: '项目名称' }).fill('展厅改造')
  // The goods have been charged with their deliveries.
  const beside = 1060
  // The contract exceeds the order by 1060, so an order of 10,000 gives 11,060. That surplus is
  // what the payment item bills later on.
  await page.getByRole('spinbutton', { name: '合同金额' }).fill(String(order.totalAmount + beside))
  await enterDate(page, '计划开始', day(-3))
  await enterDate(page, '计划完成', day(30))
  // This makes the budget binding, and the refusal of 300.01 further down depends on it.
  await page.getByRole('checkbox', { name: '超预算控制' }).check()
  await finish(page)
  await press(row(page, '展厅改造'), '启动')
  await finish(page, '确定')
  await expect(page.getByText(/已提交立项审批/)).toBeVisible()

  const gm = await as('luyuan')
  await gm.goto('/workflow/todo')
  await press(row(gm, /项目立项/), '审批')
  await button(gm, '同意').click()
  await button(dialog(gm), '同意').click()
  await expect(gm.getByText('已同意')).toBeVisible()
  await gm.close()

  await page.getByRole('link', { name: '展厅改造' }).click()
  await button(page, '添加成员').click()
  await choose(page, '成员', '龙飞')
  // The hourly cost must be set before hours are approved, as the labour cost below is worked out
  // from it.
  await page.getByRole('spinbutton', { name: '小时成本' }).fill('100')
  await finish(page)
  await expect(page.getByRole('tab', { name: '成员（2）' })).toBeVisible()

  await page.goto('/pm/plan')
  // Another project's task has to be seen first. Otherwise the count of zero after the change
  // could pass simply because nothing had loaded yet.
  await expect(row(page, '现场勘查')).toBeVisible()
  await choose(page, '项目', 'PJ-NEW')
  await expect(row(page, '现场勘查')).toHaveCount(0)
  for (const name of ['布线', '验收']) {
    await button(page, '新增任务').click()
    await page.getByRole('textbox', { name: '任务名称' }).fill(name)
    await choose(page, '负责人', '龙飞')
    // Only the second task becomes a milestone. The Gantt chart draws it as a diamond, and the
    // payment item is tied to it later.
    if (name === '验收') await page.getByRole('switch', { name: '里程碑' }).click()
    await finish(page)
  }
  await page.getByText('甘特图').click()
  await expect(page.getByRole('img', { name: /^验收：/ })).toHaveClass(/diamond/)

  const member = await as('longfei')
  await member.goto('/pm/timesheet')
  // Once this tab is there, the absence of the approval tab means something.
  await member.getByRole('tab', { name: '我的工时' }).waitFor()
  await expect(member.getByRole('tab', { name: '工时审批' })).toHaveCount(0)
  await press(row(member, '布线'), '更新进度')
  await member.getByRole('slider').fill('100')
  await finish(member)
  await press(row(member, '验收 展厅改造'), '填报')
  // Nine hours are entered to be rejected, and six replace them after the reason has been read.
  await member.getByRole('spinbutton', { name: '工时' }).fill('9')
  await finish(member)

  await page.goto('/pm/timesheet')
  await openTab(page, '工时审批')
  await row(page, 'PJ-NEW').getByRole('checkbox').check()
  await button(page, '批量驳回').click()
  await dialog(page).getByRole('textbox').fill('应为 6 小时')
  await finish(page, '确定')
  await member.reload()
  await expect(row(member, 'PJ-NEW')).toContainText('应为 6 小时')
  await press(row(member, 'PJ-NEW'), '编辑')
  await member.getByRole('spinbutton', { name: '工时' }).fill('6')
  await finish(member)
  await member.close()
  // The approver's list was loaded before the correction, so it is fetched again before the row is
  // ticked.
  await button(page, '查询').click()
  await row(page, 'PJ-NEW').getByRole('checkbox').check()
  await button(page, '批量通过').click()
  await finish(page, '确定')

  await page.goto('/pm/cost')
  // Six approved hours at 100 make 600.00. The rejected nine would have made 900.00.
  await expect(row(page, /^人工/)).toContainText('600.00')
  await button(page, '编制预算').click()
  await page.getByRole('spinbutton', { name: '材料' }).fill('5000')
  await page.getByRole('spinbutton', { name: '差旅' }).fill('300')
  await finish(page)
  const material = db(materials).rows.find(({ code }) => code === 'THA-100')!
  await button(page, '项目领料').click()
  await choose(page, '仓库', db(warehouses).get(material.defaultWarehouseId!).name)
  await choose(page, '物料', material.code)
  await pick(page, '库位 / 批次', '可用')
  await page.getByRole('spinbutton', { name: '数量' }).fill('1')
  await button(page, '确认领料').dblclick()
  await expect(page.getByText(/领料成功/)).toBeVisible()
  // The number of the issue is given by the server, so it is read from the newest cost row once
  // the success message has shown.
  await expect(row(page, db(projectCosts).rows.at(-1)!.sourceNo!)).toContainText('领料')
  await button(page, '录入费用').click()
  // One cent above the travel budget of 300 is refused, and exactly 300 passes. The limit itself
  // is therefore still allowed.
  await page.getByRole('spinbutton', { name: /金额/ }).fill('300.01')
  await button(dialog(page), '保存').click()
  await expect(page.getByText(/超出成本预算/)).toBeVisible()
  await page.getByRole('spinbutton', { name: /金额/ }).fill('300')
  await finish(page)
  await expect(row(page, new RegExp(`^${day()} 差旅 300\\.00`))).toBeVisible()

  const accountant = await as('accountant')
  await accountant.goto('/pm/accounting')
  await button(accountant, '展厅改造').click()
  await button(accountant, '添加款项').click()
  await accountant.getByRole('textbox', { name: '款项名称' }).fill('验收款')
  await accountant.getByRole('combobox', { name: '关联里程碑' }).click()
  await accountant.getByTitle(/^验收 \(/).click()
  await accountant.getByRole('spinbutton', { name: /金额/ }).fill(String(beside))
  await finish(accountant)
  await button(accountant, '开票').click()
  await finish(accountant, '确定')
  await expect(row(accountant, '验收款')).toContainText(/AR\d+/)
  // The bill number is kept from the row, to find the same bill in the receivables afterwards.
  const [billNo] = /AR\d+/.exec(await row(accountant, '验收款').innerText())!
  await button(accountant, '返回').click()
  // The first close creates vouchers. The second finds nothing left to post, so closing twice
  // doesn't book twice.
  for (const outcome of [/已生成 \d+ 张项目凭证/, /没有需要入账/]) {
    await button(accountant, '项目月结').click()
    await finish(accountant, '确定')
    await expect(accountant.getByText(outcome)).toBeVisible()
  }
  await accountant.goto('/fin/ar')
  await expect(row(accountant, billNo)).toContainText('1,060.00')
  expect(auditBooks(db)).toEqual([])
})

test("after a failed change of project, the old one's figures and buttons are gone", async ({
  page,
  demo,
}) => {
  await demo.signIn(page, 'weiran')
  await page.goto('/pm/cost')
  // The old project's button must have been visible, or its absence after the failure would prove
  // nothing.
  await expect(button(page, '编制预算')).toBeVisible()
  // Only the first budget request fails. The retry reaches the server and brings the button back.
  await page.route('**/api/pm/project/3/budget', (route) => route.fulfill({ status: 500 }), { times: 1 })
  await choose(page, '项目', 'PJ-003')
  await expect(button(page, '重试')).toBeVisible()
  await expect(button(page, '编制预算')).toHaveCount(0)
  await expect(page.getByRole('table')).toHaveCount(0)
  await button(page, '重试').click()
  await expect(button(page, '编制预算')).toBeVisible()
})

test.describe('in New York, in English', () => {
  test.use({ timezoneId: 'America/New_York' })

  test('a week runs from Monday to Sunday across the clock change', async ({ page, demo }) => {
    await demo.signIn(page, 'longfei', { locale: 'en-US' })
    await page.goto('/pm/timesheet')
    const week = page.getByRole('textbox', { name: 'Date' })
    // 8 March 2026 is a Sunday and the day New York's clocks go forward, so that week is an hour
    // short. Counting in steps of 24 hours could slip to a neighbouring day.
    await week.fill('2026-03-08')
    await week.press('Enter')
    await expect(page.getByText('2026-03-02 ~ 2026-03-08')).toBeVisible()
    await week.click()
    // The row reads as week number 10 followed by the days 2 to 8, without spaces between the
    // days.
    await expect(page.locator('.ant-picker-week-panel-row-selected')).toHaveText(/^10\s*2345678$/)
    await page.getByTitle('2026-03-15').click()
    await expect(page.getByText('2026-03-09 ~ 2026-03-15')).toBeVisible()
  })
})

test('the expense filter outlasts a change of project', async ({ page, demo }) => {
  await demo.signIn(page, 'weiran')
  await page.goto('/pm/cost')
  await pick(page, '成本类型', '差旅')
  // The wait starts before the choice that triggers the request, and is awaited only afterwards,
  // so a quick request isn't missed.
  const listed = page.waitForRequest(/\/api\/pm\/cost\?.*projectId=3/)
  await choose(page, '项目', 'PJ-003')
  expect((await listed).url()).toContain('costType=TRAVEL')
})

test('a tab without its right is absent and asks for nothing', async ({ page, demo }) => {
  const asked: string[] = []
  page.on('request', (request) => asked.push(request.url()))
  await demo.signIn(page, 'sales')
  await page.goto('/pm/project?id=1')
  // A member count above zero shows that the project has loaded, so the two checks after it don't
  // pass on an empty page.
  await expect(page.getByRole('tab', { name: /^成员（[1-9]/ })).toBeVisible()
  await expect(page.getByRole('tab', { name: /^(工时|费用)$/ })).toHaveCount(0)
  expect(asked.filter((url) => /\/api\/pm\/(timesheet|cost)/.test(url))).toEqual([])
})

test('a receivable is raised only for the customer whom the question has named', async ({ page, demo }) => {
  const { db } = demo.server
  // The item must not be billed yet, and its project must have a customer for the question to
  // name.
  const item = db(billingItems).rows.find(
    ({ projectId, billId }) => !billId && db(projects).get(projectId).customerId,
  )!
  const project = db(projects).get(item.projectId)
  const other = db(customers).rows.find(({ id }) => id !== project.customerId)!
  await demo.signIn(page, 'accountant')
  await page.goto('/pm/accounting')
  await button(page, project.name).click()
  await press(row(page, item.name), '开票')
  await expect(dialog(page)).toContainText(db(customers).get(project.customerId!).name)
  // Changes the server's own row while the question is open, as if a colleague had just edited the
  // project.
  project.customerId = other.id
  await button(dialog(page), '确定').click()
  // The first confirmation creates no bill. The question returns with the new customer's name, and
  // only a second confirmation raises the receivable, for that customer.
  await expect(dialog(page)).toContainText(other.name)
  expect(item.billId).toBeFalsy()
  await finish(page, '确定')
  expect(db(bills).get(item.billId!)).toMatchObject({ partnerId: other.id })
})
