/*
 * Follows purchasing from the first need to the goods received: reorder suggestions, requisitions,
 * inquiries, suppliers with their prices, and shipping notices. The tests act as the buyer, apart
 * from one warehouse user and an approver who works in a page of his own. They use the page for
 * each step and read the server's tables for what was stored, mostly the newest row through
 * rows.at(-1). Locators are looked up again at every use, so one constant can serve on several
 * pages. Several checks compare supplier ids with codes chosen in a form, such as S0010 with 10.
 */
import type { Locator } from '@playwright/test'
import { orders } from '../demo-server/modules/scm/orderBook.ts'
import { suppliers } from '../demo-server/modules/scm/partners.ts'
import { supplierPrices } from '../demo-server/modules/scm/prices.ts'
import { inquiries } from '../demo-server/modules/scm/sourcing/inquiries.ts'
import { requisitions } from '../demo-server/modules/scm/sourcing/requisitions.ts'
import { tradeDocs } from '../demo-server/modules/scm/tradeBook.ts'
import { materials } from '../demo-server/modules/wms/catalogue.ts'
import { expect, test } from './fixtures.ts'
import {
  answer,
  button,
  choose,
  dialog,
  finish,
  firstRow,
  importSheet,
  options,
  press,
  row,
  top,
} from './steps.ts'

test('reorder suggestions of several pages become a requisition and then orders', async ({
  page,
  demo,
  browser,
}) => {
  const { db } = demo.server
  // Raises the reorder point far above any ordinary stock for materials that have a supplier, so
  // that the suggestions fill more than one page. This has to happen before the page is opened.
  for (const material of db(materials).rows) if (material.supplierId) material.reorderPoint = 1_000_000
  await demo.signIn(page, 'buyer')
  await page.goto('/scm/reorder')
  await page.locator('.ant-pagination-options .ant-select').click()
  await page.locator('.ant-select-item-option', { hasText: /^20 / }).click()

  // Skips rows whose checkbox is disabled. As the locator is evaluated anew each time, it means
  // the first free row of page one and, after paging on, that of page two.
  const firstBox = page.locator('.ant-table-row').getByRole('checkbox', { disabled: false }).first()
  await firstBox.check()
  await page.getByLabel('请购数量').fill('12.5')
  await choose(page, '供应商', 'S0010')
  await button(page, '下一页').click()
  // The tick from the first page has to survive the change of page, which the count of 2 on the
  // button confirms.
  await firstBox.check()
  // An emptied quantity must be refused when the requisition is made, with a message naming the
  // material, instead of being dropped or sent as 0.
  await page.getByLabel('请购数量').fill('')
  await button(page, '生成请购单（2）').click()
  await expect(page.getByText(/请填写 .+ 的请购数量/)).toBeVisible()
  await page.getByLabel('请购数量').fill('40')
  await button(page, '生成请购单（2）').dblclick()
  await button(page, '查看请购单').click()

  await button(top(page), '编辑').click()
  await top(page).getByLabel('请购事由').fill('安全库存不足')
  await button(page, '保存草稿').click()
  await expect(top(page).getByText('安全库存不足')).toBeVisible()
  await expect(page).toHaveURL(/requisition$/)
  await button(page, '提交').click()
  await finish(page, '确定')
  await expect(page.getByText('已提交审批')).toBeVisible()
  const requisition = db(requisitions).rows.at(-1)!
  // Lengths are compared too, so the requisition has exactly these two lines, each with the
  // quantity typed on its own page. The supplier picked by hand replaces the suggested one in the
  // first.
  expect(requisition.items).toMatchObject([{ qty: 12.5, supplierId: 10 }, { qty: 40 }])

  // browser.newPage opens a context of its own, so the approver signs in without ending the
  // buyer's session in page.
  const desk = await browser.newPage({ locale: 'zh-CN' })
  await demo.signIn(desk, 'xuwei')
  await desk.goto(`${demo.url}/workflow/todo`)
  await press(row(desk, '请购单'), '审批')
  await expect(desk.getByText('安全库存不足')).toBeVisible()
  await button(desk, '同意').click()
  await finish(desk, '同意')
  await desk.close()

  await page.goto(`/scm/requisition?id=${requisition.id}`)
  await button(page, '转采购订单').click()
  await finish(page, '确定')
  // The two lines have different suppliers, so they are split into two orders.
  await expect(page.getByText('已生成 2 张采购订单')).toBeVisible()
  // requisition was taken from the table before the approval. The order number can be read from it
  // now only because the server writes into that same row object.
  await page.getByRole('link', { name: requisition.items[0]!.orderNo! }).first().click()
  await expect(page).toHaveURL(/scm\/purchase/)
  await expect(top(page).getByText('深圳芯源微电子有限公司').first()).toBeVisible()
})

test('an inquiry is quoted, compared and awarded to an order', async ({ page, demo }) => {
  await demo.signIn(page, 'buyer')
  await page.goto('/scm/inquiry')
  await button(page, '新建询价单').click()
  await button(page, '添加物料').click()
  await choose(page, '物料', 'MCU-001')
  await top(page).getByLabel('数量').fill('100')
  await button(page, '保存').click()

  // The first quote of 0 would be the lowest of all. Once it is deleted, the two at 9 share the
  // lowest price.
  for (const [code, price] of [
    ['S0002', '0'],
    ['S0010', '9'],
    ['S0017', '9'],
  ] as const) {
    await button(page, '录入报价').click()
    await choose(page, '供应商', code)
    await dialog(page).getByLabel('含税单价').fill(price)
    // The note looks like markup and must appear letter for letter, as the text search further
    // down expects.
    await dialog(page).getByLabel('备注').fill('<b>含运费</b>')
    await finish(page)
  }
  await top(page).getByRole('button', { name: '删除报价' }).first().click()
  await finish(page, '确定')
  // Both remaining quotes are marked, since a tie has no single winner; the first is merely
  // preselected.
  await expect(top(page).getByText('最低')).toHaveCount(2)
  await expect(top(page).getByRole('radio').first()).toBeChecked()
  // Clicking the note selects its quote. The award must follow this choice and not the preselected
  // radio, which is why supplier 17 is expected below and not 10.
  await top(page).getByText('<b>含运费</b>').last().click()
  await button(page, '定标').click()
  await finish(page, '确定')
  await expect(top(page).getByRole('img', { name: '中标' })).toBeVisible()
  const { db } = demo.server
  // 100 pieces at 9 make 900. The award also leaves a supplier price of 9 for later orders.
  expect(db(orders.purchase).rows.at(-1)).toMatchObject({
    partnerId: 17,
    totalAmount: 900,
    source: 'INQUIRY',
  })
  expect(db(supplierPrices).rows.at(-1)).toMatchObject({ supplierId: 17, price: 9 })
})

test('a new supplier gets tiered prices, a portal account and an evaluation', async ({ page, demo }) => {
  const { db } = demo.server
  await demo.signIn(page, 'buyer')
  await page.goto('/scm/supplier')
  await button(page, '新增供应商').click()
  await dialog(page).getByLabel('供应商编码').fill('A001')
  await dialog(page).getByLabel('供应商名称').fill('南通瑞丰电子')
  await dialog(page).getByLabel('联系人').fill('周瑞')
  await finish(page)
  // Matches by name wherever it is used, so the same constant later finds the evaluation record on
  // another page.
  const supplier = row(page, '南通瑞丰电子')

  await press(supplier, '门户账号')
  await page.getByLabel('用户名').fill('ruifeng')
  await page.getByLabel('初始密码').fill('Portal2468')
  await button(page, '开通').click()
  await button(page, '重置密码').click()
  await page.getByLabel('新密码').fill('Portal1357')
  await answer(page, '保存', '密码已重置')
  // The account starts switched on, so one click disables it.
  await page.getByRole('switch', { name: 'ruifeng' }).click()
  await expect(page.getByRole('switch', { name: 'ruifeng' })).not.toBeChecked()
  await finish(page, '关闭')

  await press(supplier, '供货价格')
  await button(page, '添加物料').click()
  await choose(page, '物料', 'MCU-003')
  await dialog(page).getByLabel('含税单价').fill('10')
  await button(page, '添加阶梯').click()
  await dialog(page).getByLabel('数量 ≥').fill('500')
  await dialog(page).getByLabel('阶梯价').fill('9.5')
  // This second tier stays empty. It must not block saving and must not be stored, as the single
  // tier checked below shows.
  await button(page, '添加阶梯').click()
  await finish(page)

  // Without its tiers an agreement can't be saved, which would erase them.
  await page.route('**/tiers', (route) => route.abort(), { times: 1 })
  // The wait is set up before the click, since the aborted request may fail at once.
  const failure = page.waitForEvent('requestfailed')
  await top(page).getByRole('button', { name: '编辑' }).click()
  await failure
  await expect(button(page, '保存')).toBeHidden()
  // The route was good for one request, so this time the tiers arrive. Seeing 500 in the field
  // proves it before the base price is changed.
  await top(page).getByRole('button', { name: '编辑' }).click()
  await expect(dialog(page).getByLabel('数量 ≥')).toHaveValue('500')
  await dialog(page).getByLabel('含税单价').fill('11')
  await finish(page)
  // Only the base price went from 10 to 11; the tier from 500 pieces at 9.5 has to come through
  // the edit untouched.
  expect(db(supplierPrices).rows.at(-1)).toMatchObject({ price: 11, tiers: [{ minQty: 500, price: 9.5 }] })
  await button(page, '历史价格').click()
  await expect(page.getByText('没有采购入库记录')).toBeVisible()
  // A new supplier has no receipts, so the history is empty until it is widened to all suppliers.
  await page.getByText('全部供应商').click()
  await expect(dialog(page).getByText('无锡恒芯电子有限公司').first()).toBeVisible()

  await page.goto('/scm/supplier-eval')
  await button(page, '新增评估').click()
  await choose(page, '供应商', 'A001')
  for (const [name, score] of Object.entries({ 质量: '95', 交期: '88', 价格: '80', 服务: '90' })) {
    await dialog(page).getByLabel(name).fill(score)
  }
  await finish(page)
  // The plain average of 95, 88, 80 and 90 would be 88.25, so the total of 89.4 shows that the
  // scores don't count equally.
  await expect(page.getByText('评估完成，总分 89.4')).toBeVisible()
  expect(db(suppliers).rows.at(-1)!.level).toBe('B')
  await page.getByRole('tab', { name: '评估记录' }).click()
  await press(supplier, '删除')
  await finish(page, '删除')
  await expect(supplier).toBeHidden()
})

test('a shipping notice is received with a date and without locations of another warehouse', async ({
  page,
  demo,
}) => {
  await demo.signIn(page, 'warehouse')
  await page.goto('/scm/asn')
  await press(row(page, '待收货'), '查看')
  await button(page, '收货').click()
  await dialog(page).getByLabel('库位').first().click()
  await options(page).first().click()
  // Waits for the list to close, so that its options aren't mixed up with those of the warehouse
  // list opened next.
  await expect(options(page)).toHaveCount(0)
  // The location chosen above belongs to the previous warehouse. Changing the warehouse has to
  // clear it, hence the null locationId at the end.
  await choose(page, '收货仓库', '成品')
  await dialog(page).getByLabel('实收数量').first().fill('30')

  // The clear icon of the date picker shows while the pointer is over the field.
  await dialog(page).getByLabel('收货日期').hover()
  await dialog(page).locator('.ant-picker-clear').click()
  await button(page, '确定').click()
  await expect(page.getByText('请选择收货日期')).toBeVisible()
  await dialog(page).getByLabel('收货日期').click()
  await page.locator('.ant-picker-cell-today:visible').click()
  await button(page, '确定').click()
  await expect(page.getByText(/请填写 MCU-002 .+ 的批次/)).toBeVisible()
  // The spaces around the batch number must be trimmed; the stored value is B77.
  await page.getByPlaceholder('填写批次').fill(' B77 ')
  await finish(page, '确定')

  const { docNo, items } = demo.server.db(tradeDocs).rows.at(-1)!
  await expect(top(page).getByText(docNo)).toBeVisible()
  expect(items).toMatchObject([{ qty: 30, locationId: null }, { batchNo: 'B77' }])
})

test('what is no longer wanted is closed, cancelled or deleted', async ({ page, demo }) => {
  await demo.signIn(page, 'buyer')
  for (const [path, name, action, outcome] of [
    ['requisition', '售后备件补充', '关闭', '已关闭'],
    ['inquiry', '电机年度询价', '关闭', '已关闭'],
    ['tender', '下半年芯片框架招标', '取消招标', '招标已取消'],
    ['tender', '包装改版配套电机', '删除', '已删除'],
  ] as const) {
    await page.goto(`/scm/${path}`)
    await press(row(page, name), '查看')
    await button(top(page), action).click()
    await finish(page, '确定')
    // The search is limited to the message area, because the same words can also stand in the
    // document as its status.
    await expect(page.locator('.ant-message').getByText(outcome)).toBeVisible()
    await expect(button(top(page), action)).toBeHidden()
  }
})

test('suppliers are imported or read from a text, and deleted while nothing refers to them', async ({
  page,
  demo,
}) => {
  const { db } = demo.server
  await demo.signIn(page, 'buyer')
  await page.goto('/scm/supplier')
  await button(page, '导入').click()
  await importSheet(page, [
    ['供应商编码', '供应商名称', '等级', '账期（天）'],
    ['A002', '常州精工模塑', 'B', 45],
  ])
  // The import runs in the server after the dialog is confirmed, so the table is polled until the
  // row is there.
  await expect
    .poll(() => db(suppliers).rows.at(-1))
    .toMatchObject({ code: 'A002', level: 'B', paymentDays: 45 })

  await page.goto('/scm/supplier')
  await page.getByRole('button', { name: /AI ?识别/ }).click()
  // The tax number is deliberately malformed. It brings up a message to check it, but the contact
  // is still filled in and the form can be saved.
  await dialog(page).getByRole('textbox').fill('供应商名称：南通瑞丰电子\n联系人：周瑞\n税号：123')
  await dialog(page)
    .getByRole('button', { name: /开始识别/ })
    .click()
  await page.getByRole('button', { name: /^填入/ }).click()
  await expect(page.getByText('税号的格式不对，请核对').last()).toBeVisible()
  await expect(dialog(page).getByLabel('联系人')).toHaveValue('周瑞')
  // The text contains no supplier code, so it is entered by hand.
  await dialog(page).getByLabel('供应商编码').fill('A001')
  await finish(page)
  expect(db(suppliers).rows.at(-1)).toMatchObject({ name: '南通瑞丰电子', paymentDays: 30 })

  const supplier = row(page, '常州精工模塑')
  await press(supplier, '删除')
  await finish(page, '删除')
  await expect(supplier).toBeHidden()
})

test('a price agreement, a draft requisition and an open inquiry are deleted', async ({ page, demo }) => {
  const { db } = demo.server
  // Deletes one document by its row and waits for the table to shrink by exactly one. The count is
  // taken before the click, and table.rows is read afresh at every poll.
  async function removes(table: { rows: readonly unknown[] }, document: Locator) {
    const before = table.rows.length
    await press(document, '删除')
    await finish(page, '删除')
    await expect.poll(() => table.rows.length).toBe(before - 1)
  }
  await demo.signIn(page, 'buyer')
  await page.goto('/scm/requisition')
  // The document is picked by its status in the table, so the test doesn't depend on a fixed
  // number in the demo data.
  const draft = db(requisitions).rows.find(({ status }) => status === 'DRAFT')!
  await removes(db(requisitions), row(page, draft.reqNo))
  await page.goto('/scm/inquiry')
  const open = db(inquiries).rows.find(({ status }) => status === 'QUOTING')!
  await removes(db(inquiries), row(page, open.inquiryNo))
  await page.goto('/scm/supplier')
  await press(row(page, '无锡恒芯电子'), '供货价格')
  await removes(db(supplierPrices), firstRow(top(page)))
})
