import type { Locator, Page } from '@playwright/test'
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

function screenOf(page: Page) {
  const top = page.locator('.sub-page:not([inert])')
  const dialog = page.getByRole('dialog')
  const button = (name: string, within: Page | Locator = page) =>
    within.getByRole('button', { name: new RegExp(`${[...name].join(' ?')}$`) })
  return {
    top,
    dialog,
    button,
    row: (text: string) => page.locator('.list-page tr.ant-table-row', { hasText: text }),
    confirm: () => button('确定', dialog).click(),
    told: (text: string) => expect(page.locator('.ant-message').getByText(text).last()).toBeVisible(),
    async choose(select: Locator, text: string, { typed = false } = {}) {
      await select.click()
      if (typed) await page.keyboard.type(text)
      await page
        .locator('.ant-select-dropdown:visible .ant-select-item-option', { hasText: text })
        .first()
        .click()
    },
  }
}

/** Answers the number of the receipt. */
function receive(db: Database, materialId: number, qty: number): string {
  const buyer = actor(db, 'buyer')
  const items = [{ materialId, qty, price: 2 }]
  const order = placeOrder(buyer, 'purchase', { partnerId: 3, warehouseId: warehouseIds.raw, items })
  submitOrder(buyer, 'purchase', order)
  approveFully(db, order)
  return carryOut(actor(db, 'warehouse'), 'purchase', order).docNo
}

test('a lot fails on a critical value, is scrapped, and leads to an 8D and a claim', async ({
  page,
  context,
  demo,
}) => {
  test.slow()
  const { db } = demo.server
  const { top, dialog, button, row, confirm, told, choose } = screenOf(page)
  const knob = { code: 'KNB-040', name: '旋钮', unit: '个', category: 'RAW', iqcRequired: 1 }
  const { id: materialId } = db(materials).insert({ ...blankMaterial(), ...knob })
  await demo.signIn(page, 'tangli')

  async function as(username: string, work: (other: Page) => Promise<void>) {
    const own = await context.browser()!.newContext({ baseURL: demo.url })
    const other = await own.newPage()
    await demo.signIn(other, username)
    await work(other)
    await own.close()
  }

  await test.step('an AQL plan with a critical dimension', async () => {
    await page.goto('/qms/plan')
    await button('新增方案').click()
    await top.getByLabel('方案名称').fill('旋钮来料检验')
    await choose(top.getByRole('combobox', { name: /物料/ }), 'KNB-040', { typed: true })
    await top.getByLabel('检验项目', { exact: true }).fill('轴孔直径')
    await top.getByLabel('下限').fill('5.9')
    await top.getByLabel('上限').fill('6.1')
    await top.getByLabel('关键').check()
    await button('添加项目').click()
    await top.getByLabel('检验项目', { exact: true }).last().fill('外观')
    await choose(top.getByRole('combobox', { name: '检验方法' }).last(), '定性')
    await button('保存').click()
    await expect(row('旋钮来料检验')).toContainText('AQL 1 · 检验水平 II（一般）')
  })

  const receiptNo = receive(db, materialId, 500)
  const hold = db(holds).rows.at(-1)!
  expect(hold).toMatchObject({ materialId, qty: 500, status: 'PENDING' })

  await test.step('the measurements outlast everything until they are saved', async () => {
    const [values, verdict] = [
      top.getByLabel('轴孔直径'),
      top.getByRole('status').filter({ hasText: '不良合计' }),
    ]
    await page.goto('/qms/inspection')
    await button('新增检验单').click()
    await top.getByLabel('收货单号').fill('NO-SUCH')
    await choose(top.getByRole('combobox', { name: /物料/ }), 'KNB-040', { typed: true })
    await top.getByLabel('送检数量').fill('50')
    await values.fill('5.9 6.1 6.0')
    await expect(verdict).toContainText(/不良合计 0\s*判定：\s*合格/)

    await page.route('**/qms/plan/match?*', (route) => route.abort(), { times: 1 })
    await top.getByLabel('送检数量').fill('500')
    await expect(top.getByText('未能匹配检验方案')).toBeVisible()
    await expect(button('保存')).toBeDisabled()
    await button('重试').click()
    await expect(top.getByText('Ac 1 / Re 2')).toBeVisible()
    await button('改为手工判定').click()
    await button('按方案检验').click()
    await button('保存').click()
    await told('NO-SUCH')
    await expect(values).toHaveValue('5.9 6.1 6.0')

    await values.fill('5.9 6.1 6.0 6.11')
    await expect(verdict).toContainText(/不良合计 1\s*判定：\s*不合格/)
    await top.getByLabel('收货单号').fill(receiptNo)
    await choose(top.getByLabel('不良类型'), '尺寸')
    await button('保存').click()
    await button('编辑', row('KNB-040')).click()
    await expect(values).toHaveValue('5.9,6.1,6,6.11')
    await button('返回', top).click()
    await button('确认', row('KNB-040')).click()
    await expect(dialog).toContainText('确认检验不合格')
    await confirm()
    await told('已确认')
    expect(hold.status).toBe('REJECTED')
  })

  const ncr = db(ncrs).rows.at(-1)!
  await test.step('the report is scrapped through approval', async () => {
    await page.goto('/qms/ncr')
    await button('评审处置', row('KNB-040')).click()
    await expect(dialog.getByRole('radio', { name: '返工' })).toBeDisabled()
    await expect(dialog.getByRole('radio', { name: '供应商' })).toBeChecked()
    await dialog.getByRole('radio', { name: '报废' }).check()
    await confirm()
    await told('已提交审批')
    for (const approver of ['caiwen', 'luyuan']) {
      await as(approver, async (other) => {
        await other.goto('/workflow/todo')
        await button('审批', other.getByRole('row', { name: ncr.ncrNo }))
          .last()
          .click()
        await button('同意', other).click()
        await button('同意', other.getByRole('dialog')).click()
        await screenOf(other).told('已同意')
      })
    }
    const scrap = db(stockDocs).rows.at(-1)!
    expect(scrap).toMatchObject({ bizType: 'SCRAP', status: 'DRAFT', totalQty: 500 })
    await button(ncr.ncrNo).click()
    await expect(top).toContainText(scrap.docNo)
  })

  await test.step('an 8D is worked and verified', async () => {
    await button('发起 8D').click()
    await expect(dialog).toContainText(ncr.ncrNo)
    await dialog.getByLabel('问题标题').fill('旋钮轴孔超差')
    await button('保存').click()
    await button('处理', row('旋钮轴孔超差')).click()
    await expect(button('提交验证')).toBeDisabled()
    const steps = await top.getByRole('group', { name: /^D\d/ }).all()
    for (const [index, step] of steps.entries()) {
      await button('填写', step).click()
      await step.locator('textarea').fill(`第 ${index + 1} 步`)
      await step.getByLabel('已完成').check()
    }
    for (const [index, step] of steps.entries()) {
      await expect(step.locator('textarea')).toHaveValue(`第 ${index + 1} 步`)
      await button('保存', step).click()
      await expect(top).toContainText(`${index + 1} / 8`)
    }
    await button('提交验证').click()
    await confirm()
    await button('效果验证', top).click()
    await dialog.getByLabel('验证说明').fill('连续三批合格')
    await confirm()
    await expect(top.locator('.detail-list')).toContainText(/已关闭.*连续三批合格/)
  })

  await test.step('a confirmed claim is a negative payable', async () => {
    await page.goto(`/qms/ncr?chatKind=ncr&chatId=${ncr.id}`)
    await button('供应商索赔', top).click()
    await expect(dialog.getByLabel('索赔原因')).toHaveValue('轴孔直径不合格')
    await dialog.getByLabel('索赔金额').fill('1234.5')
    await button('保存').click()
    await button('确认', row(ncr.ncrNo)).click()
    await confirm()
    await expect(row(ncr.ncrNo)).toContainText(/¥1,234\.50.*应付单/)
    await as('accountant', async (other) => {
      await other.goto('/fin/ap')
      await expect(other.getByRole('row', { name: db(claims).rows.at(-1)!.claimNo })).toContainText(
        '-1,234.50',
      )
    })
    expect(auditBooks(db)).toEqual([])
  })

  await test.step('the Pareto and the control chart show the lot', async () => {
    const dimensional = db(inspections).rows.filter(({ defectType }) => defectType === 'DIMENSION')
    for (const earlier of dimensional.slice(0, -1)) earlier.defectType = 'OTHER'
    const pareto = page.waitForResponse('**/qms/analysis/pareto?*')
    await page.goto('/qms/analysis')
    expect((await (await pareto).json()).data).toContainEqual({ defectType: 'DIMENSION', qty: 1 })
    await expect(page.locator('.panel-grid canvas')).toHaveCount(2)

    await page.goto('/qms/spc')
    await expect(page.locator('.panel-grid canvas')).toHaveCount(2)
    await page.route('**/qms/analysis/spc?*', (route) => route.abort(), { times: 1 })
    await choose(page.getByRole('combobox', { name: '选择定量检验项目' }), '轴孔直径', { typed: true })
    await expect(button('重试')).toBeVisible()
    await expect(page.locator('.panel-grid')).toHaveCount(0)
    await button('重试').click()
    await expect(page.locator('.figure-cards')).toContainText(/5\.9 ~ 6\.1.*1 \/ 4/)
  })
})

test('a first article is judged by hand, and what is entered by mistake is taken back', async ({
  page,
  demo,
}) => {
  test.slow()
  const { db } = demo.server
  const { top, dialog, button, row, confirm, told, choose } = screenOf(page)
  const order = db(workOrders).rows.findLast(({ ops }) => ops.length)!
  await demo.signIn(page, 'tangli')

  await page.goto('/qms/inspection')
  await button('新增检验单').click()
  await top.getByRole('radio', { name: '首件检验' }).check()
  await top.getByLabel('工单号').fill(order.woNo)
  await choose(top.getByLabel('工序'), order.ops[0]!.name)
  await top.getByLabel('送检数量').fill('2')
  await button('改为手工判定').click()
  await top.getByLabel('抽样数量').fill('2')
  await top.getByRole('radio', { name: '不合格' }).check()
  await button('保存').click()
  await told('保存成功')
  const { inspNo, ...saved } = db(inspections).rows.at(-1)!
  expect(saved).toMatchObject({ materialId: order.materialId, woOpId: order.ops[0]!.id, planId: null })
  await button('确认', row(inspNo)).click()
  await confirm()
  await told('已确认')

  await page.goto('/qms/ncr')
  await button(db(ncrs).rows.at(-1)!.ncrNo).click()
  await button('取消', top).click()
  await confirm()
  await expect(top.locator('.detail-list')).toContainText('已取消')
  await button('返回', top).click()
  await button('登记不合格').click()
  await choose(dialog.getByRole('combobox', { name: /物料/ }), 'MOT-002', { typed: true })
  await dialog.getByLabel('数量').fill('3')
  await dialog.getByLabel('不合格描述').fill('运转异响')
  await button('保存').click()
  await button('查看', row('运转异响')).click()
  await button('删除', top).click()
  await confirm()
  await expect(row('运转异响')).toHaveCount(0)

  await page.goto('/qms/claim?status=DRAFT')
  await button('编辑', row('待确认')).click()
  await expect(dialog.getByLabel('索赔金额')).toHaveValue('1860.00')
  await dialog.getByLabel('索赔金额').fill('999.5')
  await button('保存').click()
  await button('确认', row('¥999.50')).click()
  await confirm()
  await told('已生成红字应付单')
  await choose(page.getByLabel('状态', { exact: true }), '已确认')
  await button('取消', row('¥999.50')).click()
  await confirm()
  await expect(row('¥999.50')).toHaveCount(0)
})
