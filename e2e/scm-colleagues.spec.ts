// What is typed or decided about in purchasing and sales while others change the same records.
import writeXlsxFile from 'write-excel-file/node'
import { stock } from '../demo-server/books/stockTables.ts'
import { opportunities } from '../demo-server/modules/crm/tables.ts'
import { deliveries } from '../demo-server/modules/scm/deliveryBook.ts'
import { orders } from '../demo-server/modules/scm/orderBook.ts'
import { customerPrices } from '../demo-server/modules/scm/prices.ts'
import { inquiries } from '../demo-server/modules/scm/sourcing/inquiries.ts'
import { requisitions } from '../demo-server/modules/scm/sourcing/requisitions.ts'
import { tenders } from '../demo-server/modules/scm/sourcing/tenderBook.ts'
import { tradeDocs } from '../demo-server/modules/scm/tradeBook.ts'
import { materials } from '../demo-server/modules/wms/catalogue.ts'
import { suppliers } from '../demo-server/people.ts'
import { expect, test } from './fixtures.ts'
import {
  button,
  choose,
  colleagues,
  confirm,
  dialog,
  finish,
  firstRow,
  number,
  pick,
  press,
  row,
  sees,
  told,
  top,
} from './steps.ts'

test('an inquiry goes to the chosen supplier, whatever is quoted meanwhile', async ({ page, demo }) => {
  const { db } = demo.server
  // Needs more than one quote, so that there is a supplier to choose who isn't chosen already.
  const inquiry = db(inquiries).rows.find(({ status, quotes }) => status === 'QUOTING' && quotes.length > 1)!
  await demo.signIn(page, 'buyer')
  await page.goto('/scm/inquiry')
  await button(page, inquiry.inquiryNo).click()
  // Remembers the first unchecked supplier by label. Found by name instead of position, the radio
  // stays the same one even if the new quote changes the order of the list.
  const [name] = await top(page)
    .getByRole('radio')
    .evaluateAll((radios: HTMLInputElement[]) =>
      radios.filter(({ checked }) => !checked).map((radio) => radio.getAttribute('aria-label')),
    )
  const chosen = top(page).getByRole('radio', { name: name! })
  await chosen.click()

  await button(page, '录入报价').click()
  await number(dialog(page), '含税单价').fill('7.5')
  // The supplier is chosen after the price is typed, and that must not clear the 7.5.
  await choose(page, '供应商', 'S0017')
  await expect(number(dialog(page), '含税单价')).toHaveValue(/^7\.5/)
  await finish(page)
  await told(page, '报价已保存')
  await expect(chosen).toBeChecked()

  await button(page, '定标').click()
  await expect(dialog(page).getByRole('listitem')).not.toHaveCount(0)
  // Compares the last word but one of the label: "A B C" would give "B".
  await expect(dialog(page)).toContainText(name!.split(' ').at(-2)!)
})

test("a colleague's quote of one supplier asks nothing of who changes another's", async ({ page, demo }) => {
  const { db } = demo.server
  const inquiry = db(inquiries).rows.find(({ status, quotes }) => status === 'QUOTING' && quotes.length > 1)!
  const [quote] = inquiry.quotes
  await demo.signIn(page, 'buyer')
  await page.goto('/scm/inquiry')
  await button(page, inquiry.inquiryNo).click()
  await button(page, '录入报价').click()
  await choose(page, '供应商', suppliers.find(({ id }) => id === quote!.supplierId)!.code)
  const price = dialog(page).getByRole('spinbutton', { name: '含税单价' }).first()
  // Waits until the supplier's existing quote has been filled in; arriving later, it could
  // overwrite the 7.5.
  await expect(price).not.toHaveValue('')
  await price.fill('7.5')
  // Changes the other supplier's quote after the dialog has been filled and before it is saved.
  // The save must still go through, because the quote being edited is untouched.
  inquiry.quotes.find(({ supplierId }) => supplierId !== quote!.supplierId)!.price = 999
  await finish(page)
  await told(page, '报价已保存')
})

test('two buyers request the same shortage only once', async ({ browser, demo }) => {
  const { db } = demo.server
  // Raises the reorder point of materials that have a supplier, so that the page has shortages to
  // offer.
  for (const material of db(materials).rows) if (material.supplierId) material.reorderPoint = 1000
  const as = colleagues(browser, demo)
  const [mine, theirs] = [await as('admin'), await as('buyer')]
  const count = db(requisitions).rows.length
  // Both windows are loaded and filled in before either sends anything, so the second one works
  // from a list that is out of date by then.
  for (const page of [mine, theirs]) {
    await page.goto('/scm/reorder')
    await page.locator('.ant-table-row').getByRole('checkbox', { disabled: false }).first().check()
    await number(page, '请购数量').fill('5000')
  }
  await button(theirs, '生成请购单（1）').click()
  // Waits until the first request is through; otherwise it would be open which of the two buyers
  // comes too late.
  await sees(theirs, '查看请购单')
  await button(mine, '生成请购单（1）').click()
  await expect(mine.locator('.ant-message').getByText(/刚刚被|已被/)).toBeVisible()
  expect(db(requisitions).rows).toHaveLength(count + 1)
})

test('an opportunity that was lost meanwhile is reopened only by who has seen why', async ({
  page,
  demo,
}) => {
  const opportunity = demo.server.db(opportunities).rows.find(({ stage }) => stage === 'INITIAL')!
  await demo.signIn(page, 'admin')
  await page.goto(`/crm/opportunity?id=${opportunity.id}`)
  await button(page, '推进阶段').click()
  // Alters the record behind the open dialog, which was opened while the stage was still INITIAL.
  // The confirmation must show the reason for the loss and leave the stage as it is.
  Object.assign(opportunity, { stage: 'LOST', lostReason: '选择了竞品' })
  await button(dialog(page), '确定').click()
  await expect(dialog(page)).toContainText('选择了竞品')
  expect(opportunity.stage).toBe('LOST')
})

test("what was typed into a customer's prices outlasts an import", async ({ page, demo }) => {
  const { db } = demo.server
  await demo.signIn(page, 'sales')
  await page.goto('/scm/customer')
  await press(row(page, 'C0002'), '执行价')
  await button(page, '添加物料').click()
  await choose(page, '物料', 'GTW-300')
  await number(page, '执行价').fill('88')

  // The workbook is built in memory, with a heading row and one price for a material other than
  // the one being typed.
  const buffer = await writeXlsxFile([
    ['物料编码', '执行价'],
    ['THA-100', 66],
  ]).toBuffer()
  await button(page, '导入').click()
  await page
    .locator('input[type=file]')
    .last()
    .setInputFiles({ name: '执行价.xlsx', mimeType: 'application/zip', buffer })
  await button(page, '导入').click()
  // The imported line has joined the typed one, which is not saved yet.
  await expect(page.getByRole('spinbutton', { name: '执行价' })).toHaveCount(2)
  await button(dialog(page), '取消').click()
  await finish(page)
  const prices = db(customerPrices).rows.filter(({ customerId }) => customerId === 2)
  // 66 comes from the import and 88 from the form. `toSorted` without a comparison sorts as text,
  // which is right for two numbers of two digits.
  expect(prices.map(({ price }) => price).toSorted()).toEqual([66, 88])
})

test('a bid that was discarded is gone, and one that the supplier has sent is not replaced unseen', async ({
  page,
  browser,
  demo,
}) => {
  const prices = page.getByRole('spinbutton', { name: /含税单价/ }).first()
  const tender = demo.server.db(tenders).rows.find(({ status }) => status === 'BIDDING')!
  await demo.signIn(page, 'supplier')
  await page.goto('/portal/tender')
  await button(firstRow(page), '投标').click()
  await prices.fill('6.5')
  await button(page, '返回').click()
  await button(dialog(page), '放弃修改').click()
  await button(firstRow(page), '投标').click()
  // An empty price shows that the discarded 6.5 was not kept as a draft.
  await expect(prices).toHaveValue('')

  const buyer = await colleagues(browser, demo)('buyer')
  await buyer.goto('/scm/tender')
  await button(buyer, tender.tenderNo).click()
  await button(buyer, '代录投标').click()
  await pick(buyer, '投标供应商', suppliers[0]!.name)
  // The dialog has nothing to warn about yet, as this supplier's bid is added only after the
  // supplier has been picked.
  await expect(dialog(buyer).getByRole('alert')).toHaveCount(0)
  const items = tender.items.map(({ id }) => ({ tenderItemId: id, price: 6.5 }))
  // Plays the supplier sending a bid while the buyer's dialog is open: a copy of the first bid
  // with its own id, supplier and prices of 6.5.
  tender.bids.push({ ...tender.bids[0]!, id: 99, supplierId: suppliers[0]!.id, items } as never)
  for (const price of await dialog(buyer).getByRole('spinbutton', { name: '含税单价' }).all())
    await price.fill('99')
  await button(dialog(buyer), '保存').click()
  // The save stops at a warning, and the supplier's prices are still 6.5 instead of the 99 typed
  // by the buyer.
  await expect(dialog(buyer)).toContainText('保存后将替换原来的报价')
  expect(tender.bids.at(-1)!.items).toEqual(items)
})

test('picks that are begun while the suggestions are read again stay', async ({ page, demo }) => {
  const { id } = demo.server
    .db(deliveries)
    .rows.find(({ status, waveNo }) => status === 'PENDING' && !waveNo)!
  const address = `**/api/scm/delivery/${id}`
  // Does nothing until the route below puts a function here that lets the held request continue.
  let answer = async () => {}
  await demo.signIn(page, 'warehouse')
  await page.goto(`/scm/delivery?id=${id}`)
  await button(page, '重新生成建议').click()
  // Set after the page has been opened, so that its first reading isn't held, and before the
  // confirmation that leads to the next one. The handler returns without answering, which leaves
  // the request pending.
  await page.route(address, (route) => void (answer = () => route.continue()))
  await confirm(page)
  await button(page, '确认拣货').click()
  const quantities = top(page).getByRole('spinbutton', { name: '数量' })
  // `count()` doesn't wait, so it gives the number of lines at this moment, before one is added.
  const count = await quantities.count()
  await button(page, '添加库位').click()
  // Listens for the response before letting the request go. When the suggestions arrive, the added
  // line must still be there: three lines would have become four.
  await Promise.all([page.waitForResponse(address), answer()])
  await expect(quantities).toHaveCount(count + 1)
})

test('consigned goods that were taken meanwhile show what is left, beside what was entered', async ({
  page,
  demo,
}) => {
  await demo.signIn(page, 'admin')
  await page.goto('/scm/consign')
  await pick(page, '客户寄售仓', '华东')
  // Passes over lines that mention serial numbers, and takes one whose quantity can simply be
  // typed.
  const line = page.locator('.ant-table-row').filter({ hasNotText: '序列号' }).first()
  const sold = number(line, '售出数量')
  await sold.fill('5')
  // The row's key carries the id of the stock record: "stock-17" gives 17.
  const id = Number((await line.getAttribute('data-row-key'))!.replace('stock-', ''))
  // Leaves 3 in stock after 5 has been entered. The first attempt to settle reports the change and
  // opens no dialog; the second is stopped at the field, since 5 exceeds 3, and the entry stays
  // for the user to correct.
  demo.server.db(stock).get(id).qty = 3
  await button(page, '结算售出').click()
  await told(page, '内容刚刚被他人修改')
  await expect(dialog(page)).toHaveCount(0)
  await button(page, '结算售出').click()
  await expect(sold).toHaveAccessibleDescription(/不能大于 3/)
  await expect(sold).toHaveValue('5')
})

test('a storekeeper learns that a colleague has just booked the same delivery', async ({ page, demo }) => {
  const { db } = demo.server
  // Materials without batches or serial numbers, so that a quantity is enough to receive them.
  const isPlain = ({ materialId }: { materialId: number }) => {
    const { batchEnabled, serialEnabled } = db(materials).get(materialId)
    return !batchEnabled && !serialEnabled
  }
  const order = db(orders.purchase).rows.find(
    ({ status, source, items }) => status === 'APPROVED' && source !== 'DIRECT' && items.every(isPlain),
  )!
  const count = db(tradeDocs).rows.length
  await demo.signIn(page, 'admin')
  await page.goto(`/scm/purchase?id=${order.id}`)
  await button(page, '采购入库').click()
  const received = top(page).getByRole('spinbutton', { name: '数量' }).first()
  await received.fill('2')
  // Stands for the colleague's booking: the order counts 2 as received while the form still shows
  // the earlier state.
  order.items[0]!.doneQty = 2
  await button(page, '确认入库').click()
  await told(page, '内容刚刚被他人修改')
  await expect(received).toHaveValue('2')
  // No document was added, so the same goods are not received twice.
  expect(db(tradeDocs).rows).toHaveLength(count)
})

test('a dealer sees a new price before the order goes out', async ({ page, demo }) => {
  // A function, because the orders have to be counted anew after the attempt.
  const sent = () => demo.server.db(orders.sales).rows.length
  const count = sent()
  await demo.signIn(page, 'dealer')
  await page.goto('/dealer/order')
  await button(page, '我要订货').click()
  const line = row(page, /THA-100/)
  await line.getByRole('spinbutton').fill('500')
  // Set once the catalogue is on screen, so the dealer has seen the old price and the next reading
  // brings 999. The tiers are emptied to keep a quantity price from applying instead.
  await page.route('**/dealer/catalog*', async (route) => {
    const answer = (await (await route.fetch()).json()) as { data: object[] }
    const data = answer.data.map((item) => ({ ...item, price: 999, tiers: [] }))
    await route.fulfill({ json: { ...answer, data } })
  })
  await page.getByRole('button', { name: /^提交订单/ }).click()
  // 500 × 999 = 499,500.00. The new total is shown and the number of orders stays the same, so the
  // dealer has yet to accept it.
  await expect(line).toContainText('499,500.00')
  expect(sent()).toBe(count)
})
