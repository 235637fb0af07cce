/*
 * Picks a wrong record and then the right one in four forms, and checks that what the first choice
 * filled in is replaced. The records are chosen or altered through `db` beforehand, so that the
 * two choices would fill in different values. The steps use separate pages and don't build on each
 * other.
 */
import { opportunities } from '../demo-server/modules/crm/tables.ts'
import { orders } from '../demo-server/modules/scm/orderBook.ts'
import { customers } from '../demo-server/modules/scm/partners.ts'
import { customerPrices } from '../demo-server/modules/scm/prices.ts'
import { materialByCode } from '../demo-server/modules/scm/pricing.ts'
import { tradeDocs } from '../demo-server/modules/scm/tradeBook.ts'
import { warehouseIds } from '../demo-server/modules/wms/places.ts'
import { expect, test } from './fixtures.ts'
import { button, choose, field, number, pick, top } from './steps.ts'

test('what a wrong choice has filled in goes with it', async ({ page, demo }) => {
  test.slow()
  const { db } = demo.server
  await demo.signIn(page, 'admin')

  await test.step("an order: no customer pays another one's price or tax", async () => {
    const [wrong, right] = db(customers).rows.filter(({ status }) => status === 1)
    const { id: materialId, retailPrice } = materialByCode(db, 'THA-100')
    const price = 999
    // Only the wrong customer is given this price and the tax rate of 6, so either value left
    // after the switch would show.
    db(customerPrices).insert({ customerId: wrong!.id, materialId, price, taxRate: 6, remark: null })
    await page.goto('/scm/sales')
    await button(page, '新增销售订单').click()
    await choose(page, '客户', wrong!.code)
    await button(page, '添加物料').click()
    await choose(page, '物料', 'THA-100')
    await expect(number(page, '含税单价')).toHaveValue(String(price))
    await expect(number(page, '税率')).toHaveValue('6')
    await choose(page, '客户', right!.code)
    // Refuses an empty field as well as 999: the old price must have been replaced, not merely
    // cleared.
    await expect(number(page, '含税单价')).not.toHaveValue(/^(999)?$/)
    await expect(number(page, '税率')).toHaveValue('13')
    // A price typed by hand stays even when the customer with the agreed 999 is chosen again. The
    // tax rate was not typed, so it still follows the customer, from 13 back to 6.
    await number(page, '含税单价').fill(String(retailPrice! + 1))
    await choose(page, '客户', wrong!.code)
    await expect(number(page, '税率')).toHaveValue('6')
    await expect(number(page, '含税单价')).toHaveValue(String(retailPrice! + 1))
  })

  await test.step('a receipt: the goods go where the right order wants them', async () => {
    const open = db(orders.purchase).rows.filter(({ status }) => status === 'APPROVED')
    const wrong = open[0]!
    const right = open.find(({ partnerId }) => partnerId !== wrong.partnerId)!
    // Gives the two orders different warehouses, as the switch could not be seen otherwise.
    Object.assign(wrong, { warehouseId: warehouseIds.finished })
    Object.assign(right, { warehouseId: warehouseIds.raw })
    await page.goto('/scm/purchase-in')
    await button(page, '新增采购入库').click()
    await choose(page, '引用订单', wrong.orderNo)
    await expect(top(page).getByText('成品仓')).toBeVisible()
    await choose(page, '引用订单', right.orderNo)
    await expect(top(page).getByText('原料仓')).toBeVisible()
  })

  await test.step('a contract: it is called after the right opportunity', async () => {
    const [wrong, right] = db(opportunities).rows
    // Puts both opportunities under one customer, so that both can be picked once that customer is
    // chosen.
    right!.customerId = wrong!.customerId
    await page.goto('/crm/contract')
    await button(page, '新增合同').click()
    await choose(page, '客户', db(customers).get(wrong!.customerId).code)
    await pick(page, '关联商机', wrong!.name)
    await expect(field(page, '合同名称')).toHaveValue(wrong!.name)
    await pick(page, '关联商机', right!.name)
    await expect(field(page, '合同名称')).toHaveValue(right!.name)
    // Until now the name has followed the opportunity; once typed by hand it no longer does.
    await field(page, '合同名称').fill('年度框架')
    await pick(page, '关联商机', wrong!.name)
    await expect(field(page, '合同名称')).toHaveValue('年度框架')
  })

  await test.step("a parcel: nothing of the wrong customer's address is left", async () => {
    const addressOf = (partnerId: number) => db(customers).get(partnerId).address!
    const sent = db(tradeDocs).rows.filter(
      ({ kind, partnerId }) => kind === 'salesOut' && db(customers).get(partnerId).status === 1,
    )
    const wrong = sent[0]!
    // Looks for a different address, not just a different customer, because two equal addresses
    // would prove nothing.
    const right = sent.find(({ partnerId }) => addressOf(partnerId) !== addressOf(wrong.partnerId))!
    await page.goto('/scm/shipment')
    await button(page, '新建发运单').click()
    await choose(page, '销售出库单', wrong.docNo)
    await expect(field(page, '地址')).toHaveValue(addressOf(wrong.partnerId))
    // Unlike the typed price and contract name above, an edited address is replaced: it belongs to
    // the wrong customer even with the floor added.
    await field(page, '地址').fill(`${addressOf(wrong.partnerId)} 3 楼`)
    await choose(page, '销售出库单', right.docNo)
    await expect(field(page, '地址')).toHaveValue(addressOf(right.partnerId))
  })
})
