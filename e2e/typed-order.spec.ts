/*
 * Enters documents much as a practised typist does, and checks that what was typed is either
 * stored with its meaning or refused with the focus on the faulty field. The sales order goes from
 * field to field by Tab and is saved by Ctrl+Enter; the result is read from the demo server's
 * rows. The stock count does the same for a fault on a page of lines that is out of sight.
 */
import type { Locator } from '@playwright/test'
import { day } from '../demo-server/clock.ts'
import { orders } from '../demo-server/modules/scm/orderBook.ts'
import { customers } from '../demo-server/modules/scm/partners.ts'
import { materials } from '../demo-server/modules/wms/catalogue.ts'
import { warehouses } from '../demo-server/modules/wms/places.ts'
import { expect, test } from './fixtures.ts'
import { button, field, number, sees, top } from './steps.ts'

/** 2027-1-5 for 2027-01-05. */
const byHand = (date: string) => date.replaceAll('-0', '-')

test('an order typed with hands on the keys is stored as it was typed', async ({ page, context, demo }) => {
  await context.grantPermissions(['clipboard-read', 'clipboard-write'])
  const { db } = demo.server
  // This is the server's own array, in which the new order turns up later; the count taken from it
  // stays as it was.
  const { rows } = db(orders.sales)
  const before = rows.length
  const type = (text: string) => page.keyboard.type(text)
  const tab = () => page.keyboard.press('Tab')
  /** Tab leads on, past the buttons that stand between the fields. */
  async function tabTo(target: Locator) {
    // Tab is pressed at least once, then again until the target has the focus. Focus that takes
    // longer than 50 ms to arrive is passed by.
    await expect(async () => {
      await tab()
      await expect(target).toBeFocused({ timeout: 50 })
    }).toPass({ intervals: [0] })
  }
  async function paste(text: string) {
    await page.evaluate((copied) => navigator.clipboard.writeText(copied), text)
    await page.keyboard.press('Control+V')
  }

  await demo.signIn(page, 'sales')
  await page.goto('/scm/sales')
  await button(page, '新增销售订单').click()
  await page.getByRole('combobox', { name: '客户', exact: true }).click()
  await type('C0009')
  await tabTo(field(page, '订单日期'))
  await type(byHand(day(-1)))
  await tabTo(field(page, '交货日期'))
  // The same kind of date without hyphens: 2027-01-15 is typed as 20270115.
  await type(day(9).replaceAll('-', ''))
  await tabTo(page.getByRole('combobox', { name: '发货仓库', exact: true }))
  await type('WH02')
  await tab()
  await button(page, '添加物料').click()
  await page.getByRole('combobox', { name: '物料' }).click()
  await type('SKP-GY')
  await tabTo(number(page, '数量'))
  // Full-width digits, as an input method may produce them; they must be stored as 12.
  await type('１２')
  await tabTo(number(page, '含税单价'))
  await page.keyboard.press('Control+A')
  await paste('¥1,234.50')
  await tabTo(number(page, '税率'))
  await page.keyboard.press('Control+A')
  await type('130')
  await page.keyboard.press('Control+Enter')

  // A rate above 100 stops the save: the 130 stays to be corrected, the focus returns to it and no
  // row is added.
  await expect(number(page, '税率')).toHaveAccessibleDescription('不能大于 100')
  await expect(number(page, '税率')).toHaveValue('130')
  await expect(number(page, '税率')).toBeFocused()
  expect(rows).toHaveLength(before)
  await page.keyboard.press('Control+A')
  await type('13%')
  await page.keyboard.press('Control+Enter')
  // The address gets an id once the order is stored, so the rows are not read too early.
  await expect(page).toHaveURL(/id=\d+/)

  // 12 × 1,234.50 = 14,814.00; the price includes the tax, so the 13% adds nothing.
  await sees(page, '¥14,814.00')
  expect(rows).toHaveLength(before + 1)
  expect(rows.at(-1)).toMatchObject({
    partnerId: db(customers).rows.find(({ code }) => code === 'C0009')!.id,
    warehouseId: db(warehouses).rows.find(({ code }) => code === 'WH02')!.id,
    orderDate: day(-1),
    deliveryDate: day(9),
    totalAmount: 14_814,
    items: [
      {
        materialId: db(materials).rows.find(({ code }) => code === 'SKP-GY')!.id,
        qty: 12,
        price: 1234.5,
        taxRate: 13,
      },
    ],
  })
})

test('a count that its field could not take leads the save back to it, from another page of lines', async ({
  page,
  demo,
}) => {
  await demo.signIn(page, 'admin')
  await page.goto('/wms/check')
  await button(page, /新增盘点单/).click()
  await page.getByLabel('盘点仓库').click()
  await page.getByText('苏州原料仓（WH01）').last().click()
  await button(page, '按库存生成').click()
  const pageNumber = top(page).locator('.ant-pagination-item-active')
  await top(page).locator('.ant-pagination-item-2').click()
  const counted = top(page).getByRole('spinbutton', { name: '实盘数量' }).first()
  // A one and the letter O, not ten.
  await counted.fill('1O')
  await counted.press('Tab')
  // Leaves the page with the fault, so the save has to turn back to it.
  await top(page).locator('.ant-pagination-item-1').click()
  await expect(pageNumber).toHaveText('1')
  await button(page, /^保\s?存/).click()
  // Looks up whatever has the focus at the time of each check, so finding 1O there shows that the
  // save led to the field.
  const inUse = page.locator(':focus')
  await expect(inUse).toHaveValue('1O')
  await expect(inUse).toHaveAccessibleDescription('不是有效的数字')
  await expect(pageNumber).toHaveText('2')
})
