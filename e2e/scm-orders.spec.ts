/*
 * Fills in sales and purchase orders by hand, from a contract, from variants, from a text and from
 * a sheet, and compares what the form shows with the rows that the server stores. Most of the
 * tests end by saving a draft, wait until the address carries its id and then read the newest
 * order. That wait matters, because before it the newest row could still be an older order.
 * Prices, units, discounts and exchange rates are followed to the stored figures.
 */
import type { Page } from '@playwright/test'
import { day } from '../demo-server/clock.ts'
import { salesContracts } from '../demo-server/modules/crm/contractBook.ts'
import { rates } from '../demo-server/modules/fin/currency.ts'
import { purchaseContracts } from '../demo-server/modules/scm/contracts.ts'
import { orders } from '../demo-server/modules/scm/orderBook.ts'
import { materials } from '../demo-server/modules/wms/catalogue.ts'
import { round2, round4 } from '../demo-server/money.ts'
import { expect, test, type Demo } from './fixtures.ts'
import { button, choose, confirm, dialog, importSheet, number, pick, press, row } from './steps.ts'

/**
 * Leaves an unsaved form with one line that has a material but no quantity yet, so the caller has
 * to fill in the rest and save.
 */
async function beginOrder(page: Page, demo: Demo): Promise<void> {
  await demo.signIn(page, 'sales')
  await page.goto('/scm/sales')
  await button(page, '新增销售订单').click()
  await choose(page, '客户', 'C0009')
  await button(page, '添加物料').click()
  await choose(page, '物料', '电动球阀执行器')
}

test('a discounted draft with a gift is the same after another save', async ({ page, demo }) => {
  await beginOrder(page, demo)
  await pick(page, '单位', '箱')
  await number(page, '数量').fill('2')
  await number(page, '含税单价').fill('2400')
  await page.locator('.quick-date-picker').click()
  // Restricted to the visible cell, as a closed calendar can stay in the page with a cell for
  // today of its own.
  await page.locator('.ant-picker-cell-today:visible').click()
  await number(page, '返利抵扣').fill('100')
  await expect(page.getByText('成交价合计约 ¥4,700.00')).toBeVisible()
  await number(page, '整单优惠').fill('50')
  await button(page, '保存草稿').click()
  await expect(page).toHaveURL(/id=\d+/)
  const saved = () => demo.server.db(orders.sales).rows.at(-1)!
  // A box holds 20 pieces, so 2 boxes at 2400 are stored as 40 pieces at 120. The total is 4800 −
  // 100 rebate − 50 discount = 4650. The gift is a line of its own.
  const expected = {
    totalAmount: 4650,
    items: [
      { qty: 40, origPrice: 120, deliveryDate: expect.any(String) },
      { gift: true, qty: 2 },
    ],
  }
  expect(saved()).toMatchObject(expected)

  await page.goto('/scm/sales')
  await press(row(page, saved().orderNo), '编辑')
  // The form has to turn 120 per piece back into 2400 per box. Saving again must neither deduct
  // the discounts a second time nor add another gift.
  await expect(number(page, '含税单价')).toHaveValue('2400')
  await button(page, '保存草稿').click()
  await expect(page).toHaveURL(/id=\d+/)
  expect(saved()).toMatchObject(expected)

  const { id, orderNo } = saved()
  await page.goto('/scm/sales')
  await page.getByRole('checkbox', { name: orderNo }).check()
  await button(page, '批量删除').click()
  await confirm(page)
  await expect(page.getByRole('row', { name: orderNo })).toHaveCount(0)
  expect(demo.server.db(orders.sales).find(id)).toBeUndefined()
})

test('numbers are saved as they were typed, or not at all', async ({ page, demo }) => {
  await beginOrder(page, demo)
  await number(page, '数量').fill('10')
  const before = demo.server.db(orders.sales).rows.length

  // Each entry has a field, a text that is refused, the reason shown and a text that is accepted.
  // The sequence matters: the limit for the discount is 10 × 1,234.50 = 12,345, which holds once
  // the price is mended.
  for (const [name, text, reason, mended] of [
    ['含税单价', '45,50', '不是有效的数字', '¥1,234.50'],
    ['税率', '130', '不能大于 100', '13%'],
    ['整单优惠', '90000', '不能大于 12,345', '345元'],
  ] as const) {
    await number(page, name).fill(text)
    await button(page, '保存草稿').click()
    await expect(number(page, name)).toBeFocused()
    // The refused text stays as it was typed, so 45,50 is not quietly turned into 4550 or 45.5.
    await expect(number(page, name)).toHaveValue(text)
    await expect(number(page, name)).toHaveAccessibleDescription(reason)
    await expect(page.getByText(/NaN|¥0\.00/)).toHaveCount(0)
    await number(page, name).fill(mended)
  }
  await number(page, '整单优惠').fill('1,5')
  // A field with an unreadable number counts as unsaved work too, so leaving has to ask.
  await page.getByRole('button', { name: '返回' }).click()
  await button(page, '继续编辑').click()
  await number(page, '整单优惠').fill('345元')
  // None of the refused attempts may have stored an order.
  expect(demo.server.db(orders.sales).rows).toHaveLength(before)
  await page.keyboard.press('Control+Enter')
  await expect(page).toHaveURL(/id=\d+/)
  // The signs for currency and percent are dropped from the values, and 12,345 − 345 leaves
  // 12,000.
  expect(demo.server.db(orders.sales).rows.at(-1)).toMatchObject({
    totalAmount: 12_000,
    items: [{ qty: 10, origPrice: 1234.5, taxRate: 13 }],
  })
})

test('a foreign contract without a rate on file is not saved at rate 1', async ({ page, demo }) => {
  // Puts the contract into dollars and then removes all rates, before the form is opened, so the
  // server has none to offer.
  demo.server.db(purchaseContracts).update(2, { currency: 'USD' })
  demo.server.db(rates).remove(demo.server.db(rates).rows.map(({ id }) => id))
  await demo.signIn(page, 'buyer')
  await page.goto('/scm/purchase')
  await button(page, '新增采购订单').click()
  await choose(page, '供应商', 'S0006')
  await pick(page, '采购合同', '同步电机')
  await expect(page.getByText('未维护 USD 的汇率，请手工填写')).toBeVisible()
  await expect(page.getByRole('spinbutton', { name: '含税单价' }).first()).toBeDisabled()
  await button(page, '保存草稿').click()
  await expect(page.getByText('请填写汇率')).toBeVisible()

  await page.getByRole('spinbutton', { name: '汇率' }).fill('7')
  await button(page, '保存草稿').click()
  await expect(page).toHaveURL(/id=\d+/)
  // Both contract lines are taken over. The empty object beside this line just demands that a
  // second one exists.
  const line = { qty: 4000, price: 18.5, contractItemId: 11 }
  expect(demo.server.db(orders.purchase).rows.at(-1)).toMatchObject({ exchangeRate: 7, items: [line, {}] })
})

test('variants become priced lines, until a sales contract replaces them', async ({ page, demo }) => {
  const { db } = demo.server
  // Switches one variant off, so its cell in the grid must not take a quantity.
  db(materials).rows.find(({ code }) => code === 'SWP-GD-3G')!.status = 0
  // Its discount is a cent more than the four decimals of its price can say.
  const { items: agreed } = db(salesContracts).get(2)
  const [first, second] = agreed as [(typeof agreed)[0], (typeof agreed)[0]]
  // 25 / 300 rounds to 0.0833 per piece, and 300 × 0.0833 is 24.99, while the amount drops by the
  // full 25. An order that multiplied the price again would miss the signed amount by a cent.
  Object.assign(first, { price: round4(first.price - 25 / 300), amount: round2(first.amount - 25) })
  const signed = round2(first.amount + second.amount)
  await demo.signIn(page, 'sales')
  await page.goto('/scm/sales')
  await button(page, '新增销售订单').click()
  await choose(page, '客户', 'C0003')
  await button(page, '按规格录入').click()
  await choose(page, '搜索款式编码或名称', 'SWP')
  await expect(number(page, '金 / 三开')).toBeDisabled()
  await number(page, '白 / 单开').fill('3')
  await number(page, '灰 / 双开').fill('4')
  await button(page, '添加到明细').click()
  await expect(page.getByText('明细（2 行，数量 7，价税合计 ¥420.00）')).toBeVisible()

  await pick(page, '销售合同', '园区楼宇')
  await button(dialog(page), '确定').click()
  await expect(page.getByRole('spinbutton', { name: '数量' }).first()).toHaveValue('300')
  await expect(
    page.getByText(`价税合计 ¥${signed.toLocaleString('en', { minimumFractionDigits: 2 })}`),
  ).toBeVisible()
  await button(page, '保存草稿').click()
  await expect(page).toHaveURL(/id=\d+/)
  const order = db(orders.sales).rows.at(-1)!
  // Exactly the two contract lines are left, so the variants entered before are gone.
  expect(order.items.map((line) => line.salesContractItemId)).toEqual([11, 12])
  expect(order.totalAmount).toBe(signed)
})

test('a text that the assistant has read becomes a priced draft', async ({ page, demo }) => {
  await demo.signIn(page, 'admin')
  await page.goto('/scm/purchase')
  await button(page, 'AI 识别录入').click()
  const dialog = page.getByRole('dialog')
  await dialog.getByRole('textbox').fill('供应商：常州精工电机有限公司\n币种：USD\nMOT-001 2 箱')
  await dialog.locator('.ant-btn-primary').click()
  await dialog.getByRole('button', { name: /填入|使用|应用/ }).click()
  // The text names neither a rate nor a price, so both have to be filled in for it. Its 2 boxes
  // are stored as 40 pieces.
  await expect(page.getByRole('spinbutton', { name: '汇率' })).toHaveValue(/^7\./)
  await expect(number(page, '含税单价')).toHaveValue(/^5\d\./)
  await button(page, '保存草稿').click()
  await expect(page).toHaveURL(/id=\d+/)
  const order = demo.server.db(orders.purchase).rows.at(-1)
  expect(order).toMatchObject({ partnerId: 6, currency: 'USD', items: [{ qty: 40, unitName: '箱' }] })
})

test('external orders are imported as drafts', async ({ page, demo }) => {
  await demo.signIn(page, 'sales')
  await page.goto('/scm/sales')
  await button(page, '导入外部订单').click()
  // Two rows with the same external number form one order, with 2 + 3 = 5 pieces still to deliver.
  await importSheet(page, [
    ['外部单号', '客户编码', '下单日期', '物料编码', '数量'],
    ['WEB-1', 'C0002', day(), 'THA-100', '2'],
    ['WEB-1', 'C0002', day(), 'THA-110', '3'],
  ])
  await expect(page.getByText('生成 1 张销售订单（草稿）')).toBeVisible()
  await expect(row(page, '外部单号 WEB-1')).toContainText('0 / 5')
})
