/*
 * Follows a single sale from the first contact to the posted vouchers, with the departments' parts
 * played by different users on one demo server. The browser does the work; in between, the
 * server's tables are read for the numbers of documents just made, by which the next colleague
 * finds them. One sum runs through it: 200 sockets at 67 make 13,400, which has to come back in
 * the order, the invoice, the statement and the ledger. The plan makes 240 sockets, so 40 must be
 * left in stock at the end.
 */
import { actor } from '../demo-server/access.ts'
import { auditBooks } from '../demo-server/books/audit.ts'
import { moveStock, pickStock } from '../demo-server/books/stock.ts'
import { day } from '../demo-server/clock.ts'
import { usableQty } from '../demo-server/modules/mes/supply.ts'
import { workOrders } from '../demo-server/modules/mes/workOrderBook.ts'
import { deliveries } from '../demo-server/modules/scm/deliveryBook.ts'
import { orders } from '../demo-server/modules/scm/orderBook.ts'
import { materialByCode } from '../demo-server/modules/scm/pricing.ts'
import { tradeDocs } from '../demo-server/modules/scm/tradeBook.ts'
import type { Database } from '../demo-server/state.ts'
import { expect, test } from './fixtures.ts'
import { scribble } from './signing.ts'
import {
  agree,
  button,
  choose,
  colleagues,
  dialog,
  enterDate,
  field,
  finish,
  number,
  pick,
  press,
  row,
  sees,
  takeUp,
  told,
  top,
} from './steps.ts'

const CUSTOMER = '嘉兴南湖酒店管理有限公司'
const [SOCKET, HOUSING] = ['SKP-WH', 'HSG-001']

/** Others have taken what there was, so that the order must be made and its housings bought. */
function emptyShelves(db: Database): void {
  for (const code of [SOCKET!, HOUSING!]) {
    const { id: materialId, defaultWarehouseId } = materialByCode(db, code)
    const wanted = { materialId, warehouseId: defaultWarehouseId!, qty: usableQty(db, materialId) }
    // The stock may come from several lines; with the sign turned, a line of 30 becomes a
    // withdrawal of -30.
    const taken = pickStock(db, wanted).map((line) => ({ ...line, qty: -line.qty }))
    // The goods leave by a movement with a document number, OUT-SKP-WH or OUT-HSG-001, in the name
    // of the warehouse user.
    moveStock(actor(db, 'warehouse'), { bizType: 'OUT', docBizType: 'OTHER', docNo: `OUT-${code}` }, taken)
  }
}

test('a lead becomes an order, which is planned, bought for, made, delivered and paid', async ({
  browser,
  demo,
}) => {
  test.slow()
  const { db } = demo.server
  const as = colleagues(browser, demo)
  // Has to happen before the planning: with enough sockets on the shelf there would be no shortage
  // to plan for, nor a known remainder of 40 at the end.
  emptyShelves(db)
  const sales = await as('sales')

  await test.step('sales wins a customer and quotes 200 sockets', async () => {
    await sales.goto('/crm/lead')
    await button(sales, '新增线索').click()
    await field(dialog(sales), '公司名称').fill(CUSTOMER)
    await field(dialog(sales), '联系人').fill('沈澜')
    await finish(sales, '保存')
    await press(row(sales, CUSTOMER), '转化')
    await field(sales, '客户编码').fill('C0900')
    await button(dialog(sales), '确定').click()
    await expect(sales.getByText('已生成客户 C0900，并生成了商机。')).toBeVisible()

    await sales.goto('/crm/opportunity')
    await sales.getByText('列表', { exact: true }).click()
    await press(row(sales, CUSTOMER), '详情')
    await sales.getByRole('tab', { name: '报价单' }).click()
    await button(sales, '新建报价单').click()
    await button(sales, '添加物料').click()
    await choose(sales, '物料', SOCKET!)
    await number(sales, '数量').fill('200')
    // The page proposes this price itself; 200 at 67 is the 13,400 expected later.
    await expect(number(sales, '含税单价')).toHaveValue('67')
    await button(sales, '保存草稿').click()
    await button(top(sales), '提交').click()
    await finish(sales, '确定')
    // The offer to make an order appears without a colleague's approval in between, unlike the
    // contract's way below.
    await expect(button(sales, '转销售订单')).toBeVisible()
  })

  await test.step('the contract is approved, signed by both sides and ordered', async () => {
    await sales.goto('/crm/opportunity')
    await sales.getByText('列表', { exact: true }).click()
    await press(row(sales, CUSTOMER), '详情')
    await sales.getByRole('tab', { name: '合同' }).click()
    await button(sales, '新建合同').click()
    await enterDate(sales, '结束日期', day(300))
    await button(sales, '添加物料').click()
    await choose(sales, '物料', SOCKET!)
    await number(sales, '数量').fill('200')
    await number(sales, '含税单价').fill('67')
    await button(sales, '添加一期').click()
    await button(sales, '保存').click()
    await press(row(sales, CUSTOMER), '详情')
    await button(top(sales), '提交销售合同').click()
    await finish(sales, '确定')
    // The heading begins with the contract's number, and the part before the first space is what
    // the approver looks for.
    const heading = await top(sales).getByRole('heading', { level: 1 }).innerText()
    await agree(await as('chenyue'), heading.split(' ')[0]!)

    await takeUp(sales, '待我方签署的销售合同')
    await press(row(sales, CUSTOMER), '详情')
    await button(top(sales), '我方签署').click()
    await scribble(sales, dialog(sales).getByRole('img', { name: '手写签名' }))
    await button(dialog(sales), '签署并生成链接').click()
    // The link is read from the page because it is the customer's way in.
    const link = await field(sales, '对方签署链接').inputValue()

    // A plain page without a sign-in: the customer is no user of the system and shares no session
    // with sales.
    const customer = await browser.newPage()
    await customer.goto(link)
    await field(customer, '签署人姓名').fill('沈澜')
    await scribble(customer, customer.getByRole('img', { name: '手写签名' }))
    await customer.getByRole('checkbox').check()
    await button(customer, '确认签署本合同').click()
    await expect(customer.getByText('合同签署已完成')).toBeVisible()
    await customer.close()

    await sales.goto('/scm/sales')
    await button(sales, '新增销售订单').click()
    await choose(sales, '客户', 'C0900')
    // No item is typed in here. The lines come with the contract, which the total checked after
    // this step confirms.
    await pick(sales, '销售合同', CUSTOMER)
    await pick(sales, '发货仓库', '成品仓')
    await button(sales, '保存草稿').click()
    await button(sales, '审核订单').click()
    await finish(sales, '确定')
    await told(sales, '审核成功')

    await sales.goto('/crm/opportunity')
    await sales.getByText('列表', { exact: true }).click()
    await press(row(sales, CUSTOMER), '详情')
    await button(sales, '推进阶段').click()
    await dialog(sales).getByText('赢单', { exact: true }).click()
    await finish(sales, '确定')
    // The wait for the button that must appear comes first; toBeHidden would also pass on a page
    // not yet drawn.
    await expect(button(sales, '创建项目')).toBeVisible()
    await expect(button(sales, '生成销售订单')).toBeHidden()
  })
  // Read after the step, when the order just approved is the last row. Its total is 200 × 67 =
  // 13,400.
  const order = db(orders.sales).rows.at(-1)!
  expect(order).toMatchObject({ status: 'APPROVED', totalAmount: 13_400 })

  await test.step('the planner plans it and orders what is missing', async () => {
    const planner = await as('planner')
    await takeUp(planner, '缺货待计划的销售订单')
    await choose(planner, '销售订单', order.orderNo)
    await finish(planner, '确定')
    await row(planner, order.orderNo).getByRole('checkbox').check()
    // The count in brackets is part of the name, so the click also proves that one row is chosen.
    await planner.getByRole('button', { name: '确认所选（1）' }).click()
    await planner.getByRole('button', { name: 'MRP 运算 (1)' }).click()
    await finish(planner, '确定')
    await expect(planner.getByText('运算结果')).toBeVisible()
    // The socket is to be made and the housing to be bought, so this release leaves a work order
    // and a purchase order as the last rows of their tables, where they are read after the step.
    for (const code of [SOCKET!, HOUSING!]) await row(planner, code).getByRole('checkbox').check()
    await planner.getByRole('button', { name: '下达所选（2）' }).click()
    await finish(planner, '确定')
    await expect(row(planner, HOUSING!)).toContainText('已下达')
    await planner.goto('/mes/plan')
    // The order asks for 200 but the plan makes 240; the surplus of 40 is looked for in stock at
    // the end.
    await expect(row(planner, order.orderNo)).toContainText('已转工单 240')
  })
  const [purchase, workOrder] = [db(orders.purchase).rows.at(-1)!, db(workOrders).rows.at(-1)!]

  await test.step('the housings are ordered, received and inspected', async () => {
    const buyer = await as('buyer')
    await takeUp(buyer, '待审核的采购订单')
    await buyer.getByRole('link', { name: purchase.orderNo }).click()
    await button(top(buyer), '审核订单').click()
    await finish(buyer, '确定')
    await told(buyer, '已提交审批')
    // The buyer's own review merely submits the order; a second person agrees before the warehouse
    // looks for it in its list.
    await agree(await as('xuwei'), purchase.orderNo)

    const keeper = await as('warehouse')
    await takeUp(keeper, '待收货的采购订单')
    await sees(keeper, purchase.orderNo)
    await keeper.goto('/scm/purchase-in')
    await button(keeper, '新增采购入库').click()
    await choose(keeper, '引用订单', purchase.orderNo)
    await expect(top(keeper).getByText(HOUSING!)).toBeVisible()
    await pick(keeper, '仓库', '原料仓')
    await button(keeper, '确认入库').click()
    await told(keeper, '采购入库成功')
    // The message has confirmed the receipt, so the last document is this one. The inspection is
    // tied to the delivery by its number.
    const { docNo } = db(tradeDocs).rows.at(-1)!

    const inspector = await as('tangli')
    await takeUp(inspector, '待检验的来料')
    await expect(row(inspector, docNo)).toContainText(HOUSING!)
    await inspector.goto('/qms/inspection')
    await button(inspector, '新增检验单').click()
    await field(inspector, '收货单号').fill(docNo)
    await choose(inspector, '物料', HOUSING!)
    await number(inspector, '送检数量').fill('740')
    await button(inspector, '保存').click()
    await press(row(inspector, docNo), '确认')
    await finish(inspector, '确定')
    await told(inspector, '已确认')
  })

  await test.step('the workshop makes the sockets', async () => {
    const [keeper, foreman] = [await as('warehouse'), await as('dengjun')]
    await takeUp(foreman, '待下达的工单')
    await button(foreman, workOrder.woNo).click()
    await button(top(foreman), '下达').click()
    await finish(foreman, '确定')

    await takeUp(keeper, '待领料的工单')
    await button(keeper, workOrder.woNo).click()
    await button(top(keeper), '领料').click()
    await pick(keeper, '仓库', '原料仓')
    // The list holds the fields present at this moment and does not wait for more. Closed
    // drop-downs can stay in the page, so the option is sought among the visible ones, or it could
    // come from a field handled before.
    for (const slot of await top(keeper).getByRole('combobox', { name: '库位 / 批次' }).all()) {
      await slot.click()
      await keeper.locator('.ant-select-item-option:visible', { hasText: '可用' }).first().click()
    }
    await button(keeper, '确认领料').click()
    await told(keeper, '领料成功')

    await top(foreman).getByRole('tab', { name: '工序' }).click()
    // The operations are reported one after another, and the 240 good pieces must show before the
    // next is begun.
    for (const name of ['整机装配', '老化测试', '包装']) {
      await button(top(foreman).getByRole('row', { name }), '报工').click()
      await finish(foreman, '提交')
      await expect(top(foreman).getByRole('row', { name })).toContainText('合格 240')
    }
    await button(top(keeper), '完工入库').click()
    await button(keeper, '确认完工入库').click()
    await told(keeper, '完工入库成功')
  })

  await test.step('they are shipped, invoiced and paid', async () => {
    const [keeper, accountant] = [await as('warehouse'), await as('accountant')]
    await sales.goto(`/scm/sales?id=${order.id}`)
    await button(top(sales), '销售发货通知').click()
    await button(sales, '保存').click()
    await told(sales, '发货通知已保存')
    // Read once the saving is confirmed; any earlier, the last row could be another notice.
    const { deliveryNo } = db(deliveries).rows.at(-1)!
    await takeUp(keeper, '待拣货的发货通知')
    await keeper.getByRole('link', { name: deliveryNo }).click()
    await button(top(keeper), '确认拣货').click()
    await button(top(keeper), '确认拣货').click()
    // The first button opens the dialog, and the second ships from it.
    await button(top(keeper), '出库').click()
    await button(dialog(keeper), '出库').click()
    await button(keeper, '查看出库单').click()
    await expect(top(keeper)).toContainText(order.orderNo)

    await accountant.goto('/fin/invoice')
    await button(accountant, '登记销项发票').click()
    await choose(accountant, '客户', 'C0900')
    await field(accountant, '发票号码').fill('90010001')
    await row(accountant, 'AR').getByRole('checkbox').check()
    await button(accountant, '保存').click()
    await expect(row(accountant, '90010001')).toContainText('13,400.00')

    await accountant.goto('/fin/receipt')
    await button(accountant, '新增收款').click()
    await choose(accountant, '客户', 'C0900')
    await choose(accountant, '结算账户', '100201')
    await button(accountant, '全部核销').click()
    await button(accountant, '确认收款').click()
    await told(accountant, '收款成功')
  })

  await test.step('the accountant posts the vouchers', async () => {
    const accountant = await as('accountant')
    // The bill and the receipt give one voucher apiece, hence the 2 in the search result and in
    // the buttons below.
    for (const page of ['ar', 'receipt']) {
      await accountant.goto(`/fin/${page}`)
      await row(accountant, CUSTOMER).getByRole('checkbox').check()
      await button(accountant, '生成凭证（1）').click()
      await finish(accountant, '确定')
      await told(accountant, '已生成 1 张凭证')
    }
    await accountant.goto('/fin/voucher')
    await button(accountant, '展开').click()
    await field(accountant, '关键字').fill(CUSTOMER)
    await accountant.keyboard.press('Enter')
    await expect(accountant.getByText('共 2 条').last()).toBeVisible()
    for (const act of ['审核', '记账']) {
      // One tick selects both vouchers, as the count in the button's name requires. They are
      // reviewed first and then posted.
      await accountant.getByRole('checkbox').first().check()
      await button(accountant, `${act}（2）`).click()
      await finish(accountant, '确定')
      await told(accountant, `${act}成功`)
    }
  })

  await test.step('stock, statement, ledger and reports agree', async () => {
    const [keeper, accountant] = [await as('warehouse'), await as('accountant')]
    for (const page of ['stock', 'inout']) {
      await keeper.goto(`/wms/${page}`)
      await field(keeper, '物料').fill(SOCKET!)
      await keeper.keyboard.press('Enter')
      await expect(keeper.getByText('共 1 条').last()).toBeVisible()
      // 240 made less 200 delivered leaves 40. The match is exact, since a cell with 240 would
      // contain it too.
      await expect(row(keeper, SOCKET!).getByRole('cell', { name: '40', exact: true })).toBeVisible()
    }
    await accountant.goto('/fin/partner-statement')
    await choose(accountant, '客户', 'C0900')
    await expect(row(accountant, '本期合计')).toContainText(/13,400\.00\s*13,400\.00\s*0\.00/)
    await accountant.goto('/fin/book')
    await accountant.getByRole('tab', { name: '辅助核算' }).click()
    await accountant.getByText('客户', { exact: true }).first().click()
    // The space before the last amount matters: a balance such as 500.00 also ends in 0.00 and
    // would pass for nothing owed.
    await expect(row(accountant, CUSTOMER)).toContainText(/13,400\.00\s*13,400\.00.*\s0\.00/)

    await sales.goto('/')
    const figure = sales.getByRole('link', { name: '本月销售额' })
    // Taken before the click, which leaves the page. It is the turnover of the whole month and may
    // include other customers, so it is compared with the total line and not with 13,400.
    const [turnover] = /[\d,]+\.\d\d/.exec(await figure.innerText())!
    await figure.click()
    await expect(sales.getByRole('row', { name: /^合计/ })).toContainText(turnover)
    await expect(row(sales, CUSTOMER)).toContainText('13,400.00')
  })
  // The withdrawal that emptied the shelves is part of this audit as well.
  expect(auditBooks(db)).toEqual([])
})
