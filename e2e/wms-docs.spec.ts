/*
 * Drives the pages for receipts, transfers, assembly, holds, reservations and tracing in a
 * browser, and checks the outcome both on the page and in the demo server's database. Stock is
 * read with quantityOf before and after an action, so the tests compare differences and do not
 * depend on the opening quantities. Document numbers are not typed in by the tests: they take them
 * from the last row of stockDocs, after the page has shown that saving is done. Where a page needs
 * goods that are held or reserved, the test books them directly before it signs in.
 */
import { actor } from '../demo-server/access.ts'
import { holdStock } from '../demo-server/books/holds.ts'
import { incoming, plentiful } from '../demo-server/books/opening.ts'
import { reserveStock } from '../demo-server/books/reservations.ts'
import { moveStock } from '../demo-server/books/stock.ts'
import { quantityOf } from '../demo-server/books/stockTables.ts'
import { stockDocs } from '../demo-server/modules/wms/docBook.ts'
import { locations } from '../demo-server/modules/wms/places.ts'
import type { Database } from '../demo-server/state.ts'
import { expect, test } from './fixtures.ts'
import { answer, button, choose, number, pick, press, row, top } from './steps.ts'

/**
 * Goods with batches or serial numbers are left out because the forms below fill in neither. The
 * default warehouse is 1 because the transfer and the assembly take their goods there.
 */
const plainGoods = (db: Database) =>
  plentiful(db, 'RAW').filter(
    (each) => !each.batchEnabled && !each.serialEnabled && each.defaultWarehouseId === 1,
  )

test('a receipt is drafted, corrected, confirmed, found in the history and reversed', async ({
  page,
  demo,
}) => {
  const { db } = demo.server
  const { id, code } = plainGoods(db)[0]!
  // Without a warehouse this is the total over the warehouses; the transfer test passes 3 to look
  // at one alone.
  const before = quantityOf(db, id)
  // The location belongs to warehouse 3, where the receipt goes, and has to exist before the page
  // asks for a recommendation.
  db(locations).insert({
    warehouseId: 3,
    code: 'L-09',
    name: '',
    zone: '',
    locType: 'STORAGE',
    sort: 9,
    remark: '',
    status: 1,
  })
  await demo.signIn(page, 'warehouse')
  await page.goto('/wms/in')
  await button(page, '新增入库单').click()
  await pick(page, '入库类型', '其他入库')
  await pick(page, '入库仓库', '车间线边仓')
  await button(page, '添加物料').click()
  await choose(page, '物料', code)
  await number(page, '数量').fill('5')
  await button(page, '推荐库位').click()
  await expect(page.getByText('已为 1 行推荐库位')).toBeVisible()
  // A cost price of 0 makes saving ask a question, which is answered here. With 2.5 further down
  // the draft is saved without one.
  await page.getByRole('spinbutton', { name: '成本价' }).fill('0')
  await button(page, '保存草稿').click()
  await answer(page, '确定', '保存成功')
  // The newest document is the last row, so this may only be read once 保存成功 has been seen.
  const { docNo } = db(stockDocs).rows.at(-1)!

  await page.getByRole('link', { name: docNo }).click()
  await button(top(page), '编辑').click()
  await number(page, '数量').fill('6')
  await page.getByRole('spinbutton', { name: '成本价' }).fill('2.5')
  await button(page, '保存草稿').click()
  await expect(top(page).getByRole('cell', { name: '2.50' })).toBeVisible()
  // Saving a draft, even twice, leaves the stock alone. Only the confirmation books it, with the
  // corrected 6 and not the first 5.
  expect(quantityOf(db, id)).toBe(before)
  await button(page, '确认入库').click()
  await answer(page, '确定', '入库成功')
  expect(quantityOf(db, id)).toBe(before + 6)

  await page.goto('/wms/stock')
  await page.getByText('按物料汇总').click()
  await page.getByRole('textbox', { name: '物料' }).fill(code)
  await page.keyboard.press('Enter')
  await press(row(page, code), '经营历史')
  // The receipt went to 车间线边仓, so the other warehouse must show none. The opening balance is
  // awaited first, because a count of 0 would also pass on a table that is still empty. The loop
  // ends on the warehouse that has the document, which is clicked next.
  for (const [warehouse, receipts] of [
    ['苏州原料仓', 0],
    ['车间线边仓', 1],
  ] as const) {
    await pick(page, '仓库', warehouse)
    await button(page, '搜索').click()
    await expect(row(page, '期初余额')).toBeVisible()
    await expect(page.getByRole('button', { name: docNo })).toHaveCount(receipts)
  }
  await button(page, docNo).click()
  await button(page, '冲销').click()
  await answer(page, '确定', '冲销成功')
  // The reversal takes the 6 back out, and the document can still be opened for printing.
  expect(quantityOf(db, id)).toBe(before)
  await button(page, '打印').click()
  await expect(page.getByRole('dialog')).toContainText(docNo)
})

test('goods in transit arrive when they are received', async ({ page, demo }) => {
  const { db } = demo.server
  await demo.signIn(page, 'warehouse')
  await page.goto('/wms/transfer')
  await button(page, '新增调拨单').click()
  await pick(page, '调出仓库', '苏州原料仓')
  await pick(page, '调入仓库', '车间线边仓')
  // This makes the transfer one with two steps: confirming sends the goods off, and 收货 brings them
  // in.
  await page.getByRole('switch').click()
  await button(page, '从库存选择').click()
  const { id, code } = plainGoods(db)[0]!
  await page.getByRole('dialog').getByRole('textbox').first().fill(code)
  await page.keyboard.press('Enter')
  await row(page, code).getByRole('checkbox').check()
  await button(page, '添加到明细').click()
  await number(page, '数量').fill('3')
  await button(page, '保存草稿').click()
  await expect(page.getByText('保存成功')).toBeVisible()

  // Only the receiving warehouse is measured. The total would not do, since goods in transit count
  // in neither warehouse and it would drop by 3 in between.
  const before = quantityOf(db, id, 3)
  // The locator is evaluated anew at each use, so it still finds the row when its status and
  // buttons have changed.
  const transfer = row(page, db(stockDocs).rows.at(-1)!.docNo)
  await press(transfer, '确认调拨')
  await answer(page, '确定', '确认成功')
  expect(quantityOf(db, id, 3)).toBe(before)
  await press(transfer, '收货')
  await answer(page, '确定', '收货成功')
  expect(quantityOf(db, id, 3)).toBe(before + 3)

  // The transfer above is no longer a draft by now, so this deletes a different document.
  await row(page, '草稿').getByRole('checkbox').check()
  await button(page, '批量删除').click()
  await answer(page, '删除', '删除成功')
})

test('a kit is assembled; held and reserved goods are freed; a batch and a piece are traced', async ({
  page,
  demo,
}) => {
  const { db } = demo.server
  const [kit, part] = plainGoods(db)
  const by = actor(db, 'warehouse')
  // moveStock returns the booked lines, and the first one, the 4 pieces just received, is put on
  // hold. IN-HELD is what finds them on the hold page.
  holdStock(
    by,
    moveStock(by, { bizType: 'IN', docBizType: 'OTHER', docNo: 'IN-HELD' }, [incoming(db, kit!.id, 4)])[0]!,
  )
  reserveStock(
    by,
    { sourceType: 'SALES', sourceId: 1, sourceNo: 'SO-KEPT' },
    { warehouseId: 1, materialId: kit!.id, qty: 1 },
  )
  moveStock(by, { bizType: 'IN', docBizType: 'OTHER', docNo: 'IN-PART' }, [
    incoming(db, part!.id, 2, { locationId: null }),
  ])
  // Read after the 4 pieces came in, so the assembly alone accounts for the difference of 1.
  const before = quantityOf(db, kit!.id)
  await demo.signIn(page, 'warehouse')

  await page.goto('/wms/assembly')
  await button(page, '新增组装拆卸单').click()
  await pick(page, '仓库', '苏州原料仓')
  await choose(page, '物料', kit!.code)
  // The chosen kit is an ordinary raw material without a bill of materials, so the button only
  // gives a message and the part is added by hand.
  await button(page, '按 BOM 带出').click()
  await expect(page.getByText('该物料没有可用的 BOM')).toBeVisible()
  await button(page, '添加子件').click()
  await choose(page, '子件', part!.code)
  // This is the quantity of the part. The kit keeps the quantity the form starts with, which
  // raises its stock by 1.
  await number(page, '数量').fill('2')
  await button(page, '保存').click()
  await press(row(page, kit!.code), '确认')
  await answer(page, '确定', '已确认')
  expect(quantityOf(db, kit!.id)).toBe(before + 1)

  await page.goto('/wms/hold')
  await press(row(page, 'IN-HELD'), '放行')
  await answer(page, '放行', '已放行，库存可以出库')
  await page.goto('/wms/reservation')
  await press(row(page, 'SO-KEPT'), '释放')
  await answer(page, '确定', '已释放')

  await page.goto('/wms/trace')
  await page.getByRole('button', { name: '追踪' }).first().click()
  // The digits must follow IN directly, so IN-HELD and IN-PART, booked above, do not match.
  await expect(
    top(page)
      .getByRole('cell', { name: /^IN\d+/ })
      .first(),
  ).toBeVisible()
  await page.goto('/wms/trace')
  await page.getByText('序列号追踪').click()
  await press(row(page, '在库'), '追踪')
  await expect(page.getByRole('dialog')).toContainText(/IN\d+/)
})

test('the components of so many kits come from the bill of materials', async ({ page, demo }) => {
  await demo.signIn(page, 'warehouse')
  await page.goto('/wms/assembly')
  await button(page, '新增组装拆卸单').click()
  await choose(page, '物料', 'GTW-300')
  await number(page, '数量').fill('3')
  await button(page, '按 BOM 带出').click()
  await expect(page.getByText(/已按 BOM V1.0 带出 \d+ 个子件/)).toBeVisible()
  const quantity = top(page).getByRole('table').getByRole('spinbutton').first()
  // For 3 kits the quantity has to be a multiple of 3: one to four pieces in each kit give 3, 6, 9
  // or 12. A quantity that was not multiplied, such as 1 or 2, fails.
  await expect(quantity).toHaveValue(/^(3|6|9|12)$/)
  await quantity.fill('5')
  // Another product makes the old components wrong, so they disappear, even the one changed by
  // hand to 5.
  await choose(page, '物料', 'THA-100')
  await expect(quantity).toBeHidden()
})
