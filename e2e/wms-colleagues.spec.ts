// What is typed or decided about in the plant and in projects while others change the same records.
// Covers: mobile, mes, qms, pm
import { billingItems } from '../demo-server/modules/pm/accounting.ts'
import { projects } from '../demo-server/modules/pm/projectBook.ts'
import { actor } from '../demo-server/access.ts'
import { outgoing } from '../demo-server/books/opening.ts'
import { moveStock, serialsAt } from '../demo-server/books/stock.ts'
import { holds, movements, stockAt } from '../demo-server/books/stockTables.ts'
import { day } from '../demo-server/clock.ts'
import { forecasts } from '../demo-server/modules/mes/forecasts.ts'
import { capas } from '../demo-server/modules/qms/tables.ts'
import { orders } from '../demo-server/modules/scm/orderBook.ts'
import { materialByCode } from '../demo-server/modules/scm/pricing.ts'
import { materials } from '../demo-server/modules/wms/catalogue.ts'
import { draftCheck, stockChecks, type StoredCheckLine } from '../demo-server/modules/wms/checkBook.ts'
import { locations, warehouses } from '../demo-server/modules/wms/places.ts'
import { expect, test } from './fixtures.ts'
import {
  answer,
  asksWithout,
  button,
  choose,
  dialog,
  field,
  number,
  pick,
  press,
  row,
  sees,
  told,
  top,
} from './steps.ts'

test('an invoice is raised for the amount that its dialog shows', async ({ page, demo }) => {
  const { db } = demo.server
  // The stored row itself, not a copy: what the test writes into it is what the server reads next,
  // and what the server saves shows up here.
  const item = db(billingItems).rows.find(({ billId }) => !billId)!
  const { name } = db(projects).get(item.projectId)
  await demo.signIn(page, 'admin')
  await page.goto('/pm/accounting')
  await button(page, name).click()
  await press(top(page).getByRole('row', { name: item.name }), '开票')
  // Plays the colleague. The dialog is open with the old amount by now, so confirming it would
  // bill a figure that no longer holds.
  item.amount = 41_999
  await button(dialog(page), '确定').click()
  await told(page, '刚刚被他人修改')
  // The refusal has to bring the new amount into the open dialog, and nothing may have been billed
  // so far. The second click then agrees to 41,999.00 knowingly.
  await expect(dialog(page)).toContainText('41,999.00')
  expect(item.billId).toBeFalsy()
  await button(dialog(page), '确定').click()
  await told(page, '已开票')
})

test('goods that have just failed their inspection are not released unseen', async ({ page, demo }) => {
  // Still waiting for inspection, which the dialog states before the status changes behind it.
  const hold = demo.server.db(holds).rows.find(({ status }) => status === 'PENDING')!
  const { code } = demo.server.db(materials).get(hold.materialId)
  await demo.signIn(page, 'admin')
  await page.goto('/wms/hold')
  await press(row(page, code), '放行')
  await expect(dialog(page)).toContainText('待检')
  // The inspection fails between opening the dialog and confirming it.
  hold.status = 'REJECTED'
  await button(dialog(page), '放行').click()
  await told(page, '刚刚被他人处理')
  // Unlike the invoice, this dialog closes after the refusal, so the release has to be started
  // again from the row.
  await expect(dialog(page)).toHaveCount(0)
  expect(hold.status).toBe('REJECTED')
  await press(row(page, code), '放行')
  // Releasing rejected goods remains possible, but now the dialog says what they are.
  await expect(dialog(page)).toContainText('不合格')
  await button(dialog(page), '放行').click()
  await told(page, '已放行')
})

test('an 8D step keeps what is typed after Save, and what a colleague has filled in', async ({
  page,
  demo,
}) => {
  const capa = demo.server.db(capas).rows.find(({ status }) => status === 'OPEN')!
  await demo.signIn(page, 'admin')
  await page.goto('/qms/capa')
  await press(row(page, capa.capaNo), '处理')
  const step = top(page).getByRole('group', { name: /^D8/ })
  await button(step, '填写').click()
  const text = field(step, 'D8')
  await text.fill('总结')
  // Index 7 is step D8. A colleague names an owner while the form is open, so the first save meets
  // a changed step and is refused.
  capa.steps[7]!.ownerId = 2
  // Each save is held back for 1.5 seconds, which leaves time to type while the second one is
  // under way.
  await page.route('**/qms/capa/*/steps/*', async (route) => {
    await new Promise((resolve) => setTimeout(resolve, 1500))
    await route.continue()
  })
  await button(step, '保存').click()
  await told(page, '刚刚被他人修改')
  // The wait is set up before the click, or the request could be gone before anybody listens.
  const sent = page.waitForRequest(/qms\/capa\/\d+\/steps/)
  await button(step, '保存').click()
  await sent
  // Typing goes on after the request has left with the shorter text, so the answer comes back to a
  // field that is already ahead of it.
  await text.press('End')
  await page.keyboard.type('与表彰')
  await told(page, '已保存')
  // The server has the text as it was sent, and the colleague's owner has survived.
  expect(capa.steps[7]).toMatchObject({ content: '总结', ownerId: 2 })
  // The answer may not overwrite the longer text, nor close the form on it.
  await expect(text).toHaveValue('总结与表彰')
  await button(step, '保存').click()
  // This time nothing was typed during the save, so the form closes, and the stored text is
  // complete.
  await expect(text).toHaveCount(0)
  expect(capa.steps[7]!.content).toBe('总结与表彰')
})

test('a quantity that the phone refuses is led to, and leaving shows the orders again', async ({
  page,
  demo,
}) => {
  await demo.signIn(page, 'admin')
  await page.setViewportSize({ width: 390, height: 780 })
  await page.goto('/m/receive')
  const orders = page.locator('.scan-document')
  await orders.first().click()
  const quantity = number(page.locator('.scan-line').first(), '数量')
  // Far more than any order line would have open, so that the phone refuses it.
  await quantity.fill('999999')
  // The focus is moved away first; otherwise the field would still have it from typing and the
  // check below would prove nothing.
  await page.locator('.scan-box').getByRole('textbox').focus()
  await button(page, '确认入库').click()
  await expect(quantity).toBeFocused()
  // The refused quantity is still unsaved, hence the question whether to give it up.
  await button(page, '换订单').click()
  await button(dialog(page), '放弃修改').click()
  await expect(orders.first()).toBeVisible()
})

test('two counters at one shelf see each other, and so do two receivers of one order', async ({
  page,
  demo,
}) => {
  const { db } = demo.server
  const check = db(stockChecks).rows.find(({ status }) => status === 'DRAFT')!
  // Leaves out materials with serial numbers, as the test types plain quantities.
  const isLoose = ({ materialId }: { materialId: number }) => !db(materials).get(materialId).serialEnabled
  const [first, second] = check.items.filter(isLoose) as [StoredCheckLine, StoredCheckLine]
  const countOf = ({ materialId }: StoredCheckLine) =>
    number(
      page
        .locator('.scan-line')
        .filter({ hasText: db(materials).get(materialId).code })
        .first(),
      '实盘',
    )
  await demo.signIn(page, 'admin')
  await page.setViewportSize({ width: 390, height: 780 })
  await page.goto('/m/check')
  await page.getByText(check.docNo).click()
  await countOf(first).fill('1')
  await countOf(second).fill('3')
  // The other counter's save, written straight into the stored line: 10 pieces against the books
  // of this moment. The phone still holds 1 for the same line.
  Object.assign(first, { actualQty: 10, bookQty: stockAt(db, first)!.qty })
  await button(page, '保存').click()
  // Taking the colleague's changes settles the line that both have counted, while the 3 typed for
  // the second line has to stay.
  await button(dialog(page), '采用对方的修改').click()
  await expect(countOf(first)).toHaveValue('10')
  // Nobody presses twice as quickly as this, so it may count as a double click.
  await expect(async () => {
    await button(page, '保存').click()
    await expect(page.getByText('已保存实盘数量')).toBeVisible({ timeout: 2000 })
  }).toPass()
  // The 10 is the colleague's and the 3 the phone's: saving has merged both counts.
  expect(check.items.filter(isLoose).map(({ actualQty }) => actualQty)).toEqual(
    expect.arrayContaining([10, 3]),
  )

  // Goods with batches or serial numbers would ask the receiver for more than a quantity.
  const isUntracked = (materialId: number) => {
    const { batchEnabled, serialEnabled } = db(materials).get(materialId)
    return !batchEnabled && !serialEnabled
  }
  const order = db(orders.purchase).rows.find(
    ({ status, items }) => status === 'APPROVED' && isUntracked(items[0]!.materialId),
  )!
  await page.goto('/m/receive')
  await page.locator('.scan-box').getByRole('textbox').fill(order.orderNo)
  await page.keyboard.press('Enter')
  const line = page.locator('.scan-line').first()
  const { qty } = order.items[0]!
  await number(line, '数量').fill(String(qty))
  // Another receiver books all but one piece after the full quantity was typed. Of 100 ordered, 99
  // are in and 1 is open, so the typed 100 is too much.
  order.items[0]!.doneQty = qty - 1
  await button(page, '确认入库').click()
  await expect(line.locator('.figure')).toContainText('/ 1 ')
  // The line shows the new remainder, yet the typed figure stays for its author to correct.
  await expect(number(line, '数量')).toHaveValue(String(qty))
})

test('units and forecasts keep what two people add to them', async ({ page, demo }) => {
  const { db } = demo.server
  // With a single unit at the start, the two units found at the end can come from nobody but the
  // two people.
  const material = db(materials).rows.find(({ units, isTemplate }) => units.length === 1 && !isTemplate)!
  const forecast = db(forecasts).rows.at(-1)!
  await demo.signIn(page, 'admin')
  await page.goto('/wms/material')
  await page.getByPlaceholder('编码').first().fill(material.code)
  await page.keyboard.press('Enter')
  await press(row(page, material.code), '单位')
  await button(dialog(page), '添加辅助单位').click()
  await field(dialog(page), '辅助单位').fill('托')
  await number(dialog(page), '换算率').fill('500')
  // The colleague's unit arrives while the dialog holds another one that isn't saved.
  material.units = [...material.units, { unit: '袋', ratio: 7, barcode: null }]
  await button(dialog(page), '保存').click()
  await told(page, '刚刚被他人修改')
  // The second save has to send both units; sending the list as it was when the dialog opened
  // would remove the colleague's.
  await button(dialog(page), '保存').click()
  await told(page, '保存成功')
  expect(material.units.map(({ unit }) => unit)).toEqual(expect.arrayContaining(['托', '袋']))

  await page.goto('/mes/mrp')
  const { code } = db(materials).get(forecast.materialId)
  await press(row(page, new RegExp(`^${forecast.period} .*${code}`)), '修改')
  await field(dialog(page), '备注').fill('展会')
  // The two change different fields of one record: the user the remark, the colleague the
  // quantity.
  forecast.qty = 4321
  await button(dialog(page), '保存').click()
  await told(page, '刚刚被他人修改')
  await button(dialog(page), '保存').click()
  await sees(page, '展会')
  // The dialog was opened with the old quantity, so this shows that saving the remark didn't put
  // it back.
  expect(forecast.qty).toBe(4321)
})

test('what has left since it was counted is counted again, and not booked back', async ({ page, demo }) => {
  const { db } = demo.server
  const by = actor(db, 'warehouse')
  const [slot] = outgoing(by, materialByCode(db, 'RES-001').id, 100)
  const { qty } = stockAt(db, slot!)!
  // Two fewer than the books say. With 200 in the books, the count is 198.
  const items = [{ ...slot!, actualQty: qty - 2, serialNos: null, remark: null, costPrice: null }]
  const head = { warehouseId: slot!.warehouseId, bizDate: day(), freeze: false, remark: null }
  const check = draftCheck(by, { ...head, items })
  // Ten leave after the count, so the books are at 190 and the old count of 198 now looks like 8
  // too many. Confirming it unseen would book goods in that have been shipped.
  moveStock(by, { bizType: 'OUT', docNo: 'OUT1' }, [{ ...slot!, qty: -10, serials: null }])

  await demo.signIn(page, 'admin')
  await page.goto(`/wms/check?id=${check.id}`)
  await button(page, '确认盘点').click()
  await expect(dialog(page)).toContainText('差异 +8')
  await button(dialog(page), '重新盘点').click()
  await expect(top(page).getByRole('row', { name: 'RES-001' })).toContainText('+8')
  // Changing the remark alone is no new count, so saving has to ask again.
  await field(top(page), '备注').fill('复盘')
  await button(page, '保存').click()
  await expect(dialog(page)).toContainText('差异 +8')
  await button(dialog(page), '重新盘点').click()
  // In the example 188, two below the books of 190, as a real recount would find.
  await number(top(page), '实盘数量').fill(String(qty - 12))
  // Ten more leave before the save: 188 against 180 is +8 again, this time for a figure that was
  // typed in this form.
  moveStock(by, { bizType: 'OUT', docNo: 'OUT2' }, [{ ...slot!, qty: -10, serials: null }])
  await button(page, '保存').click()
  await expect(dialog(page)).toContainText('差异 +8')
  // The warning can be overruled, and the count is stored as it is.
  await button(dialog(page), '仍然保存').click()
  await told(page, '保存成功')

  // The books go down to 170 before the form is opened again, so the form starts from them and
  // neither save in the loop brings up the question.
  moveStock(by, { bizType: 'OUT', docNo: 'OUT3' }, [{ ...slot!, qty: -10, serials: null }])
  // The same figure may be a new count.
  for (const counted of [qty - 12, qty - 32]) {
    await button(page, '编辑').click()
    await number(top(page), '实盘数量').fill(String(counted))
    await button(page, '保存').click()
    await told(page, '保存成功')
  }
  await button(page, '确认盘点').click()
  // The last count is 168 against 170, a shortage of 2, so nothing would be booked in.
  await expect(dialog(page)).not.toContainText('差异 +')
  await answer(page, '确定', '盘点已确认')
  // Confirming sets the stock to the count, through a single movement of -2 and without bringing
  // back any of the thirty shipped.
  expect(stockAt(db, slot!)!.qty).toBe(qty - 32)
  expect(db(movements).rows.at(-1)).toMatchObject({ bizType: 'CHECK', qty: -2 })
})

test('a piece that was shipped after the count does not come back in place of a new one', async ({
  page,
  demo,
}) => {
  const { db } = demo.server
  const by = actor(db, 'warehouse')
  const { serials, ...slot } = outgoing(by, materialByCode(db, 'THB-200').id, 3)[0]!
  // All pieces at the place, which the count below repeats exactly, so that at first there is no
  // difference.
  const pieces = serialsAt(db, slot)
  const head = { warehouseId: slot.warehouseId, bizDate: day(), freeze: false, remark: null }
  const count = { ...slot, actualQty: pieces.length, serialNos: pieces.join(), remark: null, costPrice: null }
  db(stockChecks).rows.forEach((each) => (each.freeze = false))
  const check = draftCheck(by, { ...head, items: [count] })
  await demo.signIn(page, 'admin')
  await page.goto(`/wms/check?id=${check.id}`)
  // Matches the requests for the book quantities as well as those for the serial numbers.
  const books = /check\/snapshot|stock\/serials/
  await asksWithout(page, '确认盘点', books, ['账面数量 · 加载失败', '序列号 · 加载失败'])
  await button(page, '确认盘点').click()
  // The books load again and agree with the count, so the dialog has no pieces to list.
  await expect(dialog(page)).not.toContainText('序列号')
  await button(dialog(page), '取消').click()

  const shipped = serials[0]!
  // One piece leaves and a new one comes, so the quantity is the same as counted. Nothing but a
  // comparison of the serial numbers can show the change.
  moveStock(by, { bizType: 'OUT', docNo: 'OUT1' }, [{ ...slot, qty: -1, serials: [shipped] }])
  moveStock(by, { bizType: 'IN', docNo: 'IN1' }, [{ ...slot, qty: 1, serials: ['NEW-1'] }])
  await button(page, '确认盘点').click()
  // Confirming the old count would take out the new piece, which it doesn't contain, and bring
  // back the shipped one, which it still does.
  await expect(dialog(page)).toContainText('将出库：NEW-1')
  await expect(dialog(page)).toContainText(`将入库：${shipped}`)
  // Counting again opens the check for editing, which the remark field proves.
  await button(dialog(page), '重新盘点').click()
  await expect(field(top(page), '备注')).toBeVisible()
})

test('a line added to a count by hand is compared with the books of when it was added', async ({
  page,
  demo,
}) => {
  const { db } = demo.server
  const by = actor(db, 'warehouse')
  const slot = outgoing(by, materialByCode(db, 'RES-001').id, 100)[0]!
  const { qty } = stockAt(db, slot)!
  await demo.signIn(page, 'admin')
  await page.goto('/wms/check')
  await button(page, '新增盘点单').click()
  await pick(page, '盘点仓库', db(warehouses).get(slot.warehouseId).name)
  await button(top(page), '添加物料').click()
  await choose(page, '物料', 'RES-001')
  const { code } = db(locations).get(slot.locationId!)
  await choose(page, '库位', code)
  // Not each place holds a batch; where it does, the line has to name it to mean the same stock.
  if (slot.batchNo) await field(top(page), '批次号').fill(slot.batchNo)
  // From here on the line has books to be compared with, though it has never been saved.
  await number(top(page), '实盘数量').fill(String(qty - 2))
  // Leaves after the line was added but before the first save. The count of qty - 2 against books
  // of qty - 10 gives the +8 below.
  moveStock(by, { bizType: 'OUT', docNo: 'OUT1' }, [{ ...slot, qty: -10, serials: null }])
  await button(page, '保存').click()
  await expect(dialog(page)).toContainText(code)
  await expect(dialog(page)).toContainText('差异 +8')
  await button(dialog(page), '重新盘点').click()
  await number(top(page), '实盘数量').fill(String(qty - 12))
  await button(page, '保存').click()
  await told(page, '保存成功')
  // The saved line carries the books from after the shipment, not those of when it was added. Its
  // difference is therefore the true -2.
  expect(db(stockChecks).rows.at(-1)!.items).toMatchObject([{ actualQty: qty - 12, bookQty: qty - 10 }])
})

test('a phone that counts for a while saves no count of what has left since unseen', async ({
  page,
  demo,
}) => {
  const { db } = demo.server
  const by = actor(db, 'warehouse')
  const [slot] = outgoing(by, materialByCode(db, 'RES-001').id, 100)
  const { qty } = stockAt(db, slot!)!
  // Null stands for a line nobody has counted yet; the figure is typed on the phone.
  const items = [{ ...slot!, actualQty: null, serialNos: null, remark: null, costPrice: null }]
  const head = { warehouseId: slot!.warehouseId, bizDate: day(), freeze: false, remark: null }
  const check = draftCheck(by, { ...head, items })
  await page.setViewportSize({ width: 360, height: 740 })
  await demo.signIn(page, 'admin')
  await page.goto('/m/check')
  // Then the books on the card count.
  await page.route('**/wms/check/snapshot*', (route) => route.abort(), { times: 1 })
  await page.getByText(check.docNo).click()
  // Counted while the ten pieces are still there; they leave in the next step.
  await number(page, '实盘').fill(String(qty - 2))
  moveStock(by, { bizType: 'OUT', docNo: 'OUT1' }, [{ ...slot!, qty: -10, serials: null }])
  const save = async () => {
    // Sooner than anybody's, the click would pass for the second one of a double click.
    await page.waitForTimeout(600)
    await button(page, '保存').click()
  }
  await save()
  await expect(dialog(page)).toContainText('差异 +8')
  // Going back to count doesn't settle the matter by itself: as long as the figure is the same,
  // the next save asks again.
  await button(dialog(page), '重新盘点').click()
  await save()
  await expect(dialog(page)).toContainText('差异 +8')
  await button(dialog(page), '重新盘点').click()
  // A changed figure is a new count, two below the books of now, and is saved without a question.
  await number(page, '实盘').fill(String(qty - 12))
  await save()
  await told(page, '已保存实盘数量')
})
