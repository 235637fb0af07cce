/*
 * Drives the finance pages in a browser and then checks the demo server's own tables, which a test
 * reaches through `demo.server.db`. One journey takes a voucher from typing to deletion, one books
 * an exchange difference on a new account, and one imports and saves opening balances. Data goes
 * in by keyboard, form or sheet, and the checks look at the page, at the stored rows, or at both.
 * Steps within a test build on each other, so their order matters. Where books were changed
 * through several modules, the test ends by expecting `auditBooks` to find nothing.
 */
import type { Page } from '@playwright/test'
import { actor } from '../demo-server/access.ts'
import { accountByCode, accountFor } from '../demo-server/books/accounts.ts'
import { auditBooks } from '../demo-server/books/audit.ts'
import { raiseBill, unsettleBills, writeOffs } from '../demo-server/books/bills.ts'
import { closedPeriods } from '../demo-server/books/periods.ts'
import { openingBalances, vouchers } from '../demo-server/books/vouchers.ts'
import { day } from '../demo-server/clock.ts'
import { materials } from '../demo-server/modules/wms/catalogue.ts'
import { warehouses } from '../demo-server/modules/wms/places.ts'
import { expect, test } from './fixtures'
import { button, confirm, finish, importSheet, openTab, options, pickIn, press, row } from './steps.ts'

/**
 * The key press goes to the page and not to a button, so it reaches whatever has the focus at that
 * moment.
 */
const save = (page: Page) => page.keyboard.press('Control+Enter')

/** In the select that has the focus. */
async function chooseFocused(page: Page, text: string) {
  // Typing goes to whatever has the focus, so without this wait the text could land in the field
  // before the select.
  await expect(page.locator('.ant-select-focused')).toBeVisible()
  await page.keyboard.type(text)
  // Enter takes the active option. Waiting until that option holds the text keeps an earlier,
  // unfiltered one from being chosen.
  await expect(page.locator('.ant-select-item-option-active:visible')).toContainText(text)
  await page.keyboard.press('Enter')
}

test('a voucher is typed, refused twice, corrected, and taken through the batch actions', async ({
  page,
  demo,
}) => {
  // Collects the address of each POST to the finance API, so that a list that stays empty proves a
  // refusal happened in the client.
  const sent: string[] = []
  page.on(
    'request',
    (request) =>
      request.method() === 'POST' && request.url().includes('/api/fin/') && sent.push(request.url()),
  )
  // Hides the imported `press` within this test: this one takes keys and presses them in turn, the
  // other takes a row and a button's name.
  const press = async (...keys: string[]) => {
    for (const key of keys) await page.keyboard.press(key)
  }
  await demo.signIn(page, 'accountant')
  await page.goto('/fin/voucher')
  await button(page, '新增凭证').click()
  // Locators look up their element on use, so the second row may be named here before it is
  // needed.
  const [first, second] = [0, 1].map((index) => page.locator('.entry-table .ant-table-row').nth(index))

  await test.step('by keyboard', async () => {
    await first!.getByLabel('摘要').fill('购买打印纸')
    await press('Tab')
    await chooseFocused(page, '660202')
    // The number of Tabs follows the order of the fields in the row, so a field added or moved
    // between account and amount breaks this step. The department is passed over, which the next
    // step relies on.
    await press('Tab', 'Tab', 'Tab')
    await page.keyboard.type('100')
    await press('Tab', 'Tab')
    // Tabbing out of the first row leads into the second, which has taken over the summary text.
    await expect(second!.getByLabel('摘要')).toHaveValue('购买打印纸')
    await press('Tab')
    await chooseFocused(page, '库存现金')
    // One cent short of the 100 in the first row, for the refusal below.
    await second!.getByLabel('贷方金额').fill('99.99')
  })

  await test.step('without its department, or a cent off, it is not sent', async () => {
    // The listener has been running since the start of the test. Emptying the list limits the
    // check below to the two refused saves.
    sent.length = 0
    await save(page)
    await expect(first!.getByText('请选择部门')).toBeVisible()
    // With the department given, the next save gets as far as the balance: 100 against 99.99.
    await pickIn(first!.getByRole('combobox', { name: '部门' }), '财务')
    await save(page)
    await expect(page.getByText('借贷不平衡')).toBeVisible()
    expect(sent).toEqual([])
    const amount = second!.getByLabel('贷方金额')
    // A double click replaces even a filled amount by the one that balances the voucher: 90
    // becomes 100.00. The `=` key does the same from an empty field.
    await amount.fill('90')
    await amount.dblclick()
    await expect(amount).toHaveValue('100.00')
    await amount.fill('')
    await amount.press('=')
    await expect(page.getByText('借贷平衡')).toBeVisible()
    await save(page)
    await expect(page.getByText('合计：壹佰元整')).toBeVisible()
  })

  await test.step('edited from its view, it gets a customer by hand', async () => {
    await button(page, '编辑').click()
    await expect(second!.getByLabel('贷方金额')).toHaveValue('100.00')
    await second!.getByRole('button', { name: '辅助核算' }).click()
    await page.getByRole('menuitem', { name: '客户' }).click()
    await second!.getByRole('combobox', { name: '客户' }).click()
    await options(page).first().click()
    await save(page)
    // The key press doesn't wait for the server, so the stored voucher is polled. It was added
    // last, and its second entry is at index 1.
    await expect.poll(() => demo.server.db(vouchers).rows.at(-1)!.entries[1]!.customerId).toBeTruthy()
  })

  await page.goto('/fin/voucher')
  const own = row(page, '购买打印纸')
  // Each action needs the state that the one before it left, so the order is fixed: audited,
  // posted, back to audited, back to unaudited, deleted. Deletion leaves no row to read a state
  // from, so it is checked after the loop.
  for (const [action, result] of [
    ['审核', '已审核'],
    ['记账', '已记账'],
    ['撤销记账', '已审核'],
    ['撤销审核', '未审核'],
    ['删除', ''],
  ] as const) {
    // `check` does nothing to a ticked box, so this works whether or not the list keeps its
    // selection after an action. The number in the button's name below is that of the ticked rows.
    await own.getByRole('checkbox').check()
    const isInMenu = action !== '审核' && action !== '记账'
    if (isInMenu) await page.getByRole('main').getByRole('button', { name: '更多' }).click()
    await page.getByRole(isInMenu ? 'menuitem' : 'button', { name: `${action}（1）` }).click()
    await confirm(page)
    if (result) await expect(own).toContainText(result)
  }
  await expect(own).toBeHidden()
})

test('a new account takes over the exchange differences, which a revaluation books', async ({
  page,
  demo,
}) => {
  const { db } = demo.server
  // At a rate of 8 the 1,000 francs are worth 8,000. The rate of 8.25 entered later makes them
  // 8,250, so the revaluation has 250 to book.
  const bill = {
    kind: 'AR',
    partnerId: 1,
    sourceType: 'MANUAL',
    amount: 1000,
    currency: 'CHF',
    exchangeRate: 8,
  } as const
  raiseBill(actor(db, 'accountant'), bill)
  await demo.signIn(page, 'accountant')

  await page.goto('/fin/account')
  await page.getByPlaceholder('科目编码或名称').fill('6603')
  await page.keyboard.press('Enter')
  // Once this row is gone the filter has taken effect, and the next click can't hit a table about
  // to be redrawn.
  await expect(row(page, '库存现金')).toBeHidden()
  await press(row(page, '财务费用'), '新增下级')
  await page.getByLabel('科目名称').fill('未实现汇兑损益')
  await save(page)
  // The first save is refused because of the code, which must extend the parent's 6603 by two
  // digits, as 660305 does.
  await expect(page.getByText('科目编码应为 6603 后加 2 位')).toBeVisible()
  await page.getByLabel('科目编码').fill('660305')
  await save(page)
  await expect(row(page, '660305')).toContainText('末级')

  await page.goto('/fin/account-rule')
  await page.getByRole('combobox', { name: '汇兑损益' }).click()
  await chooseFocused(page, '660305')
  await button(page, '保存（1）').click()
  await expect(page.getByText('已设置')).toBeVisible()
  // The server itself must now resolve the rule to the new account, since the revaluation below
  // books there.
  expect(accountFor(db, 'FX').code).toBe('660305')

  await page.goto('/fin/currency')
  await button(page, '新增币种').click()
  // Small letters don't get round the check for duplicates: `usd` is refused, and `chf` ends up as
  // CHF.
  await page.getByLabel('币种代码').fill('usd')
  await page.getByLabel('名称').fill('瑞士法郎')
  await save(page)
  await expect(page.getByText('币种代码已存在')).toBeVisible()
  await page.getByLabel('币种代码').fill('chf')
  await save(page)
  await expect(row(page, 'CHF')).toBeVisible()
  await page.getByRole('tab', { name: '汇率', exact: true }).click()
  await page.getByLabel('CHF 本期汇率').fill('8.25')
  await button(page, '保存汇率').click()
  await expect(page.getByText('已保存 1 个汇率')).toBeVisible()
  await openTab(page, '期末调汇')
  await button(page, '执行调汇').click()
  await confirm(page)
  // 1,000 × (8.25 − 8) = 250.
  await expect(row(page, 'CHF 1,000.00').getByRole('cell').last()).toHaveText('250.00')
  // The button named by a number leads to the voucher, whose entry must be on the new account.
  await button(page, /^#\d+$/)
    .first()
    .click()
  await expect(page.getByText('660305 未实现汇兑损益').first()).toBeVisible()
  expect(auditBooks(db)).toEqual([])
})

test('opening balances are imported and saved without losing anything', async ({ page, demo }) => {
  const { db } = demo.server
  // A company that has neither closed nor costed a month yet.
  db(closedPeriods).remove(db(closedPeriods).rows.map(({ id }) => id))
  db(vouchers).remove(db(vouchers).rows.map(({ id }) => id))
  unsettleBills(actor(db, 'admin'), db(writeOffs).rows)
  // The stock sheet below has columns for warehouse, code and quantity only, so a material that
  // needs batch or serial numbers wouldn't fit.
  const material = db(materials).rows.find(
    (each) => !each.isTemplate && !each.batchEnabled && !each.serialEnabled,
  )!
  // Shared by later steps: the value typed here must survive a change of tabs.
  const quantity = page.getByLabel('期初数量').first()
  await demo.signIn(page, 'accountant')
  // Set before the page opens, so that the first load of the account balances fails. `times: 1`
  // lets the retry through.
  await page.route('**/api/fin/opening/accounts', (route) => route.abort(), { times: 1 })
  await page.goto('/fin/opening')

  await test.step('receivables, payables and stock are booked', async () => {
    await button(page, '导入期初应收').click()
    await importSheet(page, [
      ['往来单位（编码或名称）', '单据日期', '金额'],
      ['C0001', day(-500), 700],
    ])
    await expect(page.getByText('相差 700.00')).toBeVisible()
    await finish(page, '取消')
    await button(page, '导入期初应付').click()
    const payables = [
      ['往来单位（编码或名称）', '单据日期', '金额'],
      ['S0001', day(-500), 300],
    ]
    // A customer's code is unknown among suppliers, so this sheet is refused. The good row is then
    // imported again, and a difference of 300 rather than 600 shows that the refused sheet left
    // nothing behind.
    await importSheet(page, [...payables, ['C0001', day(-500), 5]])
    await expect(page.getByText('供应商「C0001」不存在')).toBeVisible()
    await importSheet(page, payables)
    await expect(page.getByText('相差 300.00')).toBeVisible()
    await finish(page, '取消')
    await button(page, '导入期初库存').click()
    const { name } = db(warehouses).get(material.defaultWarehouseId!)
    await importSheet(page, [
      ['仓库', '物料编码', '数量'],
      [name, material.code, 17],
    ])
    await expect(page.getByText(`${name} 17`, { exact: false }).last()).toBeVisible()
    await finish(page, '取消')
  })

  await openTab(page, '存货期初')
  // Left unsaved on purpose of the last step, which expects to find the 3 again.
  await quantity.fill('3')

  await test.step('what failed to load cannot be saved', async () => {
    await openTab(page, '科目期初')
    await expect(button(page, '重试')).toBeVisible()
    await expect(button(page, '保存科目期初')).toBeHidden()
    await button(page, '重试').click()
  })

  await test.step('one bad row changes nothing, and the filter hides nothing from the save', async () => {
    // The count before the import. The sheet's one good row is completed twice, first with a bad
    // row and then with a good one.
    const count = db(openingBalances).rows.length
    const sheet = [
      ['科目编码', '期初借方', '期初贷方'],
      ['1012', 500, 0],
    ]
    await page.getByLabel('科目编码或名称').fill('1012')
    await button(page, '导入').click()
    await importSheet(page, [...sheet, ['1002', 0, 500]])
    await expect(page.getByText('科目「1002」不存在或不是末级科目')).toBeVisible()
    // The row for 1012 was valid, but the bad one beside it keeps the whole sheet out of the form.
    await expect(page.getByLabel('1012 期初借方')).toHaveValue('')
    await importSheet(page, [...sheet, ['4002', 0, 500]])
    await expect(page.getByLabel('1012 期初借方')).toHaveValue('500.00')
    await finish(page, '取消')
    await button(page, '保存科目期初').click()
    await expect(page.getByText('科目期初已保存')).toBeVisible()
    // The filter shows 1012 only, yet both rows are stored: 500 debit on 1012 and 500 credit on
    // 4002, which the filter hid.
    expect(db(openingBalances).rows).toHaveLength(count + 2)
    expect(db(openingBalances).get(accountByCode(db, '4002').id).credit).toBe(500)
  })

  await test.step('the inventory has kept its edit', async () => {
    await openTab(page, '存货期初')
    await expect(quantity).toHaveValue('3')
    // The amount follows from quantity and price: 3 × 2.5 = 7.50.
    await page.getByRole('spinbutton', { name: '单价' }).first().fill('2.5')
    await expect(page.getByLabel('期初金额').first()).toHaveValue('7.50')
    await button(page, '导入').click()
    await importSheet(page, [
      ['物料编码', '期初数量', '期初金额'],
      [material.code, 4, 10],
    ])
    // The import only fills the form. Nothing is stored until the save button is clicked.
    await expect(page.getByText('请核对后点击「保存存货期初」')).toBeVisible()
    await finish(page, '取消')
    await button(page, '保存存货期初').click()
    await expect(page.getByText('存货期初已保存')).toBeVisible()
  })
  expect(auditBooks(db)).toEqual([])
})
