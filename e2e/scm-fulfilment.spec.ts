/*
 * Drives the sales fulfilment screens in a browser and checks the outcome in the demo server's own
 * tables, which the tests read and change directly. The long first test takes one order from price
 * list to signed delivery, and each of its steps builds on what the step before has left. The
 * other tests put stock, orders or notices in place through server functions, or start from demo
 * data, and use the pages for what they are about. Where goods or consignment stock are settled,
 * an audit of the books closes the test.
 */
import type { Page } from '@playwright/test'
import { actor } from '../demo-server/access.ts'
import { auditBooks } from '../demo-server/books/audit.ts'
import { outgoing } from '../demo-server/books/opening.ts'
import { quantityOf } from '../demo-server/books/stockTables.ts'
import { announceDelivery, confirmPicks, deliveries } from '../demo-server/modules/scm/deliveryBook.ts'
import { approveOrder, orders, placeOrder } from '../demo-server/modules/scm/orderBook.ts'
import { materialByCode } from '../demo-server/modules/scm/pricing.ts'
import { rebateFigures, rebates } from '../demo-server/modules/scm/rebates.ts'
import { shipments } from '../demo-server/modules/scm/shipments.ts'
import { waves } from '../demo-server/modules/scm/waves.ts'
import { warehouseIds } from '../demo-server/modules/wms/places.ts'
import { approveFully } from '../demo-server/modules/workflow/start.ts'
import { expect, test } from './fixtures.ts'
import {
  answer,
  button,
  choose,
  dialog,
  finish,
  number,
  openTab,
  options,
  pick,
  press,
  row,
  sentBy,
  told,
  top,
} from './steps.ts'

/** What is printed; its preview is closed. */
async function printed(page: Page, name: string): Promise<string> {
  const job = await sentBy(page, 'POST', '/print/pdf', () => button(page, name).click())
  await dialog(page).locator('.ant-modal-close').click()
  // Waits until the preview is really gone, since a later lookup of a dialog could otherwise still
  // hit it.
  await expect(page.getByRole('dialog')).toHaveCount(0)
  // Returned as text, so that a test can look for a fragment without knowing how the print job is
  // laid out.
  return JSON.stringify(job)
}

test('a listed price is quoted, ordered, picked in a wave, packed, shipped and signed for', async ({
  page,
  demo,
}) => {
  test.slow()
  const { db } = demo.server
  const { id: materialId, name } = materialByCode(db, 'SEN-T01')
  outgoing(actor(db, 'warehouse'), materialId, 200, warehouseIds.finished)
  const inStock = () => quantityOf(db, materialId, warehouseIds.finished)
  const agreement = db(rebates).rows.find(
    ({ customerId, status }) => customerId === 2 && status === 'ACTIVE',
  )!
  // Lowers the first tier to 1, so that the small order of this test is enough to raise the
  // rebate.
  agreement.tiers[0]!.minAmount = 1
  // Taken after the stock and the tier were prepared, so the comparisons at the end show just what
  // the order itself has changed.
  const before = { stock: inStock(), rebate: rebateFigures(db, agreement).rebateAmount }
  // A function, because the order does not exist yet and its state is wanted afresh at each check.
  // It means the newest sales order, so nothing in this test may place another one. The notices
  // come in the order of their creation: first the one for 6, then the one for 4.
  const order = () => db(orders.sales).rows.at(-1)!
  const notices = () => db(deliveries).rows.filter(({ orderId }) => orderId === order().id)
  await demo.signIn(page, 'admin')

  // Used twice: the approved order has to be found as a backorder, and after delivery the same
  // search has to come back empty.
  async function lookForBackorder() {
    await page.goto('/scm/backorder')
    await page.getByLabel('关键').fill(order().orderNo)
    await button(page, '查询').click()
  }

  await test.step('the price list feeds a quotation, which becomes an approved order', async () => {
    await page.goto('/scm/price-list')
    await button(page, '新增价格').click()
    await choose(page, '物料', name)
    await choose(page, '客户专属', 'C0002')
    await number(page, '含税单价').fill('77.7')
    await finish(page)

    await page.goto('/scm/quotation')
    await button(page, '新建报价单').click()
    await choose(page, '客户', 'C0002')
    await button(page, '添加物料').click()
    await choose(page, '物料', name)
    await number(page, '数量').fill('10')
    // Nobody typed this price into the quotation. It comes from the customer's own entry in the
    // price list, and the pattern allows for trailing zeros.
    await expect(number(page, '含税单价')).toHaveValue(/^77\.7/)
    await button(page, '保存草稿').click()
    await expect(page).toHaveURL(/id=\d+/)
    await button(page, '提交').click()
    await finish(page, '确定')
    await button(page, '转销售订单').click()
    await pick(page, '发货仓库', '成品仓')
    await button(dialog(page), '确定').click()
    await button(page, '去查看').click()
    await button(page, '审核订单').click()
    await finish(page, '确定')
    // Completes the approval in the server's data, without signing in as the approvers. The total
    // is 10 × 77.7 = 777.
    approveFully(db, order())
    expect(order()).toMatchObject({ status: 'APPROVED', totalAmount: 777 })

    await lookForBackorder()
    await expect(page.getByText('共 1 条').last()).toBeVisible()
    await press(page.getByRole('main'), '预计可交付数量')
    await expect(dialog(page)).toContainText(name)
  })

  await test.step('two notices share the order and are picked in one wave', async () => {
    await page.goto(`/scm/sales?id=${order().id}`)
    await button(page, '销售发货通知').click()
    await number(page, '通知数量').fill('6')
    await button(page, '保存').click()
    await expect(top(page).getByText('通知 6')).toBeVisible()
    await button(page, '返回').click()
    await button(page, '新建发货通知').click()
    await pick(page, '销售订单', order().orderNo)
    await expect(top(page).getByText('已通知未出库 6')).toBeVisible()
    // The form proposes what no notice covers yet: 10 ordered − 6 announced = 4.
    await expect(number(page, '通知数量')).toHaveValue('4')
    await button(page, '保存').click()
    await expect(top(page).getByText('通知 4')).toBeVisible()
    await button(page, '返回').click()

    // Both notices have to be ticked before the button can count 2 and put them into a single
    // wave.
    for (const { deliveryNo } of notices()) await page.getByRole('checkbox', { name: deliveryNo }).check()
    await page.getByRole('button', { name: '生成批量拣货 (2)' }).click()
    await expect(top(page).getByText(`${notices()[1]!.deliveryNo} × 4`)).toBeVisible()
    expect(await printed(page, '打印拣货单')).toContain(`${notices()[0]!.deliveryNo}×6`)
    await button(page, '完成拣货').click()
    await answer(page, '确定', '2 张通知已全部确认')
  })

  await test.step('the goods are packed, labelled and shipped', async () => {
    const [first, second] = notices()
    await page.goto(`/scm/sales?id=${order().id}`)
    await openTab(top(page), '发货通知')
    await top(page).getByRole('link', { name: first!.deliveryNo }).click()
    await button(page, '装一箱').click()
    await number(page, '装入数量').fill('4')
    await number(page, '毛重').fill('2.5')
    await finish(page)
    await button(page, '装一箱').click()
    // The first box took 4 of the 6, so the second is offered the remaining 2. With nothing left
    // to pack, a third box must not be possible. The second box gets no weight, hence the total of
    // 2.5 kg.
    await expect(number(page, '装入数量')).toHaveValue('2')
    await finish(page)
    await expect(top(page).getByText('装箱（2 箱，毛重 2.5 kg）')).toBeVisible()
    await expect(top(page).getByRole('button', { name: '装一箱' })).toBeDisabled()
    expect(await printed(page, '装箱单')).toContain(`${first!.deliveryNo}-02`)
    await button(page, '箱标签').click()
    // The labels are a document inside a frame, out of reach for a text search on the page, so its
    // source attribute is read instead.
    await expect(dialog(page).locator('iframe')).toHaveAttribute('srcdoc', /1 \/ 2/)
    await finish(page, '打印')

    // The later notice goes out first, and it has no boxes: neither the order of creation nor
    // packing may hold up the shipment.
    for (const { id } of [second!, first!]) {
      await page.goto(`/scm/delivery?id=${id}`)
      await button(page, '出库').click()
      await button(dialog(page), '出库').click()
      await button(page, '查看出库单').click()
      await expect(top(page)).toContainText(order().orderNo)
    }
  })

  await test.step('the shipment is followed until the customer signs', async () => {
    await page.goto('/scm/sales-out')
    await press(row(page, notices()[0]!.tradeDocNo!), '发运')
    await expect(dialog(page).getByLabel('收货人')).not.toHaveValue('')
    await pick(page, '承运商', '顺丰')
    await finish(page)
    await page.getByRole('link', { name: db(shipments).rows.at(-1)!.shipNo }).click()
    await button(page, '发运').click()
    await dialog(page).getByLabel('运单号').fill('SF100200')
    await finish(page, '确定')
    await button(page, '签收').click()
    await finish(page, '确定')
    await expect(top(page).getByText('客户已签收')).toBeVisible()
  })

  await lookForBackorder()
  await expect(page.locator('.ant-table-row')).toHaveCount(0)
  expect(order().status).toBe('COMPLETED')
  // Both notices together took 6 + 4 = 10 pieces out of the warehouse.
  expect(inStock()).toBe(before.stock - 10)
  expect(rebateFigures(db, agreement).rebateAmount).toBeGreaterThan(before.rebate)
  expect(auditBooks(db)).toEqual([])
})

test('serial numbers are picked at the desk, and a slow answer for another order is dropped', async ({
  page,
  demo,
}) => {
  const { db } = demo.server
  const by = actor(db, 'sales')
  // The quantities tell the orders apart: 5 − 4 × 0 = 5 for the slow one and 5 − 4 × 1 = 1 for the
  // wanted one.
  const [slow, wanted] = ['SEN-T01', 'GTW-300'].map((code, index) => {
    const items = [{ materialId: materialByCode(db, code).id, qty: 5 - 4 * index }]
    const order = placeOrder(by, 'sales', {
      partnerId: 3,
      warehouseId: warehouseIds.finished,
      items,
      promotions: 'none',
    })
    approveOrder(by, 'sales', order)
    return order
  })
  let release = async () => {}
  // Holds back the answer for the slow order. The handler doesn't continue the request, but stores
  // how to do so in release, and the test calls that once the other order is on the screen.
  await page.route(`**/api/scm/sales/order/${slow!.id}`, (route) => void (release = () => route.continue()))
  await demo.signIn(page, 'warehouse')
  await page.goto('/scm/delivery')
  await button(page, '新建发货通知').click()
  await pick(page, '销售订单', slow!.orderNo)
  await pick(page, '销售订单', wanted!.orderNo)
  await expect(number(page, '通知数量')).toHaveValue('1')
  // The wait is set up before the request is let go, so the late answer cannot slip past it. After
  // that the form must still belong to the second order, with quantity 1.
  await Promise.all([page.waitForResponse(`**/order/${slow!.id}`), release()])
  await button(page, '保存').click()
  await expect(top(page).getByText('通知 1')).toBeVisible()
  const notice = db(deliveries).rows.at(-1)!
  expect(notice.orderId).toBe(wanted!.id)

  await button(page, '重新生成建议').click()
  await finish(page, '确定')
  await button(page, '确认拣货').click()
  await button(page, '删除行').click()
  await finish(page, '确定')
  await button(page, '添加库位').click()
  // The suggested line is gone and an empty one was added, so there is unsaved work. Leaving has
  // to ask, and staying must keep the new line for the choice of location below.
  await button(page, '返回').click()
  await finish(page, '继续拣货')
  await pick(page, '库位 / 批次', '可用')
  // This material is tracked by serial number. One piece without a number is a mismatch, so the
  // first attempt is refused and the second, with a number chosen, succeeds.
  await button(page, '确认拣货').click()
  await told(page, '序列号个数与拣货数量不一致')
  await top(page).locator('.serial-input').getByRole('combobox').click()
  await options(page).filter({ hasText: 'GTW300' }).first().click()
  await button(page, '确认拣货').click()
  await told(page, '已确认拣货')
  // The notice read before picking is the server's own row, so its picks now hold the serial
  // number chosen on the page.
  expect(await printed(page, '打印拣货单')).toContain(notice.picks[0]!.serials[0])

  await button(page, '装一箱').click()
  await finish(page)
  await button(page, '编辑').click()
  await dialog(page).getByLabel('备注').fill('易碎')
  await finish(page)
  await expect(top(page).getByText('易碎')).toBeVisible()
  await button(page, '删除').click()
  await finish(page, '删除')
  await expect(top(page).getByText('还没有装箱')).toBeVisible()
  await button(page, '取消通知').click()
  await finish(page, '确定')
  // A cancelled notice leaves nothing to do, so the bar with its actions has to disappear.
  await expect(top(page).locator('.sub-page-footer')).toHaveCount(0)
})

test('who cuts an order, or hands over its goods, sees what is picked for it', async ({ page, demo }) => {
  const { db } = demo.server
  const by = actor(db, 'warehouse')
  const { id: materialId } = materialByCode(db, 'SEN-T01')
  const warehouseId = warehouseIds.finished
  outgoing(by, materialId, 50, warehouseId)
  const items = [{ materialId, qty: 20, price: 100 }]
  const order = placeOrder(by, 'sales', { partnerId: 2, warehouseId, items, promotions: 'none' })
  approveOrder(by, 'sales', order)
  // Announces part of the order's single line. It is called once before the change form is opened
  // and once while it is open.
  const announce = (qty: number) => {
    const lines = [{ orderItemId: order.items[0]!.id, qty, remark: null }]
    const head = { orderId: order.id, warehouseId, shipDate: null, remark: null }
    return announceDelivery(by, { ...head, items: lines })
  }
  const picked = announce(8)
  confirmPicks(
    by,
    picked,
    picked.picks.map((part) => ({ ...part, serialNos: null })),
  )
  await demo.signIn(page, 'admin')
  await page.goto(`/scm/sales?id=${order.id}`)
  await button(page, '变更').click()
  await expect(top(page)).toContainText(`${picked.deliveryNo} (8 · 已拣货)`)
  // This notice arises behind the back of the open form. With it 8 + 3 = 11 pieces are announced,
  // more than the new quantity of 9, so the first submission has to show it instead of taking
  // effect, and the second one goes through.
  const added = announce(3)
  await top(page).getByLabel('变更原因').fill('客户减少')
  await number(page, '新数量').fill('9')
  await button(page, '提交变更').click()
  await expect(top(page)).toContainText(`${added.deliveryNo} (3 · 待拣货)`)
  await button(page, '提交变更').click()
  await told(page, '变更已生效')
  // The cut falls on the notice that is not picked yet: 3 − 2 = 1. What is already picked stays at
  // 8, and 8 + 1 makes the new 9.
  expect([picked, added].map(({ status, totalQty }) => [status, totalQty])).toEqual([
    ['PICKED', 8],
    ['PENDING', 1],
  ])

  await button(page, '销售出库').click()
  await expect(top(page)).toContainText(`${picked.deliveryNo} (8 · 已拣货)`)
  await pick(page, '库位 / 批次', '可用')
  // One piece is shipped straight from the order. It must use up the pending notice for 1, and
  // leave the 8 that are set aside for the picked notice alone.
  await number(page, '数量').fill('1')
  await button(page, '确认出库').click()
  await told(page, '销售出库成功')
  expect([picked.status, added.status]).toEqual(['PICKED', 'SHIPPED'])
})

test('a wave gives its notices back, and a delayed shipment goes on', async ({ page, demo }) => {
  const { db } = demo.server
  // Relies on a demo wave in picking that holds two notices. One is moved out and the other is
  // freed by cancelling, so in the end no notice may carry the wave's number.
  const wave = db(waves).rows.find(({ status }) => status === 'PICKING')!
  await demo.signIn(page, 'warehouse')
  await page.goto(`/scm/wave?id=${wave.id}`)
  await button(page, '重新生成建议').click()
  await told(page, '已重新生成')
  await openTab(top(page), '发货通知（2）')
  await button(page, '移出').click()
  await finish(page, '确定')
  await expect(top(page).getByRole('tab', { name: '发货通知（1）' })).toBeVisible()
  await button(page, '取消批量拣货').click()
  await finish(page, '确定')
  expect(db(deliveries).rows.filter(({ waveNo }) => waveNo === wave.waveNo)).toEqual([])

  const withStatus = (wanted: string) => db(shipments).rows.find(({ status }) => status === wanted)!.shipNo
  // Both numbers are read before anything changes, as the steps below delete the one shipment and
  // move the other on.
  const [waiting, delayed] = [withStatus('PENDING'), withStatus('EXCEPTION')]
  await page.goto('/scm/shipment')
  await press(row(page, waiting), '删除')
  await finish(page, '删除')
  await press(row(page, delayed), '编辑')
  await dialog(page).getByLabel('联系电话').fill('13900000000')
  await finish(page)
  await expect(row(page, waiting)).toHaveCount(0)
  await page.getByRole('link', { name: delayed }).click()
  await button(page, '继续运输').click()
  await finish(page, '确定')
  for (const event of ['添加轨迹', '标记异常']) {
    await button(page, event).click()
    await dialog(page).getByRole('textbox').fill(`${event}的说明`)
    await finish(page, '确定')
    await expect(top(page).getByText(`${event}的说明`)).toBeVisible()
  }
  await expect(top(page)).toContainText('13900000000')
})

test('consignment settles the lines that the filter hides, too', async ({ page, demo }) => {
  const { db } = demo.server
  await demo.signIn(page, 'admin')
  await page.goto('/scm/consign')
  await pick(page, '客户寄售仓', '华东')
  // Rows with serial numbers are left out. First and last must be two different rows, or the
  // second quantity would overwrite the first.
  const plain = page.getByRole('row', { name: 'A-01' }).filter({ hasNotText: '序列号' })
  await plain.first().getByLabel('售出数量').fill('2')
  await plain.last().getByLabel('售出数量').fill('3')
  // A rate of 0 is a real value and must not fall back to 13, the rate that the untouched line
  // keeps.
  await plain.last().getByLabel('税率').fill('0')
  await openTab(page, '供应商')
  await finish(page, '继续编辑')
  // This filter matches no material, so both filled lines vanish from the table. The settlement
  // still has to count them: 2 lines, 2 + 3 = 5 pieces.
  await page.getByLabel('物料编码').fill('没有这种物料')
  await button(page, '结算售出').click()
  await expect(dialog(page)).toContainText('共 2 行、数量 5')
  await finish(page, '确定')
  await expect(page.getByRole('link', { name: '查看销售订单' })).toBeVisible()
  await expect(page.getByText('已填 0 行')).toBeVisible()
  const items = [
    { qty: 2, taxRate: 13 },
    { qty: 3, taxRate: 0 },
  ]
  expect(db(orders.sales).rows.at(-1)).toMatchObject({ source: 'CONSIGN', status: 'COMPLETED', items })

  await openTab(page, '供应商')
  await pick(page, '供应商寄售仓', '恒芯')
  await page.getByRole('spinbutton', { name: '领用数量' }).first().fill('100')
  await button(page, '结算领用').click()
  // Without a target warehouse the settlement is refused, but the quantity stays in the form: it
  // isn't typed again before the next attempt.
  await told(page, '请选择转入仓库')
  await pick(page, '转入仓库', '原料仓')
  await button(page, '结算领用').click()
  await finish(page, '确定')
  await expect(page.getByText('寄售仓已生成寄售消耗出库单')).toBeVisible()
  expect(auditBooks(db)).toEqual([])
})
