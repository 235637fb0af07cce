/*
 * Takes one material through a whole trade: ordered, approved, received, changed, partly returned,
 * and sold with a gift. A second test sells and takes back a single serial number. Most steps fill
 * lines of the document on top through line() and enter(), and what the page shows is compared
 * with the rows and stock in the server. The steps of the first test build on each other's stock
 * and prices, so their order matters and none can run alone. Both tests end by checking that the
 * audit of the books finds nothing.
 */
import type { Page } from '@playwright/test'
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
import { button, chooseIn, dialog, finish, openTab, options, pickIn, sentBy, told, top } from './steps.ts'

/** A line of the document on top. */
const line = (page: Page, index: number) => top(page).locator('tr.ant-table-row').nth(index)
/**
 * exact is needed because a label otherwise matches by substring: 数量 would also find 新数量.
 */
const enter = (page: Page, index: number, name: string, value: string) =>
  line(page, index).getByLabel(name, { exact: true }).fill(value)

/** Cable glands come in boxes of twelve and in batches; ten of them bring a sensor. */
function stockGlands(db: Database): number {
  // The stock unit is the single piece; a box counts as 12 of them, so five boxes are 60 pieces.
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
  // Copies an existing gift promotion without its id, so that the insert makes a new record. Only
  // the material, the quantity to buy and the gift are replaced; the remaining conditions stay as
  // in the copied one.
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
  // Triples the time limit, since the steps form one long chain.
  test.slow()
  const { db } = demo.server
  const glands = stockGlands(db)
  // Reads the stock anew at every call and in pieces, whatever unit an order was written in.
  const inStock = () => quantityOf(db, glands, warehouseIds.finished)

  // Creates, saves and submits an order of either kind on the given page and returns its row. The
  // caller's fill runs after the material is chosen, as units and prices belong to the line. What
  // follows differs: a purchase goes to approval, while a sale is approved at once.
  async function placeOrder(on: Page, kind: 'purchase' | 'sales', fill: () => Promise<void>) {
    const [partner, { name }] =
      kind === 'sales' ? ['客户', db(customers).get(2)] : ['供应商', db(suppliers).get(2)]
    await on.goto(`/scm/${kind}`)
    await on.getByRole('button', { name: /新增..订单/ }).click()
    await pickIn(top(on).getByLabel(partner, { exact: true }), name)
    // The pattern leaves out the first character, by which the warehouse labels of the two kinds
    // differ.
    await pickIn(top(on).getByLabel(/货仓库/), '成品')
    if (!(await line(on, 0).count())) await button(top(on), '添加物料').click()
    await chooseIn(line(on, 0).getByRole('combobox', { name: '物料' }), 'GLD-M20')
    await fill()
    await button(top(on), '保存草稿').click()
    // The button goes once the draft is stored; reading the newest row earlier could return
    // another order.
    await expect(on.getByRole('button', { name: '保存草稿' })).toHaveCount(0)
    const order = db(orders[kind]).rows.at(-1)!
    await on.goto(`/scm/${kind}?id=${order.id}`)
    await button(top(on), '审核订单').click()
    await button(dialog(on), '确定').click()
    return order
  }

  await demo.signIn(page, 'buyer')

  await test.step('the buyer orders five boxes with a discount, and the head approves', async () => {
    const order = await placeOrder(page, 'purchase', async () => {
      await pickIn(line(page, 0).getByRole('combobox', { name: '单位' }), '箱')
      await enter(page, 0, '数量', '5')
      await enter(page, 0, '含税单价', '120')
      await top(page).getByRole('spinbutton', { name: '整单优惠' }).fill('60')
    })
    await told(page, '已提交审批')
    // The approval is done directly in the server, so the page has to be reloaded to show it.
    approveFully(db, order)
    await page.reload()
    await expect(line(page, 0)).toContainText('5 箱（60 个）')
    // 5 × 120 is 600, less 60 gives 540. Spread over 60 pieces that is 9 each, the value the
    // receipt and the return use later.
    await expect(line(page, 0)).toContainText('¥540.00')
  })

  await test.step('too much is refused with the lines kept; a part goes into two batches', async () => {
    await button(top(page), '采购入库').click()
    await enter(page, 0, '批次号', 'LOT-A')
    for (const [name, date] of Object.entries({ 生产日期: day(-20), 有效期至: day(300) })) {
      await enter(page, 0, name, date)
      // Enter makes the date picker take over the typed date.
      await page.keyboard.press('Enter')
    }
    await button(top(page), /^拆分/).click()
    await enter(page, 1, '批次号', 'LOT-B')
    // Together with the quantity still in the first line, these 12 go beyond the 60 ordered, so
    // the receipt is refused. Both lines must stay, and only the first is corrected: 24 + 12 = 36.
    await enter(page, 1, '数量', '12')
    await button(top(page), '确认入库').click()
    await told(page, '不超过')
    await enter(page, 0, '数量', '24')
    await button(top(page), '确认入库').click()
    await expect(line(page, 0)).toContainText('已入库 36')
    // The dates were entered for the first batch only and must not spread to the line split from
    // it.
    expect(db(tradeDocs).rows.at(-1)!.items).toMatchObject([
      { batchNo: 'LOT-A', productionDate: day(-20), expiryDate: day(300) },
      { batchNo: 'LOT-B', productionDate: null, expiryDate: null },
    ])
  })

  await test.step('a change raises the quantity', async () => {
    await button(top(page), '变更').click()
    await top(page).getByLabel('变更原因').fill('追加一箱')
    await enter(page, 0, '新数量', '72')
    // 72 pieces are six boxes: 6 × 120 = 720, less the unchanged discount of 60, gives 660.
    await expect(top(page).getByText('¥660.00')).toBeVisible()
    await button(top(page), '提交变更').click()
    await told(page, '变更已生效')
    await expect(top(page).getByRole('heading', { level: 1 })).toContainText('V2')
    await expect(top(page).getByText('¥540.00 → ¥660.00')).toBeVisible()
  })

  await test.step('one piece goes back; progress, trace, stock and printout agree', async () => {
    await button(top(page), '采购退货').click()
    await pickIn(line(page, 0).getByRole('combobox'), 'LOT-B')
    await enter(page, 0, '数量', '1')
    await button(top(page), '确认退货').click()
    await told(page, '采购退货成功')
    await openTab(top(page), '订单明细')
    await expect(line(page, 0)).toContainText('已入库 36，已退货 1')
    await openTab(top(page), '单据追溯')
    // 36 pieces at 9 are 324, and the one returned is -9. The goods had come in before the change,
    // so they keep the old price and not 660 / 72.
    await expect(top(page).getByRole('cell', { name: '¥324.00' })).toHaveCount(2)
    await expect(top(page).getByRole('cell', { name: '¥-9.00' })).toBeVisible()
    // 36 received less 1 returned.
    expect(inStock()).toBe(35)

    const job = await sentBy(page, 'POST', '/print/pdf', () => button(top(page), '打印').click())
    for (const text of ['6 箱（72 个）', '¥660.00', 'V2']) expect(JSON.stringify(job)).toContain(text)
  })

  await test.step('sales orders ten, reserves them with their gift and ships', async () => {
    // A second page in the same context; the buyer's page isn't used after this.
    const salesPage = await context.newPage()
    await demo.signIn(salesPage, 'sales')
    await placeOrder(salesPage, 'sales', async () => {
      // Ten is exactly the buyQty of the promotion set up above, so the gift line appears without
      // being entered.
      await enter(salesPage, 0, '数量', '10')
      await enter(salesPage, 0, '含税单价', '15')
    })
    await told(salesPage, '审核成功')
    await expect(line(salesPage, 1)).toContainText('赠品')

    await openTab(top(salesPage), '库存预留')
    await button(top(salesPage), '预留库存').click()
    await expect(salesPage.getByRole('dialog').getByLabel('预留数量').first()).toHaveValue('10')
    await finish(salesPage, '确定')
    await expect(line(salesPage, 0)).toContainText('10 个')

    await button(top(salesPage), '销售出库').click()
    // The batch received with 24 pieces covers the ten sold.
    await pickIn(line(salesPage, 0).getByRole('combobox', { name: '库位 / 批次' }), 'LOT-A')
    await pickIn(line(salesPage, 1).getByRole('combobox', { name: '库位 / 批次' }), '可用')
    await button(top(salesPage), '确认出库').click()
    // Shipping uses up the reservation, so none may be left over.
    await expect(top(salesPage).getByText('没有预留库存')).toBeVisible()
    await expect(top(salesPage).getByRole('button', { name: '销售退货' })).toBeVisible()
    // 35 less the ten sold; the gift is another material and doesn't count here.
    expect(inStock()).toBe(25)
    expect(auditBooks(db)).toEqual([])
  })
})

test('a gateway is sold by its serial number, and only that one can come back', async ({ page, demo }) => {
  // A function, because the newest document is first the delivery and later the return.
  const newest = () => demo.server.db(tradeDocs).rows.at(-1)!
  const serials = top(page).locator('.serial-input').getByRole('combobox')
  await demo.signIn(page, 'admin')
  await page.goto('/scm/sales-out')
  await page.getByRole('button', { name: '新增销售出库' }).click()
  await pickIn(top(page).getByLabel('客户', { exact: true }), 'C0002')
  await pickIn(top(page).getByLabel('仓库', { exact: true }).first(), '成品')
  await chooseIn(line(page, 0).getByRole('combobox', { name: '物料' }), '边缘网关')
  await enter(page, 0, '数量', '1')
  await pickIn(line(page, 0).getByRole('combobox', { name: '库位 / 批次' }), '可用')
  await serials.click()
  await options(page).filter({ hasText: 'GTW300' }).first().click()
  await button(top(page), '确认出库').click()
  await told(page, '销售出库成功')
  const { id, docNo, items } = newest()

  // The promise runs its callback at once, so answer is set before anything can call it; the
  // exclamation mark tells the compiler so.
  let answer!: () => void
  const answered = new Promise<void>((resolve) => (answer = resolve))
  // Holds the delivery back until answer() is called. Until then the return can't be confirmed, as
  // its lines aren't known yet. Afterwards the promise stays resolved and further requests pass
  // straight through.
  await page.route(`**/api/scm/salesOut/${id}`, (route) => answered.then(() => route.continue()))
  await page.goto('/scm/sales-return')
  await page.getByRole('button', { name: '新增销售退货' }).click()
  await pickIn(top(page).getByLabel('原销售出库单'), docNo)
  await expect(top(page).getByRole('button', { name: '确认退货' })).toBeDisabled()
  answer()
  await expect(line(page, 0)).toContainText('GTW-300')
  await enter(page, 0, '数量', '1')
  // The line break acts as Enter and turns the typed text into a serial number. This one wasn't
  // part of the delivery and must be refused.
  await serials.pressSequentially('OTHER-1\n')
  await button(top(page), '确认退货').click()
  await told(page, 'OTHER-1 不是本订单发出的')
  // For a quarter of a second after typing, Backspace only takes back letters.
  await expect(async () => {
    await serials.press('Backspace')
    await expect(top(page).getByText('OTHER-1', { exact: true })).toBeHidden({ timeout: 200 })
  }).toPass()
  // The serial number is taken from the delivery's own row, so it is the one that really went out.
  await serials.pressSequentially(`${items[0]!.serialNos}\n`)
  await button(top(page), '确认退货').click()
  await told(page, '销售退货成功')
  expect(newest().items).toMatchObject([{ serialNos: items[0]!.serialNos }])
  expect(auditBooks(demo.server.db)).toEqual([])
})
