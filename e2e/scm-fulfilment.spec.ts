import type { Page } from '@playwright/test'
import { actor } from '../demo-server/access.ts'
import { auditBooks } from '../demo-server/books/audit.ts'
import { outgoing } from '../demo-server/books/opening.ts'
import { quantityOf } from '../demo-server/books/stockTables.ts'
import { deliveries } from '../demo-server/modules/scm/deliveryBook.ts'
import { approveOrder, orders, placeOrder } from '../demo-server/modules/scm/orderBook.ts'
import { materialByCode } from '../demo-server/modules/scm/pricing.ts'
import { rebateFigures, rebates } from '../demo-server/modules/scm/rebates.ts'
import { shipments } from '../demo-server/modules/scm/shipments.ts'
import { waves } from '../demo-server/modules/scm/waves.ts'
import { warehouseIds } from '../demo-server/modules/wms/places.ts'
import { approveFully } from '../demo-server/modules/workflow/start.ts'
import { expect, test } from './fixtures.ts'
import { press } from './steps.ts'

/** What a user does on the page that lies on top, and in the dialog above it. */
function screenOf(page: Page) {
  const top = page.locator('.sub-page:not([inert])')
  const dialog = page.getByRole('dialog').last()
  // The kit puts a blank between two Chinese characters.
  const named = (name: string) => ({ name: new RegExp(`(^| )${[...name].join(' ?')}$`) })
  return {
    top,
    dialog,
    row: (text: string) => page.getByRole('row').filter({ hasText: text }),
    number: (name: string) => page.getByRole('spinbutton', { name }),
    click: (name: string) => page.getByRole('button', named(name)).last().click(),
    told: (text: string) => expect(page.locator('.ant-message').getByText(text).last()).toBeVisible(),
    async answer(name = '确定') {
      const asking = await dialog.elementHandle()
      await dialog.getByRole('button', named(name)).click()
      await asking!.waitForElementState('hidden')
    },
    async choose(name: string, text: string, { typed = false } = {}) {
      await page.getByRole('combobox', { name }).last().click()
      if (typed) await page.keyboard.type(text)
      await page.locator('.ant-select-item-option:visible', { hasText: text }).first().click()
    },
    async printed(name: string) {
      const request = page.waitForRequest((each) => each.method() === 'POST' && /print/.test(each.url()))
      await page.getByRole('button', named(name)).click()
      const job = (await request).postData()
      await dialog.locator('.ant-modal-close').click()
      await expect(page.getByRole('dialog')).toHaveCount(0)
      return job
    },
  }
}

test('a listed price is quoted, ordered, picked in a wave, packed, shipped and signed for', async ({
  page,
  demo,
}) => {
  test.slow()
  const { db } = demo.server
  const { top, dialog, row, number, click, told, answer, choose, printed } = screenOf(page)
  const { id: materialId, name } = materialByCode(db, 'SEN-T01')
  outgoing(actor(db, 'warehouse'), materialId, 200, warehouseIds.finished)
  const inStock = () => quantityOf(db, materialId, warehouseIds.finished)
  const agreement = db(rebates).rows.find(
    ({ customerId, status }) => customerId === 2 && status === 'ACTIVE',
  )!
  agreement.tiers[0]!.minAmount = 1
  const before = { stock: inStock(), rebate: rebateFigures(db, agreement).rebateAmount }
  const order = () => db(orders.sales).rows.at(-1)!
  const notices = () => db(deliveries).rows.filter(({ orderId }) => orderId === order().id)
  await demo.signIn(page, 'admin')

  async function lookForBackorder() {
    await page.goto('/scm/backorder')
    await page.getByLabel('关键').fill(order().orderNo)
    await click('查询')
  }

  await test.step('the price list feeds a quotation, which becomes an approved order', async () => {
    await page.goto('/scm/price-list')
    await click('新增价格')
    await choose('物料', name, { typed: true })
    await choose('客户专属', 'C0002', { typed: true })
    await number('含税单价').fill('77.7')
    await answer('保存')

    await page.goto('/scm/quotation')
    await click('新建报价单')
    await choose('客户', 'C0002', { typed: true })
    await click('添加物料')
    await choose('物料', name, { typed: true })
    await number('数量').fill('10')
    await expect(number('含税单价')).toHaveValue(/^77\.7/)
    await click('保存草稿')
    await expect(page).toHaveURL(/id=\d+/)
    await click('提交')
    await answer()
    await click('转销售订单')
    await choose('发货仓库', '成品仓')
    await answer()
    await click('去查看')
    await click('审核订单')
    await answer()
    approveFully(db, order())
    expect(order()).toMatchObject({ status: 'APPROVED', totalAmount: 777 })

    await lookForBackorder()
    await expect(page.getByText('共 1 条').last()).toBeVisible()
    await press(page.getByRole('main'), '预计可交付数量')
    await expect(dialog).toContainText(name)
  })

  await test.step('two notices share the order and are picked in one wave', async () => {
    await page.goto(`/scm/sales?id=${order().id}`)
    await click('销售发货通知')
    await number('通知数量').fill('6')
    await click('保存')
    await expect(top.getByText('通知 6')).toBeVisible()
    await click('返回')
    await click('新建发货通知')
    await choose('销售订单', order().orderNo)
    await expect(top.getByText('已通知未出库 6')).toBeVisible()
    await expect(number('通知数量')).toHaveValue('4')
    await click('保存')
    await expect(top.getByText('通知 4')).toBeVisible()
    await click('返回')

    for (const { deliveryNo } of notices()) await page.getByRole('checkbox', { name: deliveryNo }).check()
    await page.getByRole('button', { name: '生成批量拣货 (2)' }).click()
    await expect(top.getByText(`${notices()[1]!.deliveryNo} × 4`)).toBeVisible()
    expect(await printed('打印拣货单')).toContain(`${notices()[0]!.deliveryNo}×6`)
    await click('完成拣货')
    await answer()
    await told('2 张通知已全部确认')
  })

  await test.step('the goods are packed, labelled and shipped', async () => {
    const [first, second] = notices()
    await page.goto(`/scm/sales?id=${order().id}`)
    await top.getByRole('tab', { name: '发货通知' }).click()
    await top.getByRole('link', { name: first!.deliveryNo }).click()
    await click('装一箱')
    await number('装入数量').fill('4')
    await number('毛重').fill('2.5')
    await answer('保存')
    await click('装一箱')
    await expect(number('装入数量')).toHaveValue('2')
    await answer('保存')
    await expect(top.getByText('装箱（2 箱，毛重 2.5 kg）')).toBeVisible()
    await expect(top.getByRole('button', { name: '装一箱' })).toBeDisabled()
    expect(await printed('装箱单')).toContain(`${first!.deliveryNo}-02`)
    await click('箱标签')
    await expect(dialog.locator('iframe')).toHaveAttribute('srcdoc', /1 \/ 2/)
    await answer('打印')

    for (const { id } of [second!, first!]) {
      await page.goto(`/scm/delivery?id=${id}`)
      await click('出库')
      await answer('出库')
      await click('查看出库单')
      await expect(top).toContainText(order().orderNo)
    }
  })

  await test.step('the shipment is followed until the customer signs', async () => {
    await page.goto('/scm/sales-out')
    await press(row(notices()[0]!.tradeDocNo!), '发运')
    await expect(dialog.getByLabel('收货人')).not.toHaveValue('')
    await choose('承运商', '顺丰')
    await answer('保存')
    await page.getByRole('link', { name: db(shipments).rows.at(-1)!.shipNo }).click()
    await click('发运')
    await dialog.getByLabel('运单号').fill('SF100200')
    await answer()
    await click('签收')
    await answer()
    await expect(top.getByText('客户已签收')).toBeVisible()
  })

  await lookForBackorder()
  await expect(page.locator('.ant-table-row')).toHaveCount(0)
  expect(order().status).toBe('COMPLETED')
  expect(inStock()).toBe(before.stock - 10)
  expect(rebateFigures(db, agreement).rebateAmount).toBeGreaterThan(before.rebate)
  expect(auditBooks(db)).toEqual([])
})

test('serial numbers are picked at the desk, and a slow answer for another order is dropped', async ({
  page,
  demo,
}) => {
  const { db } = demo.server
  const { top, dialog, number, click, told, answer, choose, printed } = screenOf(page)
  const by = actor(db, 'sales')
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
  await page.route(`**/api/scm/sales/order/${slow!.id}`, (route) => void (release = () => route.continue()))
  await demo.signIn(page, 'warehouse')
  await page.goto('/scm/delivery')
  await click('新建发货通知')
  await choose('销售订单', slow!.orderNo)
  await choose('销售订单', wanted!.orderNo)
  await expect(number('通知数量')).toHaveValue('1')
  await Promise.all([page.waitForResponse(`**/order/${slow!.id}`), release()])
  await click('保存')
  await expect(top.getByText('通知 1')).toBeVisible()
  const notice = db(deliveries).rows.at(-1)!
  expect(notice.orderId).toBe(wanted!.id)

  await click('重新生成建议')
  await answer()
  await click('确认拣货')
  await click('删除行')
  await answer()
  await click('添加库位')
  await click('返回')
  await answer('继续拣货')
  await choose('库位 / 批次', '可用')
  await click('确认拣货')
  await told('序列号个数与拣货数量不一致')
  await top.locator('.serial-input').getByRole('combobox').click()
  await page.locator('.ant-select-item-option:visible', { hasText: 'GTW300' }).first().click()
  await click('确认拣货')
  await told('已确认拣货')
  expect(await printed('打印拣货单')).toContain(notice.picks[0]!.serials[0])

  await click('装一箱')
  await answer('保存')
  await click('编辑')
  await dialog.getByLabel('备注').fill('易碎')
  await answer('保存')
  await expect(top.getByText('易碎')).toBeVisible()
  await click('删除')
  await answer('删除')
  await expect(top.getByText('还没有装箱')).toBeVisible()
  await click('取消通知')
  await answer()
  await expect(top.locator('.sub-page-footer')).toHaveCount(0)
})

test('a wave gives its notices back, and a delayed shipment goes on', async ({ page, demo }) => {
  const { db } = demo.server
  const { top, dialog, row, click, told, answer } = screenOf(page)
  const wave = db(waves).rows.find(({ status }) => status === 'PICKING')!
  await demo.signIn(page, 'warehouse')
  await page.goto(`/scm/wave?id=${wave.id}`)
  await click('重新生成建议')
  await told('已重新生成')
  await top.getByRole('tab', { name: '发货通知（2）' }).click()
  await click('移出')
  await answer()
  await expect(top.getByRole('tab', { name: '发货通知（1）' })).toBeVisible()
  await click('取消批量拣货')
  await answer()
  expect(db(deliveries).rows.filter(({ waveNo }) => waveNo === wave.waveNo)).toEqual([])

  const withStatus = (wanted: string) => db(shipments).rows.find(({ status }) => status === wanted)!.shipNo
  const [waiting, delayed] = [withStatus('PENDING'), withStatus('EXCEPTION')]
  await page.goto('/scm/shipment')
  await press(row(waiting), '删除')
  await answer('删除')
  await press(row(delayed), '编辑')
  await dialog.getByLabel('联系电话').fill('13900000000')
  await answer('保存')
  await expect(row(waiting)).toHaveCount(0)
  await page.getByRole('link', { name: delayed }).click()
  await click('继续运输')
  await answer()
  for (const event of ['添加轨迹', '标记异常']) {
    await click(event)
    await dialog.getByRole('textbox').fill(`${event}的说明`)
    await answer()
    await expect(top.getByText(`${event}的说明`)).toBeVisible()
  }
  await expect(top).toContainText('13900000000')
})

test('consignment settles the lines that the filter hides, too', async ({ page, demo }) => {
  const { db } = demo.server
  const { dialog, row, number, click, told, answer, choose } = screenOf(page)
  await demo.signIn(page, 'admin')
  await page.goto('/scm/consign')
  await choose('客户寄售仓', '华东')
  const plain = row('A-01').filter({ hasNotText: '序列号' })
  await plain.first().getByLabel('售出数量').fill('2')
  await plain.last().getByLabel('售出数量').fill('3')
  await plain.last().getByLabel('税率').fill('0')
  await page.getByRole('tab', { name: '供应商' }).click()
  await answer('继续编辑')
  await page.getByLabel('物料编码').fill('没有这种物料')
  await click('结算售出')
  await expect(dialog).toContainText('共 2 行、数量 5')
  await answer()
  await expect(page.getByRole('link', { name: '查看销售订单' })).toBeVisible()
  await expect(page.getByText('已填 0 行')).toBeVisible()
  const items = [
    { qty: 2, taxRate: 13 },
    { qty: 3, taxRate: 0 },
  ]
  expect(db(orders.sales).rows.at(-1)).toMatchObject({ source: 'CONSIGN', status: 'COMPLETED', items })

  await page.getByRole('tab', { name: '供应商' }).click()
  await choose('供应商寄售仓', '恒芯')
  await number('领用数量').first().fill('100')
  await click('结算领用')
  await told('请选择转入仓库')
  await choose('转入仓库', '原料仓')
  await click('结算领用')
  await answer()
  await expect(page.getByText('寄售仓已生成寄售消耗出库单')).toBeVisible()
  expect(auditBooks(db)).toEqual([])
})
