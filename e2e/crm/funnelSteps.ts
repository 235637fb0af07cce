/*
 * Walks a new lead through the pages until it is a won opportunity, for tests that need one to
 * start from. The lead is followed up and converted, which creates a customer and an opportunity;
 * the opportunity is then priced and moved to won. Rows are found by the company name along the
 * way, so that name must match one row in each list.
 */
import type { Page } from '@playwright/test'
import { expect } from '../fixtures.ts'
import { button, choose, dialog, field, finish, press } from '../steps.ts'

export const COMPANY = '嘉兴南湖酒店管理有限公司'

/** Ends on the detail of a won opportunity over 20 THB-200 at 200.00, for the new customer C0900. */
export async function winFromCampaign(page: Page, campaign = '智能温控器线上推广'): Promise<void> {
  await page.goto('/crm/lead')
  await button(page, '新增线索').click()
  await field(dialog(page), '公司名称').fill(COMPANY)
  await field(dialog(page), '联系人').fill('沈澜')
  await choose(page, '市场活动', campaign)
  await finish(page, '保存')

  // A locator is resolved anew at each use, so this one still finds the row after its status has
  // changed.
  const lead = page.getByRole('row', { name: COMPANY })
  await press(lead, '跟进')
  await field(page, '跟进内容').fill('需要 20 间客房的温控器')
  await finish(page, '保存')
  await expect(lead).toContainText('跟进中')

  await press(lead, '转化')
  await field(page, '客户编码').fill('C0900')
  // Only an estimate: once products are entered, the opportunity shows 20 x 200 = 4,000.00
  // instead.
  await page.getByRole('spinbutton', { name: '预计金额' }).fill('3000')
  await button(dialog(page), '确定').click()
  await expect(page.getByText('已生成客户 C0900，并生成了商机。')).toBeVisible()
  await button(page, '查看客户').click()
  await page.getByRole('tab', { name: '跟进记录' }).click()
  await expect(page.getByText('需要 20 间客房的温控器')).toBeVisible()

  await page.goto('/crm/opportunity')
  // The steps below look for table rows, so the list view is chosen first.
  await page.getByText('列表', { exact: true }).click()
  const opportunity = page.getByRole('row', { name: COMPANY })
  await press(opportunity, '编辑')
  await expect(field(page, '商机名称')).toHaveValue(`${COMPANY} 商机`)
  await button(page, '添加产品').click()
  await choose(page, '产品', 'THB-200')
  await page.getByRole('spinbutton', { name: '数量' }).fill('20')
  await page.getByRole('spinbutton', { name: '含税单价' }).fill('200')
  await button(page, '保存').click()
  await expect(opportunity).toContainText('¥4,000.00')

  await press(opportunity, '详情')
  await button(page, '推进阶段').click()
  await dialog(page).getByText('赢单', { exact: true }).click()
  await finish(page, '确定')
  await expect(button(page, '生成销售订单')).toBeVisible()
}
