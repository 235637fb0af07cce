/*
 * Reads manuals at phone size, switches to another role's manual, and checks that its first page
 * shows drawn content even when the browser reports no PDF viewer.
 */
import { expect, test } from './fixtures'

test.use({ viewport: { width: 390, height: 844 }, isMobile: true, hasTouch: true })

test('reads another role’s manual on a phone whose browser shows no PDF files', async ({ page, demo }) => {
  // Init scripts run before the page's own code, so the app sees this value from its first check.
  await page.addInitScript(() => Object.defineProperty(navigator, 'pdfViewerEnabled', { value: false }))
  await demo.signIn(page, 'warehouse')
  await page.goto('/manuals')
  const firstPage = page.getByRole('img', { name: '第 1 页' })
  await expect(page.getByRole('heading', { name: '仓库管理员操作手册' })).toBeVisible()
  await expect(firstPage).toBeInViewport()

  await page.getByRole('combobox', { name: '全部岗位手册' }).click()
  await page.getByText('会计', { exact: true }).click()
  await expect(page.getByRole('heading', { name: '会计操作手册' })).toBeVisible()
  await expect(firstPage).toBeInViewport()
  // A blank canvas holds one or two distinct byte values, while smoothed text gives many grey
  // levels.
  const hasText = (canvas: HTMLCanvasElement) =>
    new Set(canvas.getContext('2d')!.getImageData(0, 0, canvas.width, canvas.height).data).size > 20
  await expect.poll(() => firstPage.evaluate(hasText)).toBe(true)
})
