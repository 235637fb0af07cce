/*
 * Works the sales pages in a browser as the sales user and then checks what reached the server.
 * Fields and buttons are found by their visible labels through the step helpers, while results are
 * judged on the page, in a captured request, or in rows read straight from demo.server.db. The
 * newest record is taken as rows.at(-1), so nothing else may add to that table between saving and
 * checking. Failing or hanging answers are played with page.route and times: 1, which leaves later
 * requests to the server. Page checks wait by themselves; reads of the tables don't, so they come
 * after something visible has confirmed the save.
 */
import { auditBooks } from '../demo-server/books/audit.ts'
import { day } from '../demo-server/clock.ts'
import { orders } from '../demo-server/modules/scm/orderBook.ts'
import { customers } from '../demo-server/modules/scm/partners.ts'
import { customerPrices } from '../demo-server/modules/scm/prices.ts'
import { materialByCode } from '../demo-server/modules/scm/pricing.ts'
import { rebates } from '../demo-server/modules/scm/rebates.ts'
import { expect, test } from './fixtures.ts'
import { button, choose, confirm, dialog, enterDate, finish, number, press, row } from './steps.ts'

test('a price-list entry is quoted, and the quotation becomes an order', async ({ page, demo }) => {
  await demo.signIn(page, 'sales')
  await page.goto('/scm/price-list')
  await button(page, '新增价格').click()
  await choose(page, '物料', 'THB-200')
  await choose(page, '客户专属', 'C0002')
  await number(page, '起订数量').fill('10')
  await number(page, '含税单价').fill('188')
  await button(page, '保存').click()
  await expect(page.getByRole('row', { name: /THB-200.*专属.*≥ 10.*¥188\.00/ })).toBeVisible()

  await page.goto('/scm/quotation?create=1&opportunityId=7')
  await button(page, '取消关联').click()
  await choose(page, '客户', 'C0002')
  // A double click here may not end in a second line. toMatchObject compares the lengths of
  // arrays, so the order checked below must hold exactly one item.
  await button(page, '添加物料').dblclick()
  await choose(page, '物料', 'THB-200')
  await expect(page.getByText('等级价')).toBeVisible()
  await choose(page, '物料', 'MOT-001')
  await number(page, '数量').fill('20')
  // Changing to another material and entering a quantity must not bring up the demand for a unit
  // price.
  await expect(page.getByText('请填写单价')).toHaveCount(0)
  // The material is chosen again now that the quantity is 20. That reaches the minimum of 10 from
  // the price list, so the customer's own 188 must fill the field where the grade price was shown
  // before.
  await choose(page, '物料', 'THB-200')
  await expect(number(page, '含税单价')).toHaveValue('188')
  await number(page, '整单优惠').fill('60')
  await button(page, '保存草稿').click()
  await expect(page).toHaveURL(/quotation\?id=\d+$/)

  await button(page, '提交').click()
  await confirm(page)
  await button(page, '转销售订单').click()
  await choose(page, '发货仓库', '成品')
  await button(dialog(page), '确定').click()
  await button(page, '去查看').click()
  await expect(page).toHaveURL(/sales\?id=\d+/)
  // 20 × 188 is 3760, and the discount of 60 on the whole document leaves 3700. origPrice keeps
  // the undiscounted 188.
  expect(demo.server.db(orders.sales).rows.at(-1)).toMatchObject({
    source: 'QUOTATION',
    totalAmount: 3700,
    items: [{ qty: 20, origPrice: 188 }],
  })

  await page.goto('/scm/quotation')
  // The quotation made above has been submitted by now, so the draft found here is another one.
  await press(row(page, '草稿'), '查看')
  await button(page, '标记丢单').click()
  await dialog(page).getByRole('textbox').fill('客户取消项目')
  await finish(page, '确定')
  await expect(page.getByRole('definition').getByText('客户取消项目')).toBeVisible()
})

test('the price grid asks before edits are lost and sends only them', async ({ page, demo }) => {
  const { id, barcode } = materialByCode(demo.server.db, 'THA-100')
  await demo.signIn(page, 'sales')
  await page.goto('/scm/goods-price')
  await page.getByRole('textbox', { name: '物料' }).fill(barcode!)
  await button(page, '查询').click()
  // The barcode must narrow the grid to a single row, because the price fields below are found by
  // label alone.
  await expect(page.locator('.ant-table-row')).toHaveCount(1)
  await number(page, '零售价').fill('12.5')
  await number(page, '大客户价').clear()
  await button(page, '批量填充').click()
  await page.getByRole('menuitem', { name: '经销价' }).click()
  await page.getByText('按零售价比例').click()
  // 80 percent of the retail price just typed, 12.5, gives the 10 expected as wholesalePrice1.
  await number(page, '比例').fill('80')
  await finish(page, '确定')

  for (const name of ['查询', '重置', '刷新']) {
    // Waits until the dialog of the previous round has gone. Each round answers with 取消, so the
    // edits survive all three questions and are still there to be saved.
    await expect(page.getByRole('dialog')).toHaveCount(0)
    await button(page, name).click()
    await expect(dialog(page)).toContainText('有未保存的价格修改')
    await button(page, '取消').click()
  }
  // The wait starts before the click and is awaited after it; started later, it could miss the
  // request.
  const sent = page.waitForRequest((request) => request.method() === 'PUT')
  // Three prices were changed, but the button counts rows, hence 1.
  await page.getByRole('button', { name: '保存修改 (1)' }).click()
  // The body holds the row's id and the changed prices alone. A cleared price is sent as null,
  // which tells it apart from one that wasn't touched.
  expect((await sent).postDataJSON()).toEqual([
    { id, retailPrice: 12.5, wholesalePrice1: 10, wholesalePrice3: null },
  ])
  await expect(button(page, /^保存修改/)).toBeDisabled()
})

test("a new customer's prices can't be saved before they are read", async ({ page, demo }) => {
  await demo.signIn(page, 'sales')
  await page.goto('/scm/customer')
  await button(page, '新增客户').click()
  await page.getByRole('textbox', { name: '客户编码' }).fill('A-01')
  await page.getByRole('textbox', { name: '客户名称' }).fill('安澜楼宇')
  await button(page, '保存').click()
  const openPrices = () => press(row(page, '安澜楼宇'), '执行价')
  await openPrices()
  await button(page, '添加物料').click()
  await choose(page, '物料', 'THA-100')
  // Zero is a price like any other and must not be taken for an empty field.
  await number(page, '执行价').fill('0')
  await button(page, '保存').click()
  await expect(page.getByText('客户执行价已保存')).toBeVisible()

  let fail = () => {}
  // The handler neither answers nor aborts; it only stores the abort in fail. The request
  // therefore hangs until the test calls fail(), which leaves time to try saving before the prices
  // are read.
  await page.route('**/prices', (route) => void (fail = () => void route.abort()), { times: 1 })
  await Promise.all([page.waitForRequest('**/prices'), openPrices()])
  await expect(button(page, '保存')).toBeDisabled()
  // The keyboard shortcut must be held back just like the disabled button.
  await page.keyboard.press('Control+Enter')
  fail()
  await expect(page.getByRole('dialog')).toHaveCount(0)
  // Fields left empty are stored as null, while the payment term falls back to 30 days. The price
  // row must still hold the 0 saved earlier, which shows that the blocked form wrote nothing over
  // it.
  const customer = demo.server.db(customers).rows.at(-1)!
  expect(customer).toMatchObject({ code: 'A-01', creditLimit: null, contact: null, paymentDays: 30 })
  expect(demo.server.db(customerPrices).rows.at(-1)).toMatchObject({
    customerId: customer.id,
    price: 0,
    taxRate: null,
  })
})

test('a rebate whose calculation fails is settled without quoting the old figures', async ({
  page,
  demo,
}) => {
  await demo.signIn(page, 'sales')
  await page.goto('/scm/rebate')
  await button(page, '新增返利协议').click()
  await choose(page, '客户', 'C0005')
  await enterDate(page, '开始日期', day(-300))
  await enterDate(page, '结束日期', day(-1))
  // With a threshold of 0 the only tier is reached by any turnover, so the highest tier is
  // reported at once.
  await number(page, '销售额达到').fill('0')
  await number(page, '返利率').fill('1')
  await button(page, '保存').click()
  await expect(page.getByText('已达最高档')).toBeVisible()
  // Keeps the amount shown for 1%, so that it can be recognised if it turns up again after the
  // rate has changed.
  const [oldRebate] = /¥[\d,.]+/.exec(await page.getByText('× 1%').innerText())!

  await page.route('**/calc', (route) => route.abort(), { times: 1 })
  await button(page, '编辑').click()
  // Waits for the stored rate to be in the form before typing over it.
  await expect(number(page, '返利率')).toHaveValue('1')
  await number(page, '返利率').fill('2')
  await button(page, '保存').click()
  await expect(button(page, '重试')).toBeVisible()
  // While the calculation is missing, this click must not open the confirmation. It gets the new
  // figures first, and only the second click asks.
  await button(page, '结算').click()
  // It goes when the new figures have come after all.
  await expect(button(page, '重试')).toHaveCount(0)
  await expect(dialog(page)).toHaveCount(0)
  await button(page, '结算').click()
  await expect(dialog(page)).toContainText('确定')
  await expect(dialog(page)).not.toContainText(oldRebate)
  await confirm(page)
  await expect(button(page, '撤销结算')).toBeVisible()
  expect(demo.server.db(rebates).rows.at(-1)).toMatchObject({ rate: 2, billNo: expect.any(String) })
  // auditBooks returns a list of findings; an empty one means the books still agree after the
  // settlement.
  expect(auditBooks(demo.server.db)).toEqual([])
  await button(page, '撤销结算').click()
  await confirm(page)
  await expect(page.getByText('应返金额')).toBeVisible()
})

test('limits and promotions are entered, switched off and deleted', async ({ page, demo }) => {
  await demo.signIn(page, 'sales')
  await page.goto('/scm/price-list')
  await button(page, '价格管控').click()
  await button(page, '新增').click()
  await choose(page, '物料', 'THA-110')
  await button(page, '保存').click()
  await expect(page.getByText('至少填写一项')).toBeVisible()
  // An entered 0 counts as a limit, although leaving everything empty was refused just before.
  await number(page, '最低售价').fill('0')
  await button(page, '保存').click()
  const limit = page.getByRole('row', { name: /THA-110.*¥0 -/ })
  await press(limit, '删除')
  await confirm(page)
  await expect(limit).toHaveCount(0)

  await page.goto('/scm/promotion')
  await button(page, '新增促销').click()
  // The last field of that name is taken, so that an earlier one on the page isn't filled instead.
  await page.getByRole('textbox', { name: '促销名称' }).last().fill('年终买赠')
  await dialog(page).getByText('买赠', { exact: true }).click()
  await enterDate(page, '结束日期', day())
  await number(page, '每购买').fill('5')
  await choose(page, '赠品', 'THA-100')
  await button(page, '保存').click()
  const offer = page.getByRole('row', { name: /年终买赠.*每买 5 赠/ })
  // The second click of the pair must not switch the promotion on again.
  await offer.getByRole('button', { name: '停用' }).dblclick()
  await expect(offer).toContainText('已停用')
  await press(offer, '查看')
  await button(page, '删除').click()
  await confirm(page)
  await expect(page.getByText('年终买赠')).toHaveCount(0)
})

test('a double click opens one portal account for a dealer and leaves a clean form', async ({
  page,
  demo,
}) => {
  await demo.signIn(page, 'sales')
  await page.goto('/scm/customer')
  await press(page.getByRole('row', { name: '经销' }).last(), '门户账号')
  await dialog(page).getByLabel('用户名').fill('dealer-east')
  await dialog(page).getByLabel('初始密码').fill('First-2-change')
  // The delay holds the button down for 120 ms in each click, so the second click lands noticeably
  // later than the first. It must neither open a second account nor submit the emptied form, which
  // would ask for a user name.
  await button(page, '开通').dblclick({ delay: 120 })
  await expect(dialog(page).getByRole('row', { name: /dealer-east/ })).toHaveCount(1)
  await expect(dialog(page).getByLabel('用户名')).toHaveValue('')
  await expect(page.getByText('请填写用户名')).toHaveCount(0)
})

test("one customer's exported prices are imported for another", async ({ page, demo }, { outputDir }) => {
  // Returning an empty array drops the other customers' rows in flatMap, and a price of 0 is kept.
  const pricesOf = (id: number) =>
    demo.server.db(customerPrices).rows.flatMap(({ customerId, price }) => (customerId === id ? price : []))
  const openPrices = (code: string) => press(row(page, code), '执行价')
  await demo.signIn(page, 'sales')
  await page.goto('/scm/customer')
  await openPrices('C0001')
  const [download] = await Promise.all([page.waitForEvent('download'), button(page, '导出').click()])
  await download.saveAs(`${outputDir}/prices.xlsx`)
  await button(page, '取消').click()

  await openPrices('C0002')
  // The second customer starts without prices, so the equality at the end can only come from the
  // import.
  await expect(page.getByText('没有执行价')).toBeVisible()
  await button(page, '导入').click()
  await page.locator('input[type=file]').last().setInputFiles(`${outputDir}/prices.xlsx`)
  await button(page, '导入').click()
  await expect(page.getByText('没有执行价')).toHaveCount(0)
  expect(pricesOf(2)).toEqual(pricesOf(1))
})
