// Covers: screen
import { expect, test } from './fixtures.ts'
import { confirm, finish, press, row } from './steps.ts'

// Follows one link through its life: it is made, shown on a display, renewed, and opened again at
// its new address. The old address keeps its last data on screen but cannot be loaded afresh.
test('a wall display shows a cast link without signing in, until the link is renewed', async ({
  page,
  browser,
  demo,
}) => {
  await demo.signIn(page, 'admin')
  await page.goto('/bi/screen')
  await page.getByRole('button', { name: '新建链接' }).click()
  const form = page.getByRole('dialog')
  await form.getByLabel('名称').fill('二楼电视')
  await form.getByRole('checkbox', { name: '销售经营' }).check()
  await form.getByLabel('工作中心').click()
  await page.getByTitle('ASM 总装线', { exact: true }).click()
  await finish(page)
  const link = page.getByRole('row', { name: '二楼电视' }).getByRole('link', { name: '打开' })
  const address = (await link.getAttribute('href'))!

  // A page made by the browser itself gets a context of its own, so it shares no session with the
  // admin's page.
  const wall = await browser.newPage({ locale: 'zh-CN' })
  // Has to come before the page loads, so that its timers run on the fake clock.
  await wall.clock.install()
  await wall.goto(address)
  await expect(wall.getByRole('heading', { name: '生产车间 · 总装线' })).toBeVisible()
  await wall.getByRole('button', { name: '销售经营' }).click()
  await expect(wall.getByText('应收余额')).toBeVisible()

  await press(row(page, '二楼电视'), '重新生成')
  await confirm(page)
  // Waits for the new address before moving the clock, or the display might refresh while the old
  // link still works.
  await expect(link).not.toHaveAttribute('href', address)
  await wall.clock.fastForward(30_000)
  await expect(wall.getByRole('alert')).toContainText(/已失效，显示的是 \d\d:\d\d 的数据/)
  await expect(wall.getByText('应收余额')).toBeVisible()
  await wall.reload()
  await expect(wall.getByRole('heading', { name: '无法打开大屏' })).toBeVisible()
  await wall.close()

  // The new link, in the browser that is signed in.
  const sessions: unknown[] = []
  const renewed = (await link.getAttribute('href'))!
  // Listens before the page is opened, so the first requests are recorded too. Both must go out
  // without the session that this browser holds.
  page.on('request', (request) => {
    if (request.url().includes('/api/screen-share/')) sessions.push(request.headers().authorization)
  })
  await page.goto(renewed)
  await expect(page.getByText('今日报工合格')).toBeVisible()
  expect(sessions).toEqual([undefined, undefined])
})

test('links can be withdrawn even when the work centres fail to load', async ({ page, demo }) => {
  await demo.signIn(page, 'admin')
  // Set up before the visit, so the very first load of the options fails.
  await page.route('**/api/mes/work-center/options*', (route) => route.abort())
  await page.goto('/bi/screen')
  const link = row(page, '总装线电视')
  await press(link, '编辑')
  const form = page.getByRole('dialog')
  await form.getByRole('radio', { name: '停用' }).check()
  await finish(page)
  await expect(link).toContainText('停用')

  await press(link, '删除')
  await confirm(page)
  await expect(link).toBeHidden()
})

test('a rotation opens in a window of its own, with its tools', async ({ page, demo }) => {
  await demo.signIn(page, 'planner')
  await page.goto('/bi/screen')
  await page.getByRole('checkbox', { name: '生产车间' }).uncheck()
  await expect(page.getByText('投屏链接')).toBeHidden()
  const [wall] = await Promise.all([
    page.waitForEvent('popup'),
    page.getByRole('button', { name: '轮播打开' }).click(),
  ])
  await expect(wall.getByText('今日每小时产出')).toBeVisible()

  // The match must be exact, since 全屏 is also part of 退出全屏.
  const enter = (name: string) => wall.getByRole('button', { name, exact: true }).press('Enter')
  // The order matters: pausing brings up the button to resume, and full screen the one to leave
  // it.
  for (const tool of ['暂停轮播', '继续轮播', '全屏', '退出全屏', '返回']) await enter(tool)
  await expect(wall).toHaveURL(/\/bi\/screen$/)
})
