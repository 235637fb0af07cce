/*
 * Answers the stock history with 5,000 made-up movements, opens it from the first row of the stock
 * page, then times the rows and scrolls them.
 */
import type { StockLedger } from '../src/api/wms/stock.ts'
import type { Case } from '../scripts/bench/visit.ts'

const ROWS = '.sub-page .ant-table-row'

export default [
  {
    name: 'a history of 5,000 movements',
    async run(visit) {
      // Amounts agree with each other: 2 pieces at 12.5 cost 25, and index 4 has a balance of 8
      // worth 100. Every third row, from index 0, has no source number.
      await visit.answer<StockLedger>('/wms/stock/history', (ledger) => ({
        ...ledger,
        rows: Array.from({ length: 5000 }, (_, index) => ({
          id: index + 1,
          docId: index + 1,
          docNo: `IN${index}`,
          sourceNo: index % 3 ? `PI${index}` : null,
          bizDate: ledger.beginDate,
          bizType: 'IN',
          docBizType: 'PURCHASE',
          warehouseName: '苏州原料仓',
          qty: 2,
          costPrice: 12.5,
          costAmount: 25,
          balanceQty: 2 * index,
          balanceAmount: 25 * index,
        })),
      }))
      await visit.open('/wms/stock')
      const action = visit.page.getByText('经营历史', { exact: true }).first()
      await visit.untilShown('click to rows', () => action.dispatchEvent('click'), ROWS, 500)
      await visit.scroll(visit.page.locator(ROWS))
    },
  },
] satisfies Case[]
