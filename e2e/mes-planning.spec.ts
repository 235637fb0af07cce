/*
 * Plays the planner's work in the browser: bills of materials, MRP, kitting, capacity, documents
 * and engineering changes. The tests also hold the demo server's database, which they use to seed
 * materials and orders, to approve requests without a second user, and to compare the stored rows
 * with what the page shows. Within a test the order matters, since later figures follow from
 * quantities entered earlier.
 */
import type { Page } from '@playwright/test'
import { actor } from '../demo-server/access.ts'
import { auditBooks } from '../demo-server/books/audit.ts'
import { day } from '../demo-server/clock.ts'
import { boms, defaultBomOf } from '../demo-server/modules/mes/bomBook.ts'
import { ecns } from '../demo-server/modules/mes/ecns.ts'
import { usableQty } from '../demo-server/modules/mes/supply.ts'
import { draftWorkOrder, workOrders } from '../demo-server/modules/mes/workOrderBook.ts'
import { approveOrder, orders, placeOrder } from '../demo-server/modules/scm/orderBook.ts'
import { materialByCode } from '../demo-server/modules/scm/pricing.ts'
import { blankMaterial, materials } from '../demo-server/modules/wms/catalogue.ts'
import { approveFully } from '../demo-server/modules/workflow/start.ts'
import { expect, test } from './fixtures.ts'
import { button, choose, finish, number, openTab, press, row } from './steps.ts'

const unfold = (page: Page, text: string) => row(page, text).locator('.ant-table-row-expand-icon').click()

/**
 * Leaves the form open and unsaved, so that a caller can still enter designators before pressing
 * save. The 0.5 hours per piece entered here also decide the load checked later on the capacity
 * page.
 */
async function fillBom(page: Page, product: string, parts: [code: string, qty: number][], center: string) {
  await button(page, '新增 BOM').click()
  await choose(page, '产品', product)
  for (const [code, qty] of parts) {
    await button(page, '添加子件').click()
    await choose(page, '子件', code)
    await number(page, '单位用量').fill(String(qty))
  }
  await button(page, '添加工序').click()
  await page.getByRole('textbox', { name: '工序名称' }).fill('装配')
  await choose(page, '工作中心', center)
  await number(page, '单件工时').fill('0.5')
}

test('a new product goes from its bill of materials through MRP to work orders, and is changed', async ({
  page,
  demo,
}) => {
  test.slow()
  const { db } = demo.server
  // Only the first two materials are needed as objects. The chip is inserted as well, but the test
  // finds it by its code.
  const [product, board] = ['NEW-TOP', 'NEW-BOARD', 'NEW-CHIP'].map((code) =>
    db(materials).insert({ ...blankMaterial(), code, name: '新品', unit: '个', refCost: 5, supplierId: 1 }),
  )
  const seller = actor(db, 'sales')
  // The approved sale of 40 pieces is the only demand entered for the new product, and all later
  // quantities derive from it.
  const items = [{ materialId: product!.id, qty: 40, price: 200 }]
  const sale = placeOrder(seller, 'sales', { partnerId: 1, deliveryDate: day(10), items, promotions: 'none' })
  approveOrder(seller, 'sales', sale)
  await demo.signIn(page, 'planner')

  await page.goto('/mes/bom')
  await fillBom(
    page,
    'NEW-BOARD',
    [
      ['NEW-CHIP', 3],
      ['RES-001', 2],
    ],
    'SMT',
  )
  const designators = page.getByRole('textbox', { name: '位号' })
  // The range U1-U3 stands for three places, which agrees with the quantity of 3. It includes U3,
  // so the same designator on the second part is refused on saving.
  await designators.first().fill('U1-U3')
  await designators.last().fill('U3')
  await button(page, '保存').click()
  await expect(page.getByText('位号 U3 已被其他子件使用').first()).toBeVisible()
  await designators.last().fill('R1')
  // One designator against a quantity of 2 brings only a notice. The save that follows still
  // succeeds.
  await expect(page.getByText('1 个位号，与用量 2 不一致')).toBeVisible()
  await button(page, '保存').click()
  await expect(row(page, 'NEW-BOARD')).toContainText('2 个子件')
  await fillBom(page, 'NEW-TOP', [['NEW-BOARD', 2]], 'ASM')
  await button(page, '保存').click()
  await button(page, 'NEW-TOP 新品').click()
  await unfold(page, '自制')
  // The tree multiplies through the levels: 2 boards per product with 3 chips each make 6 chips.
  await expect(row(page, 'NEW-CHIP')).toContainText('6 个')

  await page.goto('/mes/plan')
  await button(page, '从销售订单生成').click()
  await choose(page, '销售订单', sale.orderNo)
  await finish(page, '确定')
  await row(page, sale.orderNo).getByRole('checkbox').check()
  await button(page, '确认所选（1）').click()
  await button(page, 'MRP 运算 (1)').click()
  await finish(page, '确定')

  // 40 products need 80 boards, and 80 boards with 3 chips each need 240 chips.
  await expect(number(page, '建议数量 NEW-CHIP')).toHaveValue('240')
  // From here each request for the MRP result is held for 300 ms, so ticking and typing can go on
  // while an answer is still outstanding. The typed quantity must survive that.
  await page.route('**/api/mes/mrp/result/*', async (route) => {
    await page.waitForTimeout(300)
    await route.continue()
  })
  for (const code of ['NEW-TOP', 'NEW-BOARD', 'NEW-CHIP']) await row(page, code).getByRole('checkbox').check()
  await number(page, '建议数量 NEW-CHIP').clear()
  // Typing key by key takes the field through 2 and 25 before 250, unlike fill, which sets the
  // value in one go.
  await number(page, '建议数量 NEW-CHIP').pressSequentially('250')
  await button(page, '下达所选（3）').click()
  await finish(page, '确定')
  await expect(row(page, 'NEW-CHIP')).toContainText('已下达')
  // The purchase order must carry the 250 typed by hand and not the 240 that was suggested.
  expect(db(orders.purchase).rows.at(-1)).toMatchObject({ source: 'MRP', items: [{ qty: 250 }] })
  // These are the rows of the table themselves, not copies read once. The check of the first order
  // after the change relies on that, as it does not look the order up again.
  const [top, inner] = [product, board].map((made) =>
    db(workOrders).rows.find(({ materialId }) => materialId === made!.id)!,
  )
  expect([top!.qty, inner!.qty]).toEqual([40, 80])

  await page.goto('/mes/kit')
  await page.getByRole('textbox', { name: '工单' }).fill(inner!.woNo)
  await page.keyboard.press('Enter')
  await expect(page.getByText('共 1 张工单')).toBeVisible()
  await unfold(page, inner!.woNo)
  // The 80 boards need 240 chips and none are in stock. The 250 just ordered do not reduce the
  // shortage shown here.
  await expect(row(page, 'NEW-CHIP').locator('.qty-negative')).toHaveText('240')

  await page.goto('/mes/capacity')
  await unfold(page, '贴片线')
  // The load is in hours: 80 boards at 0.5 hours each give 40.
  await expect(row(page, inner!.woNo).getByRole('cell').last()).toHaveText('40')

  await page.goto('/mes/bom')
  await press(row(page, 'NEW-TOP'), '发起变更')
  await expect(page.getByLabel('新版本号')).toHaveValue('V1.1')
  await button(page, '保存草稿').click()
  await button(page, '修改新版本').click()
  await expect(number(page, '单位用量')).toHaveValue('2')
  await number(page, '单位用量').fill('3')
  await button(page, '保存').click()
  await expect(page.getByText('编辑 BOM')).toBeHidden()
  const ecn = db(ecns).rows.at(-1)!
  await page.goto(`/mes/ecn?id=${ecn.id}`)
  await expect(page.getByText('2 → 3 个')).toBeVisible()
  await button(page, '提交').click()
  await finish(page, '确定')
  await expect(page.getByText('已提交审批')).toBeVisible()
  // The approval happens on the server behind the page's back, so the page has to be reloaded
  // before it offers to put the change into effect.
  approveFully(db, ecn)
  await page.reload()
  await button(page, '立即生效').click()
  await finish(page, '确定')
  await expect(page.getByText('同步草稿工单 1 张')).toBeVisible()
  // Compares by identity: the default bill must be the very row that the change names as its new
  // version.
  expect(defaultBomOf(db, product!.id)).toBe(db(boms).get(ecn.toBomId))
  // The draft order has taken over the new version, so its need rises from 40 × 2 = 80 boards to
  // 40 × 3 = 120.
  expect(top).toMatchObject({ bomVersion: 'V1.1', materials: [{ requiredQty: 120 }] })
  expect(auditBooks(db)).toEqual([])
})

test('a shortage is met partly by a substitute and partly by an order', async ({ page, demo }) => {
  const { db } = demo.server
  // Starting from the usable stock keeps the order 50,000 above it, whatever the demo data hold,
  // so a shortage is certain as long as each board takes at least one.
  const qty = usableQty(db, materialByCode(db, 'MCU-001').id) + 50_000
  const materialId = materialByCode(db, 'PCBA-THA-100').id
  const order = draftWorkOrder(actor(db, 'planner'), { materialId, qty, planStart: day(-90) })
  await demo.signIn(page, 'planner')
  await page.goto('/mes/kit')
  // Only the first request for the order's details fails. The retry then passes through to the
  // server.
  await page.route('**/api/mes/kit/orders/*', (route) => route.abort(), { times: 1 })
  await unfold(page, order.woNo)
  await button(page, '重试').click()
  await press(row(page, 'MCU-001'), '替代料（1）')
  await number(page, '替代数量').fill('100')
  await finish(page, '确认替代')
  // The detail row disappears once the substitute is confirmed, so the order has to be unfolded
  // again to see the new part.
  await expect(row(page, 'MCU-001')).toBeHidden()
  await unfold(page, order.woNo)
  await expect(row(page, 'MCU-002')).toContainText('100')

  await openTab(page, '按物料')
  await page.getByRole('checkbox', { name: 'MCU-001' }).check()
  await button(page, '下达补货（1）').click()
  await choose(page, '入库仓库', '原料')
  await button(page, '生成单据').click()
  await expect(page.getByText(/^PO\d+$/)).toBeVisible()
  expect(db(orders.purchase).rows.at(-1)!.source).toBe('KIT')
})

test('a plan becomes a work order for its exact rest, which scheduling fits around a day off', async ({
  page,
  demo,
}) => {
  await demo.signIn(page, 'planner')
  await page.goto('/mes/plan')
  await button(page, '新增计划').click()
  await choose(page, '产品', 'ASM-THA-110')
  await number(page, '数量').fill('100.1')
  await finish(page)
  const plan = row(page, 'ASM-THA-110')
  await press(plan, '确认')
  await press(plan, '转工单')
  await number(page, '工单数量').fill('40.2')
  await finish(page, '确定')
  await expect(plan).toContainText('已转工单 40.2')
  await press(plan, '转工单')
  // The rest must be exact to the decimal. Subtracting the plain floating-point numbers 100.1 and
  // 40.2 would give 59.89999999999999.
  await expect(number(page, '工单数量')).toHaveValue('59.9')
  await finish(page, '确定')
  await expect(button(plan, '转工单')).toBeHidden()
  await press(plan, '关闭')
  await finish(page, '确定')

  await page.goto('/mes/capacity')
  await openTab(page, '产能日历')
  await page.getByTitle(day(), { exact: true }).click()
  // Zero hours turn today into a day off, so scheduling has to place the work on other days
  // without overloading any of those shown.
  await number(page, '每个资源的工时').fill('0')
  await finish(page)
  await expect(row(page, day())).toContainText('休息')
  await page.getByRole('tab', { name: '产能负荷' }).last().click()
  await button(page, '全部排产').click()
  await finish(page, '确定')
  await expect(page.locator('.days .load-over')).toHaveCount(0)
  await expect(row(page, '总装线').getByTitle(day())).toHaveText('休')
  // Deleting the setting takes the day out of the list of exceptions again.
  await openTab(page, '产能日历')
  await page.getByTitle(day(), { exact: true }).click()
  await finish(page, '删除设置')
  await expect(row(page, day())).toBeHidden()
})

test('a revised document supersedes the released one, and a forecast replaces that of its month', async ({
  page,
  demo,
}) => {
  await demo.signIn(page, 'planner')
  await page.goto('/mes/doc')
  await button(page, '新增文件').click()
  await page.getByLabel('文件名称').fill('外壳图纸')
  await finish(page)
  await button(page, '发布').click()
  await finish(page, '确定')
  await button(page, '升版').click()
  await finish(page, '确定')
  await expect(page.getByRole('heading', { name: '外壳图纸 B' })).toBeVisible()
  await button(page, '编辑').click()
  // Renaming touches revision B alone: after B is deleted, the document is still found under its
  // old name.
  await page.getByLabel('文件名称').fill('上盖图纸')
  await finish(page)
  await expect(page.getByRole('heading', { name: '上盖图纸 B' })).toBeVisible()
  await button(page, '删除').click()
  await finish(page, '确定')
  await expect(row(page, '上盖图纸')).toBeHidden()
  await page.getByRole('link', { name: '外壳图纸' }).click()
  await button(page, '升版').click()
  await finish(page, '确定')
  // The deleted draft does not use up its letter, so the next revision is B again.
  await expect(page.getByRole('heading', { name: '外壳图纸 B' })).toBeVisible()
  await button(page, '发布').click()
  await expect(page.getByRole('dialog')).toContainText('上一版本将作废')
  await finish(page, '确定')
  // Revision A stays readable after B is released, but it is marked as void and cannot be revised
  // any more.
  await page.getByRole('button', { name: 'A', exact: true }).click()
  await expect(page.getByRole('heading', { name: '外壳图纸 A' })).toBeVisible()
  await expect(page.locator('.detail-list')).toContainText('已作废')
  await expect(button(page, '升版')).toBeHidden()

  await page.goto('/mes/mrp')
  await press(row(page, '按近三个月销量'), '修改')
  // An unusual quantity makes the changed row easy to find. The table shows it with a thousands
  // separator, hence 7,777 below.
  await number(page, '预测数量').fill('7777')
  await finish(page)
  await expect(page.getByText('共 9 条').last()).toBeVisible()
  await press(row(page, '7,777'), '删除')
  await finish(page, '删除')
  await expect(page.getByText('共 8 条').last()).toBeVisible()
})

test('a change is edited, deleted or canceled, and its version can then be taken up by hand', async ({
  page,
  demo,
}) => {
  await demo.signIn(page, 'planner')
  await page.goto('/mes/ecn')
  await press(row(page, 'GTW-500'), '查看')
  await button(page, '编辑').click()
  await expect(page.getByLabel('新版本号')).toHaveValue('V1.1')
  await page.getByLabel('变更主题').fill('改用超级电容')
  await finish(page, '保存草稿')
  await expect(page.getByRole('heading', { name: '改用超级电容' })).toBeVisible()
  await button(page, '删除').click()
  await finish(page, '确定')
  await expect(row(page, 'GTW-500')).toBeHidden()
  await press(row(page, 'MTR-310'), '查看')
  await button(page, '取消变更').click()
  await finish(page, '确定')

  await page.goto('/mes/bom')
  const version = row(page, 'MTR-310')
  // The canceled change leaves its version behind. It is first enabled with the switch and then
  // made the default without any change order.
  await version.getByRole('switch').click()
  await finish(page, '确定')
  await press(version, '设为默认')
  await expect(version.locator('.ant-tag')).toHaveText('默认')
})
