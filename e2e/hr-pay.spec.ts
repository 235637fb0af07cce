/*
 * Walks HR's recruiting, appraisal, payroll and training pages as a user would and checks the
 * results on screen, in the demo database and in the account books. The first test carries one new
 * employee through to a paid salary, each stage supplying figures that the payroll later adds up.
 * The others cover edits that collide with someone else's, unsaved input that has to survive, and
 * steps that are undone. Rows are also changed directly in the database while a dialog is open,
 * which plays the part of a second user.
 */
import { auditBooks } from '../demo-server/books/audit.ts'
import { showVoucher, vouchers } from '../demo-server/books/vouchers.ts'
import { day, monthDay } from '../demo-server/clock.ts'
import { itemsOf, payrollItems, payrolls, showPayroll } from '../demo-server/modules/hr/payrollBook.ts'
import { trainees } from '../demo-server/modules/hr/training.ts'
import type { PrintJobDoc } from '../src/api/system/print.ts'
import { expect, test } from './fixtures.ts'
import {
  answer,
  button,
  choose,
  chooseSeveral,
  dialog,
  enterDate,
  field,
  finish,
  number,
  openTab,
  pick,
  press,
  row,
  sees,
  sentBy,
  told,
} from './steps.ts'

test('a candidate is hired, appraised and paid', async ({ page, demo }) => {
  // Triples the test's time limit, as the whole chain runs in one go.
  test.slow()
  const { db } = demo.server
  // A month to come has no absences yet.
  const entryDate = monthDay(1, 1)
  // The first seven characters, year and month, are the form in which the month pickers take it.
  // The appraisal's bonus month and the payroll share this value; if they differed, the bonus
  // would not belong to this payroll.
  const month = entryDate.slice(0, 7)
  await demo.signIn(page, 'hr')

  await page.goto('/hr/recruit')
  await button(page, '新增招聘需求').click()
  await field(page, '岗位名称').fill('运维工程师')
  await choose(page, '用人部门', '信息部')
  await answer(page, '保存', '保存成功')
  // The opening is put through its approval step before a résumé is entered for it.
  await press(row(page, '运维工程师'), '审核')
  await press(row(page, '运维工程师'), '录入简历')
  await field(page, '姓名').fill('程思远')
  await field(page, '手机号').fill('13700009999')
  await answer(page, '保存', '保存成功')
  await press(row(page, '运维工程师'), '1 人')
  await press(row(page, '程思远'), '面试')
  await button(page, '安排面试').click()
  await answer(page, '保存', '已保存')
  await button(page, '填写结果').click()
  await page.getByRole('radio', { name: '通过', exact: true }).check()
  await answer(page, '保存', '已保存')
  await finish(page, '关闭')
  await press(row(page, '程思远'), '进入 Offer 阶段')
  await answer(page, '确定', '已进入 Offer 阶段')
  await press(row(page, '程思远'), '录用')
  // The staff number is used from here on to find this one person on the salary and payroll pages.
  await field(page, '工号').fill('E900')
  await enterDate(page, '入职日期', entryDate)
  await number(page, '试用期基本工资').fill('12000')
  await answer(page, '录用', '已录用')
  await openTab(page, '招聘需求')
  // One hire fills the single place, and the opening closes without anyone pressing a button for
  // it.
  await expect(row(page, '运维工程师')).toContainText(/1\/1.*已关闭/)

  await page.goto('/hr/salary')
  await field(page, '员工').fill('E900')
  await button(page, '查询').click()
  await press(row(page, '程思远'), '调整')
  await number(page, '绩效奖金基数').fill('2000')
  // The 2,100 is what the payroll later splits into 1,260 for insurance and 840 for the housing
  // fund.
  await expect(page.getByText('个人社保公积金约 2,100.00 元/月，单位人工成本约 15,960.00')).toBeVisible()
  await answer(page, '保存', '已保存')

  await page.goto('/hr/deduction')
  await button(page, '新增扣除').click()
  await choose(page, '员工', '程思远')
  // Two types are picked in a row to show that the amount follows the last one. The 1,500 isn't
  // typed here, and it returns in the payroll's tax calculation.
  await pick(page, '扣除类型', '子女教育')
  await pick(page, '扣除类型', '住房租金')
  await expect(number(page, '每月扣除金额')).toHaveValue(/^1500/)
  await answer(page, '保存', '保存成功')

  await page.goto('/hr/perf')
  await button(page, '新建考核').click()
  await field(page, '考核名称').fill('信息部考核')
  await enterDate(page, '奖金发放月份', month)
  await answer(page, '保存', '保存成功')
  await press(row(page, '信息部考核'), '发起')
  await chooseSeveral(page, '考核范围', '信息部')
  // Two sheets, because the department now holds the new employee beside 沈嘉禾; both need a score
  // before the appraisal can be archived.
  await answer(page, '发起', '生成 2 张考核表')
  await press(row(page, '信息部考核'), '考核结果')
  await press(row(page, '程思远'), '评分')
  for (const [name, score] of Object.entries({ 工作业绩: '90', 工作能力: '85.5', 工作态度: '80' }))
    await number(page, name).fill(score)
  await answer(page, '保存', '评分已保存')
  // The plain mean of 90, 85.5 and 80 would be about 85.17, so 87.1 shows that the three scores
  // carry different weights. Grade A is what turns the bonus base of 2,000 into 2,400.
  await expect(row(page, '程思远')).toContainText(/87\.1.*A/)
  await button(page, '返回').click()
  await press(row(page, '信息部考核'), '归档')
  await button(page, '确定').click()
  // Archiving is refused while a sheet has no score, and the message names who still has to give
  // it. The confirmation stays open after the refusal and is cancelled by hand.
  await told(page, '还有 1 张考核表未评分，评分人：陆远')
  await button(page, '取消').click()
  await press(row(page, '信息部考核'), '考核结果')
  await press(row(page, '沈嘉禾'), '评分')
  for (const name of ['工作业绩', '工作能力', '工作态度']) await number(page, name).fill('85')
  await answer(page, '保存', '评分已保存')
  await button(page, '返回').click()
  await press(row(page, '信息部考核'), '归档')
  await answer(page, '确定', '已归档')

  await page.goto('/hr/payroll')
  await button(page, '生成').click()
  await enterDate(page, '工资月份', month)
  await answer(page, '生成', '工资表已生成')
  // Narrows the table to one person. The total row is then checked against the very same figures,
  // so it has to add up the filtered rows and not the whole payroll.
  await page.getByPlaceholder('工号或姓名').fill('E900')
  await page.keyboard.press('Enter')
  await expect(page.locator('.ant-table-row')).toHaveCount(1)
  await press(row(page, '程思远'), '调整')
  await number(page, '其他奖金').fill('600')
  await number(page, '其他扣款').fill('100')
  await answer(page, '保存', '已调整')
  // Gross 12,000 + 2,000 × 1.2 + 600; insurance 1,260 and 840; tax (15,000 − 2,100 − 1,500 − 5,000) × 3 %.
  const figures = /12,608\.00.*15,000\.00.*1,260\.00.*840\.00.*1,500\.00.*192\.00.*100\.00/
  await expect(row(page, '程思远')).toContainText(figures)
  await expect(page.locator('.total-row')).toContainText(figures)
  // Scrolls to the net pay cell, after which the total row's label must still be in view.
  await row(page, '程思远').getByText('12,608.00').scrollIntoViewIfNeeded()
  await expect(page.locator('.total-row').getByText('合计')).toBeInViewport()
  await button(page, '确认').click()
  await answer(page, '确定', '计提凭证已生成')
  await button(page, '发放').click()
  await choose(page, '付款账户', '100201')
  await answer(page, '发放', '发放凭证已生成')
  await expect(page.getByText('发放凭证：')).toBeVisible()

  const print = () => button(page, '打印工资条').click()
  // Checks the data sent for printing, since the content of a finished PDF would be hard to read
  // back. One slip is expected, that of the employee searched for.
  const { docs } = (await sentBy(page, 'POST', '/print/pdf', print)) as { docs: PrintJobDoc[] }
  expect(docs).toHaveLength(1)
  expect(Object.fromEntries(docs[0]!.fields.map(({ label, value }) => [label, value]))).toMatchObject({
    姓名: '程思远',
    基本工资: '12,000.00',
    绩效奖金: '2,400.00',
    销售提成: '0.00',
    其他奖金: '600.00',
    应发工资: '15,000.00',
    个人社保: '1,260.00',
    个人公积金: '840.00',
    专项附加扣除: '1,500.00',
    个税: '192.00',
    其他扣款: '100.00',
    实发工资: '12,608.00',
  })

  const run = db(payrolls).rows.at(-1)!
  const { entries } = showVoucher(db, db(vouchers).get(run.payment.voucherId!))
  // The bank account is credited with the net pay of the whole payroll, not just of the employee
  // followed here.
  expect(entries.find(({ accountCode }) => accountCode === '100201')?.credit).toBe(
    showPayroll(db, run).netTotal,
  )
  // The audit returns a list of findings, so an empty one means that the vouchers made on the way
  // left the books consistent.
  expect(auditBooks(db)).toEqual([])
})

test('wages are adjusted and paid by who has seen the present figures', async ({ page, demo }) => {
  const { db } = demo.server
  const thisMonth = day().slice(0, 7)
  await demo.signIn(page, 'admin')
  await page.goto('/hr/payroll')
  await button(page, '生成').click()
  await enterDate(page, '工资月份', thisMonth)
  await answer(page, '生成', '工资表已生成')
  const run = db(payrolls).rows.at(-1)!
  // Nobody adjusts their own pay.
  const [, item] = itemsOf(db, run)
  // Writes the bonus straight to the table, past the page, as another user's save would.
  const bonus = (otherBonus: number) => db(payrollItems).update(item!.id, { otherBonus })

  await press(row(page, item!.employeeName), '调整')
  // Has to come after the form was opened, so that the form still holds the old bonus when it is
  // saved.
  bonus(500)
  await number(page, '其他扣款').fill('100')
  await button(page, '保存').click()
  await sees(page, '其他奖金 刚刚被他人修改')
  // The refused save brings in the other user's 500 and keeps the 100 typed here. Saving again
  // then stores both, so neither change is lost.
  await expect(number(page, '其他奖金')).toHaveValue('500')
  await answer(page, '保存', '已调整')
  expect(db(payrollItems).get(item!.id)).toMatchObject({ otherBonus: 500, otherDeduct: 100 })

  await button(page, '生成').click()
  await enterDate(page, '工资月份', thisMonth)
  await button(page, '生成').click()
  // Generating a month that already has a payroll would drop manual adjustments, so it asks first;
  // cancelling must leave the 500 in place.
  await sees(page, '手工调整会丢失')
  await button(page, '取消').click()
  expect(db(payrollItems).get(item!.id)).toMatchObject({ otherBonus: 500 })
  await button(dialog(page), '取消').click()

  await button(page, '确认').click()
  await answer(page, '确定', '计提凭证已生成')
  await button(page, '发放').click()
  await choose(page, '付款账户', '100201')
  // Changes a net pay while the payment dialog is open. The total that the user saw is now out of
  // date, so the payment must be refused and the new total shown.
  db(payrollItems).update(item!.id, { netPay: 99 })
  await button(page, '发放').click()
  await sees(page, '刚刚被他人修改')
  const { netTotal } = showPayroll(db, run)
  await sees(page, `实发 ${netTotal.toLocaleString('en', { minimumFractionDigits: 2 })} 元`)
  // The refused payment must leave the payroll confirmed and not paid.
  expect(run.status).toBe('CONFIRMED')
})

test('scores typed for a training outlast a change of its trainees', async ({ page, demo }) => {
  await demo.signIn(page, 'hr')
  await page.goto('/hr/training')
  await button(page, '新增培训').click()
  await field(page, '培训主题').fill('急救常识')
  await enterDate(page, '开始日期', day(1))
  // Today lies before the start date of tomorrow, so the form objects; an end on the same day as
  // the start is accepted.
  await enterDate(page, '结束日期', day())
  await expect(page.getByText('结束日期不能早于开始日期')).toBeVisible()
  await enterDate(page, '结束日期', day(1))
  await answer(page, '保存', '保存成功')
  // The training is cancelled first and deleted after that.
  await press(row(page, '急救常识'), '取消培训')
  await press(row(page, '急救常识'), '删除')
  await answer(page, '删除', '删除成功')

  await press(row(page, '楼宇控制器新品方案'), '学员与成绩')
  // Attendance and score are entered but not saved yet. Adding one trainee and removing another
  // reloads or changes the list, and the typed values must still be there for the save further
  // down.
  await page.getByRole('switch', { name: '林晓彤 出勤' }).click()
  await number(page, '林晓彤 成绩').fill('88')
  await chooseSeveral(page, '搜索员工添加学员', '段毅')
  await button(page, '添加').click()
  await expect(row(page, '段毅')).toBeVisible()
  await press(row(page, '吴倩'), '删除')
  await button(page, '确定').click()
  await expect(row(page, '吴倩')).toBeHidden()
  await button(page, '保存出勤与成绩').click()
  await told(page, '已保存')
  const results = demo.server.db(trainees).rows.filter(({ trainingId }) => trainingId === 5)
  // Absence settles the matter as not passed (0), while someone who attended stays undecided
  // (null) even with a score of 88. That is why the closed training below counts one attended and
  // none passed.
  expect(results.slice(0, 2)).toMatchObject([
    { attended: 1, score: 88, passed: null },
    { attended: 0, score: null, passed: 0 },
  ])
  await button(page, '关闭').click()
  await press(row(page, '楼宇控制器新品方案'), '结束')
  await answer(page, '确定', '已更新')
  await expect(row(page, '楼宇控制器新品方案')).toContainText('出勤 1 · 通过 0')
})

test('steps are taken back', async ({ page, demo }) => {
  test.slow()
  await demo.signIn(page, 'hr')
  await page.goto('/hr/recruit')
  // Withdrawn first and then submitted again, which shows that withdrawing leaves the opening
  // usable.
  await press(row(page, '贴片操作员'), '撤回')
  await answer(page, '确定', '已撤回')
  await press(row(page, '贴片操作员'), '审核')
  await told(page, '已提交审批')
  await press(row(page, '华南区销售代表'), '关闭')
  await answer(page, '确定', '已关闭')
  await openTab(page, '应聘者')
  await press(row(page, '温雅'), '淘汰')
  await answer(page, '确定', '已淘汰')

  await page.goto('/hr/perf')
  await page.getByRole('button', { name: '考核结果' }).first().click()
  await press(row(page, '陈悦 E005'), '退回重评')
  await answer(page, '确定', '已退回')

  await page.goto('/hr/social')
  await button(page, '新增方案').click()
  await field(page, '方案名称').fill('南京社保')
  await number(page, '医疗保险 单位').fill('7')
  // The totals are checked before saving, so they must follow the rate as it is typed.
  await expect(page.locator('.total-row')).toContainText(/10\.5%.*23\.7%/)
  await button(page, '保存').click()
  await press(row(page, '南京社保'), '删除')
  await answer(page, '删除', '删除成功')

  await page.goto('/hr/payroll')
  await button(page, '生成').click()
  await enterDate(page, '工资月份', day().slice(0, 7))
  await answer(page, '生成', '工资表已生成')
  await button(page, '确认').click()
  await answer(page, '确定', '计提凭证已生成')
  // Recalculating and deleting come after the confirmation is taken back, so the payroll passes
  // through draft again. At the end no draft may be left in the list.
  await button(page, '取消确认').click()
  await answer(page, '确定', '已取消确认')
  await button(page, '重新计算').click()
  await answer(page, '确定', '已重新计算')
  await button(page, '删除').click()
  await answer(page, '确定', '已删除')
  await expect(page.getByText('草稿')).toHaveCount(0)
})
