/*
 * Takes work orders through their life on the page: release, issue of material, reporting,
 * receipt, closing, splitting and rework, along with supplements and the shop-floor board. Stock,
 * orders and approvals are prepared or read straight from the demo server's database, so a test
 * can compare what the page reports with what was booked. In the long first test each booking
 * changes the balances that the next check expects, so its steps cannot be reordered.
 */
import type { Page } from '@playwright/test'
import { actor } from '../demo-server/access.ts'
import { auditBooks } from '../demo-server/books/audit.ts'
import { incoming } from '../demo-server/books/opening.ts'
import { moveStock } from '../demo-server/books/stock.ts'
import { quantityOf, stock } from '../demo-server/books/stockTables.ts'
import { day } from '../demo-server/clock.ts'
import { supplements } from '../demo-server/modules/mes/supplements.ts'
import {
  draftWorkOrder,
  releaseWorkOrder,
  reportWork,
  workOrders,
} from '../demo-server/modules/mes/workOrderBook.ts'
import { materials } from '../demo-server/modules/wms/catalogue.ts'
import { warehouseIds } from '../demo-server/modules/wms/places.ts'
import { approveFully } from '../demo-server/modules/workflow/start.ts'
import { sumOf } from '../demo-server/money.ts'
import type { Database } from '../demo-server/state.ts'
import { expect, test } from './fixtures.ts'
import {
  answer,
  button,
  choose,
  dialog,
  finish,
  number,
  pick,
  pickIn,
  press,
  row,
  sees,
  top,
} from './steps.ts'

const quantities = (page: Page) => top(page).getByRole('spinbutton', { name: '数量' })
/**
 * The code must exist among the materials; an unknown one throws here.
 */
const idOf = (db: Database, code: string) => db(materials).rows.find((row) => row.code === code)!.id

/**
 * Removes all lines of the open form except those that mention the code. Counting does not wait
 * for the page, so the wanted row must be visible first, or the loop could end before the lines
 * have loaded. The locator is evaluated anew on each round, so deleting the first match repeatedly
 * works through them all.
 */
async function keepOnly(page: Page, code: string) {
  const others = top(page).getByRole('row').filter({ hasNotText: code }).getByRole('button', { name: '删除' })
  await expect(top(page).getByRole('row', { name: code })).toBeVisible()
  while (await others.count()) await others.first().click()
}

/**
 * The expected message follows from the kind unless the page words it differently, as it does for
 * supplements. The last match is taken because an earlier message with the same text may still be
 * showing.
 */
async function post(page: Page, kind: string, outcome = `${kind}成功`) {
  await button(top(page), `确认${kind}`).click()
  await expect(page.getByText(outcome).last()).toBeVisible()
}

/**
 * Sets up a released order for 20 pieces on the server, for the tests that are not about drafting
 * and releasing.
 */
function releasedOrder(db: Database) {
  const by = actor(db, 'planner')
  const order = draftWorkOrder(by, { materialId: idOf(db, 'THA-100'), qty: 20, planStart: day() })
  releaseWorkOrder(by, order)
  return order
}

test('a work order is released, printed, supplied, reported, received and closed', async ({ page, demo }) => {
  test.slow()
  const { db } = demo.server
  const [product, board] = [idOf(db, 'THA-100'), idOf(db, 'PCBA-THA-100')]
  // Two lots of 12 boards each: neither covers the 20 needed, so the issue has to draw on both.
  const lots = ['LOT-A', 'LOT-B'].map((batchNo) => incoming(db, board, 12, { batchNo }))
  moveStock(actor(db, 'warehouse'), { bizType: 'IN', docBizType: 'OTHER', docNo: 'IN-LOTS' }, lots)
  // A function, so that each call reads the current stock. It adds up a lot over all places where
  // it lies.
  const lotsLeft = () =>
    lots.map(({ batchNo }) => sumOf(db(stock).rows, (row) => (row.batchNo === batchNo ? row.qty : 0)))
  const productsIn = () =>
    [warehouseIds.finished, warehouseIds.defective].map((id) => quantityOf(db, product, id))
  // The demo data may already hold finished or defective pieces, so later checks compare with
  // these starting figures.
  const [good = 0, faulty = 0] = productsIn()
  await demo.signIn(page, 'admin')
  await page.goto('/mes/wo')

  await button(page, '新增工单').click()
  await page.getByRole('combobox', { name: '产品' }).fill('THA-100')
  // The anchor matters, as the code of the board, PCBA-THA-100, also contains THA-100.
  await page.locator('.ant-select-item-option:visible', { hasText: /^THA-100/ }).click()
  await page.getByRole('spinbutton', { name: '计划数量' }).fill('20')
  await answer(page, '保存', '保存成功')
  const order = db(workOrders).rows.at(-1)!
  await button(page, order.woNo).click()
  await button(top(page), '下达').click()
  await answer(page, '确定', '工单已下达')
  await button(top(page), '打印').click()
  await expect(page.getByRole('dialog').last()).toContainText(`生产任务单 ${order.woNo}`)
  await finish(page, '关闭')

  await button(top(page), '领料').click()
  await pick(page, '仓库', '车间线边仓')
  await keepOnly(page, 'PCBA-THA-100')
  await pick(page, '库位 / 批次', 'LOT-A')
  await quantities(page).fill('12')
  // A line takes one lot, so it is split: 12 from the first and 8 from the second. That leaves 0
  // and 4.
  await button(top(page), '拆行').click()
  await pick(page, '库位 / 批次', 'LOT-B')
  await quantities(page).last().fill('8')
  await post(page, '领料')
  await expect(top(page).getByText('已领 20 / 需求 20')).toBeVisible()
  expect(lotsLeft()).toEqual([0, 4])

  await top(page).getByRole('tab', { name: '工序' }).click()
  // Each operation is offered what the one before passed on. Assembly gets 20 and scraps 2, so 18
  // arrive at the next two.
  for (const [name, arrived, goodQty, scrapQty] of [
    ['整机装配', '20', '18', '2'],
    ['老化测试', '18', '18', '0'],
    ['包装', '18', '18', '0'],
  ] as const) {
    const row = top(page).getByRole('row', { name })
    await press(row, '报工')
    await expect(page.getByRole('spinbutton', { name: '合格数量' })).toHaveValue(arrived)
    await page.getByRole('spinbutton', { name: '合格数量' }).fill(goodQty)
    await page.getByRole('spinbutton', { name: '报废数量' }).fill(scrapQty)
    await answer(page, '提交', '报工成功')
    await expect(row).toContainText(`合格 18，报废 ${scrapQty}`)
  }
  await button(top(page), '关闭').click()
  // The order cannot be closed while its 2 scrapped pieces are not in stock. The dialog offers to
  // book them on the spot.
  await expect(dialog(page)).toContainText(/报废入库 · THA-100 .* × 2/)
  await button(dialog(page), '先报废入库').click()
  await pickIn(dialog(page).getByRole('combobox', { name: '仓库' }), '不良')
  await number(dialog(page), '成本价').fill('1')
  await button(dialog(page), '确认报废入库').click()
  await sees(page, '报废入库成功')
  expect(productsIn()).toEqual([good, faulty + 2])

  await button(top(page), '申请补料').click()
  await pick(page, '补料原因', '报废')
  await pick(page, '物料', 'PCBA-THA-100')
  await quantities(page).fill('2')
  await button(top(page), '提交申请').click()
  await expect(page.getByText('补料申请已提交')).toBeVisible()
  // The newest row is the request just submitted. Approving it on the server saves a second
  // sign-in, and opening the list afresh shows its new state.
  const request = db(supplements).rows.at(-1)!
  approveFully(db, request)
  await page.goto('/mes/supplement')
  await button(page, request.suppNo).click()
  await button(top(page), '发料').click()
  await pick(page, '仓库', '车间线边仓')
  await pick(page, '库位 / 批次', 'LOT-B')
  await post(page, '补料发料', '已发料')
  await expect(top(page).getByText(request.docNo!)).toBeVisible()
  await expect(button(top(page), '发料')).toHaveCount(0)
  // The supplement takes 2 more boards from the second lot, from 4 down to 2.
  expect(lotsLeft()).toEqual([0, 2])

  await page.goto(`/mes/wo?id=${order.id}`)
  // The id in the address opens the order and is then dropped from it.
  await expect(page).toHaveURL(/\/mes\/wo$/)
  await button(top(page), '退料').click()
  await pick(page, '仓库', '车间线边仓')
  await top(page).getByRole('textbox', { name: '批次号' }).fill('LOT-B')
  await quantities(page).fill('1')
  await post(page, '退料')
  expect(lotsLeft()).toEqual([0, 3])
  await button(top(page), '完工入库').click()
  await quantities(page).fill('18')
  await post(page, '完工入库')
  expect(productsIn()).toEqual([good + 18, faulty + 2])

  // The failure comes as an error code inside an ordinary HTTP 200 answer, and only once. It must
  // show its message and open no dialog, so that the next click on close works normally.
  await page.route(
    '**/close-cost',
    (route) => route.fulfill({ json: { code: 500, msg: '成本服务不可用' } }),
    { times: 1 },
  )
  await button(top(page), '关闭').click()
  await expect(page.getByText('成本服务不可用')).toBeVisible()
  await expect(page.getByRole('dialog')).toHaveCount(0)
  await button(top(page), '关闭').click()
  // 20 boards were issued and 2 supplied, and 1 came back, which makes 21. The order for 20 pieces
  // needs 20, so one is left to return before closing.
  await expect(dialog(page)).toContainText('PCBA-THA-100 主板组件 × 1')
  await button(dialog(page), '先退料').click()
  await pickIn(dialog(page).getByRole('combobox', { name: '仓库' }), '车间线边仓')
  await dialog(page).getByRole('textbox', { name: '批次号' }).fill('LOT-B')
  await button(dialog(page), '确认退料').click()
  await expect(page.getByRole('dialog')).toHaveCount(0)
  expect(lotsLeft()).toEqual([0, 4])
  await button(top(page), '关闭').click()
  await expect(page.getByRole('dialog')).toContainText('已归集成本')
  await finish(page, '确定')
  await sees(page, '关闭结转')
  // This is the same row object that was read after saving, so it shows the status set by the
  // server since.
  expect(order.status).toBe('CLOSED')
  expect(auditBooks(db)).toEqual([])
})

test('an order is scheduled, changed, split and reworked, and a supplement withdrawn', async ({
  page,
  demo,
}) => {
  const { db } = demo.server
  const order = releasedOrder(db)
  const work = { reportDate: day(), goodQty: 1, scrapQty: 0, hours: 1, remark: '' }
  // One good piece is reported before the page opens, so the order is already under way when its
  // quantity is changed and split.
  reportWork(actor(db, 'dengjun'), order, {
    ...work,
    opId: order.ops[0]!.id,
    operatorId: null,
    equipmentId: null,
    moldId: null,
  })
  await demo.signIn(page, 'planner')
  await page.goto(`/mes/wo?id=${order.id}`)

  await button(top(page), '排产').click()
  await answer(page, '确定', '排产完成')
  await button(top(page), '修改数量').click()
  // Zero is refused and the dialog stays open, so the valid quantity goes into the same field.
  await page.getByRole('spinbutton', { name: '计划数量' }).fill('0')
  await button(dialog(page), '保存').click()
  await sees(page, '请输入大于 0 的数量')
  await page.getByRole('spinbutton', { name: '计划数量' }).fill('30')
  await finish(page)
  await sees(page, '0 / 30')

  await button(top(page), '拆分').click()
  await page.getByRole('spinbutton', { name: '拆出数量' }).fill('12')
  await button(dialog(page), '保存').click()
  await sees(page, '拆分成功')
  await finish(page, '打开新工单')
  await sees(page, '0 / 12')
  await button(top(page), order.woNo).click()
  // Of the 30 pieces, 12 moved to the new order and 18 stay here.
  await expect(top(page).getByText('0 / 18')).toBeVisible()

  await button(top(page), '新建返工单').click()
  await page.getByRole('spinbutton', { name: '返工数量' }).fill('2')
  await button(dialog(page), '保存').click()
  await sees(page, '返工单已创建')
  await finish(page, '打开新工单')
  await sees(page, '返工来源')
  await button(top(page), '返回').click()
  // The rework order was created last, so it is the last row of the table. It is still a draft and
  // can be edited from the list.
  await press(row(page, db(workOrders).rows.at(-1)!.woNo), '编辑')
  await page.getByRole('spinbutton', { name: '计划数量' }).fill('3')
  await finish(page)
  await sees(page, '0 / 3')

  await page.goto('/mes/supplement')
  await button(page, '申请补料').click()
  await choose(page, '生产工单', order.woNo)
  await pick(page, '补料原因', '损耗')
  await pick(page, '物料', 'BOX-THA-100')
  await quantities(page).fill('2')
  await button(top(page), '提交申请').click()
  await press(row(page, order.woNo), '撤回')
  await answer(page, '确定', '已撤回')
})

test('the storekeeper is offered the stock documents of an order, and nothing else', async ({
  page,
  demo,
}) => {
  const order = releasedOrder(demo.server.db)
  await demo.signIn(page, 'warehouse')
  await page.goto(`/mes/wo?id=${order.id}`)
  // A list of texts must match the buttons in number and order, so one action too many fails the
  // test. The patterns allow for the space that Ant Design puts between the two characters of a
  // short button label.
  await expect(top(page).locator('.actions').last().getByRole('button')).toHaveText([
    /^退\s?料$/,
    /^领\s?料$/,
    '申请补料',
    '报废入库',
    '完工入库',
  ])
})

test('a request that fails to load leaves nothing of the one before', async ({ page, demo }) => {
  const { rows } = demo.server.db(supplements)
  const [approved, other] = [rows.find(({ status }) => status === 'APPROVED')!, rows[0]!]
  await demo.signIn(page, 'warehouse')
  await page.goto('/mes/supplement')
  await button(page, approved.suppNo).click()
  await expect(button(top(page), '发料')).toBeVisible()
  await button(top(page), '返回').click()
  // Without a limit on the number of times, this request keeps failing, so the page stays in its
  // error state while it is checked.
  await page.route(`**/mes/supplement/${other.id}`, (route) => route.abort())
  await button(page, other.suppNo).click()
  await expect(button(top(page), '重试')).toBeVisible()
  // Neither the number of the first request nor its button for issuing may remain, or the
  // storekeeper could act on the wrong request.
  await expect(top(page)).not.toContainText(new RegExp(`${approved.suppNo}|发\\s?料`))
})

test('in full screen the board shows its popups and messages, and keeps its rows through a failure', async ({
  page,
  demo,
}) => {
  const { woNo } = releasedOrder(demo.server.db)
  await demo.signIn(page, 'dengjun')
  await page.goto('/mes/board')
  const row = page.getByRole('row', { name: woNo })
  await row.getByRole('button').click()
  await button(page, '全屏').click()
  // Matches whatever element is in full screen at the time of use. Looking for popups and messages
  // inside it proves that they are visible there, since the browser hides what lies outside.
  const screen = page.locator(':fullscreen')
  await screen.getByRole('combobox', { name: '产线' }).click()
  await screen.locator('.ant-select-item-option', { hasText: '包装线' }).click()
  await expect(screen.getByRole('article')).toHaveCount(1)

  // From here each refresh gets an error code in a normal answer. The message has to appear while
  // the rows loaded earlier stay on the board.
  await page.route('**/api/mes/board*', (route) => route.fulfill({ json: { code: 500, msg: '服务繁忙' } }))
  await button(screen, '刷新').click()
  await expect(screen.getByText('服务繁忙')).toBeVisible()
  await expect(screen.getByText('刷新失败')).toBeVisible()
  await expect(screen.getByRole('cell', { name: '20 老化测试', exact: true })).toBeVisible()
  await screen.getByRole('button', { name: '退出全屏' }).click()
  // No match means that nothing is in full screen any more.
  await expect(screen).toHaveCount(0)
})
