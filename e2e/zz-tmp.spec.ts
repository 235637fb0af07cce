/*
 * Changes a timesheet row in the demo server's store after the page has loaded it, then approves
 * it on the page, and expects the conflict message and a row that isn't APPROVED.
 */
import { timesheets } from '../demo-server/modules/pm/projectBook.ts'
import { expect, test } from './fixtures.ts'
import { button, sees } from './steps.ts'
test('hours', async ({ page, demo }) => {
  await demo.signIn(page, 'admin')
  await page.goto('/pm/timesheet')
  await page.getByRole('main').getByRole('tab').last().click()
  await page.waitForTimeout(2000)
  const box = page.locator('tbody tr .ant-checkbox-input:enabled')
  console.log('ROWS', await box.count(), await page.locator('main').innerText())
  await box.first().check()
  const key = Number(await page.locator('tbody tr:has(.ant-checkbox-checked)').first().getAttribute('data-row-key'))
  // The page still shows the row as it was before; an update made before the list loads would
  // leave nothing to conflict with.
  demo.server.db(timesheets).update(key, { hours: 16 })
  await button(page, /通过/).first().click()
  await sees(page, '同事刚刚修改过')
  await page.screenshot({ path: '/tmp/kitact/hours.png' })
  expect(demo.server.db(timesheets).get(key).status).not.toBe('APPROVED')
})
