/*
 * Drives the monitor pages of a demo server in a browser: jobs and logs, the cache, the server's
 * figures and the users online. Three independent tests sign in as the administrator and go from
 * page to page. Where the outcome depends on which answer comes first, they hold chosen requests,
 * act on the page meanwhile and then let the requests go, so that the order is fixed and not left
 * to timing.
 */
import type { Page } from '@playwright/test'
import { expect, test } from './fixtures'
import { button, confirm, dialog, finish, press, row } from './steps.ts'

/** Keeps the answers to some requests back until the function that it gives is called. */
async function hold(page: Page, address: string | RegExp) {
  // The promise runs its callback at once, so release is already the resolver when it is returned.
  // Once it has been called, later requests to the same address pass straight through.
  let release = () => {}
  const released = new Promise<void>((resolve) => (release = resolve))
  await page.route(address, (route) => released.then(() => route.continue()))
  return release
}

test('jobs run side by side, and the logs tell what the administrator did', async ({ page, demo }) => {
  await demo.signIn(page, 'admin')
  await page.goto('/monitor/job')
  const [slow, quick] = [row(page, '设备保养提醒'), row(page, '操作日志清理')]
  await press(quick, '修改')
  // A number of days that is no number makes this job fail, which tells its result apart from the
  // slow one's.
  await page.getByLabel('参数').fill('days=many')
  await finish(page)

  const release = await hold(page, '**/monitor/job/1/run')
  await slow.getByRole('button', { name: '执行' }).click()
  await quick.getByRole('button', { name: '执行' }).click()
  await expect(quick).toContainText('失败')
  // The quick job has ended by now while the run of job 1 is still held, so the busy mark must
  // belong to the row and not to the page.
  await expect(slow.getByRole('button', { name: '执行' })).toHaveAttribute('aria-busy', 'true')
  release()
  await expect(slow.getByRole('button', { name: '执行' })).toHaveAttribute('aria-busy', 'false')
  await press(quick, '日志')
  await expect(
    page
      .getByRole('dialog')
      .getByRole('row')
      .filter({ hasText: /手动|定时/ }),
  ).toHaveText([/operLogClean.*失败/])

  await page.goto('/monitor/operlog')
  await press(row(page, 'PUT'), '详情')
  await expect(page.getByRole('dialog')).toContainText('"params": "days=many"')
  await page.keyboard.press('Escape')
  await button(page, '清空').click()
  await confirm(page)
  // Clearing is logged itself: a list of one pattern demands exactly one row, the one for the
  // clearing.
  await expect(page.getByRole('row', { name: '/api/' })).toHaveText([/清空.*operlog\/clean/])

  await page.goto('/monitor/loginlog')
  await row(page, '登录成功').getByRole('checkbox').check()
  await page.getByRole('button', { name: '删除' }).first().click()
  await confirm(page)
  await expect(row(page, '登录成功')).toHaveCount(0)
})

test('the cache monitor shows the value of the key chosen last, and deletes it', async ({ page, demo }) => {
  await demo.signIn(page, 'admin')
  await page.goto('/monitor/operlog')
  await expect(page.getByText('暂无数据').last()).toBeVisible()
  await page.goto('/monitor/loginlog')
  await expect(row(page, 'admin').getByText('成功', { exact: true })).toBeVisible()
  await page.goto('/monitor/cache')
  await button(page, /^数据字典/).click()

  const release = await hold(page, /cache\/value.*oper_type/)
  await button(page, 'sys_oper_type').click()
  await button(page, 'sys_success_fail').click()
  await expect(page.locator('pre')).toContainText('成功')
  // Listening starts before the release, or the answer could slip by unseen. When it arrives, the
  // other key is chosen, and that key's value must stay.
  const late = page.waitForResponse(/oper_type/)
  release()
  await late
  await page.getByLabel('筛选键名').fill('success')
  await expect(button(page, 'sys_oper_type')).toHaveCount(0)
  await expect(page.locator('pre')).toContainText('成功')

  await button(page, /^删除$/).click()
  await confirm(page)
  await expect(page.getByText('请选择键名查看内容')).toBeVisible()
  await button(page, '清空').click()
  await confirm(page)
  await expect(button(page, /数据字典 0/)).toBeVisible()

  await test.step('a cache server has figures of its own', async () => {
    // Hits 2 and misses 1 give 2 / 3 = 66.7%, and a limit of 0B reads as no limit.
    const info = { redis_version: '7.2.4', maxmemory_human: '0B', keyspace_hits: '2', keyspace_misses: '1' }
    // Calls fall from 3000 to 390. Thirty commands are more than the ten bars and eight table rows
    // expected below, and 1500 microseconds read as 1.50 ms.
    const commandStats = Array.from({ length: 30 }, (_, index) => ({
      name: `cmd${index}`,
      calls: 3000 - index * 90,
      usec: 1500,
      usecPerCall: 0.5,
    }))
    await page.route('**/api/monitor/cache', (route) =>
      route.fulfill({ json: { code: 200, data: { type: 'redis', info, dbSize: 1200, commandStats } } }),
    )
    await page.locator('.monitor-page').getByRole('button', { name: '刷新' }).first().click()
    for (const text of ['Redis 7.2.4 · standalone', '66.7%', '不限制'])
      await expect(page.getByText(text)).toBeVisible()
    const bars = page.getByRole('list', { name: '10 个 Redis 命令' }).getByRole('listitem')
    await expect(bars).toHaveCount(10)
    await bars.first().focus()
    await expect(page.getByText('累计耗时：1.50 ms')).toBeVisible()
    await page.getByText('表格').click()
    await expect(page.getByRole('row', { name: 'cmd' })).toHaveCount(8)
  })
})

test('the server monitor asks once at a time, and not after it is left', async ({ page, demo }) => {
  let asked = 0
  page.on('request', (request) => (asked += Number(request.url().endsWith('/api/monitor/server'))))
  // The clock is taken over before the page is opened, so that its timers can be run forward
  // without waiting.
  await page.clock.install()
  await demo.signIn(page, 'admin')
  const release = await hold(page, '**/api/monitor/server')
  await page.goto('/monitor/server')
  await page.locator('main').getByRole('button', { name: '刷新' }).click()
  await page.clock.runFor(6000)
  // One request is held, and neither the click nor six seconds on the clock may add a second.
  expect(asked).toBe(1)

  release()
  await expect(page.getByRole('meter', { name: '物理内存' })).toBeVisible()
  await page.clock.runFor(5000)
  await expect.poll(() => asked).toBeGreaterThan(1)

  await page.getByRole('link', { name: '在线用户' }).click()
  await expect(row(page, 'admin')).toContainText('我')
  const before = asked
  await page.clock.runFor(20_000)
  expect(asked).toBe(before)

  await button(page, '强退').click()
  await button(dialog(page), '确定').click()
  await expect(page).toHaveURL(/\/login/)
})
