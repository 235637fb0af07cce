/*
 * Follows invoices, notes, bank transfers and the fund plan through the accountant's pages. Bills
 * are raised in the store first where a document needs something to be matched or allocated
 * against, and distinctive numbers and amounts serve to find the rows again. Many steps are done,
 * undone and then done differently, so each undo has to leave the document ready for the next
 * action. The note tests and their books are checked with auditBooks, while the others rely on
 * what the pages show.
 */
import { actor } from '../demo-server/access.ts'
import { auditBooks } from '../demo-server/books/audit.ts'
import { raiseBill } from '../demo-server/books/bills.ts'
import { day } from '../demo-server/clock.ts'
import { customers, suppliers } from '../demo-server/modules/scm/partners.ts'
import { sumOf } from '../demo-server/money.ts'
import { expect, test } from './fixtures.ts'
import { button, choose, confirm, importSheet, number, press, sees, top } from './steps.ts'

test('invoices are registered, matched, imported, certified and voided', async ({ page, demo }) => {
  const { db } = demo.server
  const supplier = db(suppliers).get(1)
  // The odd amount of 1130.07 makes the bill recognisable when an imported invoice is matched by
  // itself further down.
  const bill = raiseBill(actor(db, 'accountant'), {
    kind: 'AP',
    partnerId: 1,
    sourceType: 'MANUAL',
    amount: 1130.07,
    taxAmount: 130,
  })
  await demo.signIn(page, 'accountant')
  await page.goto('/fin/invoice')
  await page.getByRole('tab', { name: '进项发票' }).click()
  await button(page, '登记进项发票').click()
  await choose(page, '供应商', supplier.code)
  await page.getByRole('textbox', { name: '发票号码' }).last().fill('IN-1')
  await page.getByRole('checkbox', { name: bill.billNo }).check()
  // Ticking the bill fills in its tax, so 130.00 appears without being typed.
  await expect(page.getByRole('spinbutton', { name: '税额' })).toHaveValue('130.00')
  // An invoice total that differs from the ticked bills must be refused, and the message names the
  // sum of 1,130.07.
  await number(page, '价税合计').fill('1000')
  await button(page, '保存').click()
  await sees(page, '勾稽合计 ¥1,130.07 与价税合计不一致')
  await number(page, '价税合计').fill('1130.07')
  await button(page, '保存').click()

  await page.getByRole('link', { name: 'IN-1' }).click()
  await button(page, '取消勾稽').click()
  await confirm(page)
  await sees(page, '已勾稽 ¥0.00')
  await button(page, '返回').click()
  // The locator is resolved anew at each use, so it follows the row through its changes of state.
  const row = page.getByRole('row', { name: 'IN-1' })
  await press(row, '勾稽')
  // The bill freed a moment ago is proposed again, already ticked, because it fits the invoice.
  await expect(page.getByRole('checkbox', { name: bill.billNo })).toBeChecked()
  await button(page, '勾稽').click()
  await expect(row).toContainText('已勾稽')
  // Voiding the invoice gives the bill back, which is what allows IN-2 to be matched with it
  // later.
  await press(row, '作废')
  await confirm(page)
  await expect(row).toContainText('已作废')

  // Seller, tax and total agree with the supplier and the bill, which automatic matching needs.
  const xml = `<EInvoice><InvoiceNumber>IN-2</InvoiceNumber><IssueTime>${day()}</IssueTime><SellerName>${supplier.name}</SellerName><TotalTaxAm>130</TotalTaxAm><TotalTax-includedAmount>1130.07</TotalTax-includedAmount></EInvoice>`
  const file = { name: 'a.xml', mimeType: 'text/xml', buffer: Buffer.from(xml) }
  await button(page, '导入').click()
  await page.getByRole('menuitem', { name: 'XML' }).click()
  const chooser = page.getByRole('dialog').locator('input[type=file]')
  // The number is removed from the first upload, so that import has to list an error. Choosing a
  // file again must replace the failed one instead of adding to it, hence the check for a single
  // entry.
  await chooser.setInputFiles({ ...file, buffer: Buffer.from(xml.replace('IN-2', '')) })
  await button(page, '导入').click()
  await expect(page.getByRole('dialog').getByRole('cell')).not.toHaveCount(0)
  await chooser.setInputFiles(file)
  await expect(page.getByRole('dialog').getByRole('listitem')).toHaveText(['a.xml'])
  await button(page, '导入').click()
  await sees(page, '导入 1 张，自动勾稽 1 张')
  await button(page, '取消').click()
  await page.getByRole('checkbox', { name: 'IN-2' }).check()
  await button(page, '认证（1）').click()
  await page.getByRole('dialog').locator('.ant-btn-primary').last().click()
  await sees(page, '已认证到')
  // For an invoice that is already certified, the same button leads to the dialog where the
  // certification can be cancelled.
  await page.getByRole('checkbox', { name: 'IN-2' }).check()
  await button(page, '认证（1）').click()
  await button(page, '取消认证').click()
  await confirm(page)
  await sees(page, '已取消认证')
})

test('an invoice list is imported without its known numbers', async ({ page, demo }) => {
  const { name } = demo.server.db(suppliers).get(1)
  await demo.signIn(page, 'accountant')
  await page.goto('/fin/invoice')
  await page.getByRole('tab', { name: '进项发票' }).click()
  await button(page, '导入').click()
  await page.getByRole('menuitem', { name: 'Excel' }).click()
  // The date has slashes and the total is text with a thousands separator, and both must be
  // understood. The amount matches no bill raised here.
  const line = ['XL-1', day().replaceAll('-', '/'), name, '1,130.09', '130']
  const titles = ['*发票号码', '开票日期', '销方名称', '价税合计', '税额']
  await importSheet(page, [titles, line])
  await sees(page, '成功导入 1 行')
  // Importing the same sheet twice must skip the known number. The last check would fail on two
  // matching rows, so it also shows that the invoice exists once.
  await importSheet(page, [titles, line])
  await sees(page, '1 张已登记过跳过，自动勾稽 0 张')
  await button(page, '取消').click()
  await expect(page.getByRole('row', { name: 'XL-1' })).toContainText('¥1,130.09')
})

// Each entry yields a test of its own. The labels differ between receivable and payable notes, and
// actions lists what can happen to the note when it falls due. The const assertion keeps kind a
// literal type that raiseBill accepts.
for (const { kind, tab, register, save, partner, actions } of [
  {
    kind: 'AR',
    tab: '应收票据',
    register: '收票登记',
    save: '确认收票',
    partner: '客户',
    actions: ['到期托收', '拒付'],
  },
  {
    kind: 'AP',
    tab: '应付票据',
    register: '开具票据',
    save: '确认开票',
    partner: '供应商',
    actions: ['到期兑付'],
  },
] as const) {
  test(`an ${kind} note falls due, is taken back and deleted`, async ({ page, demo }) => {
    const { db } = demo.server
    // The bill is far larger than the note, so the whole 3600 can be allocated.
    raiseBill(actor(db, 'accountant'), { kind, partnerId: 1, sourceType: 'MANUAL', amount: 900_000 })
    await demo.signIn(page, 'accountant')
    await page.goto('/fin/note')
    await page.getByRole('tab', { name: tab }).click()
    await button(page, register).click()
    await page.getByRole('textbox', { name: '票据号码' }).last().fill('N-2')
    await choose(page, partner, (kind === 'AR' ? db(customers) : db(suppliers)).get(1).code)
    await number(page, '票面金额').fill('3600')
    await button(page, '按金额自动分配').click()
    await button(page, save).click()

    const row = page.getByRole('row', { name: 'N-2' })
    // Every round carries out one action, audits the books and takes the action back, so the next
    // one starts from an unprocessed note. That is how a receivable note can be collected first
    // and then refused.
    for (const action of actions) {
      await press(row, '处理')
      await page.getByRole('menuitem', { name: action }).click()
      // A refused note moves no money, so its dialog is not given an account.
      if (action !== '拒付') await choose(page, '账户', '100201')
      await button(page, '确定').click()
      await sees(page, `${action}成功`)
      expect(auditBooks(db)).toEqual([])
      await page.getByRole('link', { name: 'N-2' }).click()
      await button(page, /撤销/).click()
      await confirm(page)
      // Once the action is undone there is nothing more to undo, and the button must be gone.
      await expect(page.getByRole('button', { name: '撤销' })).toHaveCount(0)
      await button(page, '返回').click()
    }
    await page.getByRole('link', { name: 'N-2' }).click()
    await button(page, '删除').click()
    await confirm(page)
    await sees(page, '已删除')
    await expect(row).toHaveCount(0)
    expect(auditBooks(db)).toEqual([])
  })
}

test('a note is received, discounted, taken back and endorsed', async ({ page, demo }) => {
  const { db } = demo.server
  // Both sides are needed: the note is received against the customer's bill and later endorsed to
  // settle the supplier's.
  for (const kind of ['AR', 'AP'] as const)
    raiseBill(actor(db, 'accountant'), { kind, partnerId: 1, sourceType: 'MANUAL', amount: 900_000 })
  await demo.signIn(page, 'accountant')
  await page.goto('/fin/note')
  await button(page, '收票登记').click()
  await page.getByRole('textbox', { name: '票据号码' }).last().fill('N-1')
  await choose(page, '客户', db(customers).get(1).code)
  await number(page, '票面金额').fill('3600')
  await button(page, '按金额自动分配').click()
  await button(page, '确认收票').click()

  const row = page.getByRole('row', { name: 'N-1' })
  await press(row, '处理')
  await page.getByRole('menuitem', { name: '贴现' }).click()
  await choose(page, '入账账户', '100201')
  await number(page, '年贴现率').fill('10')
  // With a 360-day year, 3600 at 10% costs exactly ¥1 a day. The pattern therefore accepts a term
  // of 180 to 189 days, since half a year varies in length with the date of the run.
  await expect(page.getByRole('spinbutton', { name: '贴现息' })).toHaveValue(/^18\d\.00$/)
  await button(page, '确定').click()
  await expect(row).toContainText('已贴现')
  await page.getByRole('link', { name: 'N-1' }).click()
  // A discounted note has been given away, so the discount is undone before the note can be
  // endorsed.
  await button(page, '撤销贴现').click()
  await confirm(page)
  await sees(page, '已撤销')
  await button(page, '返回').click()

  await press(row, '处理')
  await page.getByRole('menuitem', { name: '背书' }).click()
  await choose(page, '供应商', db(suppliers).get(1).code)
  await button(page, '按金额自动分配').click()
  await button(page, '确认背书').click()
  await expect(row).toContainText('已背书')
  expect(auditBooks(db)).toEqual([])
})

test('a transfer is matched with its bank line; a typed balance stays with its account', async ({
  page,
  demo,
}) => {
  await demo.signIn(page, 'accountant')
  await page.goto('/fin/transfer')
  await button(page, '新增调拨').click()
  await choose(page, '转出账户', '100201')
  await choose(page, '转入账户', '100202')
  await number(page, '金额').fill('777.01')
  await button(page, '保存').click()
  await sees(page, '调拨成功')

  await page.goto('/fin/bank')
  await choose(page, '选择银行账户', '100202')
  await button(page, '导入对账单').click()
  // The statement line mirrors the incoming half of the transfer, so it belongs to the receiving
  // account 100202.
  await importSheet(page, [
    ['交易日期', '收入'],
    [day(), '777.01'],
  ])
  await sees(page, '成功导入 1 行')
  await button(page, '取消').click()
  // The checkbox marks the bank's line and the radio button the entry in the books. Both carry
  // 777.01, and the role tells them apart.
  await page.getByRole('checkbox', { name: '777.01' }).check()
  await page.getByRole('radio', { name: '777.01' }).check()
  await button(page, '手工勾对').click()
  await press(page.getByRole('row', { name: '777.01' }), '取消勾对')
  await confirm(page)
  await button(page, '自动勾对').click()
  // A matched entry can no longer be chosen, which shows that automatic matching paired the two
  // again.
  await expect(page.getByRole('radio', { name: '777.01' })).toBeDisabled()

  await button(page, '余额调节表').click()
  await sees(page, '调节后余额相符')
  // A bank balance of 5 cannot agree with the books. When the other account is opened next, its
  // statement must agree, so the typed figure has not been carried over.
  await number(page, '银行对账单余额').fill('5')
  await button(page, '计算').click()
  await sees(page, '调节后余额不符')
  await page.locator('.ant-modal-close:visible').click()
  await choose(page, '选择银行账户', '100201')
  await button(page, '余额调节表').click()
  await sees(page, '调节后余额相符')
  await page.locator('.ant-modal-close:visible').click()

  await choose(page, '选择银行账户', '100202')
  await page.getByRole('checkbox', { name: '777.01' }).check()
  // Deleting a matched bank line has to release the entry in the books, which can then be selected
  // again, and the transfer itself can be deleted afterwards.
  await button(page, '删除（1）').click()
  await confirm(page)
  await expect(page.getByRole('radio', { name: '777.01' })).toBeEnabled()
  await page.goto('/fin/transfer')
  await press(page.getByRole('row', { name: '777.01' }), '删除')
  await confirm(page)
  await sees(page, '删除成功')
  await expect(page.getByRole('row', { name: '777.01' })).toHaveCount(0)
})

test("a period's entries add up to its net, and a plan item can make the funds short", async ({
  page,
  demo,
}) => {
  await demo.signIn(page, 'accountant')
  await page.goto('/fin/fund-plan')
  // Drops everything but digits, point and minus sign, so ¥-1,200.50 becomes -1200.5.
  const amountIn = (text: string) => Number(text.replace(/[^\d.-]/g, ''))
  // Picks the last period whose row contains a date range and 260,000.00. The net is read from its
  // second cell from the end.
  const wages = page.getByRole('row', { name: / ~ .*260,000\.00/ }).last()
  const net = amountIn(await wages.getByRole('cell').nth(-2).innerText())
  await wages.getByRole('button').click()
  const entries = top(page).getByRole('row', { name: /流[入出]/ })
  // This wait is needed because allInnerTexts takes the rows as they are at that moment, even if
  // there are none yet.
  await expect(entries.filter({ hasText: '发放工资' }).first()).toBeVisible()
  const amounts = (await entries.allInnerTexts()).map(
    (entry) => amountIn(/¥.*$/.exec(entry)![0]) * (entry.includes('流出') ? -1 : 1),
  )
  expect(sumOf(amounts, Number)).toBe(net)
  await button(page, '返回').click()

  await button(page, '新增计划项').click()
  // An outlay this large leaves all 12 periods short of funds; cutting it to 1 must make the
  // warning disappear again.
  await number(page, '金额').fill('900000000')
  await page.getByRole('dialog').getByRole('textbox').last().fill('购置厂房')
  await button(page, '保存').click()
  await sees(page, '12 个期间资金不足')
  await press(page.getByRole('row', { name: '购置厂房' }), '编辑')
  await number(page, '金额').fill('1')
  await button(page, '保存').click()
  await expect(page.getByText('12 个期间资金不足')).toHaveCount(0)
  await press(page.getByRole('row', { name: '购置厂房' }), '删除')
  await confirm(page)
  await expect(page.getByRole('row', { name: '购置厂房' })).toHaveCount(0)
})
