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
import { press } from './steps.ts'

const top = (page: Page) => page.locator('.sub-page:not([inert])')
const loosely = (name: string) => new RegExp(`^${[...name].join('\\s?')}$`)
const act = (page: Page, name: string) =>
  top(page)
    .getByRole('button', { name: loosely(name) })
    .first()
    .click()
const quantities = (page: Page) => top(page).getByRole('spinbutton', { name: '数量' })
const idOf = (db: Database, code: string) => db(materials).rows.find((row) => row.code === code)!.id

async function choose(page: Page, name: string, text: string, { search = false } = {}) {
  const select = page.getByRole('combobox', { name }).last()
  await (search ? select.fill(text) : select.click())
  await page.locator('.ant-select-item-option:visible', { hasText: text }).first().click()
  await expect(page.locator('.ant-select-item-option:visible')).toHaveCount(0)
}

async function agree(page: Page, outcome: string, button = /确\s?定|保\s?存|提\s?交/) {
  await page.getByRole('dialog').getByRole('button', { name: button }).click()
  await expect(page.getByText(outcome).last()).toBeVisible()
}

async function keepOnly(page: Page, code: string) {
  const others = top(page).getByRole('row').filter({ hasNotText: code }).getByRole('button', { name: '删除' })
  await expect(top(page).getByRole('row', { name: code })).toBeVisible()
  while (await others.count()) await others.first().click()
}

async function post(page: Page, kind: string, outcome = `${kind}成功`) {
  await act(page, `确认${kind}`)
  await expect(page.getByText(outcome).last()).toBeVisible()
}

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
  const lots = ['LOT-A', 'LOT-B'].map((batchNo) => incoming(db, board, 12, { batchNo }))
  moveStock(actor(db, 'warehouse'), { bizType: 'IN', docBizType: 'OTHER', docNo: 'IN-LOTS' }, lots)
  const lotsLeft = () =>
    lots.map(({ batchNo }) => sumOf(db(stock).rows, (row) => (row.batchNo === batchNo ? row.qty : 0)))
  const productsIn = () =>
    [warehouseIds.finished, warehouseIds.defective].map((id) => quantityOf(db, product, id))
  const [good = 0, faulty = 0] = productsIn()
  await demo.signIn(page, 'admin')
  await page.goto('/mes/wo')

  await page.getByRole('button', { name: '新增工单' }).click()
  await page.getByRole('combobox', { name: '产品' }).fill('THA-100')
  await page.locator('.ant-select-item-option:visible', { hasText: /^THA-100/ }).click()
  await page.getByRole('spinbutton', { name: '计划数量' }).fill('20')
  await agree(page, '保存成功')
  const order = db(workOrders).rows.at(-1)!
  await page.getByRole('button', { name: order.woNo }).click()
  await act(page, '下达')
  await agree(page, '工单已下达')
  await act(page, '打印')
  await expect(page.getByRole('dialog').last()).toContainText(`生产任务单 ${order.woNo}`)
  await page
    .getByRole('dialog')
    .last()
    .getByRole('button', { name: /关\s?闭/ })
    .first()
    .click()

  await act(page, '领料')
  await choose(page, '仓库', '车间线边仓')
  await keepOnly(page, 'PCBA-THA-100')
  await choose(page, '库位 / 批次', 'LOT-A')
  await quantities(page).fill('12')
  await act(page, '拆行')
  await choose(page, '库位 / 批次', 'LOT-B')
  await quantities(page).last().fill('8')
  await post(page, '领料')
  await expect(top(page).getByText('已领 20 / 需求 20')).toBeVisible()
  expect(lotsLeft()).toEqual([0, 4])

  await top(page).getByRole('tab', { name: '工序' }).click()
  for (const [name, goodQty, scrapQty] of [
    ['整机装配', '18', '2'],
    ['老化测试', '18', '0'],
    ['包装', '18', '0'],
  ] as const) {
    const row = top(page).getByRole('row', { name })
    await press(row, '报工')
    await page.getByRole('spinbutton', { name: '合格数量' }).fill(goodQty)
    await page.getByRole('spinbutton', { name: '报废数量' }).fill(scrapQty)
    await agree(page, '报工成功')
    await expect(row).toContainText(`合格 18，报废 ${scrapQty}`)
  }
  await act(page, '报废入库')
  await choose(page, '仓库', '不良')
  await top(page).getByRole('spinbutton', { name: '成本价' }).fill('1')
  await post(page, '报废入库')
  expect(productsIn()).toEqual([good, faulty + 2])

  await act(page, '申请补料')
  await choose(page, '补料原因', '报废')
  await choose(page, '物料', 'PCBA-THA-100')
  await quantities(page).fill('2')
  await act(page, '提交申请')
  await expect(page.getByText('补料申请已提交')).toBeVisible()
  const request = db(supplements).rows.at(-1)!
  approveFully(db, request)
  await page.goto('/mes/supplement')
  await page.getByRole('button', { name: request.suppNo }).click()
  await act(page, '发料')
  await choose(page, '仓库', '车间线边仓')
  await choose(page, '库位 / 批次', 'LOT-B')
  await post(page, '补料发料', '已发料')
  await expect(top(page).getByText(request.docNo!)).toBeVisible()
  await expect(top(page).getByRole('button', { name: loosely('发料') })).toHaveCount(0)
  expect(lotsLeft()).toEqual([0, 2])

  await page.goto(`/mes/wo?id=${order.id}`)
  await expect(page).toHaveURL(/\/mes\/wo$/)
  await act(page, '退料')
  await choose(page, '仓库', '车间线边仓')
  await top(page).getByRole('textbox', { name: '批次号' }).fill('LOT-B')
  await quantities(page).fill('1')
  await post(page, '退料')
  expect(lotsLeft()).toEqual([0, 3])
  await act(page, '完工入库')
  await quantities(page).fill('18')
  await post(page, '完工入库')
  expect(productsIn()).toEqual([good + 18, faulty + 2])

  await page.route(
    '**/close-cost',
    (route) => route.fulfill({ json: { code: 500, msg: '成本服务不可用' } }),
    { times: 1 },
  )
  await act(page, '关闭')
  await expect(page.getByText('成本服务不可用')).toBeVisible()
  await expect(page.getByRole('dialog')).toHaveCount(0)
  await act(page, '关闭')
  await expect(page.getByRole('dialog')).toContainText('已归集成本')
  await agree(page, '关闭结转')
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
  reportWork(actor(db, 'dengjun'), order, {
    ...work,
    opId: order.ops[0]!.id,
    operatorId: null,
    equipmentId: null,
    moldId: null,
  })
  await demo.signIn(page, 'planner')
  await page.goto(`/mes/wo?id=${order.id}`)

  await act(page, '排产')
  await agree(page, '排产完成')
  await act(page, '修改数量')
  await page.getByRole('spinbutton', { name: '计划数量' }).fill('0')
  await agree(page, '请输入大于 0 的数量')
  await page.getByRole('spinbutton', { name: '计划数量' }).fill('30')
  await agree(page, '0 / 30')

  await act(page, '拆分')
  await page.getByRole('spinbutton', { name: '拆出数量' }).fill('12')
  await agree(page, '拆分成功')
  await agree(page, '0 / 12', /打开新工单/)
  await act(page, order.woNo)
  await expect(top(page).getByText('0 / 18')).toBeVisible()

  await act(page, '新建返工单')
  await page.getByRole('spinbutton', { name: '返工数量' }).fill('2')
  await agree(page, '返工单已创建')
  await agree(page, '返工来源', /打开新工单/)
  await act(page, '返回')
  await page
    .getByRole('row', { name: db(workOrders).rows.at(-1)!.woNo })
    .getByRole('button', { name: '编辑' })
    .click()
  await page.getByRole('spinbutton', { name: '计划数量' }).fill('3')
  await agree(page, '0 / 3')

  await page.goto('/mes/supplement')
  await page.getByRole('button', { name: '申请补料' }).click()
  await choose(page, '生产工单', order.woNo, { search: true })
  await choose(page, '补料原因', '损耗')
  await choose(page, '物料', 'BOX-THA-100')
  await quantities(page).fill('2')
  await act(page, '提交申请')
  await press(page.getByRole('row', { name: order.woNo }), '撤回')
  await agree(page, '已撤回')
})

test('the storekeeper is offered the stock documents of an order, and nothing else', async ({
  page,
  demo,
}) => {
  const order = releasedOrder(demo.server.db)
  await demo.signIn(page, 'warehouse')
  await page.goto(`/mes/wo?id=${order.id}`)
  await expect(top(page).locator('.actions').last().getByRole('button')).toHaveText([
    loosely('退料'),
    loosely('领料'),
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
  await page.getByRole('button', { name: approved.suppNo }).click()
  await expect(top(page).getByRole('button', { name: loosely('发料') })).toBeVisible()
  await act(page, '返回')
  await page.route(`**/mes/supplement/${other.id}`, (route) => route.abort())
  await page.getByRole('button', { name: other.suppNo }).click()
  await expect(top(page).getByRole('button', { name: /重\s?试/ })).toBeVisible()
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
  await page.getByRole('button', { name: '全屏' }).click()
  const screen = page.locator(':fullscreen')
  await screen.getByRole('combobox', { name: '产线' }).click()
  await screen.locator('.ant-select-item-option', { hasText: '包装线' }).click()
  await expect(screen.getByRole('article')).toHaveCount(1)

  await page.route('**/api/mes/board*', (route) => route.fulfill({ json: { code: 500, msg: '服务繁忙' } }))
  await screen.getByRole('button', { name: /刷\s?新/ }).click()
  await expect(screen.getByText('服务繁忙')).toBeVisible()
  await expect(screen.getByText('刷新失败')).toBeVisible()
  await expect(screen.getByRole('cell', { name: '20 老化测试', exact: true })).toBeVisible()
  await screen.getByRole('button', { name: '退出全屏' }).click()
  await expect(screen).toHaveCount(0)
})
