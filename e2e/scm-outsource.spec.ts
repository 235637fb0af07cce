// What a subcontractor got too little of, or has left when the order ends.
import { actor } from '../demo-server/access.ts'
import { outgoing } from '../demo-server/books/opening.ts'
import { moveStock } from '../demo-server/books/stock.ts'
import { movements } from '../demo-server/books/stockTables.ts'
import { approveOrder, orders, placeOrder } from '../demo-server/modules/scm/orderBook.ts'
import { materialByCode } from '../demo-server/modules/scm/pricing.ts'
import { expect, test } from './fixtures.ts'
import { answer, asksWithout, button, dialog, field, number, openTab, pick, row, told, top } from './steps.ts'

test('parts that a subcontractor has not used come back, though the order is closed', async ({
  page,
  demo,
}) => {
  const { db } = demo.server
  const order = db(orders.purchase).rows.find(({ remark }) => remark === '主板委外贴片')!
  // Taken before the page does anything, so the list holds what was issued and none of the returns
  // booked later.
  const issued = db(movements).rows.filter(({ sourceNo }) => sourceNo === order.orderNo)
  await demo.signIn(page, 'admin')
  await page.goto(`/scm/purchase?id=${order.id}`)

  await button(page, '采购入库').click()
  await expect(number(top(page), '数量')).toHaveValue('60')
  await expect(page.getByText('子件不够')).toHaveCount(0)
  // The subcontractor's parts last for exactly 60 boards. One more and the controller is short by
  // 1.
  await number(top(page), '数量').fill('61')
  await expect(page.getByText('子件不够')).toContainText('MCU-001 微控制器 1、')
  await button(page, '取消').click()
  await button(dialog(page), '放弃修改').click()

  await button(page, '关闭订单').click()
  // Nothing was received, so all 60 controllers are still out when the order is closed.
  await expect(dialog(page)).toContainText('MCU-001 微控制器 60、')
  await answer(page, '确定', '已关闭')
  await openTab(page, '委外用料')
  await expect(button(page, '委外发料')).toHaveCount(0)
  await button(page, '委外退料').click()
  await pick(page, '仓库', '苏州原料仓')
  const batchOf = (code: string) => field(dialog(page).getByRole('row', { name: code }), '批次号')
  // Movements without a batch are dropped. The first two batches left belong to the controller and
  // the power part, in this sequence.
  const [controller, supply] = issued.flatMap(({ batchNo }) => batchNo ?? [])
  // A batch that was not issued for this order cannot come back. The message names the right one,
  // and the other line keeps its batch for the second attempt.
  await batchOf('MCU-001').fill('B1')
  await batchOf('PWR-003').fill(supply!)
  await button(dialog(page), '保存').click()
  await told(page, `只发过批次 ${controller}`)
  await batchOf('MCU-001').fill(controller!)
  await button(dialog(page), '保存').click()
  await told(page, '已退料')
  await expect(row(page, 'MCU-001').getByRole('cell').last()).toHaveText('0')
})

test('whoever changes an order or takes its approval back hears of the parts that are out', async ({
  page,
  demo,
}) => {
  const { db } = demo.server
  const by = actor(db, 'warehouse')
  // The second line is an ordinary purchase, so the order still has something in it once the
  // boards are cancelled.
  const items = [
    { materialId: materialByCode(db, 'PCBA-THA-110').id, qty: 50, price: 6.5 },
    { materialId: materialByCode(db, 'RES-001').id, qty: 100, price: 0.01 },
  ]
  const order = placeOrder(by, 'purchase', { partnerId: 3, items })
  approveOrder(by, 'purchase', order)
  const parts = outgoing(by, materialByCode(db, 'PWR-003').id, 50)
  const sent = { bizType: 'OUT', docBizType: 'OUTSOURCE', docNo: 'OUT1', sourceNo: order.orderNo } as const
  moveStock(
    by,
    sent,
    parts.map((part) => ({ ...part, qty: -part.qty })),
  )
  await demo.signIn(page, 'admin')
  await page.goto(`/scm/purchase?id=${order.id}`)

  await button(page, '变更').click()
  await field(top(page), '变更原因').fill('客户取消')
  // The warning depends on what the change cancels: nothing is superfluous until the line for the
  // boards is ticked, and then all 50 parts are.
  await expect(top(page)).not.toContainText('用不上')
  await top(page).getByRole('row', { name: 'PCBA-THA-110' }).getByRole('checkbox').check()
  await expect(top(page)).toContainText(/用不上的子件：PWR-003 .* 50/)
  await button(page, '提交变更').click()
  await told(page, '变更已生效')

  // If the parts cannot be loaded, the question has to say so instead of looking as if none were
  // out.
  await asksWithout(page, '撤销审核', '**/mes/outsource/*/materials', ['加工商结存 · 加载失败'])
  await button(page, '撤销审核').click()
  await expect(dialog(page)).toContainText(/PWR-003 .* 50/)
  // This way out leaves the approval in place. Once the parts are back, the same question no
  // longer names them and can be confirmed.
  await button(dialog(page), '去退料').click()
  await button(page, '委外退料').click()
  await pick(page, '仓库', '苏州原料仓')
  await field(dialog(page), '批次号').fill(parts[0]!.batchNo!)
  await button(dialog(page), '保存').click()
  await told(page, '已退料')
  await button(page, '撤销审核').click()
  await expect(dialog(page)).not.toContainText('PWR-003')
  await answer(page, '确定', '已撤销审核')
})
