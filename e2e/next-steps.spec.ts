// What "下一步" names stands one click away, filled with what the last desk has left.
import { actor } from '../demo-server/access.ts'
import { salesContracts } from '../demo-server/modules/crm/contractBook.ts'
import { deliveries } from '../demo-server/modules/scm/deliveryBook.ts'
import { orders } from '../demo-server/modules/scm/orderBook.ts'
import { awardInquiry, inquiries } from '../demo-server/modules/scm/sourcing/inquiries.ts'
import { awardTender, tenders } from '../demo-server/modules/scm/sourcing/tenderBook.ts'
import { expect, test } from './fixtures.ts'
import { button, colleagues, confirm, dialog, firstRow, number, press, sees, told, top } from './steps.ts'

// Four walks by four users on one demo server, none needing the result of another. They start from
// records that the demo data already holds, and the two awards are made by calling the server's
// own functions instead of through the page.
test('an order under a contract, an awarded purchase, a parcel and an inspection are one click away', async ({
  browser,
  demo,
}) => {
  const { db } = demo.server
  const as = colleagues(browser, demo)

  const seller = await as('sales')
  const contract = db(salesContracts).rows.find(({ contractType }) => contractType === 'FRAMEWORK')!
  await seller.goto(`/crm/contract?id=${contract.id}`)
  await seller.getByRole('link', { name: '按合同下单' }).click()
  const quantities = top(seller).getByRole('spinbutton', { name: '数量' })
  // Waits until there is one field for each item of the contract, as the loop below takes whatever
  // fields are there at that moment.
  await expect(quantities).toHaveCount(contract.items.length)
  for (const quantity of await quantities.all()) await quantity.fill('5')
  await button(top(seller), '保存草稿').click()
  // The click returns before the server has saved, so the table is asked repeatedly until its last
  // order names the contract.
  await expect.poll(() => db(orders.sales).rows.at(-1)!.salesContractId).toBe(contract.id)

  const buyer = await as('buyer')
  const inquiry = db(inquiries).rows.find(({ status, quotes }) => status === 'QUOTING' && quotes.length)!
  const { itemId, id } = inquiry.quotes[0]!
  // A selection maps the inquiry's item to the winning quotation, here the first one. With
  // createOrder set, the award returns the draft order that the page must then name.
  const award = { selections: { [itemId]: id }, updatePrice: false, createOrder: true, warehouseId: 1 }
  const [order] = awardInquiry(actor(db, 'buyer'), inquiry, award)
  await buyer.goto('/scm/inquiry')
  await button(buyer, inquiry.inquiryNo).click()
  await sees(buyer, `${order!.orderNo} 还是草稿`)
  await top(buyer).getByRole('link', { name: order!.orderNo }).first().click()
  await button(top(buyer), '审核订单').click()
  await confirm(buyer)
  // After the approval the inquiry, reached again by its tab, has to show that nothing is left to
  // do.
  await buyer.getByRole('tab', { name: '询价比价' }).click()
  await button(buyer, inquiry.inquiryNo).click()
  await sees(buyer, '当前流程已无待办环节')

  const tender = db(tenders).rows.find(({ status }) => status === 'OPENED')!
  awardTender(actor(db, 'buyer'), tender, { supplierId: tender.supplierIds[0]!, target: 'CONTRACT' })
  await buyer.goto('/scm/tender')
  await button(buyer, tender.tenderNo).click()
  // The award wrote the contract's number into this same tender object, so it can be read here.
  await sees(buyer, `采购合同 ${tender.contractNo} 还是草稿`)
  await top(buyer).getByRole('link', { name: tender.contractNo! }).click()
  await expect(button(top(buyer), '提交采购合同')).toBeEnabled()

  const storekeeper = await as('warehouse')
  // A notice already picked, so that shipping is the next act for the warehouse.
  const notice = db(deliveries).rows.find(({ status }) => status === 'PICKED')!
  await storekeeper.goto(`/scm/delivery?id=${notice.id}`)
  await button(top(storekeeper), '出库').click()
  await button(dialog(storekeeper), '出库').click()
  await button(dialog(storekeeper), '关闭').click()
  await top(storekeeper).getByRole('link', { name: '新建发运单' }).click()
  await sees(storekeeper, notice.tradeDocNo!)

  const inspector = await as('tangli')
  await inspector.goto('/wms/hold?status=PENDING')
  await press(firstRow(inspector), '检验')
  // The quantity has to be filled in by the page; saving waits for it.
  await expect(number(top(inspector), '送检数量')).not.toHaveValue('')
  await button(top(inspector), '保存').click()
  await told(inspector, '成功')
})
