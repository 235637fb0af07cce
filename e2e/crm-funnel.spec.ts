/*
 * Plays the sales side of the CRM, from a campaign's lead to a won opportunity and its order,
 * together with customers, contacts, follow-ups and rights. Pages are operated in the browser, and
 * results are checked both there and in the demo server's tables, which the tests also change to
 * stage a rival claim or a missing right. Steps within a test depend on each other, since records
 * made early are edited, handed on or deleted later.
 */
import type { Page } from '@playwright/test'
import { menus } from '../demo-server/access.ts'
import { day } from '../demo-server/clock.ts'
import { followups, opportunities } from '../demo-server/modules/crm/tables.ts'
import { orders } from '../demo-server/modules/scm/orderBook.ts'
import { customers } from '../demo-server/modules/scm/partners.ts'
import { winFromCampaign } from './crm/funnelSteps.ts'
import { expect, test } from './fixtures.ts'
import { button, choose, dialog, field, finish, press, row } from './steps.ts'

/** As a link in the chat does it, without loading the page anew. */
const followLink = (page: Page, address: string) =>
  page.evaluate((to) => {
    history.pushState(null, '', to)
    // `pushState` changes the address without firing an event, so a router that listens for
    // `popstate` would not notice the new one.
    dispatchEvent(new PopStateEvent('popstate'))
  }, address)

test('a lead from a campaign is converted, won and ordered once', async ({ page, demo }) => {
  await demo.signIn(page, 'sales')
  await winFromCampaign(page)
  await button(page, '生成销售订单').click()
  await choose(page, '发货仓库', '成品')
  await finish(page, '确定')

  // The newest order is the last row, so this must be read after `finish` and before anything else
  // adds an order.
  const order = demo.server.db(orders.sales).rows.at(-1)!
  expect(order).toMatchObject({ source: 'CRM', status: 'DRAFT', totalAmount: 4000 })
  await expect(page.getByRole('alert').getByText(order.orderNo)).toBeVisible()
  // With the order made, the button must be gone, so a second one cannot be made from here.
  await expect(button(page, '生成销售订单')).toBeHidden()

  await page.getByRole('tab', { name: '报价单' }).click()
  await button(page, '新建报价单').click()
  await expect(page.getByText(`#${demo.server.db(opportunities).rows.at(-1)!.id}`)).toBeVisible()
})

test('who claims a customer second is told; customers are made, handed on and given back', async ({
  page,
  demo,
}) => {
  const table = demo.server.db(customers)
  await demo.signIn(page, 'sales')
  await page.goto('/crm/customer?scope=pool')
  for (const name of ['郑州中原', '重庆山城']) await page.getByRole('checkbox', { name }).check()
  // Changes the owner behind the page's back after both boxes were ticked. The page still takes
  // customer 18 for free, so of two claims one succeeds: 18 stays with 5, and 20 goes to 3, the
  // signed-in user.
  table.update(18, { ownerId: 5 })
  await button(page.locator('.table-toolbar'), '领取').click()
  await expect(page.getByText('领取 1 个，1 个已被其他人领取')).toBeVisible()
  expect([table.get(18).ownerId, table.get(20).ownerId]).toEqual([5, 3])

  await page.getByText('我的客户').click()
  await press(row(page, '重庆山城'), '放回公海')
  await expect(page.getByRole('row', { name: '重庆山城' })).toBeHidden()

  await button(page, '新增客户').click()
  await field(page, '客户编码').fill('C0901')
  await field(page, '客户名称').fill('湖州太湖暖通')
  await finish(page, '保存')
  await press(row(page, '湖州太湖'), '编辑')
  // Waits for the form to hold the stored values. Typing earlier could be overwritten when they
  // arrive.
  await expect(field(page, '客户编码')).toHaveValue('C0901')
  await field(page, '网站').fill('taihu.example.com')
  await finish(page, '保存')

  await button(page, '湖州太湖暖通').click()
  await expect(page.getByText('taihu.example.com')).toBeVisible()
  await button(page, '新增联系人').click()
  // The customer has no contact yet, so the first one is offered as the main contact.
  await expect(page.getByRole('checkbox', { name: '设为主要联系人' })).toBeChecked()
  await field(page, '姓名').fill('费远')
  await finish(page, '保存')
  await expect(page.getByRole('definition').getByText('费远')).toBeVisible()
  await button(page.getByRole('tabpanel'), '删除').click()
  await finish(page, '删除')
  await page.getByRole('tab', { name: '跟进记录' }).click()
  await button(page.locator('.sub-page-header'), '写跟进').click()
  await field(page, '跟进内容').fill('初次拜访')
  await finish(page, '保存')
  await expect(page.getByText('共 1 条跟进')).toBeVisible()
  await button(page, '返回').click()

  await press(row(page, '湖州太湖'), '分配 / 转移')
  await choose(page, '将选中的 1 个客户', '陈悦')
  await finish(page, '确定')
  expect(table.rows.at(-1)).toMatchObject({ code: 'C0901', ownerId: 5 })

  await page.goto('/crm/followup')
  await press(page.getByRole('row', { name: '初次拜访' }), '删除')
  await finish(page, '删除')
  expect(demo.server.db(followups).rows.at(-1)!.content).not.toBe('初次拜访')
})

test('a second chat link changes the record that the detail acts on', async ({ page, demo }) => {
  const [first, second] = demo.server.db(opportunities).rows.slice(-2)
  await demo.signIn(page, 'zhouming')
  await page.goto(`/crm/opportunity?chatKind=opportunity&chatId=${first!.id}`)
  await expect(page.getByRole('heading', { name: first!.oppNo })).toBeVisible()
  // Leaves a dialog open for the first record. It must close when the link brings the second, or
  // confirming it could change a record that is no longer shown.
  await button(page, '推进阶段').click()
  await followLink(page, `/crm/opportunity?chatKind=opportunity&chatId=${second!.id}`)
  await expect(page.getByRole('heading', { name: second!.oppNo })).toBeVisible()
  await expect(page.getByRole('dialog')).toHaveCount(0)

  await button(page, '推进阶段').click()
  // `exact` keeps this from also matching longer labels that begin with the same words, such as
  // the one for the reason.
  await dialog(page).getByText('输单', { exact: true }).click()
  // Blanks alone must count as no reason.
  await field(page, '输单原因').fill('  ')
  await button(dialog(page), '确定').click()
  await expect(page.getByText('请填写输单原因')).toBeVisible()
  await field(page, '输单原因').fill('预算取消')
  await finish(page, '确定')
  await expect(page.getByText('输单原因：预算取消')).toBeVisible()
  // Both rows were fetched at the start, so this relies on the server changing those same objects
  // in place. Only the second may have moved.
  expect([first!.stage, second!.stage]).toEqual(['INITIAL', 'LOST'])

  await page.goto('/crm/customer?chatKind=crmCustomer&chatId=1')
  await expect(page.getByRole('tabpanel')).toContainText('钱莹')
  // The first customer's contact is already on screen. With the second customer's contacts
  // failing, a retry must appear and the old name must not stay.
  await page.route('**/api/crm/contact?*', (route) => route.abort())
  await followLink(page, '/crm/customer?chatKind=crmCustomer&chatId=2')
  await expect(page.getByRole('heading', { name: '南京安居' })).toBeVisible()
  await expect(button(page.getByRole('tabpanel'), '重试')).toBeVisible()
  await expect(page.getByRole('tabpanel')).not.toContainText('钱莹')
})

test('a tab without its right is absent and asks for nothing', async ({ page, demo }) => {
  const { db } = demo.server
  // Switched off before the sign-in, so the client never receives these rights. A menu without
  // `perms` is compared as an empty text and left alone.
  for (const menu of db(menus).rows)
    if (/^(scm:quotation|crm:contract):/.test(menu.perms ?? '')) menu.status = 0
  const asked: string[] = []
  page.on('request', (request) => asked.push(new URL(request.url()).pathname))
  await demo.signIn(page, 'sales')
  await page.goto('/crm/opportunity?id=1')
  // An array demands exactly these tabs in this order, so an extra one fails the test too.
  await expect(page.locator('.sub-page').getByRole('tab')).toHaveText(['产品明细', '跟进记录', '附件'])
  await page.getByRole('tab', { name: '跟进记录' }).click()
  // Waits until the follow-ups have loaded, so that the list of requests is not judged too early.
  await expect(page.getByText(/共 \d+ 条跟进/)).toBeVisible()
  expect(asked.filter((path) => /^\/api\/(scm\/quotation|crm\/contract)/.test(path))).toEqual([])
})

test('an opportunity is entered and deleted, and a lead given up', async ({ page, demo }) => {
  await demo.signIn(page, 'sales')
  await page.goto('/crm/opportunity')
  await button(page, '新增商机').click()
  await field(page, '商机名称').fill('二期扩建')
  await choose(page, '客户', 'C0001')
  await choose(page, '联系人', '钱莹')
  // The customer is changed after a contact was picked. The saved card must name the second
  // customer, and its 50% was never typed but comes along with the stage.
  await choose(page, '客户', 'C0002')
  await page.getByRole('combobox', { name: '销售阶段' }).click()
  await page.locator('.ant-select-item-option:visible', { hasText: '方案报价' }).click()
  await button(page, '保存').click()
  await expect(page.getByRole('button', { name: /二期扩建.*南京安居.*50%/ })).toBeVisible()
  await page.getByText('列表', { exact: true }).click()
  await press(page.getByRole('row', { name: '二期扩建' }), '删除')
  await finish(page, '删除')
  await expect(page.getByRole('row', { name: '二期扩建' })).toBeHidden()

  await page.goto('/crm/lead?chatKeyword=绍兴')
  await press(page.getByRole('row', { name: '绍兴越州' }), '跟进')
  await field(page, '跟进内容').fill('电话未接通')
  // Takes over the time of this follow-up itself: an equal time is not later and must be refused.
  await field(page, '下次跟进时间').fill(await page.getByLabel('跟进时间', { exact: true }).inputValue())
  await page.keyboard.press('Enter')
  await expect(page.getByText('下次跟进时间必须晚于本次跟进时间')).toBeVisible()
  await field(page, '下次跟进时间').fill(`${day(1)} 10:00:00`)
  await page.keyboard.press('Enter')
  await finish(page, '保存')
  await press(row(page, '绍兴越州'), '编辑')
  await expect(field(page, '联系人')).toHaveValue('鲁敏')
  await field(page, '联系人').fill('鲁明')
  await finish(page, '保存')
  // Finds the row by the corrected name, which works only if the edit was saved.
  await press(row(page, '鲁明'), '标记无效')
  await field(page, '原因').fill('没有需求')
  await finish(page, '确定')
  // Asks for the reason in the row as well, so the deletion waits until the lead is shown as given
  // up.
  await press(page.getByRole('row', { name: /绍兴越州.*没有需求/ }), '删除')
  await finish(page, '删除')
  await expect(page.getByRole('row', { name: '绍兴越州' })).toBeHidden()
})
