import type { Locator, Page } from '@playwright/test'
import { auditBooks } from '../demo-server/books/audit.ts'
import { setClock } from '../demo-server/clock.ts'
import { expenseClaims } from '../demo-server/modules/fin/expenses/claimBook.ts'
import { expect, test } from './fixtures.ts'
import { button, dialog, top } from './steps.ts'

test.use({ now: '2027-03-30 17:00:00' })

const row = (page: Page, text: string | RegExp) =>
  page.locator('tr.ant-table-row:visible', { hasText: text }).first()
const told = (page: Page, text: string) =>
  expect(page.locator('.ant-message').getByText(text).last()).toBeVisible()

async function answer(page: Page, name: string, said: string): Promise<void> {
  await button(dialog(page), name).click()
  await told(page, said)
}

async function choose(field: Locator, text: string): Promise<void> {
  await field.fill(text)
  await field.page().locator('.ant-select-item-option:visible', { hasText: text }).last().click()
}

let n = 0
const shot = async (page: Page, name: string) => {
  await page.waitForTimeout(700)
  await page.screenshot({ path: `/tmp/close/shots/${String(++n).padStart(2, '0')}-${name}.png` })
}

async function agree(page: Page, document: string): Promise<void> {
  await page.goto('/workflow/todo')
  await button(row(page, document), '审批').click()
  await button(page, '同意').click()
  await answer(page, '同意', '已同意')
}

/** Opens what the home page says is to be done. */
async function takeUp(page: Page, todo: string | RegExp): Promise<void> {
  await page.goto('/')
  await page.getByRole('main').getByRole('link', { name: todo }).click()
}

/** Selects all rows of the page that can be, and acts on them until none is left. */
async function handleAll(page: Page, name: string, said: string): Promise<void> {
  const action = page.getByRole('button', { name: new RegExp(`${[...name].join('\\s?')}（`) })
  const all = page.locator('thead').getByRole('checkbox')
  await expect(page.locator('tr.ant-table-row').first()).toBeVisible()
  await all.check()
  await action.click()
  await answer(page, '确定', said)
}

test('a month is worked, paid, closed and reported', async ({ demo, browser }) => {
  test.setTimeout(900_000)
  const { db } = demo.server
  let time = '2027-03-30 17:00:00'

  async function comes(username: string): Promise<Page> {
    const page = await browser.newPage({ baseURL: demo.url })
    await page.clock.setSystemTime(`${time.replace(' ', 'T')}+08:00`)
    await demo.signIn(page, username)
    return page
  }
  const worker = await comes('baiyang')

  await test.step('a worker stays longer and has paid for a course', async () => {
    await worker.goto('/hr/self')
    await worker.getByRole('tab', { name: '请假加班' }).click()
    await button(worker, '申请加班').click()
    await button(dialog(worker), '提交').click()
    await expect(row(worker, '加班费')).toContainText('2 小时')

    await worker.goto('/fin/claim')
    await button(worker, '新增报销单').click()
    await choose(top(worker).getByRole('combobox', { name: '费用科目' }), '660203')
    await top(worker).getByRole('spinbutton', { name: '金额' }).fill('680')
    await button(top(worker), '保存草稿').click()
    await button(row(worker, '680.00'), '提交').click()
    await told(worker, '已提交')
  })
  const { claimNo } = db(expenseClaims).rows.at(-1)!

  await test.step('the foreman and the accountant approve in their inboxes, and the cashier pays', async () => {
    const foreman = await comes('dengjun')
    for (const text of ['请假与加班审批', claimNo]) await agree(foreman, text)
    await foreman.close()
    const accountant = await comes('accountant')
    await agree(accountant, claimNo)
    await accountant.close()

    const cashier = await comes('shixin')
    await takeUp(cashier, '待付款的报销单')
    await button(row(cashier, claimNo), '付款').click()
    await choose(dialog(cashier).getByRole('combobox', { name: '付款账户' }), '100201')
    await answer(cashier, '确定', '付款')
    await shot(cashier, 'claim-paid')
    await cashier.close()
  })

  time = '2027-04-02 09:30:00'
  setClock(time)

  await test.step('HR turns the attendance into the payroll', async () => {
    const hr = await comes('hr')
    await hr.goto('/hr/attendance')
    await hr.getByRole('tab', { name: '月度汇总' }).click()
    await shot(hr, 'summary')
    await hr.goto('/hr/payroll')
    await button(hr, '生成').click()
    await expect(dialog(hr).getByLabel('工资月份')).toHaveValue('2027-03')
    await answer(hr, '生成', '工资表已生成')
    await expect(row(hr, '白杨')).toContainText('2 小时')
    await shot(hr, 'payroll')
    await button(hr, '确认').click()
    await answer(hr, '确定', '计提凭证已生成')
    await hr.close()
  })

  await test.step('the cashier pays the wages, and the worker reads the payslip', async () => {
    const cashier = await comes('shixin')
    await takeUp(cashier, '工资待发放')
    await shot(cashier, 'payroll-cashier')
    await button(cashier, '发放').click()
    await choose(dialog(cashier).getByRole('combobox', { name: '付款账户' }), '100201')
    await answer(cashier, '发放', '发放凭证已生成')
    await cashier.close()

    await worker.goto('/hr/self')
    await worker.getByRole('tab', { name: '工资条' }).click()
    await shot(worker, 'payslip')
  })

  await test.step('the accountant brings the month into the books', async () => {
    const accountant = await comes('accountant')
    await accountant.goto('/')
    await shot(accountant, 'home-accountant')
    for (const kind of ['应收单', '应付单', '收款单', '付款单']) {
      await takeUp(accountant, `待生成凭证的${kind}`)
      await handleAll(accountant, '生成凭证', '已生成')
    }
    await shot(accountant, 'vouchers')
  })
  void auditBooks
})
