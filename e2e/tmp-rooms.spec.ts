import { orders } from '../demo-server/modules/scm/orderBook.ts'
import { deliveries } from '../demo-server/modules/scm/deliveryBook.ts'
import { shipments } from '../demo-server/modules/scm/shipments.ts'
import { leads } from '../demo-server/modules/crm/tables.ts'
import { expect, test } from './fixtures.ts'
import { button, dialog, number, press, row, sees, told, top, field, finish, confirm, firstRow } from './steps.ts'

const shot = (page: any, name: string) => page.screenshot({ path: `/tmp/rooms-shots/${name}.png` })

test('order change', async ({ page, demo }) => {
  const order = demo.server.db(orders.sales).rows.find(({ status, items }) => status === 'APPROVED' && items.length > 1)!
  await demo.signIn(page, 'admin')
  await page.goto(`/scm/sales?id=${order.id}`)
  const change = button(page, '变更')
  await expect(change.or(button(page, '更多')).first()).toBeVisible()
  if (await change.count()) await change.click()
  else { await button(page, '更多').click(); await page.getByRole('menuitem', { name: '变更' }).click() }
  await page.getByRole('textbox', { name: '变更原因' }).fill('客户追加')
  const qty = top(page).getByRole('spinbutton', { name: '新数量' })
  await qty.first().fill('77')
  order.items[1]!.price = 33
  await button(page, '提交变更').click()
  await expect(page.locator('.ant-message')).toBeVisible()
  await page.waitForTimeout(1500)
  await shot(page, 'change-1')
  await expect(qty.first()).toHaveValue(/^77/)
  await button(page, '提交变更').click()
  await page.waitForTimeout(3000)
  await shot(page, 'change-2')
})

test('boxes', async ({ page, demo }) => {
  const notice = demo.server.db(deliveries).rows.find(({ status }) => status === 'PICKED')!
  await demo.signIn(page, 'admin')
  await page.setViewportSize({ width: 390, height: 800 })
  await page.goto(`/scm/delivery?id=${notice.id}`)
  await button(page, '装一箱').click()
  await finish(page)
  await press(page.locator('.packing'), '编辑')
  await field(dialog(page), '备注').fill('易碎')
  notice.boxes.at(-1)!.weight = 12.5
  await button(dialog(page), '保存').click()
  await page.waitForTimeout(2500)
  await shot(page, 'box-1')
  await button(dialog(page), '保存').click()
  await expect(page.getByRole('dialog')).toHaveCount(0)
  await shot(page, 'box-2')
  expect(notice.boxes.at(-1)).toMatchObject({ weight: 12.5, remark: '易碎' })
})

test('award, stage, bid on a phone', async ({ page, demo }) => {
  await demo.signIn(page, 'admin')
  await page.setViewportSize({ width: 390, height: 800 })
  await page.goto('/scm/inquiry?status=QUOTING')
  await page.locator('.ant-table-row, [role=listitem]').first().waitFor()
  await button(page, /^XJ|^IQ|^RFQ|\d{8,}/).first().click()
  await button(page, '定标').click()
  await shot(page, 'award')
})
