import type { Locator, Page } from '@playwright/test'
import { actor } from '../demo-server/access.ts'
import { auditBooks } from '../demo-server/books/audit.ts'
import { outgoing } from '../demo-server/books/opening.ts'
import { quantityOf } from '../demo-server/books/stockTables.ts'
import { day } from '../demo-server/clock.ts'
import { orders } from '../demo-server/modules/scm/orderBook.ts'
import { customers, suppliers } from '../demo-server/modules/scm/partners.ts'
import { materialByCode } from '../demo-server/modules/scm/pricing.ts'
import { promotions } from '../demo-server/modules/scm/promotions.ts'
import { tradeDocs } from '../demo-server/modules/scm/tradeBook.ts'
import { blankMaterial, materials } from '../demo-server/modules/wms/catalogue.ts'
import { warehouseIds } from '../demo-server/modules/wms/places.ts'
import { approveFully } from '../demo-server/modules/workflow/start.ts'
import type { Database } from '../demo-server/state.ts'
import { expect, test } from './fixtures'

/** The form or detail that lies on top, and what its user does there. */
function screenOf(page: Page) {
  const top = page.locator('.sub-page:not([inert])')
  const line = (index: number) => top.locator('tr.ant-table-row').nth(index)
  return {
    top,
    line,
    click: (name: string) => top.getByRole('button', { name }).click(),
    tab: (name: string) => top.getByRole('tab', { name }).click(),
    confirm: () => page.getByRole('dialog').getByRole('button', { name: '确 定' }).click(),
    told: (text: string) => expect(page.locator('.ant-message').getByText(text)).toBeVisible(),
    enter: (index: number, name: string, value: string) =>
      line(index).getByLabel(name, { exact: true }).fill(value),
    async choose(select: Locator, text: string, { typed = false } = {}) {
      await select.click()
      if (typed) await page.keyboard.type(text)
      await page
        .locator('.ant-select-dropdown:visible .ant-select-item-option', { hasText: text })
        .first()
        .click()
    },
  }
}

/** Cable glands come in boxes of twelve and in batches; ten of them bring a sensor. */
function stockGlands(db: Database): number {
  const { id } = db(materials).insert({
    ...blankMaterial(),
    code: 'GLD-M20',
    name: '防水接头',
    unit: '个',
    category: 'RAW',
    batchEnabled: 1,
    units: [{ unit: '箱', ratio: 12, barcode: null }],
  })
  const giftId = materialByCode(db, 'SEN-T01').id
  outgoing(actor(db, 'warehouse'), giftId, 1, warehouseIds.finished)
  const { id: _id, ...offer } = db(promotions).rows.find(({ promoType }) => promoType === 'GIFT')!
  db(promotions).insert({
    ...offer,
    materialId: id,
    buyQty: 10,
    giftMaterialId: giftId,
  })
  return id
}

test('goods are bought in boxes, received in two batches, partly returned, and sold with a gift', async ({
  page,
  context,
  demo,
}) => {
  test.slow()
  const { db } = demo.server
  const glands = stockGlands(db)
  const inStock = () => quantityOf(db, glands, warehouseIds.finished)

  async function placeOrder(on: Page, kind: 'purchase' | 'sales', fill: () => Promise<void>) {
    const { top, line, choose, click, confirm } = screenOf(on)
    const [partner, { name }] =
      kind === 'sales' ? ['客户', db(customers).get(2)] : ['供应商', db(suppliers).get(2)]
    await on.goto(`/scm/${kind}`)
    await on.getByRole('button', { name: /新增..订单/ }).click()
    await choose(top.getByLabel(partner, { exact: true }), name)
    await choose(top.getByLabel(/货仓库/), '成品')
    if (!(await line(0).count())) await click('添加物料')
    await choose(line(0).getByRole('combobox', { name: '物料' }), 'GLD-M20', { typed: true })
    await fill()
    await click('保存草稿')
    await expect(on.getByRole('button', { name: '保存草稿' })).toHaveCount(0)
    const order = db(orders[kind]).rows.at(-1)!
    await on.goto(`/scm/${kind}?id=${order.id}`)
    await click('审核订单')
    await confirm()
    return order
  }

  await demo.signIn(page, 'buyer')
  const buyer = screenOf(page)

  await test.step('the buyer orders five boxes with a discount, and the head approves', async () => {
    const order = await placeOrder(page, 'purchase', async () => {
      await buyer.choose(buyer.line(0).getByRole('combobox', { name: '单位' }), '箱')
      await buyer.enter(0, '数量', '5')
      await buyer.enter(0, '含税单价', '120')
      await buyer.top.getByRole('spinbutton', { name: '整单优惠' }).fill('60')
    })
    await buyer.told('已提交审批')
    approveFully(db, order)
    await page.reload()
    await expect(buyer.line(0)).toContainText('5 箱（60 个）')
    await expect(buyer.line(0)).toContainText('¥540.00')
  })

  await test.step('too much is refused with the lines kept; a part goes into two batches', async () => {
    await buyer.click('采购入库')
    await buyer.enter(0, '批次号', 'LOT-A')
    for (const [name, date] of Object.entries({ 生产日期: day(-20), 有效期至: day(300) })) {
      await buyer.enter(0, name, date)
      await page.keyboard.press('Enter')
    }
    await buyer.click('拆分')
    await buyer.enter(1, '批次号', 'LOT-B')
    await buyer.enter(1, '数量', '12')
    await buyer.click('确认入库')
    await buyer.told('不超过')
    await buyer.enter(0, '数量', '24')
    await buyer.click('确认入库')
    await expect(buyer.line(0)).toContainText('已入库 36')
    expect(db(tradeDocs).rows.at(-1)!.items).toMatchObject([
      { batchNo: 'LOT-A', productionDate: day(-20), expiryDate: day(300) },
      { batchNo: 'LOT-B', productionDate: null, expiryDate: null },
    ])
  })

  await test.step('a change raises the quantity', async () => {
    await buyer.click('变更')
    await buyer.top.getByLabel('变更原因').fill('追加一箱')
    await buyer.enter(0, '新数量', '72')
    await expect(buyer.top.getByText('¥660.00')).toBeVisible()
    await buyer.click('提交变更')
    await buyer.told('变更已生效')
    await expect(buyer.top.getByRole('heading', { level: 1 })).toContainText('V2')
    await expect(buyer.top.getByText('¥540.00 → ¥660.00')).toBeVisible()
  })

  await test.step('one piece goes back; progress, trace, stock and printout agree', async () => {
    await buyer.click('采购退货')
    await buyer.choose(buyer.line(0).getByRole('combobox'), 'LOT-B')
    await buyer.enter(0, '数量', '1')
    await buyer.click('确认退货')
    await buyer.told('采购退货成功')
    await buyer.tab('订单明细')
    await expect(buyer.line(0)).toContainText('已入库 36，已退货 1')
    await buyer.tab('单据追溯')
    await expect(buyer.top.getByRole('cell', { name: '¥324.00' })).toHaveCount(2)
    await expect(buyer.top.getByRole('cell', { name: '¥-9.00' })).toBeVisible()
    expect(inStock()).toBe(35)

    const printing = page.waitForRequest(
      (request) => request.method() === 'POST' && /print/.test(request.url()),
    )
    await buyer.click('打印')
    const printed = (await printing).postData()
    for (const text of ['6 箱（72 个）', '¥660.00', 'V2']) expect(printed).toContain(text)
  })

  await test.step('sales orders ten, reserves them with their gift and ships', async () => {
    const salesPage = await context.newPage()
    await demo.signIn(salesPage, 'sales')
    const sales = screenOf(salesPage)
    await placeOrder(salesPage, 'sales', async () => {
      await sales.enter(0, '数量', '10')
      await sales.enter(0, '含税单价', '15')
    })
    await sales.told('审核成功')
    await expect(sales.line(1)).toContainText('赠品')

    await sales.tab('库存预留')
    await sales.click('预留库存')
    await expect(salesPage.getByRole('dialog').getByLabel('预留数量').first()).toHaveValue('10')
    await sales.confirm()
    await expect(sales.line(0)).toContainText('10 个')

    await sales.click('销售出库')
    await sales.choose(sales.line(0).getByRole('combobox', { name: '库位 / 批次' }), 'LOT-A')
    await sales.choose(sales.line(1).getByRole('combobox', { name: '库位 / 批次' }), '可用')
    await sales.click('确认出库')
    await expect(sales.top.getByText('没有预留库存')).toBeVisible()
    await expect(sales.top.getByRole('button', { name: '销售退货' })).toBeVisible()
    expect(inStock()).toBe(25)
    expect(auditBooks(db)).toEqual([])
  })
})

test('a gateway is sold by its serial number, and only that one can come back', async ({ page, demo }) => {
  const { top, line, choose, click, enter, told } = screenOf(page)
  const newest = () => demo.server.db(tradeDocs).rows.at(-1)!
  const serials = top.locator('.serial-input').getByRole('combobox')
  await demo.signIn(page, 'admin')
  await page.goto('/scm/sales-out')
  await page.getByRole('button', { name: '新增销售出库' }).click()
  await choose(top.getByLabel('客户', { exact: true }), 'C0002')
  await choose(top.getByLabel('仓库', { exact: true }).first(), '成品')
  await choose(line(0).getByRole('combobox', { name: '物料' }), '边缘网关', { typed: true })
  await enter(0, '数量', '1')
  await choose(line(0).getByRole('combobox', { name: '库位 / 批次' }), '可用')
  await choose(serials, 'GTW300')
  await click('确认出库')
  await told('销售出库成功')
  const { id, docNo, items } = newest()

  let answer!: () => void
  const answered = new Promise<void>((resolve) => (answer = resolve))
  await page.route(`**/api/scm/salesOut/${id}`, (route) => answered.then(() => route.continue()))
  await page.goto('/scm/sales-return')
  await page.getByRole('button', { name: '新增销售退货' }).click()
  await choose(top.getByLabel('原销售出库单'), docNo)
  await expect(top.getByRole('button', { name: '确认退货' })).toBeDisabled()
  answer()
  await expect(line(0)).toContainText('GTW-300')
  await enter(0, '数量', '1')
  await serials.pressSequentially('OTHER-1\n')
  await click('确认退货')
  await told('OTHER-1 不是本订单发出的')
  // For a quarter of a second after typing, Backspace only takes back letters.
  await expect(async () => {
    await serials.press('Backspace')
    await expect(top.getByText('OTHER-1', { exact: true })).toBeHidden({ timeout: 200 })
  }).toPass()
  await serials.pressSequentially(`${items[0]!.serialNos}\n`)
  await click('确认退货')
  await told('销售退货成功')
  expect(newest().items).toMatchObject([{ serialNos: items[0]!.serialNos }])
  expect(auditBooks(demo.server.db)).toEqual([])
})
