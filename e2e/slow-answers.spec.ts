// A slow server: what belongs to a form comes and goes with it.
import type { Page } from '@playwright/test'
import { orders } from '../demo-server/modules/scm/orderBook.ts'
import { expect, test } from './fixtures.ts'
import { button, number, press, row, told, top } from './steps.ts'

/**
 * Without `times` each matching request is held back for `ms`; with 1 just the first is, and later
 * ones go straight on.
 */
const slow = (page: Page, address: RegExp, ms: number, times?: number) =>
  page.route(
    address,
    async (route) => {
      await new Promise((resolve) => setTimeout(resolve, ms))
      await route.continue()
    },
    { times },
  )

test('what is typed after Ctrl and Enter changes nothing of what is stored', async ({ page, demo }) => {
  const purchase = demo.server.db(orders.purchase)
  const { id, orderNo } = purchase.rows.find(({ status }) => status === 'DRAFT')!
  await demo.signIn(page, 'admin')
  await page.goto('/scm/purchase?status=DRAFT')
  await press(row(page, orderNo), '编辑')
  await expect(number(page, '数量')).not.toHaveValue('')
  // Set once the form has its values, so the delay falls on the saving and leaves 1200 ms in which
  // 250 is typed.
  await slow(page, /\/scm\/purchase\/order\/\d+$/, 1200)
  await number(page, '数量').fill('15')
  await page.keyboard.press('Control+Enter')
  await page.keyboard.type('250')
  await told(page, '保存成功')
  const { qty, unitRatio } = purchase.get(id).items.at(-1)!
  // The store holds the quantity times the ratio: at a ratio of 12, 15 is kept as 180. A ratio
  // that is missing or 0 counts as 1.
  expect(qty / (unitRatio || 1)).toBe(15)
})

test('a receipt that comes late leaves the one that is being filled in alone', async ({ page, demo }) => {
  await demo.signIn(page, 'admin')
  await page.goto('/scm/purchase')
  const open = page.getByRole('row').filter({ has: button(page, '入库') })
  // Just the first receipt's order is late; the second one loads at once, while that answer is
  // still under way.
  await slow(page, /\/scm\/purchase\/order\/\d+$/, 4000, 1)
  await press(open.nth(0), '入库')
  await button(top(page), '取消').click()
  await press(open.nth(1), '入库')
  const remark = top(page).getByRole('textbox', { name: '备注' }).first()
  await remark.fill('第二张')
  // Outlasts the 4000 ms, so that the late answer has had its chance to overwrite the remark.
  await page.waitForTimeout(4500)
  await expect(remark).toHaveValue('第二张')
})
