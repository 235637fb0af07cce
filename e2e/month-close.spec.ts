/*
 * Plays the last Saturday of October 2027 and the Monday after it through the browser, with
 * several employees signed in side by side on one demo server. What one person does turns up as
 * work for the next: overtime and a claim are approved and paid, the month is costed and closed,
 * and a receipt in November earns a commission. The steps build on each other's records, so their
 * order matters. Figures from different screens are compared with one another and with the
 * server's own tables.
 */
import type { Locator, Page } from '@playwright/test'
import type { CockpitData } from '../src/api/bi/cockpit.ts'
import { auditBooks } from '../demo-server/books/audit.ts'
import { bills, openAmount } from '../demo-server/books/bills.ts'
import { balanceOf } from '../demo-server/books/vouchers.ts'
import { setClock } from '../demo-server/clock.ts'
import { expenseClaims } from '../demo-server/modules/fin/expenses/claimBook.ts'
import { settlements } from '../demo-server/modules/fin/settlementBook.ts'
import { customers } from '../demo-server/modules/scm/partners.ts'
import { expect, test } from './fixtures.ts'
import {
  agree,
  answer,
  button,
  chooseIn,
  closeMonth,
  dialog,
  enterDateIn,
  openTab,
  press,
  row,
  takeUp,
  told,
  top,
} from './steps.ts'

/**
 * October ends between the two days: the work falls in the month to be closed, the approvals and
 * the close in the next.
 */
const [SATURDAY, MONDAY] = ['2027-10-30', '2027-11-01']
const [BEFORE, MONTH] = ['2027-09', '2027-10']
/**
 * 2027-09 becomes 2027 年 9 月, as Number drops the leading zero.
 */
const monthText = (month: string) => `${month.slice(0, 4)} 年 ${Number(month.slice(5))} 月`

test.use({ now: `${SATURDAY} 17:00:00` })

const figure = (page: Page, label: string) =>
  page.locator('.figure-card', { has: page.getByText(label, { exact: true }) }).locator('.value')

/**
 * Waits for a digit first, since a figure still loading has none and would be read as 0. All but
 * digits, point and minus is dropped, so ¥ 12,345.60 gives 12345.6; a text with two numbers would
 * run them together.
 */
async function amountOf(text: Locator): Promise<number> {
  await expect(text).toHaveText(/\d/)
  return Number((await text.innerText()).replaceAll(/[^\d.-]/g, ''))
}

/** Page by page, for as long as the list offers rows to select. */
async function handleAll(page: Page, action: string, said: string): Promise<void> {
  // Ant Design may draw a space between the two Chinese characters of a button, so one is allowed
  // after each character of the action. The bracket that opens the count keeps out a button with
  // the bare word.
  const run = page.getByRole('button', { name: new RegExp(`${[...action].join('\\s?')}（`) })
  const rows = page.locator('tr.ant-table-row')
  const open = page.getByRole('checkbox', { disabled: false })
  // The count in the loop does not wait, so without this the loop could find an empty table and
  // end before the list has loaded.
  await expect(rows.filter({ has: open }).first()).toBeVisible()
  while (await rows.filter({ has: open }).count()) {
    // The key marks one row of the batch. The loop goes on when that row has left the list or can
    // no longer be ticked; counting earlier might see the old page and handle the same rows twice.
    const key = await rows.filter({ has: open }).first().getAttribute('data-row-key')
    const handled = page.locator(`tr[data-row-key="${key}"]`).getByRole('checkbox', { disabled: false })
    await page.locator('thead').getByRole('checkbox').check()
    await run.click()
    await answer(page, '确定', said)
    await expect(handled).toHaveCount(0)
  }
}

test('a month is worked, paid, costed, closed and reported', async ({ demo, browser }) => {
  test.slow()
  const { db } = demo.server
  let time = `${SATURDAY} 17:00:00`

  // Gives the user a page with a session of its own, set to the time that holds at the call; pages
  // opened earlier keep theirs. The offset fixes the moment wherever the test runs: 2027-10-30
  // 17:00:00 becomes 2027-10-30T17:00:00+08:00.
  async function comes(username: string): Promise<Page> {
    const page = await browser.newPage({ baseURL: demo.url })
    await page.clock.setSystemTime(`${time.replace(' ', 'T')}+08:00`)
    await demo.signIn(page, username)
    return page
  }

  const worker = await comes('baiyang')

  await test.step('a worker comes in on a Saturday and has paid for a journey', async () => {
    await worker.goto('/hr/self')
    await openTab(worker, '请假加班')
    await button(worker, '申请加班').click()
    // Nine to twelve is 3 hours, the figure that the payroll and the payslip must repeat later.
    await enterDateIn(dialog(worker).getByPlaceholder('开始日期'), `${SATURDAY} 09:00`)
    await enterDateIn(dialog(worker).getByPlaceholder('结束日期'), `${SATURDAY} 12:00`)
    await button(dialog(worker), '提交').click()
    await expect(row(worker, '加班费')).toContainText('3 小时')

    await worker.goto('/fin/claim')
    await button(worker, '新增报销单').click()
    await chooseIn(top(worker).getByRole('combobox', { name: '费用科目' }), '660203')
    await top(worker).getByRole('spinbutton', { name: '金额' }).fill('680')
    await button(top(worker), '保存草稿').click()
    await press(row(worker, '680.00'), '提交')
    await told(worker, '已提交')
  })
  // The claim was just submitted, so it is the last row. Its number leads the approvers and the
  // cashier to it.
  const { claimNo } = db(expenseClaims).rows.at(-1)!

  time = `${MONDAY} 09:30:00`
  // The variable sets the browsers opened from here on, and setClock the server; moved apart, they
  // would disagree about the current month.
  setClock(time)
  const cashier = await comes('shixin')
  const accountant = await comes('accountant')

  await test.step('the foreman and the accountant approve, and the cashier pays the claim', async () => {
    const foreman = await comes('dengjun')
    await agree(foreman, '请假与加班审批')
    await agree(foreman, claimNo)
    await foreman.close()
    await agree(accountant, claimNo)

    await takeUp(cashier, '待付款的报销单')
    await press(row(cashier, claimNo), '付款')
    await chooseIn(dialog(cashier).getByRole('combobox', { name: '付款账户' }), '100201')
    await answer(cashier, '确定', '凭证已生成')
  })

  await test.step('HR makes the payroll of the attendance, and the cashier pays it out', async () => {
    const hr = await comes('hr')
    await hr.goto('/hr/payroll')
    await button(hr, '生成').click()
    // On 1 November the dialog proposes the month that has just ended.
    await expect(dialog(hr).getByLabel('工资月份')).toHaveValue(MONTH)
    await answer(hr, '生成', '工资表已生成')
    await expect(row(hr, '白杨')).toContainText('3 小时')
    await button(hr, '确认').click()
    await answer(hr, '确定', '计提凭证已生成')
    await hr.close()

    await takeUp(cashier, '工资待发放')
    await button(cashier, '发放').click()
    await chooseIn(dialog(cashier).getByRole('combobox', { name: '付款账户' }), '100201')
    await answer(cashier, '发放', '发放凭证已生成')
    await cashier.close()

    await worker.goto('/hr/self')
    await openTab(worker, '工资条')
    await expect(worker.getByText('（3 小时）')).toBeVisible()
    await worker.close()
  })

  await test.step('the check before the close says what is still missing, and the accountant does it', async () => {
    await accountant.goto('/fin/period')
    await enterDateIn(accountant.getByPlaceholder('结账期间'), MONTH)
    await button(accountant, '结账检查').click()
    // The check has to name the gaps before the work below is done, which shows that it notices
    // them.
    for (const missing of [
      '资产尚未计提折旧',
      '本期尚未核算成本',
      '收付款单未生成凭证',
      '凭证未记账',
      '个项目尚未月结',
    ])
      await expect(accountant.getByText(missing)).toBeVisible()

    for (const kind of ['应收单', '应付单', '收款单', '付款单']) {
      await takeUp(accountant, `待生成凭证的${kind}`)
      await handleAll(accountant, '生成凭证', '已生成')
    }
    await accountant.goto('/fin/asset')
    await openTab(accountant, '折旧计提')
    await enterDateIn(accountant.getByLabel('期间', { exact: true }), MONTH)
    await button(accountant, '计提本期折旧').click()
    await told(accountant, '项资产的折旧')
    await accountant.goto('/fin/cost')
    await enterDateIn(accountant.getByLabel('期间', { exact: true }), MONTH)
    await button(accountant, '核算成本').click()
    await answer(accountant, '确定', '核算完成')
  })

  // Review comes before posting, and takeUp is called a second time because the reviewed vouchers
  // form a list of their own.
  const postAll = async () => {
    await takeUp(accountant, `待审核凭证 ${MONTH}`)
    await handleAll(accountant, '审核', '审核成功')
    await takeUp(accountant, `待记账凭证 ${MONTH}`)
    await handleAll(accountant, '记账', '记账成功')
  }
  await test.step('the vouchers are posted, the VAT is transferred, and the month is closed', async () => {
    await postAll()
    // The earlier month is closed first. In both, the transfer adds a voucher that postAll has not
    // seen, so it is reviewed and posted on its own before the close.
    for (const month of [BEFORE, MONTH]) {
      await accountant.goto('/fin/period')
      await enterDateIn(accountant.getByPlaceholder('结账期间'), month)
      await button(accountant, '增值税结转').click()
      await answer(accountant, '结转', '增值税结转完成')
      await button(dialog(accountant), '查看凭证').click()
      await button(top(accountant), '审核').click()
      await button(top(accountant), '记账').click()
      // The offer to undo shows that the posting is done; leaving the page sooner could cut the
      // request off.
      await expect(button(top(accountant), '撤销记账')).toBeVisible()
      await accountant.goto('/fin/period')
      await closeMonth(accountant, monthText(month))
      await expect(row(accountant, monthText(month))).toContainText('已结账')
    }
  })

  await test.step('statements, stock, bills and reports show the same figures', async () => {
    await accountant.goto('/jxc/assets')
    await enterDateIn(accountant.getByLabel('截至日期'), `${MONTH}-31`)
    // Shows that the page has moved to the chosen day, so that no figure is read from before the
    // date was entered.
    await expect(accountant.getByText(`截至 ${MONTH}-31 日终`)).toBeVisible()
    const shown = async (label: string) => amountOf(figure(accountant, label))
    const [cash, bank] = [await shown('现金'), await shown('银行存款')]
    const [receivable, payable] = [await shown('应收账款'), await shown('应付账款')]

    await accountant.goto('/fin/report')
    await enterDateIn(accountant.getByRole('textbox', { name: '期间', exact: true }), MONTH)
    const cell = (line: string, column: number) =>
      amountOf(row(accountant, line).getByRole('button').nth(column))
    await expect(accountant.locator('.paper').getByText(`${monthText(MONTH)}末`)).toBeVisible()
    expect(await cell('货币资金', 0)).toBeCloseTo(cash + bank)
    expect(await cell('应收账款', 0)).toBe(receivable)
    // What was received without a bill is owed as well.
    expect(await cell('应付账款', 2)).toBeCloseTo(payable - balanceOf(db, '2204', 202710))
    await accountant.getByText('利润表', { exact: true }).click()
    const profit = await cell('净利润', 0)
    await row(accountant, '营业收入').getByRole('button').first().click()
    const sales = await amountOf(row(accountant, '主营业务收入').getByRole('cell').nth(1))

    await accountant.goto('/fin/analysis')
    await openTab(accountant, '存货对账')
    await expect(accountant.getByText('全部一致')).toBeVisible()
    for (const account of ['原材料', '半成品', '库存商品', '周转材料'])
      await expect(row(accountant, account)).toContainText('一致')

    const manager = await comes('luyuan')
    await manager.goto('/bi/cockpit')
    // The cockpit counts in units of ten thousand with one decimal: 123,456 reads as ¥ 12.3 万.
    await expect(figure(manager, '应收余额')).toHaveText(`¥ ${(receivable / 10_000).toFixed(1)} 万`)
    const synced = manager.waitForResponse('**/api/bi/cockpit')
    await button(manager, '立即同步').click()
    const { trend } = ((await (await synced).json()) as { data: CockpitData }).data
    // The trend names its months without a hyphen, here 202710. The comparisons below allow a
    // difference of less than half a cent.
    const figures = trend.find(({ period }) => String(period) === MONTH.replace('-', ''))!
    expect(figures.netProfit).toBeCloseTo(profit)
    expect(figures.sales).toBeCloseTo(sales)
  })

  await test.step("the new month's first receipt earns a commission", async () => {
    const debt = db(bills).rows.findLast((bill) => bill.kind === 'AR' && openAmount(bill) > 0)!
    await accountant.goto('/fin/receipt')
    await button(accountant, '新增收款').click()
    await chooseIn(
      top(accountant).getByRole('combobox', { name: '客户' }),
      db(customers).get(debt.partnerId).code,
    )
    await chooseIn(top(accountant).getByRole('combobox', { name: '结算账户' }), '100201')
    await button(accountant, '全部核销').click()
    await button(accountant, '确认收款').click()
    await told(accountant, '收款成功')

    await accountant.goto('/fin/commission')
    await expect(accountant.getByText('本期尚未计算提成').last()).toBeVisible()
    await button(accountant, '计算提成').click()
    await told(accountant, '提成已计算')
    const cells = accountant.locator('tr.ant-table-row').getByRole('cell')
    const received = await amountOf(cells.nth(4))
    expect(received).toBe(db(settlements).rows.at(-1)!.amount)
    // The commission is 0.2%: 10,000 received would earn 20.
    expect(await amountOf(cells.nth(5))).toBeCloseTo(received * 0.002)
  })
  expect(auditBooks(db)).toEqual([])
})
