// Covers: mobile
import type { Page } from '@playwright/test'
import { actor } from '../demo-server/access.ts'
import { auditBooks } from '../demo-server/books/audit.ts'
import { serialsAt } from '../demo-server/books/stock.ts'
import { quantityOf } from '../demo-server/books/stockTables.ts'
import { day } from '../demo-server/clock.ts'
import { deliveries } from '../demo-server/modules/scm/deliveryBook.ts'
import { approveOrder, placeOrder } from '../demo-server/modules/scm/orderBook.ts'
import { materials } from '../demo-server/modules/wms/catalogue.ts'
import { stockDocs } from '../demo-server/modules/wms/docBook.ts'
import { locations, warehouseIds } from '../demo-server/modules/wms/places.ts'
import type { Database } from '../demo-server/state.ts'
import { expect, test } from './fixtures'
import { answer, button, pick, press, row, sentBy } from './steps.ts'

/**
 * The /m/ pages are used at phone size and the desk pages at desktop size. One page is resized
 * between them, so a single sign-in lasts for the whole test.
 */
const PHONE = { width: 360, height: 740 }
const DESKTOP = { width: 1440, height: 900 }

/**
 * Goods on the phone pages are cards and not table rows, and a part of the text is enough to find
 * one.
 */
const card = (page: Page, text: string) => page.locator('.scan-line').filter({ hasText: text })
/** The newest, above the refusals that nobody has tapped away. */
const tip = (page: Page) => page.locator('.scan-box').getByRole('status').locator('.tip').first()

/** A hand-held scanner types without waiting for any answer. */
async function scan(page: Page, ...codes: string[]) {
  // The focus is awaited once, before the first code, since keys typed earlier would miss the
  // field. After that nothing is awaited: each line break is typed as Enter, ends a code, and the
  // next code follows at once.
  await expect(page.locator('.scan-box').getByRole('textbox')).toBeFocused()
  for (const code of codes) await page.keyboard.type(`${code}\n`)
}

/** A batch material in boxes of 12 that needs an inspection, and one with serial numbers. */
function orderNewGoods(db: Database) {
  // Copying a material that is not a template fills the fields that do not matter here. Its id is
  // left out so that the copies do not share it.
  const { id: _id, ...model } = db(materials).rows.find(({ isTemplate }) => !isTemplate)!
  // The barcode equals the code, so scanning METER-1 finds the meter. The spread of more comes
  // last and overrides the flags that are switched off here.
  const add = (code: string, name: string, more: object) =>
    db(materials).insert({
      ...model,
      code,
      name,
      barcode: code,
      batchEnabled: 0,
      serialEnabled: 0,
      iqcRequired: 0,
      units: [],
      ...more,
    })
  // One scan of GLUE-BOX stands for 12 pieces, while GLUE-1 is the barcode of the material itself.
  const glue = add('GLUE-1', '导热胶', {
    batchEnabled: 1,
    iqcRequired: 1,
    units: [{ unit: '箱', ratio: 12, barcode: 'GLUE-BOX' }],
  })
  const meter = add('METER-1', '功率计', { serialEnabled: 1 })
  const by = actor(db, 'admin')
  // The quantities suit the scans of the first test: 24 is two boxes of 12, and 2 meters need two
  // serial numbers.
  const items = [
    { materialId: glue.id, qty: 24, price: 10 },
    { materialId: meter.id, qty: 2, price: 300 },
  ]
  const order = placeOrder(by, 'purchase', { partnerId: 1, warehouseId: warehouseIds.raw, items })
  approveOrder(by, 'purchase', order)
  return { glue, meter, order }
}

// The steps build on each other and cannot be reordered: the glue is released before it is
// transferred, and the count expects the 12 pieces that the transfer left behind. The meters go
// from 2 to 1 only at the end of the count.
test('goods are received, put away, transferred and counted, and every report agrees', async ({
  page,
  demo,
}) => {
  // Triples the timeout, as six steps run in one test.
  test.slow()
  const { db } = demo.server
  const { glue, meter, order } = orderNewGoods(db)
  await demo.signIn(page, 'warehouse')

  await test.step('receive by phone with a batch and serials', async () => {
    await page.setViewportSize(PHONE)
    await page.goto('/m/receive')
    // The order number is sent in lower case, and the page has to find the order all the same.
    await scan(page, order.orderNo.toLowerCase())
    await expect(card(page, '导热胶')).toBeVisible()
    // Two boxes make 24, the quantity ordered. The serial numbers belong to METER-1, scanned
    // before them. The second PM001 is refused and adds nothing, so the stock has 2 meters and not
    // 3.
    await scan(page, 'RCV-01', 'GLUE-BOX', 'GLUE-BOX', 'METER-1', 'PM001', 'PM002', 'PM001')
    await expect(tip(page)).toHaveText('序列号 PM001 已扫描')
    // None of the scans gave a batch, so it is typed. L2401 later finds the glue in the stock
    // picker and on the count.
    await card(page, '导热胶').getByLabel('批次').fill('L2401')
    await button(page, '确认入库').click()
    await expect(page.getByText('已入库', { exact: true })).toBeVisible()
  })

  await test.step('release the hold', async () => {
    await page.setViewportSize(DESKTOP)
    await page.goto('/wms/hold')
    // The glue needs an inspection and is on hold after its receipt; it has to be released before
    // it can leave the warehouse.
    await press(row(page, 'GLUE-1'), '放行')
    await answer(page, '放行', '已放行，库存可以出库')
  })

  await test.step('put away', async () => {
    await page.setViewportSize(PHONE)
    await page.goto('/m/putaway')
    await page.getByRole('combobox', { name: '仓库' }).click()
    await page.getByText('苏州原料仓（WH01）').last().click()
    // The location the goods are taken from comes first, then each material with the location it
    // goes to. The serial numbers stand between METER-1 and its target. That makes two lines, the
    // 2 on the confirm button.
    await scan(page, 'RCV-01', 'GLUE-1', 'C-02-02', 'METER-1', 'PM001', 'PM002', 'C-02-02')
    await expect(tip(page)).toHaveText('METER-1 功率计 → C-02-02')
    await button(page, '确认上架（2）').click()
    await expect(page.getByText('已上架', { exact: true })).toBeVisible()
  })

  await test.step('transfer a box in transit and receive it', async () => {
    await page.setViewportSize(DESKTOP)
    await page.goto('/wms/transfer')
    await button(page, '新增调拨单').click()
    await pick(page, '调出仓库', '苏州原料仓')
    await pick(page, '调入仓库', '车间线边仓')
    await page.getByRole('switch').click()
    await button(page, '从库存选择').click()
    await page.getByRole('dialog').getByRole('textbox').first().fill('GLUE-1')
    await page.keyboard.press('Enter')
    await row(page, 'L2401').getByRole('checkbox').check()
    await button(page, '添加到明细').click()
    await page.getByRole('spinbutton', { name: '数量' }).fill('12')
    await button(page, '保存草稿').click()
    await expect(page.getByText('保存成功')).toBeVisible()
    await page.getByRole('link', { name: db(stockDocs).rows.at(-1)!.docNo }).click()
    await button(page, '确认调拨').click()
    await answer(page, '确定', '调拨成功')
    // Of the 24 pieces 12 are on their way and count in no warehouse, so 12 remain until the
    // receipt.
    expect(quantityOf(db, glue.id)).toBe(12)
    // Ant Design puts a space between the two characters of a short Chinese button label, which
    // the pattern allows for.
    await button(page, /^收\s?货/)
      .last()
      .click()
    await answer(page, '确定', '收货成功')
  })

  await test.step('count one piece short and confirm', async () => {
    await page.setViewportSize(DESKTOP)
    await page.goto('/wms/check')
    await button(page, '新增盘点单').click()
    await page.getByLabel('盘点仓库').click()
    await page.getByText('苏州原料仓（WH01）').last().click()
    await page.getByLabel('物料编码或名称').fill('GLUE-1')
    await button(page, '按库存生成').click()
    await expect(row(page, 'L2401')).toBeVisible()
    // The second run adds to the list and does not replace it, as both materials are counted on
    // the phone below. The first row is awaited before the keyword changes.
    await page.getByLabel('物料编码或名称').fill('METER-1')
    await button(page, '按库存生成').click()
    await expect(row(page, '功率计')).toBeVisible()
    // The remark finds this count again in the list and on the phone, so its number need not be
    // known.
    await page.getByLabel('备注').first().fill('新料抽盘')
    await button(page, '保存').click()
    await expect(row(page, '新料抽盘')).toBeVisible()

    await page.setViewportSize(PHONE)
    await page.goto('/m/check')
    await button(page, /新料抽盘/).click()
    await expect(card(page, '导热胶')).toBeVisible()
    // The box accounts for the 12 pieces of glue that are left. Only PM001 is scanned, so the
    // meter is counted as 1 where the books say 2.
    await scan(page, 'C-02-02', 'GLUE-BOX', 'METER-1', 'PM001')
    await expect(tip(page)).toContainText('PM001')
    // Only the first request is cut off. The second press has to succeed without another scan, so
    // a failed save must keep what was counted.
    await page.route('**/api/wms/check/*', (route) => route.abort(), { times: 1 })
    await button(page, '保存').click()
    await expect(page.locator('.ant-message-error')).toBeVisible()
    await button(page, '保存').click()
    await expect(page.getByText('已保存实盘数量')).toBeVisible()
    // Saving the counted quantities does not touch the stock; it changes when the count is
    // confirmed at the desk.
    expect(quantityOf(db, meter.id)).toBe(2)

    await page.setViewportSize(DESKTOP)
    await page.goto('/wms/check')
    await press(row(page, '新料抽盘'), '查看')
    await button(page, '确认盘点').click()
    await answer(page, '确定', '盘点已确认，库存已调整')
  })

  await test.step('stock, history, journal, serial trace and in/out report agree', async () => {
    // The API is called outside the page's own scripts, so the token has to be fetched from the
    // browser's storage and sent as a header.
    const token = await page.evaluate(() => localStorage.getItem('kesto_erp_token'))
    async function read(path: string) {
      const answer = await page.request.get(`/api/wms/${path}`, {
        headers: { authorization: `Bearer ${token}` },
      })
      const { data } = await answer.json()
      // The lists come under either of two names, depending on the path.
      return (data.records ?? data.rows) as Record<string, number>[]
    }
    const today = `beginDate=${day()}&endDate=${day()}`
    expect(await read('stock?keyword=METER-1')).toMatchObject([{ qty: 1, locationCode: 'C-02-02' }])
    // The history has its oldest entry first, so the count is the last one.
    expect((await read(`stock/history?materialId=${meter.id}`)).at(-1)).toMatchObject({
      bizType: 'CHECK',
      balanceQty: 1,
    })
    // The journal has its newest entry first. Read from the right: 2 received, 2 taken from the
    // receiving location, 2 put on the shelf, 1 missing at the count.
    expect((await read('flow?keyword=METER-1')).map(({ qty }) => qty)).toEqual([-1, 2, -2, 2])
    expect(await read('trace/serial?serialNo=PM002')).toMatchObject([{ status: 'OUT' }])
    // 0 at the start, plus 2 bought, minus 1 missing, leaves 1. The put-away stays within the
    // warehouse and does not add to otherOut.
    expect(await read(`stock/in-out?keyword=METER-1&${today}`)).toMatchObject([
      { openQty: 0, purchaseIn: 2, otherOut: 1, closeQty: 1 },
    ])
  })
  // The glue is complete again, 12 pieces in each warehouse, and one meter is gone.
  expect([quantityOf(db, glue.id), quantityOf(db, meter.id)]).toEqual([24, 1])
  expect(auditBooks(db)).toEqual([])
})

test('a delivery notice is picked shelf by shelf', async ({ page, demo }) => {
  const { db } = demo.server
  // This is the server's own row and not a copy, so the changes made to it below are what the page
  // meets.
  const notice = db(deliveries).rows.find(({ status }) => status === 'PENDING')!
  await demo.signIn(page, 'warehouse')
  await page.setViewportSize(PHONE)
  await page.goto('/m/pick')
  await scan(page, notice.deliveryNo)
  await expect(card(page, '已拣').first()).toBeVisible()
  // Plays a colleague who finishes the notice while it is open on this phone. The confirmation
  // must name them and not pick the goods twice.
  Object.assign(notice, { status: 'PICKED', pickByName: '赵国强' })
  await button(page, '确认拣货').click()
  await expect(page.getByText(`${notice.deliveryNo} 已由 赵国强 拣货`)).toBeVisible()
  // Puts the notice back so that it can be picked properly, which takes another scan of its
  // number.
  notice.status = 'PENDING'

  await scan(page, notice.deliveryNo)
  // Nothing has been scanned yet, so the confirmation is refused with a picked quantity of 0.
  await button(page, '确认拣货').click()
  await expect(page.getByText(/已拣 0，应拣/)).toBeVisible()

  for (const pick of notice.picks) {
    const { barcode, serialEnabled } = db(materials).get(pick.materialId)
    // Goods with serial numbers need their barcode once and then a number for each piece; others
    // need the barcode for each piece. For a quantity of 3 that makes 4 codes or 3.
    const pieces = serialEnabled
      ? [barcode!, ...serialsAt(db, pick).slice(0, pick.qty)]
      : Array.from({ length: pick.qty }, () => barcode!)
    await scan(page, db(locations).get(pick.locationId!).code, ...pieces)
  }
  // Waits until the scans have been worked off and each pick is complete; confirming earlier could
  // find some of them short.
  await expect(page.locator('.figure.done')).toHaveCount(notice.picks.length)
  await button(page, '确认拣货').click()
  await expect(page.getByText('拣货完成')).toBeVisible()
  expect(db(deliveries).get(notice.id).status).toBe('PICKED')
})

test('goods that are scanned several times a second on a slow line lie where they were put', async ({
  page,
  demo,
}) => {
  const { db } = demo.server
  const { order } = orderNewGoods(db)
  await demo.signIn(page, 'warehouse')
  await page.setViewportSize(PHONE)
  await page.goto('/m/receive')
  let requests = 0
  // Every third answer is overtaken by those after it.
  await page.route(/\/api\/(scm|wms)\//, async (route) => {
    // Requests 0, 3, 6 and so on wait 400 ms and the others 40 ms. Answers therefore come back in
    // another order than the codes were scanned, and the page must still match each to its own
    // code.
    await new Promise((resolve) => setTimeout(resolve, requests++ % 3 ? 40 : 400))
    await route.continue()
  })
  const shelf = (at: number) =>
    db(locations).rows.filter((each) => each.warehouseId === order.warehouseId)[at]!
  // The box goes to the first shelf and the two meters to the second. WRONG is no material, so the
  // third shelf has nothing to belong to and is refused; it must not move the meters from the
  // second.
  const codes = [
    'GLUE-BOX',
    shelf(0).code,
    'METER-1',
    'PM001',
    'PM002',
    shelf(1).code,
    'WRONG',
    shelf(2).code,
  ]
  // The order opens while the scanner goes on.
  await scan(page, order.orderNo, ...codes)
  // The refusal belongs to the last code, so seeing it on top also means that the scanner's input
  // has been dealt with.
  await expect(tip(page)).toHaveText(`${shelf(2).code}：请先扫描物料，再扫描它的库位`)
  await card(page, '导热胶').getByLabel('批次').fill('L2402')
  // Typing replaces the 12 from the box with 7.
  await card(page, '导热胶').getByLabel('数量').fill('7')
  const location = card(page, '功率计').getByRole('combobox', { name: '库位' })
  // Opening the list and leaving it with Escape must keep the scanned shelf, which the request
  // below proves.
  await location.click()
  await expect(location).toBeFocused()
  await page.keyboard.press('Escape')
  // The body of the request is checked, since it shows which location went with which goods.
  const { items } = await sentBy(page, 'POST', '/scm/purchaseIn', () => button(page, '确认入库').click())
  expect(items).toMatchObject([
    { qty: 7, locationId: shelf(0).id, batchNo: 'L2402' },
    { qty: 2, locationId: shelf(1).id, serialNos: 'PM001,PM002' },
  ])
})
