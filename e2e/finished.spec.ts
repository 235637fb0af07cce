// What somebody is about to decide or to work on, while a colleague changes or finishes it.
// Covers: mobile, mes, scm, wms, hr, qms
import { actor } from '../demo-server/access.ts'
import { day } from '../demo-server/clock.ts'
import { entryOf, writeEntry } from '../demo-server/modules/hr/timeBook.ts'
import { productionPlans } from '../demo-server/modules/mes/productionPlans.ts'
import { draftInspection } from '../demo-server/modules/qms/inspectionBook.ts'
import { plans } from '../demo-server/modules/qms/plans.ts'
import { inspections } from '../demo-server/modules/qms/tables.ts'
import { attachments } from '../demo-server/modules/system/attachments.ts'
import { deliveries } from '../demo-server/modules/scm/deliveryBook.ts'
import { orders } from '../demo-server/modules/scm/orderBook.ts'
import { stockChecks } from '../demo-server/modules/wms/checkBook.ts'
import { expect, test } from './fixtures.ts'
import { button, choose, confirm, dialog, field, finish, press, row, sees, told, top } from './steps.ts'

/**
 * Such items carry a list of measured values, the others a count of defects. The draft inspection
 * below fills one and leaves the other null accordingly.
 */
const isMeasured = ({ method }: { method: string }) => method === 'QUANTITATIVE'

test('a document is released with the files that its approver has seen', async ({ page, demo }) => {
  const files = demo.server.db(attachments)
  await demo.signIn(page, 'admin')
  await page.goto('/mes/doc')
  await page.getByRole('link', { name: '静电防护规范' }).click()
  await button(top(page), '升版').click()
  await field(dialog(page), '版本').fill('B')
  await finish(page, '确定')
  const release = button(top(page), '发布')
  await expect(release).toBeVisible()

  // The promise's executor runs at once and puts its `resolve` here, so calling `arrive` later
  // lets the held upload go. The empty function only gives the variable a value until then.
  let arrive = () => {}
  const arrived = new Promise<void>((resolve) => (arrive = resolve))
  await page.route('**/api/system/attachment', async (route) => {
    // Only the upload is held back. Other requests to the same address pass straight through.
    if (route.request().method() === 'POST') await arrived
    await route.continue()
  })
  const buffer = Buffer.from('手环每班点检两次')
  const file = { name: '点检表.txt', mimeType: 'text/plain', buffer }
  await page.locator('.attachments input[type=file]').setInputFiles(file)
  await release.click()
  // The check for no dialog would pass at once, before a dialog had time to open. The pause gives
  // a premature one the chance to show up.
  await page.waitForTimeout(300)
  await expect(dialog(page)).toHaveCount(0)
  arrive()
  await expect(dialog(page)).toBeVisible()
  // The user's own upload, finished after the click on release, must not count as somebody else's
  // change.
  await expect(dialog(page)).not.toContainText('刚刚被他人修改')

  const stored = files.rows.find(({ fileName }) => fileName === file.name)!
  // Changes the stored row while the dialog is open, so the page still shows the old file name
  // when the release is confirmed.
  Object.assign(stored, { fileName: '点检表 2.txt', createByName: '方敏' })
  await dialog(page).getByRole('button').last().click()
  await sees(page, '刚刚被他人修改')
  await sees(page, '点检表 2.txt')
  await expect(dialog(page)).toHaveCount(0)
  // The refusal has shown the new file name, so a second release rests on what the approver has
  // now seen and goes through.
  await release.click()
  await confirm(page)
  await told(page, '已发布')
})

test('what a colleague has finished opens neither as a form nor as a task', async ({ page, demo }) => {
  const { db } = demo.server
  // These are the stored rows themselves, so assigning to them below changes what the server
  // holds, just as a colleague's action would.
  const order = db(orders.purchase).rows.find(({ status }) => status === 'DRAFT')!
  const check = db(stockChecks).rows.find(({ status }) => status === 'DRAFT')!
  const notice = db(deliveries).rows.find(({ status }) => status === 'PENDING')!
  await demo.signIn(page, 'admin')
  await page.goto('/scm/purchase?status=DRAFT')
  await expect(row(page, order.orderNo)).toBeVisible()
  // Comes after the row is visible: the list was loaded with the draft and is now out of date.
  // Changed earlier, the order wouldn't be in the filtered list at all.
  order.status = 'APPROVED'
  await press(row(page, order.orderNo), '编辑')
  await told(page, `${order.orderNo} 刚刚被他人处理`)
  await expect(top(page)).toHaveCount(0)

  await page.setViewportSize({ width: 390, height: 780 })
  await page.goto('/m/check')
  await expect(page.getByText(check.docNo)).toBeVisible()
  // The same order as above: first the list shows the document, then it is finished behind the
  // page's back, then it is opened.
  Object.assign(check, { status: 'DONE', confirmByName: '方敏' })
  await page.getByText(check.docNo).click()
  await told(page, `${check.docNo} 已由 方敏 确认`)
  await expect(page.locator('.scan-box')).toHaveCount(0)

  await page.goto('/m/pick')
  await expect(page.getByText(notice.deliveryNo)).toBeVisible()
  Object.assign(notice, { status: 'PICKED', pickByName: '方敏' })
  await page.getByText(notice.deliveryNo).click()
  await told(page, `${notice.deliveryNo} 已由 方敏 拣货`)
  await expect(page.locator('.scan-line')).toHaveCount(0)
})

test('an entry by hand starts from the punches of that day', async ({ page, demo }) => {
  const { db } = demo.server
  // The seconds matter: the form shows 00:01, and the last check tells whether 00:01:43 survived.
  const punches = { checkIn: `${day()} 00:01:43`, checkOut: null, source: 'CLOCK', remark: null } as const
  writeEntry(db, 1, day(), punches)
  // Sets the clock of the browser only. At 20:00 the proposed end of work at 18:00 has passed, so
  // the form keeps it for somebody who has punched in but not out.
  await page.clock.setSystemTime(`${day()}T20:00:00+08:00`)
  await demo.signIn(page, 'admin')
  await page.goto('/hr/attendance')
  await button(page, '补录考勤').click()
  await choose(page, '员工', '沈嘉禾')
  await expect(field(dialog(page), '上班时间')).toHaveValue('00:01')
  // The missing one stays as proposed.
  await expect(field(dialog(page), '下班时间')).toHaveValue('18:00')
  await field(dialog(page), '补录说明').fill('考勤机故障')
  await button(dialog(page), '保存').click()
  await told(page, '已补录')
  // The untouched check-in keeps its seconds and isn't rewritten from the minutes shown in the
  // form.
  expect(entryOf(db, 1, day())).toMatchObject({ checkIn: punches.checkIn, remark: '考勤机故障' })
})

test('plans ticked on two pages are confirmed, and the next step takes them all', async ({ page, demo }) => {
  const { db } = demo.server
  // The id is left out so that the copies don't repeat it.
  const { id: _id, ...first } = db(productionPlans).rows[0]!
  // Fourteen drafts are enough to reach the second page of the list, where the other tick is set.
  for (let n = 0; n < 14; n++) db(productionPlans).insert({ ...first, planNo: `PP-${n}`, status: 'DRAFT' })
  await demo.signIn(page, 'admin')
  await page.goto('/mes/plan')
  const tick = () => page.getByRole('row', { name: /PP-/ }).first().getByRole('checkbox').check()
  await tick()
  await page.locator('.ant-pagination-item-2').click()
  await tick()
  // The 2 in the button's name shows that the tick on the first page has outlasted the change of
  // page.
  await button(page, /确认.*2/).click()
  await told(page, '已确认 2 个计划')
  await button(page, /MRP 运算/).click()
  await sees(page, '已选 2 个已确认的计划')
})

test('what was measured is not lost when the plan of its inspection is changed', async ({ page, demo }) => {
  const { db } = demo.server
  // Needs a plan that is bound to a material and has at least one measured item, as the draft is
  // made for that material.
  const plan = db(plans).rows.find(({ materialId, items }) => materialId && items.some(isMeasured))!
  const item = plan.items.find(isMeasured)!
  // Only `item` gets a value, 99,999. Other measured items stay empty, and counted ones report no
  // defects.
  const draft = draftInspection(actor(db, 'tangli'), {
    type: plan.inspType,
    materialId: plan.materialId!,
    inspectQty: 5,
    inspectDate: day(),
    sourceNo: null,
    woOpId: null,
    batchNo: null,
    defectType: null,
    defectDesc: null,
    remark: null,
    planId: plan.id,
    items: plan.items.map((each) => ({
      planItemId: each.id,
      measured: isMeasured(each) ? (each === item ? [99_999] : []) : null,
      defectCount: isMeasured(each) ? null : 0,
    })),
  })
  // The item gets another id and name in a new object, so the draft now refers to an item that the
  // plan no longer has. `item` itself is untouched and still gives the old name for the check
  // below.
  plan.items = plan.items.map((each) => (each === item ? { ...item, id: 9001, name: '新名称' } : each))
  await demo.signIn(page, 'tangli')
  await page.goto('/qms/inspection')
  await press(row(page, draft.inspNo), '编辑')
  await sees(page, `${item.name}: 99999`)
  await button(page, '保存').click()
  await told(page, '检验方案已变')
  // Saving is refused while the old value is left over. It is typed in again under the new item,
  // and only then is the old one removed, after which the save succeeds.
  await field(top(page), '新名称').fill('99999')
  await button(top(page).locator('.ant-alert-warning'), '删除').click()
  await button(page, '保存').click()
  await told(page, '保存成功')
  expect(db(inspections).get(draft.id)).toMatchObject({ result: 'FAIL' })
})
