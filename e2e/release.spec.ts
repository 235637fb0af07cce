/*
 * Checks what an open window does when the server no longer has the files it was built with.
 * `loseFiles` plays such a server through page routes, and `goToProfile` makes the app ask for a
 * lost file without loading the page. Before each test the warehouse page is opened, so that the
 * profile still has to be fetched. The tests then look for a fresh load, or for a message while a
 * form or an export holds it back.
 */
import type { Page } from '@playwright/test'
import { expect, test } from './fixtures'
import { button } from './steps'

const NEXT_RELEASE = '<script type="module" src="/assets/next-release.js"></script>'

/**
 * The profile's files are gone, until the page has been loaded anew. Any other that the open page still fetches would load it
 * anew by itself.
 */
async function loseFiles(page: Page, { newRelease }: { newRelease: boolean }) {
  // Turns false at the first navigation and stays so. That is tested before the paths, so the new
  // load already gets the real files.
  let isOld = true
  await page.route('**/*', async (route, request) => {
    const { pathname } = new URL(request.url())
    if (request.isNavigationRequest()) isOld = false
    if (isOld && pathname.startsWith('/assets/profile-')) return route.fulfill({ status: 404 })
    if (isOld && newRelease && pathname === '/login') {
      // Names a different entry script. Without this answer the same 404 is reported as content
      // that failed to load, not as a new release.
      return route.fulfill({ body: NEXT_RELEASE })
    }
    return route.fallback()
  })
}

/** As the browser's Forward button does it, which an open drawer doesn't cover. */
const goToProfile = (page: Page) =>
  page.evaluate(() => {
    history.pushState(null, '', '/profile')
    // `pushState` fires no `popstate` itself, so the app would not notice the new address.
    dispatchEvent(new PopStateEvent('popstate'))
  })

test.beforeEach(async ({ page, demo }) => {
  await demo.signIn(page, 'admin')
  await page.goto('/wms/warehouse')
  await expect(page.getByRole('row', { name: /WH01/ })).toBeVisible()
})

test('a page that a new release has replaced opens in that release', async ({ page }) => {
  await loseFiles(page, { newRelease: true })
  await Promise.all([page.waitForEvent('load'), goToProfile(page)])
  await expect(page).toHaveTitle(/个人中心/)
})

test('a new release waits for an unsaved form', async ({ page }) => {
  await page.getByRole('button', { name: '新增' }).click()
  const name = page.getByRole('dialog').getByLabel('名称')
  await name.fill('还没保存的仓库')
  await loseFiles(page, { newRelease: true })
  await goToProfile(page)
  await expect(page.getByText('系统已发布新版本')).toBeVisible()
  await expect(name).toHaveValue('还没保存的仓库')
})

test('a file that could not be fetched comes with the page anew, once nothing is unsaved', async ({
  page,
}) => {
  await page.getByRole('button', { name: '新增' }).click()
  const name = page.getByRole('dialog').getByLabel('名称')
  await name.fill('还没保存的仓库')
  await loseFiles(page, { newRelease: false })
  await goToProfile(page)
  await expect(page.getByText('部分内容未能加载')).toBeVisible()
  await expect(name).toHaveValue('还没保存的仓库')
  // With the field empty again nothing is unsaved, so the second attempt may load the page.
  await name.fill('')
  await Promise.all([page.waitForEvent('load'), goToProfile(page)])
  await expect(page).toHaveTitle(/个人中心/)
})

test('a window that stays open gets a new release with another page, once nothing is under way', async ({
  page,
}) => {
  await page.clock.install()
  await page.route('/login', (route) => route.fulfill({ body: NEXT_RELEASE }))
  let loads = 0
  page.on('load', () => loads++)
  // Will hold the function that lets the export's request go on; until it is called, the download
  // can't finish.
  let answer = () => {}
  await page.route(/api\/wms\/warehouse\?/, async (route) => {
    await new Promise<void>((resolve) => (answer = resolve))
    await route.fallback()
  })
  const download = page.waitForEvent('download')
  await button(page, '导出 Excel（当前查询条件）').click()
  // Six minutes pass with the export still pending: the page changes, but without a load.
  await page.clock.fastForward('06:00')
  await goToProfile(page)
  await expect(page).toHaveTitle(/个人中心/)
  expect(loads).toBe(0)

  answer()
  await download
  await Promise.all([page.waitForEvent('load'), page.getByRole('tab', { name: '首页' }).click()])
  await expect(page).toHaveTitle(/首页/)
})
