/*
 * Settles what customers owe and what suppliers are owed, by driving the finance pages and
 * comparing them with the demo server's store. Most scenarios create a partner of their own, so
 * rows can be found by one name and totals are not disturbed by demo data. Bills are mostly raised
 * directly in the store, while settlements, offsets and refunds are entered through the browser.
 * Several tests cut off or delay one request to show that a payment is neither lost nor doubled.
 * The order of steps matters throughout, because later balances are the result of earlier
 * settlements.
 */
import type { Page } from '@playwright/test'
import readXlsxFile from 'read-excel-file/node'
import { actor } from '../demo-server/access.ts'
import { auditBooks } from '../demo-server/books/audit.ts'
import { bills, openAmount, raiseBill } from '../demo-server/books/bills.ts'
import { day, monthDay } from '../demo-server/clock.ts'
import { settlements } from '../demo-server/modules/fin/settlementBook.ts'
import { customers, suppliers } from '../demo-server/modules/scm/partners.ts'
import { approveFully } from '../demo-server/modules/workflow/start.ts'
import type { Database } from '../demo-server/state.ts'
import { expect, test } from './fixtures.ts'
import {
  answer,
  button,
  choose,
  importSheet,
  number,
  pick,
  press,
  row,
  rowButtons,
  sees,
  sentBy,
  told,
} from './steps.ts'

const NAME = '临海泵业'

/**
 * Expects the offset page to be open. It saves a freight offset of 200 and reviews it, which
 * produces a red bill of -200 for the customer together with a voucher; later sums depend on both.
 */
async function reviewOffset(page: Page): Promise<void> {
  await button(page, '新增冲账单').click()
  await choose(page, '客户', NAME)
  await pick(page, '冲账项目', '运费')
  await number(page, '冲账金额').fill('200')
  await answer(page, '保存', '保存成功')
  await press(row(page, NAME), '复核')
  await answer(page, '确定', '已复核，红字单据和凭证已生成')
}

/** Nothing more is sold to them, but what they owe is settled all the same. */
function newCustomer(db: Database) {
  // Customer 2 serves as a template. Its id is left out so that the insert hands out a new one,
  // and the code and name are replaced to tell the copy apart.
  const { id: _id, ...model } = db(customers).get(2)
  const { id: partnerId } = db(customers).insert({ ...model, code: 'C9001', name: NAME, status: 0 })
  // Raises receivables for this customer alone. A negative amount gives a red bill, and a currency
  // is passed just for foreign ones.
  const bill = (amount: number, currency?: string) =>
    raiseBill(actor(db, 'accountant'), { kind: 'AR', partnerId, sourceType: 'TICKET', amount, currency })
  return { partnerId, bill }
}

test('an overpayment becomes an advance, pays the next bill, and the statement closes on the rest', async ({
  page,
  demo,
}) => {
  const { db } = demo.server
  const { bill } = newCustomer(db)
  // Both bills are raised, in this order, though the first is the one needed by name. The 500
  // takes part later through automatic settlement.
  const [first] = [bill(1000), bill(500)]
  await demo.signIn(page, 'admin')

  await page.goto('/fin/offset')
  await reviewOffset(page)

  await page.goto('/fin/invoice')
  await button(page, '登记销项发票').click()
  await choose(page, '客户', NAME)
  await page.getByRole('textbox', { name: '发票号码' }).last().fill('90010001')
  await page.getByRole('checkbox', { name: first.billNo }).check()
  await button(page, '保存').click()
  await expect(row(page, '90010001')).toContainText('已勾稽')

  await page.goto('/fin/receipt')
  await button(page, '新增收款').click()
  await choose(page, '客户', NAME)
  await choose(page, '结算账户', '100201')
  await number(page, `折让 / 抹零 ${first.billNo}`).fill('10')
  // The discount of 10 leaves 990 of the first bill to settle, so 1000 must be refused.
  await number(page, `本次核销 ${first.billNo}`).fill('1000')
  await number(page, '本次收款').fill('2000')
  await expect(number(page, `本次核销 ${first.billNo}`)).toHaveAccessibleDescription('不能大于 990')
  await button(page, '自动核销').click()
  // Automatic settlement takes 990 and 500 and sets off the red bill of 200, which makes 1290. Out
  // of 2000 received, 710 is left over.
  await expect(page.getByText('本次金额比核销合计多 ¥710.00')).toBeVisible()
  // A surplus may not be left unexplained: confirming stays blocked until it is turned into an
  // advance.
  await expect(page.getByRole('button', { name: '确认收款' })).toBeDisabled()
  await page.getByRole('checkbox', { name: '多收部分转为预收款' }).check()
  await button(page, '确认收款').click()
  await expect(row(page, NAME)).toContainText('转预收 710.00')
  await row(page, NAME).getByRole('checkbox').check()
  await button(page, '生成凭证（1）').click()
  await answer(page, '确定', '已生成 1 张凭证')

  await page.goto('/fin/ar')
  await expect(row(page, first.billNo)).toContainText('已开齐')
  await row(page, first.billNo).getByRole('checkbox').check()
  await button(page, '生成凭证（1）').click()
  await answer(page, '确定', '已生成 1 张凭证')

  await page.goto('/fin/voucher')
  await button(page, '展开').click()
  await page.getByRole('textbox', { name: '关键' }).fill(NAME)
  await page.keyboard.press('Enter')
  // The three are the vouchers of the offset, of the receipt and of the first bill.
  await expect(page.getByRole('row', { name: '未审核' })).toHaveCount(3)
  // Vouchers have to be approved before they can be posted. The first checkbox selects the whole
  // list, and the pattern accepts whatever count the button shows, as in 审核（3）.
  for (const step of ['审核', '记账']) {
    await page.getByRole('checkbox').first().check()
    await button(page, new RegExp(`${step}（\\d+）$`)).click()
    await answer(page, '确定', `${step}成功`)
    await expect(page.getByRole('row', { name: `已${step}` })).toHaveCount(3)
  }

  await page.goto('/fin/bank')
  await choose(page, '选择银行账户', '100201')
  await button(page, '导入对账单').click()
  // The bank line carries the full 2000 received, not the 1290 settled, so that it matches the
  // receipt.
  await importSheet(page, [
    ['交易日期', '收入', '摘要'],
    [day(), 2000, NAME],
  ])
  await sees(page, '成功导入 1 行')
  await button(page, '取消').click()
  await button(page, '自动勾对').click()
  await expect(row(page, NAME).getByRole('button', { name: '取消勾对' })).toBeVisible()

  await page.goto('/fin/ar')
  await button(page, '手工录入').click()
  await choose(page, '客户', NAME)
  await number(page, '金额').fill('300')
  await answer(page, '保存', '保存成功')
  await page.goto('/fin/advance')
  await press(row(page, NAME), '核销')
  await button(page, '按到期日自动填写').click()
  await button(page, '确认核销').click()
  // The new bill of 300 is paid from the advance of 710, which leaves 410.
  await expect(row(page, NAME)).toContainText('余 ¥410.00')

  bill(900)
  await page.goto('/fin/partner-statement')
  await choose(page, '客户', NAME)
  // The bill of 900 less the remaining advance of 410 closes at 490.
  await expect(row(page, '本期合计')).toContainText('490.00')
  // One failure is enough: changing the dates triggers the request that is cut off, and the retry
  // then gets through.
  await page.route(/api\/fin\/partner-statement/, (route) => route.abort(), { times: 1 })
  await page.getByPlaceholder('开始日期').click()
  // An earlier start date changes the opening part of the statement, while the closing balance
  // must still be 490.
  await page.getByPlaceholder('开始日期').fill(day(-400))
  await page.keyboard.press('Enter')
  await page.getByPlaceholder('结束日期').press('Enter')
  await expect(page.getByRole('button', { name: '打印' })).toBeDisabled()
  await button(page, '重试').click()
  const job = await sentBy(page, 'POST', '/print/pdf', () => button(page, '打印').click())
  // The job is searched as text, and the pattern lets quotes and punctuation stand between the
  // label and its amount.
  expect(JSON.stringify(job)).toMatch(/期末余额[^\d]*490\.00/)
  expect(auditBooks(db)).toEqual([])
})

test('a red foreign bill is refunded once although reading it back fails, and the refund is cancelled', async ({
  page,
  demo,
}) => {
  const { db } = demo.server
  const red = newCustomer(db).bill(-500, 'USD')
  await demo.signIn(page, 'accountant')
  await page.goto('/fin/ar')
  await press(row(page, red.billNo), '客户退款')
  await choose(page, '出款账户', '100201')
  // The bill stands at -500, but the refund is proposed as a positive amount.
  await expect(number(page, '实际退款金额')).toHaveValue('500.00')
  await number(page, '实际退款金额').fill('200')
  // The pattern ends in an id, so it hits the reading of a saved settlement and not its
  // submission. The refund must be reported as made all the same, or the user might enter it
  // again.
  await page.route(/settlement\/receipt\/\d+$/, (route) => route.abort(), { times: 1 })
  await button(page, '确认客户退款').click()
  await told(page, '客户退款已提交')
  // Refunding 200 of -500 leaves -300, with the sign of the red bill kept.
  await expect(row(page, red.billNo)).toContainText('原币 -200.00，余 -300.00')

  await page.goto('/fin/receipt')
  await pick(page, '业务类型', '客户退款')
  await press(row(page, NAME), '撤销退款')
  await page.getByRole('textbox', { name: '撤销原因' }).fill('账户有误')
  await page.getByRole('dialog').getByRole('checkbox').check()
  await answer(page, '撤销退款', '红字应收余额已恢复')
  // Cancelling has to bring back the full -500, not just the part that was still open.
  expect(openAmount(db(bills).get(red.id))).toBe(red.amount)
})

test('a bad debt, an advance payment and a supplier statement are entered', async ({ page, demo }) => {
  const { db } = demo.server
  // The const assertion keeps kind and sourceType as literal types, which a plain object would
  // widen to string.
  const owed = {
    kind: 'AP',
    partnerId: 6,
    sourceType: 'MANUAL',
    amount: 800,
    billDate: monthDay(-1, 9),
  } as const
  const { billNo } = raiseBill(actor(db, 'accountant'), owed)
  const { code } = db(suppliers).get(6)
  await demo.signIn(page, 'accountant')
  await page.goto('/fin/ap')
  await press(row(page, billNo), '无法支付转销')
  await answer(page, '保存', '坏账已核销')

  await page.goto('/fin/advance')
  await page.getByRole('tab', { name: '预付款' }).click()
  await button(page, '新增预付款').click()
  await choose(page, '供应商', code)
  await choose(page, '结算账户', '100201')
  await number(page, '金额').fill('60')
  await answer(page, '保存', '已登记，凭证已生成')
  await press(row(page, '¥60.00'), '删除')
  await answer(page, '删除', '删除成功')

  await page.goto('/fin/statement')
  await button(page, '生成对账单').click()
  await choose(page, '供应商', code)
  await answer(page, '生成', '已生成对账单')
  await expect(row(page, billNo)).toBeVisible()
  // Deleting the statement must free its bill, so generating it again has to list the same number.
  await button(page, '删除').click()
  await answer(page, '确定', '已删除')
  await button(page, '生成对账单').click()
  await choose(page, '供应商', code)
  await answer(page, '生成', '已生成对账单')
  await expect(row(page, billNo)).toBeVisible()
  await button(page, '发送供应商').click()
  await answer(page, '确定', '已发送，供应商可在门户确认')
})

test('a large payment is sent once and settles only after its approval; deleting it opens the bill', async ({
  page,
  demo,
}) => {
  const { db } = demo.server
  const { id: _id, ...model } = db(suppliers).get(2)
  const { id: partnerId } = db(suppliers).insert({ ...model, code: 'S9001', name: NAME })
  const owed = { kind: 'AP', partnerId, sourceType: 'MANUAL', amount: 80_000 } as const
  const { id, billNo } = raiseBill(actor(db, 'accountant'), owed)
  // Reads the store on each call, so the count taken after the double click is current.
  const payments = () => db(settlements).rows.filter((payment) => payment.partnerName === NAME)
  let sendBills!: () => void
  const billsHeld = new Promise<void>((resolve) => (sendBills = resolve))
  await demo.signIn(page, 'accountant')
  // Holds back the list of unsettled bills until sendBills is called. Supplier, amount and account
  // are thus entered first, and the late list must not wipe them out: automatic settlement still
  // finds the 60000.
  await page.route(/unsettled/, (route) => billsHeld.then(() => route.continue()))
  await page.goto('/fin/payment')
  await button(page, '新增付款').click()
  await choose(page, '供应商', NAME)
  await number(page, '本次付款').fill('60000')
  await choose(page, '结算账户', '100201')
  sendBills()
  await button(page, '自动核销').click()
  await expect(number(page, `本次核销 ${billNo}`)).toHaveValue('60000')
  await page.getByRole('button', { name: '确认付款' }).dblclick()
  await expect(page.getByText('付款单已提交审批')).toBeVisible()
  await expect(row(page, NAME).getByRole('checkbox')).toBeDisabled()
  await expect(rowButtons(row(page, NAME), '删除')).toHaveCount(0)
  // The double click made one payment. While it awaits approval the bill stays fully open at
  // 80,000.
  expect([payments().length, openAmount(db(bills).get(id))]).toEqual([1, 80_000])

  await page.goto('/fin/ap')
  await press(row(page, billNo), '无法支付转销')
  await sees(page, '未核销余额 80,000.00 · 审批中 ¥60,000.00')
  // What is under approval is already spoken for, so the write-off proposes 80,000 less 60,000.
  await expect(number(page, '核销金额')).toHaveValue('20000')
  await button(page, '取消').click()
  await page.goto('/fin/payment')

  // Approval is given in the store, and now the payment counts: 20,000 remains open. The page
  // knows nothing of this until it is reloaded.
  approveFully(db, payments()[0]!)
  expect(openAmount(db(bills).get(id))).toBe(20_000)
  await page.reload()
  await press(row(page, NAME), '删除')
  await expect(page.getByRole('dialog')).toContainText('恢复单据的核销金额')
  await answer(page, '删除', '删除成功')

  await page.goto('/fin/ap')
  await expect(row(page, billNo)).toContainText('余 80,000.00')
  // With the payment deleted, the bill is back at 80,000 and can itself be deleted.
  await press(row(page, billNo), '删除')
  await answer(page, '删除', '删除成功')
  expect(auditBooks(db)).toEqual([])
})

test('a foreign receipt needs a rate and is made although reading it back fails; its discount is exported', async ({
  page,
  demo,
}) => {
  const { db } = demo.server
  const { bill } = newCustomer(db)
  const [dollars, yuan] = [bill(100, 'USD'), bill(700)]
  await demo.signIn(page, 'accountant')
  await page.goto('/fin/receipt')
  await button(page, '新增收款').click()
  await choose(page, '客户', NAME)
  await choose(page, '结算账户', '100201')
  // A receipt is made in one currency, so the yuan bill cannot be ticked beside the dollar bill.
  await expect(page.getByRole('checkbox', { name: yuan.billNo })).toBeDisabled()
  await number(page, `折让 / 抹零 ${dollars.billNo}`).fill('10')
  await button(page, '全部核销').click()
  // A rate of zero would make the receipt worthless in yuan, so confirming is blocked.
  await number(page, '汇率').fill('0')
  await expect(page.getByRole('button', { name: '确认收款' })).toBeDisabled()
  await number(page, '汇率').fill('7.5')
  await page.route(/settlement\/receipt\/\d+$/, (route) => route.abort(), { times: 1 })
  await button(page, '确认收款').click()
  // The discount of 10 leaves USD 90, and 90 × 7.5 is ¥675. The row appears although the saved
  // receipt could not be read back.
  await expect(row(page, NAME)).toContainText('¥675.00')
  expect(openAmount(db(bills).get(dollars.id))).toBe(0)

  await page.getByRole('tab', { name: '折让' }).click()
  await choose(page, '客户', NAME)
  const download = page.waitForEvent('download')
  await page.getByRole('button', { name: '导出' }).click()
  const [{ data: lines }] = await readXlsxFile(await (await download).path())
  // The heading row is skipped. The picked columns hold the bill number, the discount as the store
  // keeps it, and the discount in dollars.
  expect(lines.slice(1).map((line) => [line[3], line[5], line[6]])).toEqual([
    [dollars.billNo, db(settlements).rows.at(-1)!.items[0]!.discount, 'USD 10.00'],
  ])
  await row(page, NAME).getByRole('button').click()
  await expect(page.getByText('原币 USD 90.00')).toBeVisible()
  expect(auditBooks(db)).toEqual([])
})

test("cancelling an offset's review takes its red bill away; then it is edited and deleted", async ({
  page,
  demo,
}) => {
  const { db } = demo.server
  const { partnerId } = newCustomer(db)
  // Lists this customer's receivable amounts; returning an empty array for other bills drops them
  // from the result. The list is [-200] after the review and empty once it is cancelled.
  const owed = () =>
    db(bills).rows.flatMap((bill) => (bill.partnerId === partnerId && bill.kind === 'AR' ? bill.amount : []))
  await demo.signIn(page, 'accountant')
  await page.goto('/fin/offset')
  await reviewOffset(page)
  expect(owed()).toEqual([-200])
  await press(row(page, NAME), '取消复核')
  await answer(page, '确定', '已取消复核')
  expect(owed()).toEqual([])
  // Editing comes after cancelling the review, and the earlier 200 must still be in the form.
  await press(row(page, NAME), '编辑')
  await expect(number(page, '冲账金额')).toHaveValue('200')
  await number(page, '冲账金额').fill('250')
  await button(page, '保存').click()
  await press(row(page, '¥250.00'), '删除')
  await answer(page, '删除', '删除成功')
  await expect(row(page, NAME)).toBeHidden()
  expect(auditBooks(db)).toEqual([])
})
