/*
 * Measures a stock count of 5,000 lines on the desktop and scanning among 500 lines on the phone.
 * Both enlarge the same kind of draft in the demo database before the page opens, and find it
 * there by its document number.
 */
import { repeat, ROWS, type Case, type Visit } from '../scripts/bench/visit.ts'
import { stockChecks } from '../demo-server/modules/wms/checkBook.ts'
import { materials } from '../demo-server/modules/wms/catalogue.ts'

/** Blows the seeded draft up to so many lines. */
function draftOf({ server }: Visit, count: number) {
  const draft = server.db(stockChecks).rows.find(({ status }) => status === 'DRAFT')!
  // Goods with serial numbers are left out before the lines are repeated. The repeated lines
  // differ by batch number, B0, B1 and so on.
  const loose = draft.items.filter(({ materialId }) => !server.db(materials).get(materialId).serialEnabled)
  draft.items = repeat(loose, count, (index) => ({ batchNo: `B${index}`, locationId: null }))
  return draft
}

export default [
  {
    name: 'a count of 5,000 slots',
    async run(visit) {
      const { page } = visit
      const { docNo } = draftOf(visit, 5000)
      await visit.open('/wms/check')
      const edit = page
        .locator(ROWS)
        .filter({ hasText: docNo })
        .getByRole('button', { name: '盘点', exact: true })
      await visit.untilShown('form can be edited', () => edit.click(), '.line-items .ant-table-row input')
      await visit.keystroke(page.getByLabel('实盘数量').first())
    },
  },
  {
    name: 'a scan on the phone among 500 lines',
    phone: true,
    async run(visit) {
      const { page, server } = visit
      const { docNo, items } = draftOf(visit, 500)
      const ids = [...new Set(items.map(({ materialId }) => materialId))]
      // Materials without a barcode drop out; at least one has to remain for the scan below.
      const barcodes = ids.flatMap((id) => server.db(materials).get(id).barcode ?? [])
      await visit.open('/m/check', '.scan-document')
      await visit.untilShown('lines can be counted', () => page.getByText(docNo).click(), '.scan-line')
      await visit.keystroke(page.locator('.scan-box input').first())
      // The text left by the keystrokes would otherwise stand before the barcode. Clearing also
      // keeps the focus in the box, where the keyboard types.
      await page.locator('.scan-box input').first().clear()
      await visit.input('scan', async () => {
        await page.keyboard.type(barcodes[0]!)
        await page.keyboard.press('Enter')
      })
      // Fails the case unless the scans were really counted, up to 7.
      await page.locator('.scan-box').getByText('实盘 7').waitFor()
    },
  },
] satisfies Case[]
