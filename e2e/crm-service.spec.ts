/*
 * Plays CRM service work through the browser and checks the outcome in the demo server's tables.
 * The first test is one long chain from campaign to repair ticket, in which later steps use the
 * contract, order and serial number that earlier ones left behind, so its steps can't be reordered
 * or run alone. The other tests stand by themselves and cover repeated saves, contracts without
 * items, links followed inside an open page, and a failed request. Approvals are completed by
 * direct calls on the server, after which the page is loaded again to show them.
 */
import type { Page } from '@playwright/test'
import { actor } from '../demo-server/access.ts'
import { auditBooks } from '../demo-server/books/audit.ts'
import { bills, openAmount } from '../demo-server/books/bills.ts'
import { outgoing } from '../demo-server/books/opening.ts'
import { movements, quantityOf } from '../demo-server/books/stockTables.ts'
import { day } from '../demo-server/clock.ts'
import { salesContracts } from '../demo-server/modules/crm/contractBook.ts'
import { tickets } from '../demo-server/modules/crm/ticketBook.ts'
import { approveOrder, isApproved, orders, placeOrder } from '../demo-server/modules/scm/orderBook.ts'
import { materialByCode } from '../demo-server/modules/scm/pricing.ts'
import { warehouseIds } from '../demo-server/modules/wms/places.ts'
import { approveFully } from '../demo-server/modules/workflow/start.ts'
import { COMPANY, winFromCampaign } from './crm/funnelSteps.ts'
import { expect, test } from './fixtures.ts'
import { button, choose, dialog, enterDate, field, finish, number, pick, press, row, top } from './steps.ts'
import { scribble } from './signing.ts'

const CAMPAIGN = '酒店节能推介会'

/**
 * Draws the signature first and then presses the named button, both inside the given scope. That
 * scope is a dialog for our own side and the whole page body for the customer, whose page is a
 * separate tab.
 */
async function sign(page: Page, on: ReturnType<typeof dialog>, name: string): Promise<void> {
  await scribble(page, on.getByRole('img', { name: '手写签名' }))
  await button(on, name).click()
}

test('a campaign brings a sale, which is signed, shipped, collected and serviced', async ({
  page,
  context,
  demo,
}) => {
  // The whole chain runs as one test over many pages, so it gets four minutes.
  test.setTimeout(240_000)
  const { db } = demo.server
  const [product, part] = ['THB-200', 'SEN-T01'].map((code) => materialByCode(db, code).id) as [
    number,
    number,
  ]
  // Both calls come before the stock is first read, so whatever they change is part of the
  // starting figures. The final comparison then measures what the pages did: two products and one
  // part fewer.
  outgoing(actor(db, 'warehouse'), product, 2, warehouseIds.finished)
  outgoing(actor(db, 'warehouse'), part, 1, warehouseIds.finished)
  const stock = () => [product, part].map((id) => quantityOf(db, id))
  const [products, parts] = stock() as [number, number]
  // Looks up the last row at every call, since the contract doesn't exist until the second step
  // saves it. This holds as long as the test creates no further contract after that one.
  const contract = () => db(salesContracts).rows.at(-1)!
  await demo.signIn(page, 'sales')

  await test.step('from the campaign to the won opportunity', async () => {
    await page.goto('/crm/campaign')
    await button(page, '新增活动').click()
    await field(page, '活动名称').fill(CAMPAIGN)
    await pick(page, '活动类型', '研讨会')
    await enterDate(page, '开始日期', day())
    await enterDate(page, '结束日期', day(2))
    // This cost is the divisor of the ratio checked at the end: 400 collected over 80 spent gives
    // 5.00.
    await number(page, '实际费用').fill('80')
    await finish(page, '保存')
    await winFromCampaign(page, CAMPAIGN)
  })

  await test.step('a contract with two installments is signed by both sides', async () => {
    await page.getByRole('tab', { name: '合同' }).click()
    await page.getByRole('button', { name: /新.合同/ }).click()
    await expect(field(page, '合同名称')).toHaveValue(`${COMPANY} 商机`)
    await enterDate(page, '结束日期', day(90))
    await button(page, '添加物料').click()
    await choose(page, '物料', 'THB-200')
    await number(page, '数量').fill('20')
    await number(page, '含税单价').fill('200')
    await button(page, '添加一期').click()
    // The exact match keeps out other number fields whose names merely contain this word. The
    // second installment is left untouched and has to take the remainder, 4,000 - 400 = 3,600, so
    // that 0.00 stays unplanned.
    await page.getByRole('spinbutton', { name: '金额', exact: true }).fill('400')
    await button(page, '添加一期').click()
    await expect(page.getByText('合计 ¥4,000.00，未计划 ¥0.00')).toBeVisible()
    await button(page, '保存').click()

    await press(row(page, COMPANY), '详情')
    await button(page, '提交销售合同').click()
    await finish(page, '确定')
    // The page submits the contract, but the approvals are given directly on the server. The page
    // has to be opened afresh afterwards to offer the signing button.
    approveFully(db, contract())
    await page.goto(`/scm/sales-contract?id=${contract().id}`)
    await expect(page).toHaveURL(/sales-contract$/)
    await top(page).getByRole('button', { name: '我方签署', exact: true }).click()
    await sign(page, dialog(page), '签署并生成链接')

    // The customer's side opens in a second tab, with the address read from the field that our own
    // signature filled. The contract counts as ACTIVE once this side has signed as well.
    const customer = await context.newPage()
    await customer.goto(await field(page, '对方签署链接').inputValue())
    await customer.getByLabel('签署人姓名').fill('沈澜')
    await customer.getByRole('checkbox').check()
    await sign(customer, customer.locator('body'), '确认签署本合同')
    await expect(customer.getByText('合同签署已完成')).toBeVisible()
    await customer.close()
    expect(contract().status).toBe('ACTIVE')
  })

  await test.step('two pieces are ordered, shipped and paid for', async () => {
    await page.goto('/scm/sales')
    await button(page, '新增销售订单').click()
    await choose(page, '客户', 'C0900')
    await pick(page, '发货仓库', '成品')
    // Ties the order to the contract, so its 2 pieces count against the 20 agreed and 18 remain to
    // be ordered.
    await pick(page, '销售合同', contract().contractNo)
    await number(page, '数量').fill('2')
    await button(page, '保存草稿').click()
    await button(page, '审核订单').click()
    await finish(page, '确定')
    const order = db(orders.sales).rows.at(-1)!
    if (!isApproved(order)) approveFully(db, order)

    // The approval may have happened on the server behind the page's back, so the order is loaded
    // again before shipping.
    await page.reload()
    await button(top(page), '销售出库').click()
    await pick(page, '库位 / 批次', '可用')
    await top(page).locator('.serial-input').getByRole('combobox').click()
    const serials = page.locator('.ant-select-item-option:visible', { hasText: 'THB200' })
    // The order is for 2 pieces, so two serial numbers are picked, one after the other from the
    // same open list.
    for (const index of [0, 1]) await serials.nth(index).click()
    await button(page, '确认出库').click()
    await expect(page.getByText('销售出库成功')).toBeVisible()

    // Tabs of one browser context share cookies and local storage, so signing in as admin here can
    // affect the sales tab too. That is why the sales user signs in again once this tab is closed.
    const till = await context.newPage()
    await demo.signIn(till, 'admin')
    await till.goto('/fin/receipt')
    await button(till, '新增收款').click()
    await choose(till, '客户', COMPANY)
    await choose(till, '结算账户', '100201')
    // 2 pieces at 200 make 400, which is also the first installment. The receipt therefore settles
    // that one in full, while the second stays not yet due.
    await number(till, '本次收款').fill('400')
    await button(till, '自动核销').click()
    await button(till, '确认收款').click()
    await expect(row(till, COMPANY)).toContainText('400.00')
    await till.close()

    await demo.signIn(page, 'sales')
    await page.goto(`/crm/contract?id=${contract().id}`)
    await expect(row(page, '第 1 期')).toContainText('已回款')
    await expect(row(page, '第 2 期')).toContainText('未到期')
    await expect(top(page).getByText('剩余可下单 18')).toBeVisible()
  })

  await test.step('a piece comes back for repair', async () => {
    // Takes the last stock movement as the shipment above, so the ticket is about a piece that was
    // really sold. A stock movement added between the two steps would break this.
    const [serialNo] = db(movements).rows.at(-1)!.serials
    await page.goto('/crm/ticket')
    await button(page, '新建工单').click()
    await field(page, '标题').fill('屏幕不亮')
    await page.getByLabel('产品序列号').fill(serialNo!)
    await button(page, '查保修').click()
    await expect(page.getByText(/保修期内：THB-200/)).toBeVisible()
    // One more character makes it another serial number, and the warranty answer for the old one
    // must vanish. With the right number back, customer and product are taken over without a
    // second lookup.
    await page.getByLabel('产品序列号').fill(`${serialNo}X`)
    await expect(page.getByText(/保修期内：THB-200/)).toHaveCount(0)
    await page.getByLabel('产品序列号').fill(serialNo!)
    await button(page, '带入客户和产品').click()
    await finish(page, '保存')
    await press(row(page, '屏幕不亮'), '处理')

    await button(page, '领用备件').click()
    await pick(page, '仓库', '成品')
    await button(page, '选择库存').click()
    await dialog(page).getByRole('textbox').first().fill('SEN-T01')
    await page.keyboard.press('Enter')
    await row(page, 'SEN-T01').getByRole('checkbox').check()
    await dialog(page).locator('.ant-modal-footer .ant-btn-primary').click()
    // The stock picker was a second dialog on top of the first. One must be left, or the steps
    // below would work in the wrong one.
    await expect(page.getByRole('dialog')).toHaveCount(1)
    // An empty quantity must be refused with a message before the real quantity of 1 goes through.
    await number(page, '数量 / 可用').clear()
    await button(dialog(page), '确定').click()
    await expect(page.getByText('请填写数量')).toBeVisible()
    await number(page, '数量 / 可用').fill('1')
    await finish(page, '确定')

    await button(page, '服务收费').click()
    await number(page, '收费金额').fill('106')
    await finish(page, '确定')
    await expect(page.getByText('已收费 ¥106.00')).toBeVisible()
    await button(top(page), '解决').click()
    await field(page, '解决方案').fill('更换传感器')
    await finish(page, '确定')
    await button(top(page), '关闭').click()
    await finish(page, '确定')
    // No step sets a rating, so 5 / 5 is what the closing dialog brings along by itself.
    await expect(top(page).getByRole('img', { name: '客户满意度 5 / 5' })).toBeVisible()
  })

  await page.goto('/crm/campaign')
  // The s flag lets the pattern run across line breaks in the row's text. The figures are the
  // contract's 4,000, the 400 ordered, the 400 collected and the ratio 5.00.
  await expect(row(page, CAMPAIGN)).toContainText(/¥4,000\.00.*¥400\.00.*回款 ¥400\.00.*5\.00/s)
  const owed = db(bills).rows.filter(
    ({ kind, partnerId }) => kind === 'AR' && partnerId === contract().customerId,
  )
  // The goods were paid in full, so 0 is open on the first bill; the service charge of 106 was
  // never collected and stays open on the second.
  expect(owed.map(openAmount)).toEqual([0, 106])
  expect(stock()).toEqual([products - 2, parts - 1])
  expect(auditBooks(db)).toEqual([])
})

test('a discounted contract keeps its amount over three saves, and refuses a start after its end', async ({
  page,
  demo,
}) => {
  const draft = () =>
    demo.server
      .db(salesContracts)
      .rows.find(({ wholeDiscount, status }) => wholeDiscount && status === 'DRAFT')!
  // The amount is copied out before the first save, so the comparison after the loop still works
  // if the server changes the row in place.
  const { name, amount, endDate } = draft()
  await demo.signIn(page, 'sales')
  await page.goto('/crm/contract')
  // Each turn writes a different text and waits for it in the row, so a save has landed before the
  // next edit begins. Three rounds would expose an amount that drifts when the discount is applied
  // again.
  for (const turn of ['一', '二', '三']) {
    await press(row(page, name), '编辑')
    await expect(field(page, '合同名称')).toHaveValue(name)
    await field(page, '主要条款').fill(`第${turn}次修改`)
    await button(page, '保存').click()
    await expect(row(page, name)).toContainText(`第${turn}次修改`)
  }
  expect(draft().amount).toBe(amount)

  await press(row(page, name), '编辑')
  await expect(field(page, '结束日期')).toHaveValue(endDate!)
  // A discount larger by 0.01 is enough to push the contract amount below the total of its payment
  // plan, and the save must be refused.
  await number(page, '整单优惠').fill(String(draft().wholeDiscount + 0.01))
  await button(page, '保存').click()
  await expect(page.getByText(/回款计划合计 .* 超过合同金额/)).toBeVisible()
  await enterDate(page, '开始日期', day(400))
  await button(page, '保存').click()
  await expect(page.getByText('结束日期不能早于开始日期')).toBeVisible()
})

test('a lump-sum contract gets its order from the quotation or by a link, and is ended', async ({
  page,
  demo,
}) => {
  const { db } = demo.server
  const first = db(salesContracts).rows.find(({ items }) => !items.length)!
  // The copy leaves out the id so that the new row doesn't reuse it. Without a quotation the
  // second contract has nothing to generate an order from, so it gets one by link.
  const { id: _id, ...model } = first
  const second = db(salesContracts).insert({ ...model, contractNo: 'SC-2', quotationId: null })
  const by = actor(db, 'sales')
  const items = [{ materialId: materialByCode(db, 'THA-100').id, qty: 5 }]
  const order = placeOrder(by, 'sales', { partnerId: first.customerId, items })
  approveOrder(by, 'sales', order)
  await demo.signIn(page, 'sales')

  await page.goto(`/crm/contract?id=${second.id}`)
  await button(top(page), '关联销售订单').click()
  await choose(page, '销售订单', order.orderNo)
  await finish(page, '确定')
  await expect(row(page, order.orderNo)).toBeVisible()
  await button(top(page), '终止').click()
  await field(page, '终止原因').fill('项目取消')
  await finish(page, '确定')
  await expect(page.getByText('终止原因：项目取消')).toBeVisible()

  await page.goto(`/crm/contract?id=${first.id}`)
  await button(top(page), '生成销售订单').click()
  await button(dialog(page), '确定').click()
  await page.getByText('已生成销售订单草稿，点击查看').click()
  // The order id is read at this point because the row receives it when the page generates the
  // order; read at the top of the test, it would be too early.
  await expect(page).toHaveURL(new RegExp(`/scm/sales\\?id=${first.orderId}$`))
  await page.goto(`/crm/contract?id=${first.id}`)
  await button(top(page), '完成').click()
  await finish(page, '确定')
  expect(first.status).toBe('COMPLETED')
})

test('a second chat link shows its own record, and the detail acts on that one', async ({ page, demo }) => {
  const { db } = demo.server
  // Changes the address without loading the page again, which would also close the open dialog.
  // pushState fires no popstate event of its own, so one is dispatched for the page to notice the
  // new address.
  const follow = (address: string) =>
    page.evaluate((url) => {
      history.pushState({}, '', url)
      dispatchEvent(new PopStateEvent('popstate', { state: {} }))
    }, address)
  await demo.signIn(page, 'sales')

  const contracts = db(salesContracts).rows.slice(0, 2)
  await page.goto('/scm/sales-contract?chatKind=salesContract&chatId=1')
  await button(top(page), '关闭合同').click()
  await expect(dialog(page)).toBeVisible()
  await follow('/scm/sales-contract?chatKind=salesContract&chatId=2')
  await expect(top(page).getByRole('heading', { name: contracts[1]!.contractNo })).toBeVisible()
  // The dialog was opened for the first contract and must not survive the change of record.
  // Otherwise the confirmation below could close the wrong contract.
  await expect(page.getByRole('dialog')).toHaveCount(0)
  await button(top(page), '关闭合同').click()
  await finish(page, '确定')
  expect(contracts.map(({ status }) => status)).toEqual(['ACTIVE', 'CLOSED'])

  const [one, other] = db(tickets).rows
  await page.goto(`/crm/ticket?chatKind=ticket&chatId=${one!.id}`)
  await expect(top(page).getByRole('heading', { name: one!.ticketNo })).toBeVisible()
  await follow(`/crm/ticket?chatKind=ticket&chatId=${other!.id}`)
  await expect(top(page).getByRole('heading', { name: other!.ticketNo })).toBeVisible()
  await button(top(page), '重新打开').click()
  await field(page, '重新打开的原因').fill('故障重现')
  await finish(page, '确定')
  await button(top(page), '指派').click()
  await choose(page, '处理人', '吴倩')
  await finish(page, '确定')
  // The first ticket must be untouched: reopening and assigning may affect the second one alone.
  expect([one, other]).toMatchObject([{ status: 'CLOSED' }, { status: 'PROCESSING', assigneeId: 7 }])
})

test('the analysis shows a failure instead of zeros', async ({ page, demo }) => {
  await demo.signIn(page, 'sales')
  // The failure travels in the JSON body, as code 500 in a response whose HTTP status is the
  // default 200. It is given once, so the retry reaches the real server.
  await page.route('**/crm/analysis/rfm', (route) => route.fulfill({ json: { code: 500, msg: '繁忙' } }), {
    times: 1,
  })
  await page.goto('/crm/analysis')
  await expect(button(page, '重试')).toBeVisible()
  await expect(page.getByText('赢单率')).toHaveCount(0)
  await button(page, '重试').click()
  await expect(page.getByText('赢单率')).toBeVisible()
})
