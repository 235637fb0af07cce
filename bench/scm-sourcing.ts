/*
 * Starts an inquiry of 200 lines as `buyer`, has suppliers 1 to 10 quote on it, then measures
 * opening the comparison, choosing winners, scrolling and editing a quote. The inquiry exists
 * before the list opens, whose first 查看 leads to it.
 */
import { actor } from '../demo-server/access.ts'
import { quoteAll, startInquiry } from '../demo-server/modules/scm/sourcing/inquiries.ts'
import { materials } from '../demo-server/modules/wms/catalogue.ts'
import type { Case } from '../scripts/bench/visit.ts'

const LINES = '.quote-matrix .ant-table-row'

export default [
  {
    name: 'an inquiry of 200 lines × 10 suppliers',
    async run(visit) {
      const { page, server } = visit
      const goods = server.db(materials).rows.filter(({ supplierId }) => supplierId)
      // Goods that have a supplier are reused in turn until there are 200 lines.
      const items = Array.from({ length: 200 }, (_, index) => ({
        materialId: goods[index % goods.length]!.id,
        qty: 100,
      }))
      const supplierIds = Array.from({ length: 10 }, (_, index) => index + 1)
      quoteAll(server.db, startInquiry(actor(server.db, 'buyer'), { items }), supplierIds)

      await visit.open('/scm/inquiry')
      const view = page.getByText('查看', { exact: true }).first()
      await visit.untilShown('click until winners can be chosen', () => view.dispatchEvent('click'), LINES)
      const quotes = page.locator(LINES).first().getByRole('radio')
      // Alternates between the second and third radio of the line, since clicking one that is
      // already chosen would change nothing to measure.
      await visit.input('choosing a winner', (round) => quotes.nth(1 + (round % 2)).click())
      await visit.scroll(page.locator(LINES))

      const edit = page.getByRole('button', { name: '修改报价' }).first()
      await visit.untilShown(
        'click until a quote can be edited',
        () => edit.click(),
        '.line-items .ant-table-row',
      )
      await visit.keystroke(page.getByRole('spinbutton', { name: '含税单价' }).first())
    },
  },
] satisfies Case[]
