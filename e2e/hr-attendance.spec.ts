/*
 * Plays attendance, leave and correction journeys from both sides: HR on its own pages and
 * employees on theirs, some of them at phone width. A test first brings the demo database into the
 * state it needs, then signs in and works through the pages. Stored results are compared with
 * `scheduleOf` or `monthAttendance`, the server's own reading of the records. Dates are counted
 * from the demo clock's `day()`, so they move along with it. Records must be written before the
 * page that shows them is loaded.
 */
import type { Page } from '@playwright/test'
import PDFDocument from 'pdfkit'
import { buffer } from 'node:stream/consumers'
import { day, period } from '../demo-server/clock.ts'
import { datesBetween, monthAttendance, scheduleOf } from '../demo-server/modules/hr/schedule.ts'
import { employees } from '../demo-server/modules/hr/staff.ts'
import { writeEntry } from '../demo-server/modules/hr/timeBook.ts'
import { processes } from '../demo-server/modules/workflow/models.ts'
import type { Database } from '../demo-server/state.ts'
import { expect, test } from './fixtures'
import {
  button,
  choose,
  confirm,
  dialog,
  enterDate,
  enterDateIn,
  exported,
  field,
  openTab,
  press,
  row,
  rowButtons,
  told,
} from './steps.ts'

/**
 * An employee's id, not that of the account: it goes to `scheduleOf` and `writeEntry`, and the
 * account is linked through the record's `userId`.
 */
const RENXUE = 27

/**
 * Must run before a request is submitted, so that HR decides it directly on its pages instead of
 * in a workflow.
 */
function withoutProcesses(db: Database) {
  for (const process of db(processes).rows) if (process.modelKey.startsWith('hr_')) process.status = 0
}

/**
 * `from` and `to` are days counted from today, negative for the past. This employee's own schedule
 * decides what is a working day, so `workdays(db, -14, -1).at(-1)` is the latest one before today.
 */
const workdays = (db: Database, from: number, to: number) =>
  datesBetween(day(from), day(to)).filter((date) => scheduleOf(db, RENXUE)(date).workingDay)

/**
 * The answer has HTTP status 200 and carries the failure as code 500 in its body, so the client
 * has to look there. Only the next matching request is hit, which lets a retry reach the server.
 */
const fail = (page: Page, path: string) =>
  page.route(`**/api${path}`, (route) => route.fulfill({ json: { code: 500, msg: '服务繁忙' } }), {
    times: 1,
  })

test('HR keeps shifts, holidays and records, and the summary follows', async ({ page, demo }) => {
  const { db } = demo.server
  // An entry without a check-out, so that the row has something to correct.
  writeEntry(db, 1, day(), { checkIn: `${day()} 00:00:00`, checkOut: null, source: 'CLOCK', remark: null })
  await demo.signIn(page, 'hr')
  await page.goto('/hr/attendance')
  await openTab(page, '月度汇总')
  const figure = (column: number) => row(page, '沈嘉禾').getByRole('cell').nth(column)
  // A digit means that the summary has loaded before the test moves on.
  await expect(figure(1)).toHaveText(/\d/)

  await openTab(page, '班次与节假日')
  await button(page, '新增班次').click()
  await dialog(page).getByLabel('班次名称').fill('周末班')
  await button(dialog(page), '保存').click()
  await press(row(page, '周末班'), '编辑')
  await dialog(page).getByLabel('迟到 / 早退宽限').fill('25')
  await button(dialog(page), '保存').click()
  await expect(row(page, '周末班')).toContainText('25 分')
  await press(row(page, '周末班'), '删除')
  await confirm(page)
  await expect(row(page, '周末班')).toBeHidden()
  await expect(rowButtons(row(page, '标准班'), '删除')).toHaveCount(0)
  await button(page, '新增').click()
  // The holiday lies in the year of the demo clock, not in a fixed one.
  await enterDateIn(dialog(page).getByLabel('日期'), `${day().slice(0, 4)}-01-02`)
  await dialog(page).getByLabel('名称').fill('厂庆')
  await button(dialog(page), '保存').click()
  await expect(row(page, '厂庆')).toBeVisible()

  await openTab(page, '考勤记录')
  await press(row(page, '沈嘉禾'), '补卡')
  await enterDateIn(dialog(page).getByLabel('下班时间'), '18:30')
  await dialog(page).getByLabel('补录说明').fill('考勤机故障')
  await button(dialog(page), '保存').click()
  await told(page, '已补录')
  await expect(row(page, '考勤机故障')).toContainText('18:30')
  // The seeded entry was written straight into the book, so there are no punches to list for it.
  await press(row(page, '考勤机故障'), '打卡流水')
  await expect(dialog(page)).toContainText('暂无打卡流水')
  await page.keyboard.press('Escape')
  await press(row(page, '考勤机故障'), '删除')
  // The wait starts before the click that causes the response. Started afterwards, it could miss a
  // quick answer and hang.
  const reloaded = page.waitForResponse('**/api/hr/attendance/summary*')
  await confirm(page)
  await reloaded

  await openTab(page, '月度汇总')
  // Computed only now, after the record has been deleted, so that the expected figure no longer
  // includes it.
  const { actualDays } = monthAttendance(db, 1, period())
  await expect(figure(3)).toHaveText(String(actualDays))
  await field(page, '员工').fill('沈嘉禾')
  await page.keyboard.press('Enter')
  await expect(page.getByText('共 1 人')).toBeVisible()
  const { fileName, rows } = await exported(page, '导出月度汇总')
  expect(fileName).toContain(`月度考勤汇总_${day().slice(0, 7)}_`)
  // The heading and the one employee left by the filter: the export follows what the page shows.
  expect(rows).toHaveLength(2)
  // Turns the rows into columns, each giving its heading and its value, so that a shifted column
  // shows up as well.
  expect([2, 6].map((column) => rows.map((cells) => cells[column]))).toEqual([
    ['员工', '沈嘉禾'],
    ['实际出勤', actualDays],
  ])
})

test('HR enters a forgotten check-out, and hears when there is nothing to enter', async ({ page, demo }) => {
  const { db } = demo.server
  const date = workdays(db, -14, -1).at(-1)!
  const checkIn = `${date} 08:51:07`
  // Only the check-out is missing. The form is to propose it, and the test enters no time itself.
  writeEntry(db, RENXUE, date, { checkIn, checkOut: null, source: 'CLOCK', remark: null })
  await demo.signIn(page, 'hr')
  await page.goto('/hr/attendance')
  await button(page, '补录考勤').click()
  await choose(page, '员工', '任雪')
  await enterDateIn(dialog(page).getByLabel('日期'), date)
  await dialog(page).getByLabel('补录说明').fill('忘记打卡')
  await page.keyboard.press('Control+Enter')
  await told(page, '已补录')
  const { attendance } = scheduleOf(db, RENXUE)(date)
  // The check-in keeps its seconds, and the proposed end of work fills the gap, which makes the
  // day a normal one.
  expect(attendance).toMatchObject({ checkIn, checkOut: `${date} 18:00:00`, status: 'NORMAL' })

  await page.getByPlaceholder('工号或姓名').fill('任雪')
  await page.keyboard.press('Enter')
  // Both times are there by now, so a new remark alone is refused as nothing to enter.
  await press(row(page, '忘记打卡'), '补卡')
  await dialog(page).getByLabel('补录说明').fill('再次确认')
  await button(dialog(page), '保存').click()
  await told(page, '没有需要补录的内容')
})

test('whoever has punched in today still does so when leaving, unless the end of work has passed', async ({
  page,
  demo,
}) => {
  const { db } = demo.server
  const date = day()
  writeEntry(db, RENXUE, date, { checkIn: `${date} 08:51:07`, checkOut: null, source: 'CLOCK', remark: null })
  // Ten in the morning, before the end of work at 18:00. Only the browser's clock is set.
  await page.clock.setSystemTime(`${date}T10:00:00+08:00`)
  await demo.signIn(page, 'hr')
  await page.goto('/hr/attendance')
  await button(page, '补录考勤').click()
  const ends = dialog(page).getByLabel('下班时间')
  await expect(ends).toHaveValue('18:00')
  await choose(page, '员工', '任雪')
  // The proposal goes once the chosen employee turns out to have punched in, since the check-out
  // is still to come.
  await expect(ends).toHaveValue('')
})

test('without processes HR decides leave, and corrections with their files', async ({
  page,
  browser,
  demo,
}) => {
  const { db } = demo.server
  withoutProcesses(db)
  const missed = workdays(db, -14, -1).at(-1)!
  // The first working day at least two days ahead, so that the leave falls on hours that count.
  const [free] = workdays(db, 2, 16)
  const evening = `${missed} 18:37:21`
  writeEntry(db, RENXUE, missed, { checkIn: null, checkOut: evening, source: 'CLOCK', remark: null })
  await demo.signIn(page, 'renxue')
  await page.goto('/hr/self')

  await openTab(page, '请假加班')
  await button(page, '申请加班').click()
  await expect(dialog(page).getByLabel('时长')).toHaveValue('2')
  await button(dialog(page), '提交').click()
  // The overtime is withdrawn so that the leave below is the one request still waiting, which the
  // search for that state relies on.
  await press(row(page, '审批中'), '撤销')
  await button(dialog(page), '确定').click()
  await told(page, '已撤销')
  await button(page, '申请请假').click()
  await enterDateIn(dialog(page).getByPlaceholder('开始日期'), `${free} 13:00`)
  // A start at 13:00 proposes an end nine hours later. Set back to 18:00, it makes the 5 hours by
  // which HR finds the row further down.
  await expect(dialog(page).getByPlaceholder('结束日期')).toHaveValue(`${free} 22:00`)
  await enterDateIn(dialog(page).getByPlaceholder('结束日期'), `${free} 18:00`)
  await expect(dialog(page).getByLabel('时长')).toHaveValue('5')
  await button(dialog(page), '提交').click()
  await expect(row(page, '审批中')).toContainText('5 小时')

  await openTab(page, '补卡申请')
  await button(page, '申请补卡').click()
  await enterDateIn(dialog(page).getByLabel('考勤日期'), missed)
  await expect(dialog(page)).toContainText(`${missed}：缺上班卡`)
  await dialog(page).getByLabel('补卡原因').fill('外出培训')
  // A real document is needed, because the preview draws it on a canvas. Without `end` the stream
  // would never finish and `buffer` would wait forever.
  const pdf = new PDFDocument().text('Certificate')
  pdf.end()
  await dialog(page)
    .locator('[type=file]')
    .setInputFiles({ name: '证明.pdf', mimeType: 'application/pdf', buffer: await buffer(pdf) })
  // The first submission fails and the second is clicked without filling anything in again, so the
  // reason and the file must have stayed in the dialog.
  await fail(page, '/hr/self/corrections')
  await button(dialog(page), '提交申请').click()
  await expect(dialog(page)).toContainText('服务繁忙')
  await button(dialog(page), '提交申请').click()
  await expect(dialog(page)).toContainText('申请人不能审批自己的申请')
  await expect(dialog(page)).toContainText('外出培训')
  await button(dialog(page), '预览').click()
  await expect(dialog(page).locator('canvas')).toBeVisible()

  // `browser.newPage` opens a context of its own, so signing in as HR leaves the employee's
  // session alone.
  const office = await browser.newPage({ baseURL: demo.url })
  await demo.signIn(office, 'hr')
  await office.goto('/hr/leave')
  await press(row(office, '5 小时'), '审批')
  await button(dialog(office), '确定').click()
  await expect(row(office, '5 小时')).toContainText('已通过')
  // The demo data already holds correction 1, which other tests open, so the one just submitted
  // has the id 2.
  await office.goto('/hr/attendance?correctionId=2')
  await button(dialog(office), '审批').click()
  await dialog(office).getByText('拒绝').click()
  await button(dialog(office), '确认审批').click()
  // A rejection needs a reason. The refused attempt leaves the correction undecided, so it can
  // still be approved.
  await expect(dialog(office)).toContainText('请填写驳回原因')
  await dialog(office).getByText('同意').click()
  await button(dialog(office), '确认审批').click()
  await expect(office.getByRole('alert').filter({ hasText: '已更新' })).toBeVisible()
  await office
    .locator('.ant-drawer-footer')
    .getByRole('button', { name: /关 ?闭/ })
    .click()
  await expect(office).toHaveURL('/hr/attendance')
  await office.close()
  // Approval fills the missing check-in with the required start of that day and leaves the real
  // check-out as it was punched.
  const { attendance, requiredStart } = scheduleOf(db, RENXUE)(missed)
  expect(attendance).toMatchObject({ status: 'NORMAL', checkIn: requiredStart, checkOut: evening })
})

test('what fails to load on the own page says so, and leaves the rest', async ({ page, demo }) => {
  await demo.signIn(page, 'renxue')
  // Set before the page opens, so that the leave data fails on the first load while the calendar
  // still appears.
  await fail(page, '/hr/self/leave')
  await page.goto('/hr/self')
  const days = page.locator('.weeks .day')
  await expect(days.first()).toBeVisible()
  await openTab(page, '请假加班')
  await expect(button(page, '重试')).toBeVisible()
  await openTab(page, '考勤日历')
  // The asterisk takes in the query of the request, which the change to the previous month sends.
  await fail(page, '/hr/self/summary*')
  await button(page, '上个月').click()
  await expect(button(page, '重试')).toBeVisible()
  // The days of the month before must not stay on display under the month that failed to load.
  await expect(days).toHaveCount(0)
  await button(page, '重试').click()
  await expect(days.first()).toBeVisible()

  await openTab(page, '工资条')
  await expect(page.getByText('实发工资')).toBeVisible()
  // One retry brings back all that failed.
  await openTab(page, '请假加班')
  // The leave data had failed at the very start, and nobody has retried it on this tab.
  await expect(button(page, '申请请假')).toBeVisible()
})

test('on a phone a link opens a correction, which its applicant withdraws', async ({ page, demo }) => {
  await page.setViewportSize({ width: 360, height: 740 })
  await demo.signIn(page, 'longfei')
  await page.goto('/hr/self?correctionId=1')
  await button(page, '撤回申请').click()
  await button(dialog(page), '确定').click()
  await expect(page.getByText('已撤回，考勤记录未修改。')).toBeVisible()
  await expect(button(page, '撤回申请')).toBeHidden()
})

test('whoever keeps the employee records makes their own from My HR', async ({ page, demo }) => {
  const { db } = demo.server
  // Removes the record linked to account 1 but not the account, which is why the form can still
  // propose the name.
  db(employees).remove([db(employees).rows.find(({ userId }) => userId === 1)!.id])
  await demo.signIn(page, 'admin')
  await page.goto('/hr/self')
  await button(page, '建立我的员工档案').click()
  await expect(field(page, '姓名')).toHaveValue('沈嘉禾')
  await enterDate(page, '入职日期', day())
  await button(page, '保存').click()
  await told(page, '保存成功')
  await page.goBack()
  // The timer appears only for somebody with an employee record, so the page must have noticed the
  // new one after going back.
  await expect(page.getByRole('timer')).toBeVisible()
})

test('an account without an employee record has its reviews and corrections only', async ({ page, demo }) => {
  // The record stays and only loses its link, so the account can sign in but has no employee
  // behind it.
  demo.server.db(employees).update(RENXUE, { userId: null })
  await demo.signIn(page, 'renxue')
  await page.goto('/hr/self')
  await expect(page.getByText('当前账号没有关联员工档案')).toBeVisible()
  await expect(page.getByRole('heading', { name: '待我评分' })).toBeVisible()
  await expect(page.getByRole('timer')).toBeHidden()
  await expect(page.getByRole('tab', { name: /考勤日历|请假加班|工资条|我的培训/ })).toHaveCount(0)
  await openTab(page, '补卡申请')
  await expect(page.getByText('暂无补卡申请')).toBeVisible()
  // The missing record is explained on the page and must not also turn up as failed requests.
  await expect(page.locator('.ant-message-error')).toHaveCount(0)
})

test('a correction’s workflow opens above its details, and the head and HR approve there', async ({
  browser,
  demo,
}) => {
  // The order counts: after the head's approval the correction still waits for HR, and HR's
  // approval updates the attendance. The head works at phone width on the own page, HR on a
  // desktop at the attendance page.
  const approvers = [
    { user: 'weiran', width: 360, link: '/hr/self?correctionReview=1&correctionId=1' },
    { user: 'hr', width: 1440, link: '/hr/attendance?correctionId=1' },
  ]
  for (const { user, width, link } of approvers) {
    const page = await browser.newPage({ baseURL: demo.url, viewport: { width, height: 740 } })
    await demo.signIn(page, user)
    await page.goto(link)
    await button(page, '打开流程审批').click()
    const approval = page.getByRole('region', { name: /补卡申请 BK/ })
    // Agreeing takes two clicks, one in the workflow and one in the dialog that it opens.
    await button(approval, '同意').click()
    await button(page.locator('.ant-modal'), '同意').click()
    // When the button for handing over is gone, the decision has gone through, and the details
    // opened next can show its outcome.
    await expect(button(approval, '转交')).toBeHidden()
    await button(approval, '返回').click()
    await expect(approval).toBeHidden()
    const outcome = user === 'hr' ? '已更新' : '正在等待审批'
    await expect(page.getByRole('dialog', { name: '补卡申请详情' })).toContainText(outcome)
    await page.close()
  }
})
