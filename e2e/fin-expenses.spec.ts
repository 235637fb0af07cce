/*
 * Runs loans and expense claims through a real browser against the demo server, and reads that
 * server's store directly to learn numbers and check results. The long first test carries one loan
 * and one claim from budget to posted voucher, with the employee and the accountant on separate
 * pages and approvers signed in as their tasks come up. Its steps build on one another: the loan
 * must be paid before a claim can offset it, and the claim approved before it can be paid. The two
 * shorter tests cover a refused claim, prepared in the store before the page opens, and a claim
 * filled in from recognised text.
 */
import type { Locator, Page } from '@playwright/test'
import { actor, users } from '../demo-server/access.ts'
import { auditBooks } from '../demo-server/books/audit.ts'
import { vouchers } from '../demo-server/books/vouchers.ts'
import { expenseClaims, submitClaim } from '../demo-server/modules/fin/expenses/claimBook.ts'
import { loans } from '../demo-server/modules/fin/expenses/loanBook.ts'
import { instances, openTasks, reject } from '../demo-server/modules/workflow/engine.ts'
import {
  button,
  choose,
  confirm,
  field,
  finish,
  number,
  pick,
  press,
  row,
  rowButtons,
  sees,
} from './steps.ts'
import { expect, test } from './fixtures.ts'

/**
 * The button is looked up inside the given row, while the dialog it opens belongs to the page.
 * With the default amount the check asks just for a yen sign; a caller that knows the sum passes
 * the full text.
 */
async function pay(page: Page, document: Locator, amount = '¥'): Promise<void> {
  await button(document, '付款').click()
  await expect(page.getByRole('dialog')).toContainText(amount)
  await choose(page, '付款账户', '100201')
  await finish(page, '确定')
}

test('a loan is cleared by a claim over its budget, which the execution then shows', async ({
  page,
  browser,
  demo,
}) => {
  test.slow()
  const { db } = demo.server
  // A page made by the browser gets its own context, so the employee and the accountant stay
  // signed in side by side.
  const employee = await browser.newPage({ baseURL: demo.url })
  await demo.signIn(employee, 'tangli')
  await demo.signIn(page, 'accountant')

  // Works through the approval chain one task at a time. The open task is read from the store
  // again after each round, because an approval may bring up a task for someone else, and the loop
  // ends when none is open. Waiting for 已同意 before closing the page makes sure the next read comes
  // after the approval has been answered.
  async function approve(documentNo: string): Promise<void> {
    const nextTask = () =>
      openTasks(
        db,
        db(instances).rows.findLast((each) => each.documentNo === documentNo)!,
      )[0]
    for (let task = nextTask(); task; task = nextTask()) {
      const approver = await browser.newPage({ baseURL: demo.url })
      await demo.signIn(approver, db(users).get(task.userId).username)
      await approver.goto('/workflow/todo')
      await press(row(approver, documentNo), '审批')
      await button(approver, '同意').click()
      await button(approver.getByRole('dialog'), '同意').click()
      await sees(approver, '已同意')
      await approver.close()
    }
  }

  await page.goto('/fin/budget')
  await button(page, '编制预算').click()
  await page.getByRole('dialog').getByRole('combobox', { name: '部门' }).fill('质量部')
  await page.getByRole('treeitem', { name: '质量部' }).click()
  await choose(page, '科目', '660203')
  await number(page, '全年金额').fill('12000')
  // Saving with a yearly amount that is not yet spread over the months must be refused. Spreading
  // 12000 over 12 months gives 1000 a month, the figure the claim is later measured against.
  await page.keyboard.press('Control+Enter')
  await sees(page, '请先平均分摊到各月，或清空')
  await button(page, '平均分摊到 12 个月').click()
  await sees(page, '合计 ¥12,000.00')
  // With this setting an overrun is reported but does not stop the claim, which the later steps
  // rely on.
  await pick(page, '预算控制', '提醒')
  await button(page, '保存').click()
  await expect(row(page, '质量部')).toContainText('¥0.00')

  await employee.goto('/fin/loan')
  await button(employee, '新增借款单').click()
  await number(employee, '金额').fill('1000')
  await button(employee, '保存').click()
  await press(row(employee, '唐莉'), '提交')
  await sees(employee, '已提交审批')
  await expect(employee.locator('.ant-table-row')).toHaveCount(1)
  const loan = db(loans).rows.at(-1)!
  await approve(loan.loanNo)
  await employee.reload()
  // The employee sees the approved loan waiting for payment but is offered no button to pay it.
  await expect(rowButtons(row(employee, '待付款'), '付款')).toHaveCount(0)
  await page.goto('/fin/loan')
  await pay(page, row(page, loan.loanNo))
  await expect(row(page, loan.loanNo)).toContainText('未还 1,000.00')

  await page.goto('/fin/claim')
  await button(page, '新增报销单').click()
  await page.getByRole('combobox', { name: '报销人' }).fill('唐莉')
  await page.locator('.ant-select-item-option:visible', { hasText: '唐莉' }).last().click()
  await pick(page, '冲抵借款', '未还 ¥1,000.00')
  // The loan belongs to 唐莉, so changing the claimant has to drop the offset already picked.
  await choose(page, '报销人', '蔡文')
  await sees(page, '不冲抵借款')

  await employee.goto('/fin/claim')
  await button(employee, '新增报销单').click()
  await pick(employee, '冲抵借款', '未还 ¥1,000.00')
  await choose(employee, '费用科目', '660203')
  await number(employee, '金额').fill('1500')
  await button(employee, '保存草稿').click()
  await press(row(employee, '唐莉'), '编辑')
  await field(employee, '报销事由').fill('供应商现场审核')
  // The wait starts before the click, or a fast request could be over before anyone listens for
  // it.
  const saving = employee.waitForRequest((request) => request.method() === 'PUT')
  await button(employee, '保存草稿').click()
  expect((await saving).postDataJSON()).toMatchObject({ userId: null, deptId: null, loanId: loan.id })
  await press(row(employee, '唐莉'), '提交')
  // The claim of 1500 against the month's 1000 is 500 over. The warning dialog appears instead of
  // the success message, yet the claim goes on to approval.
  await expect(employee.getByRole('dialog').getByRole('listitem')).toContainText('超出 500.00')
  await expect(employee.locator('.ant-message', { hasText: '已提交' })).toHaveCount(0)
  await employee.close()

  const claim = db(expenseClaims).rows.at(-1)!
  await approve(claim.claimNo)
  // The claim form filled in earlier was never saved, so leaving it can raise a browser prompt.
  // Accepting it lets the navigation go on.
  page.on('dialog', (leaving) => leaving.accept())
  await page.goto('/fin/claim')
  await expect(row(page, claim.claimNo)).toContainText('冲抵 ¥1,000.00')
  // 1500 claimed less the loan of 1000 leaves 500 to pay out.
  await pay(page, row(page, claim.claimNo), '应付给报销人 ¥500.00')
  // The claim was taken from the store before payment, but it is the live row, so the voucher id
  // set since then can be read from it.
  await button(row(page, claim.claimNo), db(vouchers).get(claim.voucherId!).voucherNo).click()
  await expect(row(page, '工商银行基本户')).toContainText('500.00')
  await page.getByRole('button', { name: /^审\s?核$/ }).click()
  await page.getByRole('button', { name: /^记\s?账$/ }).click()
  await expect.poll(() => db(vouchers).get(claim.voucherId!).status).toBe('POSTED')

  await page.goto('/fin/budget')
  // The budget is charged with the whole 1500, not with the 500 paid in cash.
  await expect(row(page, '质量部')).toContainText('¥1,500.00')
  await page.getByText('预算编制').click()
  await press(row(page, '质量部'), '删除')
  await confirm(page)
  await expect(row(page, '质量部')).toHaveCount(0)

  await page.goto('/fin/loan')
  await press(row(page, '行业展会备用金'), '还款')
  await choose(page, '收款账户', '1001')
  await number(page, '还款金额').fill('9000')
  await button(page, '确定').click()
  await expect(number(page, '还款金额')).toHaveAccessibleDescription('不能大于 3,000')
  // The amount field has to accept a typed currency sign and thousands separator, and exactly the
  // outstanding 3,000 is allowed.
  await number(page, '还款金额').fill('¥3,000')
  await button(page, '确定').click()
  await expect(row(page, '行业展会备用金')).not.toContainText('未还')
  await expect(row(page, loan.loanNo)).toContainText('已还清')
  await page.getByRole('link', { name: loan.loanNo }).click()
  await expect(row(page, '报销冲抵')).toContainText(claim.claimNo)
  expect(auditBooks(db)).toEqual([])
})

test('a refused claim tells why, and is corrected and submitted again where its notice leads', async ({
  page,
  demo,
}) => {
  const { db } = demo.server
  // Submission and refusal happen in the store, so the browser part starts at the point where the
  // claimant reads the reason. The flow instance id is read after submitting, since that is what
  // the task lookup needs.
  const claim = db(expenseClaims).rows.findLast(({ status, userId }) => status === 'DRAFT' && userId === 3)!
  submitClaim(actor(db, 'sales'), claim)
  const [task] = openTasks(db, db(instances).get(claim.flowInstanceId!))
  reject(db, task!, actor(db, task!.userId).user, '发票抬头有误')

  await demo.signIn(page, 'sales')
  await page.goto(`/fin/claim?id=${claim.id}`)
  await sees(page, '发票抬头有误')
  await button(page, '编辑').click()
  await field(page, '报销事由').fill('已换票')
  await button(page, '保存草稿').click()
  await sees(page, '已换票')
  await button(page, '提交').click()
  await sees(page, '等待审批人处理。')
  expect(claim).toMatchObject({ status: 'APPROVING', remark: '已换票' })
})

test('what AI has read opens as a claim and shows the account that it could not match', async ({
  page,
  demo,
}) => {
  await demo.signIn(page, 'sales')
  await page.goto('/fin/claim')
  await button(page, 'AI 识别录入').click()
  await page.getByRole('dialog').getByRole('textbox').fill('事由：拜访客户\n费用类型：打车\n金额：86.5')
  await button(page, '开始识别').click()
  await button(page, '填入表单').click()
  await sees(page, '合计 ¥86.50')
  // The account for 打车 is left for the user to choose, so the word itself must show in the warning
  // while amount and reason are filled in.
  await expect(page.locator('.ai-warn .ai-warn-text')).toContainText('打车')
  await expect(page.getByRole('textbox', { name: '报销事由' })).toHaveValue('拜访客户')
})
