/*
 * Drives the quality pages in a browser and checks the results in the demo server's tables, which
 * the tests read and alter directly through `db`. The first test follows one lot of a new material
 * from its inspection plan to the charts. Its steps share the material, the receipt number, the
 * hold and the report, so they work only in the order written. The second test needs nothing from
 * the first: it judges a first article by hand, then cancels or deletes records and takes a draft
 * claim through editing, confirmation and cancellation.
 */
import { actor } from '../demo-server/access.ts'
import { auditBooks } from '../demo-server/books/audit.ts'
import { holds } from '../demo-server/books/stockTables.ts'
import { workOrders } from '../demo-server/modules/mes/workOrderBook.ts'
import { claims, inspections, ncrs } from '../demo-server/modules/qms/tables.ts'
import { placeOrder, submitOrder } from '../demo-server/modules/scm/orderBook.ts'
import { carryOut } from '../demo-server/modules/scm/tradeSeeds.ts'
import { blankMaterial, materials } from '../demo-server/modules/wms/catalogue.ts'
import { stockDocs } from '../demo-server/modules/wms/docBook.ts'
import { warehouseIds } from '../demo-server/modules/wms/places.ts'
import { approveFully } from '../demo-server/modules/workflow/start.ts'
import type { Database } from '../demo-server/state.ts'
import { expect, test } from './fixtures'
import {
  agree,
  answer,
  button,
  chooseIn,
  colleagues,
  confirm,
  dialog,
  finish,
  pickIn,
  press,
  row,
  told,
  top,
} from './steps.ts'

/** Answers the number of the receipt. */
function receive(db: Database, materialId: number, qty: number): string {
  // Calls the server's functions directly instead of using the pages. The order is placed and
  // submitted as the buyer, approved, and then carried out as the warehouse; that last call yields
  // the document number.
  const buyer = actor(db, 'buyer')
  const items = [{ materialId, qty, price: 2 }]
  const order = placeOrder(buyer, 'purchase', { partnerId: 3, warehouseId: warehouseIds.raw, items })
  submitOrder(buyer, 'purchase', order)
  approveFully(db, order)
  return carryOut(actor(db, 'warehouse'), 'purchase', order).docNo
}

test('a lot fails on a critical value, is scrapped, and leads to an 8D and a claim', async ({
  page,
  browser,
  demo,
}) => {
  test.slow()
  const { db } = demo.server
  const as = colleagues(browser, demo)
  const knob = { code: 'KNB-040', name: '旋钮', unit: '个', category: 'RAW', iqcRequired: 1 }
  // `knob` is spread last, so its fields replace those of the blank material. The test goes on to
  // expect that a receipt of this material is held for inspection.
  const { id: materialId } = db(materials).insert({ ...blankMaterial(), ...knob })
  await demo.signIn(page, 'tangli')

  await test.step('an AQL plan with a critical dimension', async () => {
    await page.goto('/qms/plan')
    await button(page, '新增方案').click()
    await top(page).getByLabel('方案名称').fill('旋钮来料检验')
    await chooseIn(top(page).getByRole('combobox', { name: /物料/ }), 'KNB-040')
    await top(page).getByLabel('检验项目', { exact: true }).fill('轴孔直径')
    // Both limits count as good: further down, 5.9 and 6.1 give no defect, while 6.11 gives one.
    await top(page).getByLabel('下限').fill('5.9')
    await top(page).getByLabel('上限').fill('6.1')
    await top(page).getByLabel('关键').check()
    await button(page, '添加项目').click()
    // From here on two items carry the same labels, so `last()` is needed to reach the new one.
    await top(page).getByLabel('检验项目', { exact: true }).last().fill('外观')
    await pickIn(top(page).getByRole('combobox', { name: '检验方法' }).last(), '定性')
    await button(page, '保存').click()
    await expect(row(page, '旋钮来料检验')).toContainText('AQL 1 · 检验水平 II（一般）')
  })

  const receiptNo = receive(db, materialId, 500)
  // This is the row itself, read again after the inspection to see its new status. It is found as
  // the newest hold, so it must be fetched right after the receipt.
  const hold = db(holds).rows.at(-1)!
  expect(hold).toMatchObject({ materialId, qty: 500, status: 'PENDING' })

  await test.step('the measurements outlast everything until they are saved', async () => {
    // Locators look for their element when they are used, so these can be made before the page is
    // opened and still hold after the form is closed and opened again.
    const [values, verdict] = [
      top(page).getByLabel('轴孔直径'),
      top(page).getByRole('status').filter({ hasText: '不良合计' }),
    ]
    await page.goto('/qms/inspection')
    await button(page, '新增检验单').click()
    await top(page).getByLabel('收货单号').fill('NO-SUCH')
    await chooseIn(top(page).getByRole('combobox', { name: /物料/ }), 'KNB-040')
    await top(page).getByLabel('送检数量').fill('50')
    await values.fill('5.9 6.1 6.0')
    await expect(verdict).toContainText(/不良合计 0\s*判定：\s*合格/)

    // Aborts a single request. Changing the quantity from 50 to 500 asks for a matching plan
    // again, and that request fails; without a plan nothing can be saved. The retry then gets
    // through, because the route is used up.
    await page.route('**/qms/plan/match?*', (route) => route.abort(), { times: 1 })
    await top(page).getByLabel('送检数量').fill('500')
    await expect(top(page).getByText('未能匹配检验方案')).toBeVisible()
    await expect(button(page, '保存')).toBeDisabled()
    await button(page, '重试').click()
    await expect(top(page).getByText('Ac 1 / Re 2')).toBeVisible()
    // The measurements have to survive a switch to judging by hand and back, and then a save that
    // is refused because of the receipt number.
    await button(page, '改为手工判定').click()
    await button(page, '按方案检验').click()
    await button(page, '保存').click()
    await told(page, 'NO-SUCH')
    await expect(values).toHaveValue('5.9 6.1 6.0')

    // One defect would still pass under Ac 1, but the dimension was marked as critical, so the
    // single value of 6.11 fails the lot.
    await values.fill('5.9 6.1 6.0 6.11')
    await expect(verdict).toContainText(/不良合计 1\s*判定：\s*不合格/)
    await top(page).getByLabel('收货单号').fill(receiptNo)
    await pickIn(top(page).getByLabel('不良类型'), '尺寸')
    await button(page, '保存').click()
    await press(row(page, 'KNB-040'), '编辑')
    // The saved values come back as numbers joined by commas, which is why 6.0 has turned into 6.
    await expect(values).toHaveValue('5.9,6.1,6,6.11')
    await button(top(page), '返回').click()
    await press(row(page, 'KNB-040'), '确认')
    await expect(dialog(page)).toContainText('确认检验不合格')
    await answer(page, '确定', '已确认')
    expect(hold.status).toBe('REJECTED')
  })

  // Has to be read after the inspection is confirmed, since the report on this lot is then the
  // newest row.
  const ncr = db(ncrs).rows.at(-1)!
  await test.step('the report is scrapped through approval', async () => {
    await page.goto('/qms/ncr')
    await press(row(page, 'KNB-040'), '评审处置')
    await expect(dialog(page).getByRole('radio', { name: '返工' })).toBeDisabled()
    await expect(dialog(page).getByRole('radio', { name: '供应商' })).toBeChecked()
    await dialog(page).getByRole('radio', { name: '报废' }).check()
    await answer(page, '确定', '已提交审批')
    // The approvals are given one after the other, in the approvers' own sessions. The stock
    // document is looked up after them and is still a draft, for the whole 500 rather than the
    // four pieces measured.
    for (const approver of ['caiwen', 'luyuan']) await agree(await as(approver), ncr.ncrNo)
    const scrap = db(stockDocs).rows.at(-1)!
    expect(scrap).toMatchObject({ bizType: 'SCRAP', status: 'DRAFT', totalQty: 500 })
    await button(page, ncr.ncrNo).click()
    await expect(top(page)).toContainText(scrap.docNo)
  })

  await test.step('an 8D is worked and verified', async () => {
    await button(page, '发起 8D').click()
    await expect(dialog(page)).toContainText(ncr.ncrNo)
    await dialog(page).getByLabel('问题标题').fill('旋钮轴孔超差')
    await button(page, '保存').click()
    await press(row(page, '旋钮轴孔超差'), '处理')
    await expect(button(page, '提交验证')).toBeDisabled()
    // `all()` doesn't wait for elements to appear. The check of the button above it makes sure
    // that the drawer is there before the groups are collected.
    const steps = await top(page).getByRole('group', { name: /^D\d/ }).all()
    // The texts are typed into the whole set of groups before the first is saved. The second loop
    // then shows that saving one group leaves the unsaved text of the others alone, while the
    // progress climbs from 1 / 8 to 8 / 8.
    for (const [index, step] of steps.entries()) {
      await button(step, '填写').click()
      await step.locator('textarea').fill(`第 ${index + 1} 步`)
      await step.getByLabel('已完成').check()
    }
    for (const [index, step] of steps.entries()) {
      await expect(step.locator('textarea')).toHaveValue(`第 ${index + 1} 步`)
      await button(step, '保存').click()
      await expect(top(page)).toContainText(`${index + 1} / 8`)
    }
    await button(page, '提交验证').click()
    await confirm(page)
    await button(top(page), '效果验证').click()
    await dialog(page).getByLabel('验证说明').fill('连续三批合格')
    await finish(page, '确定')
    await expect(top(page).locator('.detail-list')).toContainText(/已关闭.*连续三批合格/)
  })

  await test.step('a confirmed claim is a negative payable', async () => {
    await page.goto(`/qms/ncr?chatKind=ncr&chatId=${ncr.id}`)
    await button(top(page), '供应商索赔').click()
    // The reason is filled in beforehand from the item that failed, 轴孔直径.
    await expect(dialog(page).getByLabel('索赔原因')).toHaveValue('轴孔直径不合格')
    await dialog(page).getByLabel('索赔金额').fill('1234.5')
    await button(page, '保存').click()
    await press(row(page, ncr.ncrNo), '确认')
    await confirm(page)
    await expect(row(page, ncr.ncrNo)).toContainText(/¥1,234\.50.*应付单/)
    const accountant = await as('accountant')
    await accountant.goto('/fin/ap')
    // The claim of 1234.5 shows as a positive amount on its own page and as -1,234.50 among the
    // payables.
    await expect(row(accountant, db(claims).rows.at(-1)!.claimNo)).toContainText('-1,234.50')
    expect(auditBooks(db)).toEqual([])
  })

  await test.step('the Pareto and the control chart show the lot', async () => {
    // Moves the earlier dimensional defects to another type, so that the Pareto's total for
    // DIMENSION comes from this lot alone: one defect. The slice spares the newest row, which is
    // the one inspected above.
    const dimensional = db(inspections).rows.filter(({ defectType }) => defectType === 'DIMENSION')
    for (const earlier of dimensional.slice(0, -1)) earlier.defectType = 'OTHER'
    // The wait starts before the page is opened, or the response could arrive unnoticed.
    const pareto = page.waitForResponse('**/qms/analysis/pareto?*')
    await page.goto('/qms/analysis')
    expect((await (await pareto).json()).data).toContainEqual({ defectType: 'DIMENSION', qty: 1 })
    await expect(page.locator('.panel-grid canvas')).toHaveCount(2)

    await page.goto('/qms/spc')
    await expect(page.locator('.panel-grid canvas')).toHaveCount(2)
    // Aborts the first request for the chosen item. The charts have to vanish rather than go on
    // showing other data, and the retry brings the figures back.
    await page.route('**/qms/analysis/spc?*', (route) => route.abort(), { times: 1 })
    await chooseIn(page.getByRole('combobox', { name: '选择定量检验项目' }), '轴孔直径')
    await expect(button(page, '重试')).toBeVisible()
    await expect(page.locator('.panel-grid')).toHaveCount(0)
    await button(page, '重试').click()
    // One of the four values, 6.11, lies outside 5.9 ~ 6.1, hence 1 / 4.
    await expect(page.locator('.figure-cards')).toContainText(/5\.9 ~ 6\.1.*1 \/ 4/)
  })
})

test('a first article is judged by hand, and what is entered by mistake is taken back', async ({
  page,
  demo,
}) => {
  test.slow()
  const { db } = demo.server
  // The work order must have an operation, because the form asks for one and the saved row is
  // compared with the first.
  const order = db(workOrders).rows.findLast(({ ops }) => ops.length)!
  await demo.signIn(page, 'tangli')

  await page.goto('/qms/inspection')
  await button(page, '新增检验单').click()
  await top(page).getByRole('radio', { name: '首件检验' }).check()
  await top(page).getByLabel('工单号').fill(order.woNo)
  await pickIn(top(page).getByLabel('工序'), order.ops[0]!.name)
  await top(page).getByLabel('送检数量').fill('2')
  // Judged by hand, the inspection takes the sample size and the verdict as entered and is saved
  // with `planId` null.
  await button(page, '改为手工判定').click()
  await top(page).getByLabel('抽样数量').fill('2')
  await top(page).getByRole('radio', { name: '不合格' }).check()
  await button(page, '保存').click()
  await told(page, '保存成功')
  // The number is split off to find the row on the page; the other fields are compared with the
  // work order.
  const { inspNo, ...saved } = db(inspections).rows.at(-1)!
  expect(saved).toMatchObject({ materialId: order.materialId, woOpId: order.ops[0]!.id, planId: null })
  await press(row(page, inspNo), '确认')
  await answer(page, '确定', '已确认')

  await page.goto('/qms/ncr')
  // Confirming the failed inspection has added this report. Cancelling leaves it in place with a
  // new status, whereas the report entered by hand further down is deleted and disappears from the
  // list.
  await button(page, db(ncrs).rows.at(-1)!.ncrNo).click()
  await button(top(page), '取消').click()
  await confirm(page)
  await expect(top(page).locator('.detail-list')).toContainText('已取消')
  await button(top(page), '返回').click()
  await button(page, '登记不合格').click()
  await chooseIn(dialog(page).getByRole('combobox', { name: /物料/ }), 'MOT-002')
  await dialog(page).getByLabel('数量').fill('3')
  await dialog(page).getByLabel('不合格描述').fill('运转异响')
  await button(page, '保存').click()
  await press(row(page, '运转异响'), '查看')
  await button(top(page), '删除').click()
  await confirm(page)
  await expect(row(page, '运转异响')).toHaveCount(0)

  await page.goto('/qms/claim?status=DRAFT')
  await press(row(page, '待确认'), '编辑')
  await expect(dialog(page).getByLabel('索赔金额')).toHaveValue('1860.00')
  // The new amount also serves to find the claim again while its status changes.
  await dialog(page).getByLabel('索赔金额').fill('999.5')
  await button(page, '保存').click()
  await press(row(page, '¥999.50'), '确认')
  await answer(page, '确定', '已生成红字应付单')
  // Once confirmed, the claim no longer fits the DRAFT filter that the page was opened with. After
  // the cancellation it drops out of this filter too.
  await pickIn(page.getByLabel('状态', { exact: true }), '已确认')
  await press(row(page, '¥999.50'), '取消')
  await confirm(page)
  await expect(row(page, '¥999.50')).toHaveCount(0)
})
