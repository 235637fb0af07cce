/*
 * Measures the chart of accounts as a tree and in a picker, and a long voucher that is opened for
 * editing. Each case adds the same accounts to the demo server before the page is opened, since
 * the page is to load them with its first requests. The voucher is created there as well, through
 * the server's own functions rather than by a prepared answer.
 */
import { actor } from '../demo-server/access.ts'
import { accountByCode, accounts } from '../demo-server/books/accounts.ts'
import { createVoucher, credit, debit } from '../demo-server/books/vouchers.ts'
import type { Database } from '../demo-server/state.ts'
import type { Case } from '../scripts/bench/visit.ts'

const ENTRIES = '.entry-table .ant-table-row'

/** Forty top-level accounts with 49 children each. */
function addAccounts(db: Database): void {
  const like = { category: 'ASSET', direction: 'DEBIT', auxItems: null, remark: null, status: 1 } as const
  for (let top = 3001; top <= 3040; top += 1) {
    // The parent comes first because the children refer to its id.
    const { id } = db(accounts).insert({ ...like, code: String(top), name: `科目 ${top}`, parentId: null })
    // Account 3001 gets the children 300101 to 300149. With their parents, the forty groups make
    // 2,000 accounts.
    for (let code = top * 100 + 1; code < top * 100 + 50; code += 1) {
      db(accounts).insert({ ...like, code: String(code), name: `明细 ${code}`, parentId: id })
    }
  }
}

export default [
  {
    name: '2,000 accounts in the tree',
    async run(visit) {
      addAccounts(visit.server.db)
      await visit.firstRows('/fin/account', '/fin/account')
      await visit.scroll()
    },
  },
  {
    name: '2,000 accounts in the picker',
    async run(visit) {
      const { page, server } = visit
      addAccounts(server.db)
      await visit.open('/fin/voucher')
      await page.getByRole('button', { name: '新增凭证' }).click()
      const picker = page.locator(ENTRIES).getByRole('combobox', { name: '科目' }).first()
      await visit.untilShown(
        'click until the accounts show',
        () => picker.click(),
        '.ant-select-item-option',
        500,
      )
      // Nine of the added codes begin with these digits, 301201 to 301209, so the typing narrows
      // the list to a few.
      await visit.keystroke(picker, '30120')
    },
  },
  {
    name: 'a voucher of 200 entries',
    async run(visit) {
      const { page, server } = visit
      const { db } = server
      addAccounts(db)
      // Debit and credit are equal, so the voucher balances however often the pair is repeated; a
      // hundred pairs make the 200 entries.
      const pair = [debit(accountByCode(db, '1001').id, 10), credit(accountByCode(db, '100201').id, 10)]
      const entries = Array.from({ length: 100 }, () => pair).flat()
      createVoucher(actor(db, 'accountant'), { sourceType: 'MANUAL', summary: '提取备用金', entries })
      await visit.open('/fin/voucher')
      const edit = page.getByRole('row', { name: '提取备用金' }).getByText('编辑', { exact: true })
      await visit.untilShown(
        'click until it can be edited',
        () => edit.dispatchEvent('click'),
        `${ENTRIES}:nth-child(8)`,
      )
      await visit.keystroke(page.getByRole('spinbutton', { name: '借方金额' }).first())
      await visit.keystroke(page.getByRole('textbox', { name: '摘要', exact: true }).first())
      await visit.scroll(page.locator(ENTRIES))
    },
  },
] satisfies Case[]
