/*
 * Checks that the public pages take version, size and link from the release data, and that they
 * fall back to built-in texts and a fixed file when the data can't be used. The release request is
 * answered by the tests themselves, so the route has to be in place before the page is opened.
 */
import { expect, test } from './fixtures'

/**
 * The 25,000,000 bytes appear as 25.0 MB on one page, which counts in millions, and as 23.8 MB on
 * the other, which divides by 1,048,576.
 */
const release = { versionName: '3.0.1', publishedDate: '2026-11-20', bytes: 25_000_000, sha256: 'abc' }
/**
 * A link is accepted for an APK under /downloads/ on the same site; another host, folder or file
 * type is refused.
 */
const cases = [
  { downloadUrl: '/downloads/tavora-3.0.1.apk', linked: true },
  { downloadUrl: 'https://elsewhere.example/downloads/x.apk', linked: false },
  { downloadUrl: '/files/x.apk', linked: false },
  { downloadUrl: '/downloads/x.exe', linked: false },
]

for (const { downloadUrl, linked } of cases) {
  test(`the public pages ${linked ? 'link' : 'never link'} ${downloadUrl}`, async ({ page }) => {
    await page.route('**/downloads/release.json', (route) =>
      route.fulfill({ json: { ...release, downloadUrl } }),
    )
    const apk = linked ? /\/downloads\/tavora-3\.0\.1\.apk$/ : /\/downloads\/tavora-release\.apk$/

    await page.goto('/website/')
    await expect(page.locator('#androidVersion')).toHaveText(
      linked ? '版本 v3.0.1 · 约 25.0 MB' : '版本 v2.5.56 · Android 7.0 及以上',
    )
    await expect(page.getByRole('link', { name: '下载 APK' })).toHaveAttribute('href', apk)

    await page.goto('/downloads')
    await expect(page.locator('#size')).toHaveText('23.8 MB · Android 7.0 及以上版本')
    await expect(page.locator('#version')).toHaveText('版本 3.0.1 · 2026-11-20')
    await expect(page.getByRole('link', { name: '下载 Android 正式包' })).toHaveAttribute('href', apk)
  })
}

test('the public pages keep their texts without release data', async ({ page }) => {
  const errors: string[] = []
  page.on('pageerror', (error) => errors.push(String(error)))
  // A page in place of JSON: parsing fails, which may not surface as an uncaught error.
  await page.route('**/downloads/release.json', (route) => route.fulfill({ body: '<html>' }))
  await page.goto('/downloads/')
  await expect(page.locator('#version')).toHaveText('正式版本')
  await page.goto('/website/')
  await page.getByRole('tab', { name: '库存与仓库' }).click()
  await expect(page.getByRole('tabpanel')).toContainText('扫描订单核对数量')
  expect(errors).toEqual([])
})
