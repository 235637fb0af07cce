/*
 * Checks the general ledger in the browser: vouchers, books, statements and the closing of a
 * period. The main test posts a voucher in an earlier month, follows it from the trial balance and
 * from the income statement, closes the month, and then reverses the voucher. It measures against
 * the amount shown at the start, so existing demo entries do not matter. The other tests hold back
 * or cut off server answers to see which buttons stay disabled meanwhile, and check that the
 * auxiliary ledger loads when its dimension is picked.
 */
import type { Locator, Page } from '@playwright/test'
import type { PrintJob } from '../src/api/system/print.ts'
import { auditBooks } from '../demo-server/books/audit.ts'
import { vouchers } from '../demo-server/books/vouchers.ts'
import { monthDay } from '../demo-server/clock.ts'
import { expect, test } from './fixtures'
import {
  button,
  chooseIn,
  closeMonth,
  dialog,
  enterDateIn,
  firstRow,
  openTab,
  press,
  row,
  sentBy,
  told,
  top,
} from './steps.ts'

/**
 * Expects an unposted voucher in the top layer. Approval comes before posting, and the button for
 * undoing the posting is the sign that it went through, so callers may read the store or navigate
 * afterwards.
 */
async function post(page: Page) {
  await button(top(page), '审核').click()
  await button(top(page), '记账').click()
  await expect(button(top(page), '撤销记账')).toBeVisible()
}

test('a voucher goes through the books and the close, and its reversal takes it out again', async ({
  page,
  demo,
}) => {
  test.slow()
  const date = monthDay(-1, 15)
  const month = date.slice(0, 7)
  // All three forms come from one date: 2024-03-15 would give the month 2024-03 and the heading
  // "2024 年 3 月", where Number drops the leading zero.
  const monthText = `${date.slice(0, 4)} 年 ${Number(date.slice(5, 7))} 月`
  const SUMMARY = '购买打印纸'

  // Returns the link itself so that a caller can read its amount and also click through it. The
  // wait for the month's heading matters: without it the figure of the period shown before could
  // be read.
  async function adminExpenses(): Promise<Locator> {
    await page.goto('/fin/report')
    await page.getByText('利润表', { exact: true }).click()
    await enterDateIn(page.getByRole('textbox', { name: '期间', exact: true }), month)
    await expect(page.locator('.paper').getByText(monthText, { exact: true })).toBeVisible()
    return row(page, '管理费用').getByRole('button').first()
  }
  const amountOf = async (link: Locator) => Number((await link.innerText()).replaceAll(',', ''))

  await demo.signIn(page, 'accountant')
  const before = await amountOf(await adminExpenses())

  await page.goto('/fin/voucher')
  await page.getByRole('button', { name: '新增凭证' }).click()
  await enterDateIn(top(page).getByLabel('凭证日期'), date)
  // Rows count from zero. The locator is resolved again on each use, so it keeps working when the
  // table redraws.
  const entry = (index: number, label: string) =>
    top(page).locator('.entry-table .ant-table-row').nth(index).getByLabel(label, { exact: true })
  await entry(0, '摘要').fill(SUMMARY)
  await chooseIn(entry(0, '科目'), '660202')
  await chooseIn(entry(0, '部门'), '财务部')
  await entry(0, '借方金额').fill('1234.56')
  await entry(1, '摘要').fill(SUMMARY)
  await chooseIn(entry(1, '科目'), '100201')
  await entry(1, '贷方金额').fill('1234.56')
  await page.keyboard.press('Control+Enter')
  await post(page)
  // post has waited for the posting to show, so the newest row in the store is this voucher.
  const { voucherNo } = demo.server.db(vouchers).rows.at(-1)!

  // Goes from the trial balance to the account and on to the voucher, which is left open in the
  // top layer. reverse depends on finding it there.
  async function openFromBooks() {
    await page.goto('/fin/book')
    await enterDateIn(page.getByPlaceholder('开始期间'), month)
    await button(page, '查询').click()
    await expect(page.getByText('试算平衡')).toBeVisible()
    await button(page, '660202').click()
    await row(page, SUMMARY).getByRole('button', { name: voucherNo }).click()
    await expect(top(page).getByText('财务部')).toBeVisible()
  }
  await openFromBooks()

  const line = await adminExpenses()
  // Compared loosely because adding 1234.56 to a floating-point number may miss the last digits.
  expect(await amountOf(line)).toBeCloseTo(before + 1234.56)
  await line.click()
  await button(dialog(page), '660202').click()
  await button(dialog(page), voucherNo).click()
  await expect(top(page).getByText(SUMMARY).first()).toBeVisible()

  await page.goto('/fin/period')
  await enterDateIn(page.getByPlaceholder('结账期间'), month)
  await button(page, '增值税结转').click()
  await button(dialog(page), '结转').click()
  // Either outcome must be on screen before the next check, since isVisible answers at once and
  // does not wait.
  await expect(dialog(page).getByText(/增值税已结转|没有需要结转/)).toBeVisible()
  // A month of large purchases leaves nothing to transfer.
  if (await button(page, '查看凭证').isVisible()) {
    await button(page, '查看凭证').click()
    await post(page)
  }
  await page.goto('/fin/period')
  await closeMonth(page, monthText)

  async function reverse() {
    await openFromBooks()
    await button(top(page), '红字冲销').click()
    await enterDateIn(dialog(page).getByLabel('冲销日期'), date)
    await button(dialog(page), '确定').click()
  }
  // The first attempt falls in the closed month and must be refused. Once the period is open
  // again, the same steps succeed.
  await reverse()
  await told(page, `期间 ${month} 已结账`)

  await page.goto('/fin/period')
  await press(row(page, monthText), '重新打开账期')
  await button(dialog(page), '确定').click()
  await told(page, '账期已重新打开')
  await reverse()
  await told(page, '已生成红字凭证')
  // The reversal starts as a draft, so it is looked up among the drafts of that month and posted
  // before the statement is read again.
  await page.goto('/fin/voucher?status=DRAFT')
  await enterDateIn(page.getByLabel('期间', { exact: true }), month)
  await page
    .getByRole('button', { name: /查 ?询/ })
    .first()
    .click()
  await row(page, `冲销 ${voucherNo}`).getByRole('link', { name: /^JZ/ }).first().click()
  await post(page)

  // Exact equality is right here, as both numbers are parsed from displayed text and nothing is
  // added to them.
  expect(await amountOf(await adminExpenses())).toBe(before)
  expect(auditBooks(demo.server.db)).toEqual([])
})

test('a period cannot be closed while its check runs', async ({ page, demo }) => {
  // The promise's executor runs immediately, so answer already releases the held check by the time
  // the route can be hit.
  let answer = () => {}
  const answered = new Promise<void>((resolve) => (answer = resolve))
  await page.route('**/api/fin/period/*/check', async (route) => {
    await answered
    await route.fulfill({ json: { code: 200, data: [{ level: 'WARN', name: '银行对账' }] } })
  })
  await demo.signIn(page, 'accountant')
  await page.goto('/fin/period')

  await press(firstRow(page), '结账')
  await expect(button(dialog(page), '结账')).toBeDisabled()
  answer()
  await expect(dialog(page).getByText('银行对账')).toBeVisible()
  // The finished check holds one warning, so closing stays blocked until the box is ticked.
  await expect(button(dialog(page), '结账')).toBeDisabled()
  await dialog(page).getByRole('checkbox').check()
  await expect(button(dialog(page), '结账')).toBeEnabled()

  await button(dialog(page), '取消').click()
  // The gate is already open, so this second check is answered without delay by the same route.
  await button(page, '结账检查').click()
  await expect(page.getByRole('status').getByText('1 项提示')).toBeVisible()
})

test('a statement is exported and printed only when it has loaded', async ({ page, demo }) => {
  const [print, save] = [
    page.getByRole('button', { name: 'Print' }),
    page.getByRole('button', { name: 'Export' }),
  ]
  // Cutting off one request of the income statement makes that statement fail while the others
  // still load.
  await page.route('**/api/fin/report/income/trend*', (route) => route.abort())
  await demo.signIn(page, 'accountant', { locale: 'en-US' })
  await page.goto('/fin/report')
  await expect(print).toBeEnabled()

  await page.getByText('Income Statement').click()
  await expect(page.getByRole('button', { name: 'Try Again' })).toBeVisible()
  await expect(print).toBeDisabled()
  await expect(save).toBeDisabled()

  await page.getByText('Cash Flow Statement').click()
  // The download is awaited together with the click, so it cannot slip past between the two.
  const [download] = await Promise.all([page.waitForEvent('download'), save.click()])
  expect(download.suggestedFilename()).toMatch(/^Cash Flow Statement_.*\.xlsx$/)
  const { docs } = (await sentBy(page, 'POST', '/print/pdf', () => print.click())) as PrintJob
  const { columns } = docs[0]!
  // The keys stay Chinese under the English locale; just the titles are translated.
  expect(columns.map(({ key, title }) => `${key} ${title}`)).toEqual(['项目 Item', '行次 #', '金额 Amount'])
})

test('the auxiliary ledger waits to be asked, and follows its dimension at once', async ({ page, demo }) => {
  await demo.signIn(page, 'accountant')
  await page.goto('/fin/book')
  await openTab(page, '辅助核算')
  await expect(page.getByText('查询后显示余额')).toBeVisible()

  // Before this click the page merely invites a query. Picking the dimension must load the
  // balances without pressing the query button.
  await page.getByRole('main').getByText('客户', { exact: true }).click()
  await expect(page.getByRole('columnheader', { name: '客户' }).first()).toBeVisible()
  await expect(row(page, '1122 应收账款')).toContainText('C0001')
})
