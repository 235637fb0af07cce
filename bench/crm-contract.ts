/*
 * Times the opening of a long sales contract for editing, then typing in its name and in a
 * quantity, and scrolling through its lines. The draft is written to the demo server before the
 * page opens, so that the list already contains it.
 */
import { actor } from '../demo-server/access.ts'
import { draftSalesContract } from '../demo-server/modules/crm/contractBook.ts'
import { materials } from '../demo-server/modules/wms/catalogue.ts'
import type { Case } from '../scripts/bench/visit.ts'

const LINES = '.line-items .ant-table-row'

export default [
  {
    name: 'a sales contract of 200 lines',
    async run(visit) {
      const { page, server } = visit
      const items = server
        .db(materials)
        .rows.slice(0, 200)
        .map(({ id }) => ({ materialId: id, qtyLimit: 100, price: 25, taxRate: 13 }))
      draftSalesContract(actor(server.db, 'sales'), { name: '年度供货合同', customerId: 2, items })
      await visit.open('/crm/contract')
      const edit = page.getByText('编辑', { exact: true }).first()
      // The event goes straight to the element, without Playwright's scrolling and checks, which
      // would add to the time.
      await visit.untilShown('click until it can be edited', () => edit.dispatchEvent('click'), LINES)
      await visit.keystroke(page.getByRole('textbox', { name: '合同名称' }))
      await visit.keystroke(page.getByRole('spinbutton', { name: '数量' }).first())
      await visit.scroll(page.locator(LINES))
    },
  },
] satisfies Case[]
