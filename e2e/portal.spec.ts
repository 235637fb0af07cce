// Covers: dealer
import { devices, type Browser, type Page } from '@playwright/test'
import type { Actor } from '../demo-server/access.ts'
import { auditBooks } from '../demo-server/books/audit.ts'
import { supplierStatements } from '../demo-server/modules/fin/supplierStatements.ts'
import { orders } from '../demo-server/modules/scm/orderBook.ts'
import { nextLineId } from '../demo-server/modules/scm/sourcing/documents.ts'
import { sendNotice, shippingNotices } from '../demo-server/modules/scm/sourcing/shippingNotices.ts'
import { materials } from '../demo-server/modules/wms/catalogue.ts'
import { suppliers } from '../demo-server/people.ts'
import { demoPassword } from '../demo-server/settings.ts'
import { expect, test } from './fixtures.ts'
import { button, finish, press, sentBy, told } from './steps.ts'

async function onPhone(browser: Browser, baseURL: string): Promise<Page> {
  // Only the screen size and the touch and mobile settings are taken from the device, not its user
  // agent.
  const { viewport, isMobile, hasTouch } = devices['Pixel 5']
  const settings = { baseURL, viewport, isMobile, hasTouch, timezoneId: 'America/New_York' }
  return (await browser.newContext(settings)).newPage()
}

test('a new supplier account accepts, ships part, bids and invoices from a phone', async ({
  page,
  browser,
  demo,
}) => {
  test.slow()
  const { db } = demo.server
  await demo.signIn(page, 'buyer')
  await page.goto('/scm/supplier')
  await page.getByRole('textbox').first().fill(suppliers[0]!.code)
  await page.keyboard.press('Enter')
  await press(page.getByRole('row', { name: suppliers[0]!.name }), '门户账号')
  await page.getByLabel('用户名').fill('hx-sales')
  // The new account gets the demo password, since the sign-in below is given a username alone.
  await page.getByLabel('初始密码').fill(demoPassword)
  await page.getByRole('dialog').getByRole('textbox', { name: '联系人' }).fill('韩雪')
  await button(page, '开通').click()
  await expect(page.getByText('账号已开通')).toBeVisible()

  const phone = await onPhone(browser, demo.url)
  await demo.signIn(phone, 'hx-sales')
  await phone.goto('/')
  // A supplier's account that opens the root address ends up at its orders in the portal.
  await expect(phone).toHaveURL(/\/portal\/order$/)
  const order = db(orders.purchase).rows.find(({ remark }) => remark === '请随货附出厂检验报告')!
  await button(phone, order.orderNo).click()
  await button(phone, '接受订单').click()
  await finish(phone, '确定')
  await expect(button(phone, '重新确认')).toBeVisible()

  await button(phone, '发起送货').click()
  const quantities = phone.getByRole('spinbutton', { name: /本次送货/ })
  // The form proposes the quantity still open. It is kept to check the remainder later: 200 open
  // with 10 announced would leave 190.
  const open = Number(await quantities.first().inputValue())
  await quantities.first().fill('10')
  // A line with zero is left out of the notice, which is why a single item is expected below.
  await quantities.last().fill('0')
  await button(phone, '提交送货通知').click()
  // Without a batch number the notice is refused, so nothing has been stored when the rows are
  // counted next.
  await expect(phone.getByText(/请填写批次号后提交/)).toBeVisible()
  await phone
    .getByRole('textbox', { name: /批次号/ })
    .first()
    .fill(' B-77 ')
  // Counted right before the submission, so that the slice below holds just the notices this
  // double click has made.
  const before = db(shippingNotices).rows.length
  await button(phone, '提交送货通知').dblclick()
  await expect(phone.getByText(/已提交送货通知/)).toBeVisible()
  const [notice, ...more] = db(shippingNotices).rows.slice(before)
  // The empty rest proves that two clicks made one notice. The spaces typed around the batch
  // number are gone.
  expect([notice!.items, more]).toMatchObject([[{ qty: 10, batchNo: 'B-77' }], []])
  await button(phone, '发起送货').click()
  await expect(quantities.first()).toHaveValue(String(open - 10))

  const warehouse = await (await browser.newContext({ baseURL: demo.url })).newPage()
  await demo.signIn(warehouse, 'warehouse')
  await warehouse.goto('/scm/asn')
  await button(warehouse.getByRole('row', { name: notice!.asnNo }), '收货').click()
  // The shortcut is pressed only when the quantities are there, as the dialog opens before its
  // content has to be ready.
  await warehouse.getByRole('dialog').getByRole('spinbutton').waitFor()
  await warehouse.keyboard.press('Control+Enter')
  await expect(warehouse.getByRole('row', { name: notice!.asnNo })).toContainText('已收货')

  await phone.goto('/portal/asn')
  await expect(phone.getByRole('listitem').filter({ hasText: notice!.asnNo })).toContainText('已收货')
  await button(phone, '取消').click()
  await finish(phone, '确定')
  await expect(phone.getByRole('listitem').filter({ hasText: '已取消' })).toHaveCount(1)

  await phone.goto('/portal/tender')
  await button(phone, '投标').click()
  const prices = phone.getByRole('spinbutton', { name: /含税单价/ })
  // Zero is a valid price and differs from an empty field. The bid is refused because of the third
  // price, still blank, and the zero is shown again after saving.
  await prices.nth(0).fill('0')
  await prices.nth(1).fill('8.5')
  await button(phone, '提交投标').click()
  await expect(phone.getByText('请为每个物料报价')).toBeVisible()
  await prices.nth(2).fill('12')
  await button(phone, '提交投标').click()
  await expect(button(phone, '修改投标')).toBeVisible()
  await expect(prices.first()).toHaveValue('0')
  await button(phone, '返回').click()

  await phone.goto('/portal/statement')
  // Without the exact match, the name would also fit every button whose label merely contains it.
  await phone.getByRole('button', { name: '确认', exact: true }).first().click()
  await button(phone, '确认对账').click()
  const invoiceNo = phone.getByRole('textbox', { name: '发票号码' })
  await invoiceNo.fill('2531200008')
  await finish(phone, '确定')
  await button(phone, '修改发票').click()
  // The form opens again with the number saved before, which shows that an invoice can be
  // corrected after the statement has been confirmed.
  await expect(invoiceNo).toHaveValue('2531200008')
  await invoiceNo.fill('2531200009')
  await finish(phone, '确定')
  await expect(phone.getByText('2531200009').first()).toBeVisible()
  const scan = { name: '发票.pdf', mimeType: 'application/pdf', buffer: Buffer.from('%PDF') }
  await phone.locator('input[type=file]').setInputFiles(scan)
  await expect(phone.getByText('发票.pdf')).toBeVisible()
  // Finding the statement by the second number proves that the correction was stored. No amount
  // was typed, so the invoice amount has to come from the statement.
  const statement = db(supplierStatements).rows.find(({ invoiceNo }) => invoiceNo === '2531200009')!
  expect(statement).toMatchObject({ status: 'CONFIRMED', invoiceAmount: statement.amount })
  expect(auditBooks(db)).toEqual([])
})

test('what a colleague has announced meanwhile is too much also in a line far below', async ({
  page,
  demo,
}) => {
  const { db } = demo.server
  const order = db(orders.purchase).rows.find(({ remark }) => remark === '请随货附出厂检验报告')!
  // A material without batches spares the form its batch numbers, which would otherwise stop the
  // submission first.
  const { id: materialId } = db(materials).rows.find(({ batchEnabled }) => !batchEnabled)!
  const line = { ...order.items[0]!, materialId }
  // Forty copies of one line, each with its own id, push the last one well out of view. They
  // replace the order's lines before the supplier opens it.
  order.items = Array.from({ length: 40 }, () => ({ ...line, id: nextLineId(db) }))
  const before = db(shippingNotices).rows.length

  await demo.signIn(page, 'supplier')
  await page.goto('/')
  await button(page, order.orderNo).click()
  await button(page, '接受订单').click()
  await finish(page, '确定')
  await button(page, '发起送货').click()
  // The form must have loaded its open quantities before the colleague's notice, or it would
  // already show the reduced one.
  await page.getByRole('spinbutton').first().waitFor()
  // Announces one unit of the last line directly on the server, without the browser noticing.
  sendNotice({ db } as Actor, { orderId: order.id, items: [{ orderItemId: order.items.at(-1)!.id, qty: 1 }] })
  // The first attempt only reports that the data has changed. The second marks the line, whose
  // limit is now one lower: 99 where 100 had been ordered. The page must scroll to it, as it is
  // the fortieth.
  await button(page, '提交送货通知').click()
  await told(page, '内容刚刚被他人修改')
  await expect(page.getByText(/^不能大于/)).toHaveCount(0)
  await button(page, '提交送货通知').click()
  await expect(page.getByText(`不能大于 ${line.qty - 1}`)).toBeInViewport()
  // The one added notice is the colleague's, so neither attempt stored anything.
  expect(db(shippingNotices).rows).toHaveLength(before + 1)
})

test('a dealer orders at a tier price with its rebate, and reports a month that staff read', async ({
  page,
  browser,
  demo,
}) => {
  await demo.signIn(page, 'dealer')
  await page.goto('/')
  // The first request for the rebate balance fails, so the order form has to recover through its
  // retry button.
  await page.route('**/rebate/balance', (route) => route.fulfill({ status: 500 }), { times: 1 })
  await button(page, '我要订货').click()
  await button(page, '重试').click()
  await page.getByPlaceholder('物料编码或名称').fill('THA-100')
  await page.keyboard.press('Enter')
  await expect(page.getByRole('spinbutton', { name: /订货数量/ })).toHaveCount(1)
  const line = page.getByRole('row', { name: /THA-100/ })
  // Reads the unit price for 500 or more from the tier text in the row, so the test doesn't depend
  // on a fixed price.
  const price = Number(/满 500 \S+：¥([\d.]+)/.exec(await line.innerText())![1])
  await line.getByRole('spinbutton').fill('500')
  const rebate = page.getByRole('spinbutton', { name: '使用返利' })
  await rebate.fill('300')
  // One piece makes the order too small for a rebate of 300, and the field states its limit. Going
  // back to 500 makes the rebate fit again.
  await line.getByRole('spinbutton').fill('1')
  await expect(rebate).toHaveAccessibleDescription(/不能大于 \d/)
  await line.getByRole('spinbutton').fill('500')
  // The tier price applies to the whole quantity: at 12.50, the line shows 6,250.00.
  await expect(line).toContainText((price * 500).toLocaleString('en', { minimumFractionDigits: 2 }))
  await page.getByPlaceholder('物料编码或名称').fill('GTW-300')
  await page.keyboard.press('Enter')
  await page
    .getByRole('row', { name: /GTW-300/ })
    .getByRole('spinbutton')
    .fill('33')
  // The quantity entered before the second search is still there, so the order holds both
  // materials.
  await expect(line.getByRole('spinbutton')).toHaveValue('500')
  const order = () => button(page, '提交订单（2 种）').click()
  // The whole body is compared, so the browser sends no price, only materials, quantities and the
  // rebate.
  expect(await sentBy(page, 'POST', '/dealer/order', order)).toEqual({
    deliveryDate: null,
    remark: null,
    rebateAmount: 300,
    items: [500, 33].map((qty) => ({ materialId: expect.any(Number), qty })),
  })
  await expect(page.getByText('¥300.00', { exact: true })).toBeVisible()
  await button(page, '撤销订单').click()
  await finish(page, '确定')
  await expect(page.getByText('已撤销')).toBeVisible()

  await page.goto('/dealer/report')
  await page
    .getByRole('button', { name: /年 \d+ 月/ })
    .nth(1)
    .waitFor()
  // Only the first report request fails. Until the report has loaded, it can't be submitted, so no
  // blank figures can replace it.
  await page.route('**/api/dealer/report/*', (route) => route.fulfill({ status: 500 }), { times: 1 })
  await page
    .getByRole('button', { name: /年 \d+ 月/ })
    .nth(1)
    .click()
  await expect(button(page, '重试')).toBeVisible()
  await expect(button(page, '提交上报')).toBeDisabled()
  await button(page, '返回').click()

  await page.getByRole('button', { name: '上报' }).click()
  // An unusual figure, by which both the dealer's table and the staff's page can be searched. The
  // pattern accepts it with or without a thousands separator.
  await page.getByRole('spinbutton', { name: '月末库存 THA-100' }).fill('4321')
  await button(page, '提交上报').click()
  await expect(page.getByRole('cell', { name: /4,?321/ })).toBeVisible()

  const staff = await (await browser.newContext({ baseURL: demo.url })).newPage()
  await demo.signIn(staff, 'sales')
  await staff.goto('/scm/channel')
  await expect(staff.getByRole('row', { name: /4,?321/ })).toContainText('华东智控经销有限公司')
})
