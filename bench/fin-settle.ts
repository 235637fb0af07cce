/*
 * Measures entering a receipt for a customer with many open bills. Choosing the customer brings up
 * the prepared bills; then an amount is typed in a line and the receipt is spread over the bills
 * by the page's button.
 */
import type { Bill } from '../src/api/fin/bill.ts'
import type { Case } from '../scripts/bench/visit.ts'

export default [
  {
    name: 'a receipt against 1,000 open bills',
    async run(visit) {
      const { page } = visit
      const bill = { sourceType: 'SALES_OUT', billDate: '2026-01-05', amount: 1130, settledAmount: 0 }
      await visit.answer<Bill[]>('/fin/bill/ar/unsettled', () =>
        Array.from({ length: 1000 }, (_, index) => ({ ...bill, id: index + 1, billNo: `AR${index + 1}` })),
      )
      await visit.open('/fin/receipt')
      await page.getByRole('button', { name: '新增收款' }).click()
      const form = page.locator('.sub-page')
      await form.getByRole('combobox', { name: '客户' }).fill('C0001')
      const choose = () => page.locator('.ant-select-item-option:visible', { hasText: 'C0001' }).click()
      await visit.untilShown('open bills', choose, '.sub-page .ant-table-row')
      await visit.keystroke(form.locator('.ant-table-row').getByRole('spinbutton').first(), '123')
      await visit.input('automatic spread', async (round) => {
        // The two amounts alternate so that each spread changes the lines. 900,000 is enough for
        // 796 bills of 1,130 and 520 of the next, while 500 does not cover even one.
        await form.getByRole('spinbutton', { name: '本次收款' }).fill(round % 2 ? '500' : '900000')
        await form.getByRole('button', { name: '自动核销' }).click()
      })
    },
  },
] satisfies Case[]
