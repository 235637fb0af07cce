// Covers: hr, scm
import { expect, test } from './fixtures'
import { button, dialog, finish, input, row, top } from './steps'

test('Enter agrees to a question, and the keyboard goes on where a button has gone', async ({
  page,
  demo,
}) => {
  await demo.signIn(page, 'admin')
  await page.goto('/scm/sales?status=DRAFT')
  await page.locator('.ant-table-row').getByRole('link').first().click()
  await button(top(page), '审核订单').focus()
  await page.keyboard.press('Enter')
  // The dialog puts the focus on its agreeing button, so a second Enter is enough.
  await expect(button(dialog(page), '确定')).toBeFocused()
  await page.keyboard.press('Enter')
  await expect(button(top(page), '销售出库')).toBeVisible()
  // The pressed button is gone. Exactly one element in here must hold the focus, or the next key
  // would go nowhere.
  await expect(top(page).locator(':focus')).toHaveCount(1)

  await page.goto('/hr/position')
  await button(page, '新增职位').click()
  await input(page, '职位编码').fill('A0')
  await input(page, '职位名称').fill('速记员')
  await finish(page)
  await button(row(page, '速记员'), '删除').focus()
  await page.keyboard.press('Enter')
  // What can't be undone takes more than one key.
  await expect(button(dialog(page), '取消')).toBeFocused()
  // Moves from '取消' to the button that deletes.
  await page.keyboard.press('Tab')
  await page.keyboard.press('Enter')
  await expect(row(page, '速记员')).toHaveCount(0)
  await expect(page.getByRole('main').locator(':focus')).toHaveCount(1)
  // The focus must have stayed close to the deleted row, so that one Tab leads into the table
  // again.
  await page.keyboard.press('Tab')
  await expect(page.locator('.ant-table-wrapper :focus')).toHaveCount(1)
})
