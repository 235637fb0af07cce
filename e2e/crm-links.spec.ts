/*
 * Runs CRM pages in a browser against a demo server whose tables the test code can reach directly.
 * Most of the tests first prepare records with the server's own functions or by writing to its
 * rows, then sign in as the sales user, work through the pages and compare the screen with the
 * rows. A row fetched once is often kept and read again after a later save, so those checks rely
 * on the server updating row objects in place.
 */
import { actor } from '../demo-server/access.ts'
import { day } from '../demo-server/clock.ts'
import { salesContracts } from '../demo-server/modules/crm/contractBook.ts'
import { changeStage, openOpportunity } from '../demo-server/modules/crm/opportunityBook.ts'
import { opportunities } from '../demo-server/modules/crm/tables.ts'
import { tickets } from '../demo-server/modules/crm/ticketBook.ts'
import { projects } from '../demo-server/modules/pm/projectBook.ts'
import { approveOrder, isApproved, placeOrder } from '../demo-server/modules/scm/orderBook.ts'
import { customers } from '../demo-server/modules/scm/partners.ts'
import { materialByCode } from '../demo-server/modules/scm/pricing.ts'
import { approveFully } from '../demo-server/modules/workflow/start.ts'
import { expect, test } from './fixtures.ts'
import {
  button,
  choose,
  dialog,
  enterDate,
  exported,
  field,
  finish,
  number,
  pick,
  press,
  row,
  top,
} from './steps.ts'

test('a won opportunity gets a file, a project and a contract in dollars', async ({ page, demo }) => {
  const { db } = demo.server
  const by = actor(db, 'sales')
  const opportunity = openOpportunity(by, { name: '海外展厅', customerId: 2, amount: 7000 })
  changeStage(by, opportunity, 'WON')
  // Both the project and the contract made from this opportunity must carry these two ids, so the
  // object is spread into both expectations.
  const origin = { opportunityId: opportunity.id, customerId: 2 }
  await demo.signIn(page, 'sales')

  await page.goto(`/crm/opportunity?id=${opportunity.id}`)
  await page.getByRole('tab', { name: '附件' }).click()
  // The file is handed straight to the input below, without a click on this button, so the
  // button's readiness has to be awaited here.
  await expect(page.getByRole('button', { name: '上传' })).toBeEnabled()
  await top(page)
    .locator('input[type=file]')
    .setInputFiles({ name: '需求.txt', mimeType: 'text/plain', buffer: Buffer.from('20 间') })
  await expect(button(page, '下载 需求.txt')).toBeVisible()

  await button(page, '创建项目').click()
  await expect(field(page, '项目名称')).toHaveValue('海外展厅')
  await expect(dialog(page)).toContainText(db(customers).get(2).name)
  await field(page, '项目编码').fill('P-900')
  await enterDate(page, '计划开始', day())
  await enterDate(page, '计划完成', day(30))
  await finish(page, '保存')
  // The last row is taken as the project just saved. No step typed the 7000 into the project form;
  // it has to come over from the opportunity.
  expect(db(projects).rows.at(-1)).toMatchObject({ ...origin, contractAmount: 7000 })

  await page.goto(`/crm/opportunity?id=${opportunity.id}`)
  await page.getByRole('tab', { name: '合同' }).click()
  await page.getByRole('button', { name: /新.合同/ }).click()
  await expect(field(page, '合同名称')).toHaveValue('海外展厅')
  await pick(page, '币种', 'USD')
  // Changing the currency asks whether to convert the figures or keep them. This takes the
  // conversion; the later change back to CNY keeps them.
  await button(page, '换算').click()
  await enterDate(page, '结束日期', day(90))
  await button(page, '添加物料').click()
  await choose(page, '物料', 'THB-200')
  await number(page, '数量').fill('10')
  await number(page, '含税单价').fill('100')
  await button(page, '添加一期').click()
  await expect(page.getByText('合计 USD 1,000.00')).toBeVisible()
  // No exchange rate has been entered yet, so this save must be refused with an error that names
  // the rate.
  await button(page, '保存').click()
  await expect(page.locator('.ant-form-item-explain-error')).toContainText('汇率')
  await number(page, '汇率').fill('7.1')
  await button(page, '保存').click()
  await expect(row(page, '海外展厅')).toContainText('USD 1,000.00')
  const contract = db(salesContracts).rows.at(-1)!
  expect(contract).toMatchObject({ ...origin, exchangeRate: 7.1 })
  expect((await exported(page)).rows[1]).toContain('USD 1,000.00')

  await press(row(page, '海外展厅'), '编辑')
  await expect(number(page, '汇率')).toHaveValue(/^7\.1/)
  await pick(page, '币种', 'CNY')
  // The digits stay as they are: USD 1,000.00 becomes CNY 1,000.00, and the rate goes from 7.1 to
  // 1.
  await button(page, '保留数字').click()
  await button(page, '保存').click()
  await expect(row(page, '海外展厅')).toContainText('CNY 1,000.00')
  expect(contract.exchangeRate).toBe(1)
})

test('a contract made of an order keeps its amount, and frees the order when deleted', async ({
  page,
  demo,
}) => {
  const { db } = demo.server
  const by = actor(db, 'sales')
  const items = [{ materialId: materialByCode(db, 'THA-100').id, qty: 7 }]
  const order = placeOrder(by, 'sales', { partnerId: 2, items, wholeDiscount: 10 })
  approveOrder(by, 'sales', order)
  // approveOrder can leave the order short of approval; approveFully then carries it through, so
  // the contract is made from an approved order.
  if (!isApproved(order)) approveFully(db, order)
  await demo.signIn(page, 'sales')

  await page.goto(`/scm/sales?id=${order.id}`)
  await button(page, '生成销售合同').click()
  await finish(page, '确定')
  await expect(page).toHaveURL(/sales-contract$/)
  await button(top(page), '编辑').click()
  await expect(number(page, '整单优惠')).toBeDisabled()
  await field(page, '合同名称').fill('补签合同')
  await button(page, '保存').click()
  await expect(top(page).getByRole('heading', { name: '补签合同' })).toBeVisible()
  expect(db(salesContracts).rows.at(-1)).toMatchObject({ orderId: order.id, amount: order.totalAmount })

  await button(top(page), '返回').click()
  await press(row(page, '补签合同'), '删除')
  await finish(page, '删除')
  await expect(row(page, '补签合同')).toBeHidden()
  expect(order.salesContractId).toBeNull()
})

test('tickets and campaigns are exported and deleted, and a note joins the history', async ({
  page,
  demo,
}) => {
  const [contract] = demo.server.db(salesContracts).rows
  const [opportunity] = demo.server.db(opportunities).rows
  // Gives two fields of the first contract a value, because the export check below wants every
  // column filled in at least one line.
  Object.assign(contract!, { remark: '按季度对账', opportunityId: opportunity!.id })
  const all = demo.server.db(tickets).rows
  const [waiting, begun] = ['OPEN', 'PROCESSING'].map((wanted) =>
    all.findLast(({ status }) => status === wanted)!,
  )
  await demo.signIn(page, 'sales')

  // The contract entry has no name, so it is exported but nothing is deleted there. Tickets come
  // last because the steps after the loop go on from that page.
  for (const [address, name] of [
    ['/crm/contract'],
    ['/crm/campaign', '老客户换新季'],
    ['/crm/ticket', waiting!.ticketNo],
  ]) {
    await page.goto(address!)
    await expect(page.getByRole('row').nth(2)).toBeVisible()
    const [titles, ...lines] = (await exported(page)).rows
    // Collects the titles of columns that are null in every exported line; none may remain.
    expect(titles!.filter((_, column) => !lines.some((line) => line[column] !== null))).toEqual([])
    if (!name) continue
    await press(row(page, name), '删除')
    await finish(page, '删除')
    await expect(row(page, name)).toBeHidden()
  }

  await press(row(page, begun!.ticketNo), '处理')
  await button(top(page), '处理记录').click()
  await button(dialog(page), '确定').click()
  await expect(page.getByText('请填写处理记录')).toBeVisible()
  await field(page, '处理记录').fill('备件已寄出')
  // A double click must still add a single note, which the count of 1 below confirms.
  await button(dialog(page), '确定').dblclick()
  await expect(page.getByRole('dialog')).toHaveCount(0)
  await expect(top(page).getByText('备件已寄出')).toHaveCount(1)
})

test('a colleague is asked about a lead from its row', async ({ page, demo }) => {
  await demo.signIn(page, 'sales')
  await page.goto('/crm/lead?chatKeyword=绍兴')
  await press(row(page, '绍兴越州'), '联系同事')
  await expect(dialog(page)).toContainText('绍兴越州')
})
