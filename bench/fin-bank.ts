/*
 * Measures the bank reconciliation page with two long lists side by side. Both answers are
 * prepared before the page opens, and choosing an account is what brings up the rows. Ticking a
 * row and scrolling are measured after that.
 */
import type { Case } from '../scripts/bench/visit.ts'

export default [
  {
    name: '5,000 bank lines against 5,000 entries',
    async run(visit) {
      const { page } = visit
      const [date, count] = ['2026-01-05', { length: 5000 }]
      await visit.answer('/fin/bank/statement', () =>
        Array.from(count, (_, n) => ({
          id: n + 1,
          txnDate: date,
          amount: n + 1,
          summary: '货款',
          refNo: `B${n}`,
        })),
      )
      await visit.answer('/fin/bank/entries', () =>
        Array.from(count, (_, n) => ({
          entryId: n + 1,
          voucherId: 1,
          voucherNo: `记-${n}`,
          voucherDate: date,
          amount: n + 1,
          summary: '货款',
          matched: false,
        })),
      )
      await visit.open('/fin/bank', '.panels')
      await page.locator('main').getByRole('combobox').click()
      const account = page.locator('.ant-select-item-option:visible').first()
      await visit.untilShown('account to first rows', () => account.click(), '.panels .ant-table-row', 500)
      await visit.input('tick', () => page.locator('.ant-table-row').getByRole('checkbox').first().click())
      await visit.scroll()
    },
  },
] satisfies Case[]
