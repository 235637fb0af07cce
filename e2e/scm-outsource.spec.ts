// What a subcontractor got too little of, or has left when the order ends.
import { orders } from '../demo-server/modules/scm/orderBook.ts'
import { movements } from '../demo-server/books/stockTables.ts'
import { expect, test } from './fixtures.ts'
import { answer, button, dialog, field, number, openTab, pick, row, told, top } from './steps.ts'

test('parts that a subcontractor has not used come back, though the order is closed', async ({
  page,
  demo,
}) => {
  const { db } = demo.server
  const order = db(orders.purchase).rows.find(({ remark }) => remark === '主板委外贴片')!
  const issued = db(movements).rows.filter(({ sourceNo }) => sourceNo === order.orderNo)
  await demo.signIn(page, 'admin')
  await page.goto(`/scm/purchase?id=${order.id}`)

  await button(page, '采购入库').click()
  await expect(number(top(page), '数量')).toHaveValue('60')
  await expect(page.getByText('子件不够')).toHaveCount(0)
  await number(top(page), '数量').fill('61')
  await expect(page.getByText('子件不够')).toContainText('MCU-001 微控制器 1、')
  await button(page, '取消').click()
  await button(dialog(page), '放弃修改').click()

  await button(page, '关闭订单').click()
  await expect(dialog(page)).toContainText('MCU-001 微控制器 60、')
  await answer(page, '确定', '已关闭')
  await openTab(page, '委外用料')
  await expect(button(page, '委外发料')).toHaveCount(0)
  await button(page, '委外退料').click()
  await pick(page, '仓库', '苏州原料仓')
  const batchOf = (code: string) => field(dialog(page).getByRole('row', { name: code }), '批次号')
  const [controller, supply] = issued.flatMap(({ batchNo }) => batchNo ?? [])
  await batchOf('MCU-001').fill('B1')
  await batchOf('PWR-003').fill(supply!)
  await button(dialog(page), '保存').click()
  await told(page, `只发过批次 ${controller}`)
  await batchOf('MCU-001').fill(controller!)
  await button(dialog(page), '保存').click()
  await told(page, '已退料')
  await expect(row(page, 'MCU-001').getByRole('cell').last()).toHaveText('0')
})
