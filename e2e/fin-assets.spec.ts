/*
 * Takes the accounting pages through assets, stock counts, consumables, standard costs, cost runs
 * and commissions, as the accountant or, for consumables, the warehouse user. After every test the
 * books are audited and must show no findings. Besides the normal course, the tests provoke
 * refusals and failed requests, then check that the page blocks the action or drops the figures it
 * showed before. Several steps reach into the server or its responses to create a state that the
 * pages wouldn't give at that moment.
 */
import { actor } from '../demo-server/access.ts'
import { auditBooks } from '../demo-server/books/audit.ts'
import { period } from '../demo-server/clock.ts'
import { runDepreciation } from '../demo-server/modules/fin/assets/assetBook.ts'
import { commissionSheets } from '../demo-server/modules/fin/costing/commissionBook.ts'
import {
  button,
  choose,
  confirm,
  dialog,
  enterDate,
  field,
  number,
  openTab,
  options,
  press,
  row,
  rowButtons,
  sees,
  sentBy,
  told,
} from './steps.ts'
import { expect, test } from './fixtures.ts'

/**
 * Puts a hyphen before the last two digits, the form the date field takes: 202512 becomes 2025-12.
 */
const lastMonth = String(period(-1)).replace(/(\d\d)$/, '-$1')

test.afterEach(({ demo }) => expect(auditBooks(demo.server.db)).toEqual([]))

test('an asset is bought, returned, depreciated and disposed of', async ({ page, demo }) => {
  await demo.signIn(page, 'accountant')
  await page.goto('/fin/asset')
  await button(page, '新增资产').click()
  await field(page, '资产编码').fill('FA-T1')
  await field(page, '资产名称').fill('测试台')
  await number(page, '原值').fill('10000')
  await choose(page, '供应商', 'S0015')
  await number(page, '进项税额').fill('1300')
  await choose(page, '折旧费用科目', '660205')
  // The payable is the original value plus the input tax, 10,000 + 1,300 = 11,300. No step enters
  // a useful life or a residual value, so the monthly figure below depends on what the form
  // presets.
  await sees(page, '将生成应付单 ¥11,300.00')
  await sees(page, '月折旧额约 ¥263.89')
  await button(page, '保存').click()
  await press(row(page, '测试台'), '变动 - 归还')
  await field(page, '归还后存放地点').fill('库房')
  await button(page, '确定').click()
  await expect(row(page, '测试台')).toContainText('闲置')
  await press(row(page, '测试台'), '履历')
  await sees(page, '- → 库房')
  await page.keyboard.press('Escape')
  await press(row(page, '测试台'), '删除')
  await confirm(page)

  const scope = row(page, '数字示波器')
  // Kept from before the depreciation run, to prove later that the run changed the asset's
  // progress.
  const before = await scope.getByRole('progressbar').getAttribute('aria-label')
  await openTab(page, '折旧计提')
  await button(page, '计提本期折旧').click()
  await sees(page, '项资产的折旧')
  await expect(page.locator('.ant-table-row')).toHaveCount(10)
  await button(page, '撤销计提').click()
  await confirm(page)
  // The run must be gone from the table before it is made a second time, or the old rows would
  // satisfy the next count.
  await expect(page.locator('.ant-table-row')).toHaveCount(0)
  // A click that comes sooner counts as the second half of a double click.
  await page.waitForTimeout(400)
  await button(page, '计提本期折旧').click()
  await expect(page.locator('.ant-table-row')).toHaveCount(10)
  await openTab(page, '资产卡片')
  await expect(scope.getByRole('progressbar')).not.toHaveAttribute('aria-label', before!)
  await button(scope, '更多').click()
  // A depreciated asset can be disposed of but no longer deleted, unlike the new one above. An
  // array of one text also requires that exactly one item matches.
  await expect(page.getByRole('menuitem').filter({ hasText: /处置|删除/ })).toHaveText(['处置'])
  await page.keyboard.press('Escape')
  await press(scope, '编辑')
  await expect(page.getByRole('spinbutton', { name: '原值' })).toBeDisabled()
  await field(page, '存放地点').fill('二号实验室')
  await button(page, '保存').click()
  await press(scope, '处置')
  await number(page, '处置收入').fill('20000')
  // Proceeds of 20,000 need an account to go to, so the first attempt is refused until one is
  // chosen.
  await button(page, '确定').click()
  await sees(page, '请选择收付款账户')
  await choose(page, '收付款账户', '100201')
  await sees(page, '处置净收益')
  await button(page, '确定').click()
  await expect(rowButtons(scope)).toHaveText(['履历'])
})

test('a count moves, loses and finds assets', async ({ page, demo }) => {
  await demo.signIn(page, 'accountant')
  await page.goto('/fin/asset-check')
  await button(page, '新增盘点').click()
  await field(page, '存放地点').fill('车间')
  await button(page, '确定').click()
  await press(row(page, '高速贴片机'), '正常')
  await press(row(page, '自动装配线'), '正常')
  await press(row(page, '回流焊炉'), '位置变更')
  await field(page, '实际存放地点').fill('贴片车间 2 线')
  await button(page, '确定').click()
  await press(row(page, '自动锁螺丝机'), '盘亏')
  await button(page, '确定').click()
  await button(page, '登记盘盈').click()
  await field(page, '资产名称').fill('工具柜')
  // The double click must register one found asset; the summary below counts exactly 1.
  await button(page, '确定').dblclick()
  await sees(page, '位置变更 1 项，盘亏 1 项，盘盈 1 项')
  await press(row(page, '工具柜'), '删除')
  await confirm(page)
  await button(page, '完成盘点').click()
  // Confirms without waiting for the dialog to close, because this attempt is refused: the period
  // has no depreciation yet. The dialog stays open, and the same confirmation succeeds after the
  // run on the server.
  await dialog(page).getByRole('button').last().click()
  await sees(page, '请先计提')
  runDepreciation(actor(demo.server.db, 'accountant'), period())
  await confirm(page)
  await sees(page, '已处置 1 项盘亏资产')
  await expect(row(page, '回流焊炉').getByRole('button')).toHaveCount(0)
})

test('consumables leave the stock, and another warehouse has other locations', async ({ page, demo }) => {
  await demo.signIn(page, 'warehouse')
  await page.goto('/fin/consumable')
  await button(page, '新增领用').click()
  await choose(page, '领用部门', '采购部')
  await choose(page, '仓库', '成品')
  // Picks a location in the first warehouse, then changes the warehouse. The location belongs to
  // the old one and must be dropped, so the request has to carry null for it.
  await page.getByRole('combobox', { name: '库位' }).click()
  await options(page).first().click()
  await choose(page, '仓库', '原')
  await choose(page, '费用科目', '660209')
  await choose(page, '物料', 'ESD')
  await number(page, '数量').fill('2')
  const { items } = await sentBy(page, 'POST', '/fin/consumable', () => button(page, '保存').click())
  expect(items).toMatchObject([{ locationId: null, qty: 2 }])
  await button(page, '编辑').click()
  await number(page, '数量').fill('3')
  await button(page, '保存').click()
  await sees(page, '3 件')
  await button(page, '确认出库').click()
  await confirm(page)
  await sees(page, '出库单')
  await button(page, '返回').click()
  await openTab(page, '领用台账')
  await expect(row(page, '采购部')).toContainText('3 件')
})

test('a standard cost version is priced, rolled up and released', async ({ page, demo }) => {
  await demo.signIn(page, 'accountant')
  await page.goto('/fin/std-cost')
  await button(page, '新增版本').click()
  await field(page, '版本名称').fill('调价版')
  await button(page, '保存').click()
  await page.getByRole('button', { name: '改价' }).first().click()
  await number(page, '标准价').fill('0')
  await button(page, '保存').click()
  await button(page, '成本卷算').click()
  // The one price set to 0 above has to be named as a warning after the roll-up.
  await sees(page, '有 1 种物料的标准成本为 0')
  await page.getByRole('button', { name: '成本构成' }).first().click()
  await sees(page, '人工费率')
  await page.keyboard.press('Escape')
  await button(page, '发布').click()
  await confirm(page)
  await button(page, '1 项').click()
  // A released version can't be repriced, so these buttons must be gone. Once the release is taken
  // back, the version can be deleted.
  await expect(page.getByRole('button', { name: /改价|成本构成/ })).toHaveCount(0)
  await button(page, '取消发布').click()
  await confirm(page)
  // Ant Design puts a space between the two characters of a short Chinese button label, which the
  // pattern allows for.
  await page.getByRole('button', { name: /删\s除/ }).click()
  await confirm(page)
  await expect(row(page, '调价版')).toHaveCount(0)
})

test('a cost run names what has no cost, and a failed variance report shows no other month', async ({
  page,
  demo,
}) => {
  await demo.signIn(page, 'accountant')
  // Lets the real run take place and changes just its answer, adding a material whose name
  // contains tags. The page must show the tags as plain text rather than as bold type.
  await page.route('**/api/fin/cost/*/run', async (route) => {
    const json = await (await route.fetch()).json()
    json.data.zeroCostMaterials = ['<b>螺钉</b>']
    await route.fulfill({ json })
  })
  await page.goto('/fin/cost')
  await button(page, '核算成本').click()
  await button(page, '确定').click()
  await sees(page, '<b>螺钉</b>')
  await confirm(page)
  await expect(page.locator('.ant-table-row')).toHaveCount(10)
  // Breaks the first filtered request. The table has to become empty instead of keeping rows that
  // don't fit the keyword, and the retry then gets through.
  await page.route('**/materials?*keyword=*', (route) => route.abort(), { times: 1 })
  await page.getByPlaceholder('物料编码').fill('ESD')
  await page.keyboard.press('Enter')
  await expect(page.locator('.ant-table-row')).toHaveCount(0)
  await button(page, '重试').click()
  await expect(page.locator('.ant-table-row').first()).toContainText('ESD')
  await button(page, '撤销核算').click()
  await confirm(page)
  await sees(page, '本期尚未核算成本')

  await openTab(page, '成本差异')
  await sees(page, '标准成本版本：')
  await page.route('**/variance', (route) => route.abort(), { times: 1 })
  await enterDate(page, '期间', lastMonth)
  // The report of the other month must disappear when the new one fails to load, or its figures
  // would pass for those of the chosen month.
  await expect(page.getByText('标准成本版本：')).toHaveCount(0)
  await button(page, '重试').click()
  await page.locator('.ant-table-row button').first().click()
  await expect(page.getByRole('dialog').locator('.ant-table-row').first()).toBeVisible()
})

test('commissions are adjusted and confirmed, but never for a month that failed to load', async ({
  page,
  demo,
}) => {
  await demo.signIn(page, 'accountant')
  await page.goto('/fin/commission')
  await openTab(page, '提成规则')
  await button(page, '新增规则').click()
  await field(page, '规则名称').fill('旺季加提')
  await number(page, '提成比例').fill('1.25')
  await button(page, '保存').click()
  await expect(row(page, '旺季加提')).toContainText('1.25%')

  await openTab(page, '提成计算')
  // Fails the first load of last month only; the retry below gets the real data.
  await page.route(`**/commission/${period(-1)}`, (route) => route.abort(), { times: 1 })
  await enterDate(page, '期间', lastMonth)
  await expect(button(page, '重试')).toBeVisible()
  // Without the month's data there must be nothing to confirm, calculate or adjust.
  await expect(page.getByRole('button', { name: /确\s?定|计算|调整/ })).toHaveCount(0)
  await button(page, '重试').click()
  await button(page, '取消确认').click()
  // Pressed directly because the server refuses: the commission is already part of the payroll.
  // The dialog stays open, and its confirmation goes through once the payroll link is removed
  // below.
  await button(dialog(page), '确定').click()
  await told(page, '提成已计入工资表')
  // As before the month's payroll.
  demo.server.db(commissionSheets).get(period(-1)).payrollId = undefined
  await confirm(page)
  await button(page, '调整').click()
  await number(page, '调整金额').fill('-50')
  await button(page, '保存').click()
  // Calculating again must keep the adjustment of -50, and also apply the rule added at the start,
  // which the expanded row shows.
  await button(page, '重新计算').click()
  await sees(page, '提成已计算')
  await sees(page, '-50.00')
  await page.locator('.ant-table-row-expand-icon').first().click()
  await sees(page, '旺季加提')
  await button(page, '确定').click()
  await confirm(page)
  // Confirming locks the month, so no adjustment may be offered any more.
  await expect(page.getByRole('button', { name: '调整' })).toHaveCount(0)
})
