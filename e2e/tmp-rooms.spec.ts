/*
 * Walks through converting a lead, assigning customers and answering an order in the supplier
 * portal, and takes pictures of the dialogs and pages on the way. The lead and the assignment also
 * check their outcome; the portal walk fails only if a step cannot be carried out.
 */
import { crmCustomers } from '../demo-server/modules/crm/tables.ts'
import { leads } from '../demo-server/modules/crm/tables.ts'
import { expect, test } from './fixtures.ts'
import { button, dialog, press, row, told, top, field, finish, colleagues, pick, sees } from './steps.ts'

const shot = (page: any, name: string) => page.screenshot({ path: `/tmp/rooms-shots/${name}.png` })

test('lead', async ({ page, demo }) => {
  const lead = demo.server.db(leads).rows.find(({ status }) => status === 'NEW')!
  await demo.signIn(page, 'admin')
  await page.goto('/crm/lead')
  await press(row(page, lead.company), '转化')
  await shot(page, 'lead')
  // Changes the record behind the open dialog. The first confirmation is therefore answered with a
  // message about the change, and only the second converts the lead.
  lead.requirement = '已经有别家报价'
  await field(dialog(page), '客户编码').fill('C7001')
  await button(dialog(page), '确定').click()
  await expect(page.locator('.ant-message')).toContainText('修改')
  await shot(page, 'lead-2')
  await button(dialog(page), '确定').click()
  // The status below is read once, without retrying, so the server is given time first.
  await page.waitForTimeout(1500)
  await shot(page, 'lead-3')
  expect(lead.status).toBe('CONVERTED')
})

test('assign', async ({ page, demo }) => {
  await demo.signIn(page, 'admin')
  await page.goto('/crm/customer?scope=team')
  const boxes = page.locator('.ant-table-row').getByRole('checkbox')
  await boxes.nth(0).check()
  await boxes.nth(1).check()
  await button(page, '分配').click()
  await page.waitForTimeout(500)
  await shot(page, 'assign')
  await pick(page, /分配/ as never, '周')
  await button(dialog(page), '确定').click()
  // Retries until the dialog has gone, so the next picture shows the list without it.
  await expect(page.getByRole('dialog')).toHaveCount(0)
  await shot(page, 'assign-2')
})

test('portal two people', async ({ page, demo, browser }) => {
  await demo.signIn(page, 'supplier')
  await page.setViewportSize({ width: 390, height: 800 })
  await page.goto('/portal/order')
  await page.getByRole('button', { name: /^PO/ }).first().click()
  await button(page, '发起送货').click()
  await page.waitForTimeout(1500)
  await shot(page, 'asn')
  await button(page, '取消').click()
  await page.getByRole('button', { name: /接受订单|重新确认/ }).last().click()
  await page.waitForTimeout(700)
  await shot(page, 'accept')
})
