/*
 * Drives the HR pages in a browser while reading and changing the demo server's tables directly,
 * so that what is shown can be compared with what is stored. The first test is one long story: its
 * steps rely on the position, the employee and the account left by the steps before, so they can't
 * be reordered or run alone. The other tests put their own starting point into the tables or
 * replace the browser's camera before they open a page. Table rows are held as live objects, and
 * an expectation on them reads the current state once without waiting, so it follows one that
 * waits for the page.
 */
import type { Page } from '@playwright/test'
import { roles, users, menus } from '../demo-server/access.ts'
import { day, setClock } from '../demo-server/clock.ts'
import { employees, positions } from '../demo-server/modules/hr/staff.ts'
import { passwordOf } from '../demo-server/passwords.ts'
import { expect, test } from './fixtures'
import { button, choose, chooseSeveral, dialog, finish, pick, press, row, told, top } from './steps.ts'

/**
 * The row's actions differ only in what follows the prefix: '转正' presses '异动 - 转正'. The dialog
 * that opens is left to the caller, because a confirmation needs no input while a move needs a
 * position.
 */
const change = (page: Page, name: string, type: string) => press(row(page, name), `异动 - ${type}`)

test('a newcomer is onboarded, confirmed, moved to a new position, gets a contract and leaves', async ({
  page,
  demo,
}) => {
  const { db } = demo.server
  await demo.signIn(page, 'hr')

  await test.step('a position is made', async () => {
    await page.goto('/hr/position')
    await button(page, '新增职位').click()
    await dialog(page).getByLabel('职位编码').fill('UX')
    await dialog(page).getByLabel('职位名称').fill('交互设计师')
    // A headcount of 0 has to stay a number, shown as '0 / 0'. It doesn't keep the newcomer from
    // being moved to this position further down.
    await dialog(page).getByLabel('编制人数').fill('0')
    await finish(page)
    await expect(row(page, '交互设计师')).toContainText('0 / 0')
  })

  await test.step("onboarding from a department's link", async () => {
    await page.goto('/hr/employee?create=1&deptId=14')
    await expect(top(page)).toContainText('研发部')
    // The pattern ends at the path, so the query must have left the address while the form it
    // opened is still there.
    await expect(page).toHaveURL(/employee$/)
    await expect(top(page).locator('.ant-select-selection-item')).toHaveText('员工')
    await top(page).getByLabel('工号').fill('E900')
    await top(page).getByLabel('姓名').fill('叶知秋')
    await top(page).getByLabel('手机号（登录账号）').fill('13700000900')
    await button(top(page), '保存').click()
    await expect(row(page, '叶知秋')).toContainText('试用')
  })
  // Looked up before the phone number changes, as this user name finds nobody afterwards. The row
  // is kept because the last step reads its status again after the server has changed it.
  const account = db(users).rows.find(({ username }) => username === '13700000900')!

  await test.step('changes and a new password', async () => {
    await press(row(page, '叶知秋'), '编辑')
    await expect(top(page).getByLabel('工号')).toHaveValue('E900')
    await top(page).getByLabel('手机号（登录账号）').fill('13700000901')
    await button(top(page), '保存').click()
    // The switch is named after the account, which shows that the login has followed the new phone
    // number.
    await expect(row(page, '叶知秋').getByRole('switch')).toHaveAccessibleName('13700000901')
    await change(page, '叶知秋', '转正')
    await finish(page, '确定')
    await expect(row(page, '叶知秋')).toContainText('正式')
    await change(page, '叶知秋', '调岗')
    await choose(page, '新职位', '交互设计师')
    await finish(page, '确定')
    await press(row(page, '叶知秋'), '重置密码')
    await dialog(page).getByLabel('新密码').fill('Autumn2468')
    await finish(page)
    expect(passwordOf(db, account.id)?.text).toBe('Autumn2468')
    await row(page, '叶知秋').getByRole('link', { name: '叶知秋' }).click()
    // No position was chosen at onboarding, hence the '-' on the left of the arrow.
    await expect(top(page)).toContainText('研发部 / - → 研发部 / 交互设计师')
  })

  await test.step('a contract is signed and renewed', async () => {
    await page.goto('/hr/contract')
    await button(page, '新签合同').click()
    await choose(page, '员工', '叶知秋')
    // The end date is left to the form, and a start 4000 days ahead lies behind it, so saving must
    // be refused. Enter makes the picker take the typed date.
    await dialog(page).getByLabel('开始日期').fill(day(4000))
    await dialog(page).getByLabel('开始日期').press('Enter')
    await button(dialog(page), '保存').click()
    await expect(dialog(page)).toContainText('结束日期不能早于开始日期')
    await dialog(page).getByLabel('开始日期').fill(day())
    await dialog(page).getByLabel('开始日期').press('Enter')
    await finish(page)
    await press(row(page, '叶知秋'), '编辑')
    await expect(dialog(page).getByLabel('合同编号')).toHaveValue(/^LC/)
    // An open-ended contract has no end, so changing the type must also empty the date that was
    // there.
    await pick(page, '合同类型', '无固定期限')
    await expect(dialog(page).getByLabel('结束日期')).toHaveValue('')
    await finish(page)
    await expect(row(page, '叶知秋')).toContainText('~ 无固定期限')
    await press(row(page, '叶知秋'), '续签')
    await finish(page)
    // A renewal adds a second row. Given a list, the expectation wants exactly these two rows in
    // this order: the contract in force, then the renewed one.
    await expect(page.getByRole('row', { name: '叶知秋' })).toContainText(['生效中', '已续签'])

    await page.getByText('即将到期（30 天内）').click()
    await expect(row(page, '叶知秋')).toHaveCount(0)
    // The filter would still hide other contracts, so it is lifted before 白杨's row is looked for.
    await page.locator('.ant-radio-group').getByText('全部').click()
    await press(row(page, '白杨'), '终止')
    await dialog(page).getByLabel('终止原因').fill('协商一致解除')
    await finish(page, '终止')
    await expect(row(page, '白杨')).toContainText('协商一致解除')
  })

  await test.step('a raise waits for approval; leaving ends the account', async () => {
    await page.goto('/hr/employee')
    await change(page, '任雪', '调薪')
    await dialog(page).getByLabel('调整后基本工资').fill('9000')
    await finish(page, '确定')
    await expect(page.getByText('调薪已提交审批')).toBeVisible()
    await change(page, '叶知秋', '离职')
    await choose(page, '工作交接人', '郭辰')
    await finish(page, '确定')
    await told(page, '离职已办理')
    // The leaving is recorded, but the account keeps working for the rest of the day.
    expect(account.status).toBe(1)
    // One day on, the same leaving takes effect: the status read below goes from 1 to 0.
    setClock(day(1))
    await page.reload()
    // Waits for the list first, as a count of 0 would also be true of a table that is still
    // loading.
    await expect(row(page, '任雪')).toBeVisible()
    await expect(row(page, '叶知秋')).toHaveCount(0)
    expect(account.status).toBe(0)
    await press(row(page, '龙飞'), '删除')
    await button(dialog(page), '删除').click()
    await expect(page.getByText('不能删除')).toBeVisible()
  })
})

test('a position is edited, switched off and deleted, but not one that is held', async ({ page, demo }) => {
  const spare = { code: 'UX', name: '交互设计师', category: '', grade: '', headcount: null, remark: '' }
  // insert hands back the row that the expectation after the edit reads.
  const position = demo.server.db(positions).insert({ ...spare, sort: 0, status: 1 })
  await demo.signIn(page, 'hr')
  await page.goto('/hr/position')
  // Switched off before the edit, so that the status also proves the form leaves it alone: 1 when
  // inserted, 0 after the switch, still 0 once P6 is saved.
  await row(page, '交互设计师').getByRole('switch').click()
  await finish(page, '确定')
  await press(row(page, '交互设计师'), '编辑')
  await dialog(page).getByLabel('职级').fill('P6')
  await finish(page)
  await expect(row(page, '交互设计师')).toContainText('P6')
  expect(position.status).toBe(0)

  await press(row(page, '交互设计师'), '删除')
  await finish(page, '删除')
  await expect(row(page, '交互设计师')).toHaveCount(0)
  await press(row(page, '总经理'), '删除')
  await button(dialog(page), '删除').click()
  await expect(page.getByText('该职位下有员工，不能删除')).toBeVisible()
})

test("an account's link opens what the user's rights allow", async ({ page, demo }) => {
  const { db } = demo.server
  // Cuts the employee off from the account, so that the link has to open the account's own form.
  db(employees).get(27).userId = null
  await demo.signIn(page, 'hr')
  await page.goto('/system/user?userId=27')
  await expect(top(page).getByLabel('工号')).toHaveValue('renxue')
  await expect(top(page).getByLabel('初始密码')).toHaveCount(0)

  const editing = db(menus).rows.find(({ perms }) => perms === 'hr:employee:edit')!
  // Takes the right to edit employees from every role that has it. The link then has to open a
  // dialog in which roles can still be given.
  for (const role of db(roles).rows) role.menuIds = role.menuIds.filter((id) => id !== editing.id)
  await page.goto('/hr/employee?userId=28')
  await expect(dialog(page)).toContainText('白杨')
  await chooseSeveral(page, '角色', '质检')
  await finish(page)
  await expect(row(page, '白杨')).toContainText('质检')
  await row(page, '白杨').getByRole('switch').click()
  await finish(page, '确定')
  expect(db(users).get(28).status).toBe(0)
})

test('a face is enrolled by camera and by file, and every way out turns the camera off', async ({
  page,
  demo,
}) => {
  await page.addInitScript(() => {
    const tracks: MediaStreamTrack[] = []
    navigator.mediaDevices.getUserMedia = async () => {
      const canvas = document.createElement('canvas')
      // A canvas stream gets a new frame only when something is painted, so the picture is
      // repainted every 50 ms.
      setInterval(() => canvas.getContext('2d')!.fillRect(0, 0, 90, 90), 50)
      const stream = canvas.captureStream()
      tracks.push(...stream.getTracks())
      return stream
    }
    Object.assign(window, {
      // A stopped track reports 'ended', so this counts the cameras that nobody has turned off.
      liveCameras: () => tracks.filter(({ readyState }) => readyState === 'live').length,
    })
  })
  await demo.signIn(page, 'hr')
  await page.goto('/hr/contract')
  // Goes on by a link so that the last way out, a step back, can stay in the same document. A new
  // document would start with an empty list of tracks, and its count of 0 would prove nothing.
  await page.getByRole('link', { name: '员工档案' }).click()
  await press(row(page, '重置密码'), '编辑')

  async function useCamera(wayOut: () => Promise<unknown>) {
    await button(page, '拍摄登记照片').click()
    await expect(button(dialog(page), '拍照并继续')).toBeEnabled()
    // Without the 1 here, the 0 at the end would also hold for a camera that was never turned on.
    expect(await page.evaluate('liveCameras()')).toBe(1)
    await wayOut()
    await expect(page.getByRole('dialog')).toHaveCount(0)
    expect(await page.evaluate('liveCameras()')).toBe(0)
  }

  await useCamera(() => page.keyboard.press('Escape'))
  await useCamera(() => finish(page, '拍照并继续'))
  await expect(page.getByAltText('员工人脸登记照片')).toBeVisible()
  await button(page, '删除登记照片').click()
  await finish(page, '确定')
  await expect(page.getByText('未登记人脸照片')).toBeVisible()

  // The page's own screenshot serves as the PNG to upload.
  const buffer = await page.screenshot()
  await page.locator('.face-panel input').setInputFiles({ name: 'face.png', mimeType: 'image/png', buffer })
  await expect(page.getByAltText('员工人脸登记照片')).toBeVisible()
  await useCamera(() => page.goBack())
})
