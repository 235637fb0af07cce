/*
 * Checks that repeated clicks, history moves and a sign-in in another tab neither repeat a change
 * nor send one for the wrong account. The tests record each request other than GET to the
 * warehouse API and compare the list of methods with what one careful user would have caused.
 * Recording starts before sign-in, so a stray request at any point lengthens the list and fails
 * the comparison.
 */
import type { Locator, Page } from '@playwright/test'
import { expect, test } from './fixtures'
import { press } from './steps'

/** The requests that change a warehouse, as they are sent. */
function changesSent(page: Page): string[] {
  const methods: string[] = []
  page.on('request', (request) => {
    if (request.method() !== 'GET' && request.url().includes('/api/wms/')) methods.push(request.method())
  })
  // The caller gets the live array, which goes on filling while the test runs.
  return methods
}

/** Whatever has moved or opened after the first click, the later ones reach the same button. */
const clickImpatiently = (button: Locator) =>
  button.evaluate(async (element: HTMLElement) => {
    // Four clicks result, at about 0, 0, 100 and 250 ms, the last one after the loop. They are
    // made inside the page on an element found once.
    for (const pause of [0, 100, 150]) {
      element.click()
      await new Promise((resolve) => setTimeout(resolve, pause))
    }
    element.click()
  })

async function fillNewWarehouse(page: Page) {
  await page.getByRole('button', { name: '新增仓库' }).click()
  await page.getByRole('dialog').getByLabel('编码').fill('WH-ONCE')
  await page.getByRole('dialog').getByLabel('名称').fill('周转仓')
}

// With motion allowed, a closing dialog can still be on the page when the later clicks arrive.
test.use({ contextOptions: { reducedMotion: 'no-preference' } })

test('impatient clicks save, disable and delete once, and Back takes a question away', async ({
  page,
  demo,
}) => {
  const sent = changesSent(page)
  const row = page.getByRole('row').filter({ hasText: 'WH-ONCE' })
  const question = page.locator('.ant-modal-confirm')
  await demo.signIn(page, 'admin')
  await page.goto('/wms/warehouse')
  await fillNewWarehouse(page)
  await clickImpatiently(page.getByRole('button', { name: '保 存' }))

  await clickImpatiently(row.getByRole('switch'))
  await clickImpatiently(question.getByRole('button', { name: '确 定' }))
  await expect(question).toHaveCount(0)

  // Going to the locations and back leaves a forward entry in the history, which goForward needs
  // below to leave the page while the question is open.
  await press(row, '库位')
  await page.waitForURL('**/wms/location?*')
  await page.goBack()
  await press(row, '删除')
  await expect(question).toBeVisible()
  await page.goForward()
  await expect(question).toHaveCount(0)
  await page.goBack()

  await clickImpatiently(row.getByRole('button', { name: '删除' }))
  await clickImpatiently(question.getByRole('button', { name: '删 除' }))
  await expect(row).toHaveCount(0)
  // Each action got four clicks, and its confirmation four more, yet one request each is allowed.
  expect(sent).toEqual(['POST', 'PUT', 'DELETE'])
})

// If the same user signs in again, the save goes through and the form closes. If another user
// does, nothing is sent and the form stays open with its input.
for (const [username, outcome, requests, openForms] of [
  ['admin', '保存成功', ['POST'], 0],
  ['buyer', '此浏览器已登录其他账号', [], 1],
] as const) {
  test(`admin saves a form after ${username} has signed in in another tab`, async ({
    page,
    context,
    demo,
  }) => {
    const sent = changesSent(page)
    await demo.signIn(page, 'admin')
    await page.goto('/wms/warehouse')
    await fillNewWarehouse(page)
    // Pages of one context share cookies and storage, so this sign-in also concerns the first tab.
    const otherTab = await context.newPage()
    await demo.signIn(otherTab, username)
    await otherTab.goto('/dashboard')
    await page.getByRole('button', { name: '保 存' }).click()
    await expect(page.getByText(outcome)).toBeVisible()
    expect(sent).toEqual(requests)
    // Without input, the page would now be led to the home page.
    await page.waitForTimeout(2500)
    await expect(page).toHaveURL(/warehouse$/)
    await expect(page.getByRole('dialog')).toHaveCount(openForms)
  })
}
