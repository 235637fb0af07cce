import type { Page } from '@playwright/test'
import { warehouses } from '../demo-server/modules/wms/places.ts'
import { expect, test } from './fixtures'

const field = (page: Page, name: string) => page.getByRole('dialog').getByLabel(name, { exact: true })
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name })
const row = (page: Page, text: string) => page.getByRole('row').filter({ hasText: text })

test('sets up a consignment warehouse with its first location', async ({ page, demo }) => {
  await demo.signIn(page, 'warehouse')
  await page.goto('/wms/warehouse')
  await button(page, '新增仓库').click()
  await field(page, '仓库编码').fill('WH02')
  await field(page, '仓库名称').fill('南京安居寄售仓')
  await field(page, '仓库类型').click()
  await page.getByTitle('寄售发出仓').click()
  await button(page, '保 存').click()
  await expect(page.getByText('请选择寄售仓的往来单位')).toBeVisible()

  await field(page, '寄售客户').fill('安居')
  await page.getByTitle(/南京安居智能家居有限公司/).click()
  await button(page, '保 存').click()
  await expect(page.getByText('编码已存在')).toBeVisible()
  await expect(field(page, '仓库名称')).toHaveValue('南京安居寄售仓')

  await field(page, '仓库编码').fill('WH07')
  await page.keyboard.press('Control+Enter')
  await expect(row(page, 'WH07')).toContainText('C0002 南京安居智能家居有限公司')

  await row(page, 'WH07').getByRole('button', { name: '库位' }).click()
  await expect(page.getByRole('img', { name: '暂无数据' })).toBeVisible()
  await button(page, '新增库位').click()
  await expect(page.getByRole('dialog').getByText('南京安居寄售仓（WH07）')).toBeVisible()
  await field(page, '库位编码').fill('A-01')
  await button(page, '保 存').click()
  await expect(row(page, 'A-01')).toContainText('存储位')
  await button(page, '重 置').click()
  await expect(row(page, '苏州原料仓').first()).toBeVisible()
})

test('keeps a warehouse that still holds stock', async ({ page, demo }) => {
  await demo.signIn(page, 'warehouse')
  await page.goto('/wms/warehouse')
  await row(page, 'WH01').getByRole('button', { name: '删除' }).click()
  await page
    .getByRole('dialog')
    .getByRole('button', { name: /删\s?除/ })
    .click()
  await expect(page.getByText('仓库「苏州原料仓」还有库存，不能删除')).toBeVisible()
  await expect(row(page, 'WH01')).toBeVisible()
  expect(demo.server.db(warehouses).find(1)).toBeDefined()
})

test('chooses a warehouse by scanner and by keyboard alone', async ({ page, demo }) => {
  await demo.signIn(page, 'warehouse')
  await page.goto('/wms/location')
  const picker = page.getByRole('combobox', { name: '仓库' })
  await picker.focus()
  await page.keyboard.type('WH04')
  await page.keyboard.press('Enter')
  await expect(row(page, '待退货')).toBeVisible()
  await expect(page.getByText('共 2 条')).toBeVisible()

  await picker.focus()
  await page.keyboard.type('线边')
  await page.keyboard.press('Enter')
  await expect(row(page, '装配线 1 排 1 层')).toBeVisible()
})
