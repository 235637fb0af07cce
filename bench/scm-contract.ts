/*
 * Gives a contract that awaits the company's signature 4,200 lines of terms, opens its signing
 * page and scrolls through the PDF, then counts the canvases with a width other than 0, which are
 * the pages drawn.
 */
import { purchaseContracts } from '../demo-server/modules/scm/contracts.ts'
import { inviteToSign } from '../demo-server/modules/scm/signing/signing.ts'
import type { Case } from '../scripts/bench/visit.ts'

export default [
  {
    name: 'a contract of 100 pages',
    async run(visit) {
      const { db } = visit.server
      const contract = db(purchaseContracts).rows.find(({ status }) => status === 'COMPANY_SIGN')!
      contract.terms = '供方按订单约定的日期送货。\n'.repeat(4200)
      await visit.open(inviteToSign(db, contract), '.pdf-view canvas[width]:not([width="0"])')
      const pages = visit.page.locator('.pdf-view canvas')
      // Shorter terms or a denser layout would otherwise leave the case passing on a smaller
      // document.
      if ((await pages.count()) < 100) throw new Error('The contract has fewer than 100 pages.')
      await visit.scroll(pages.first())
      const drawn = await visit.page.locator('.pdf-view canvas[width]:not([width="0"])').count()
      visit.record('pages drawn after scrolling', drawn, 'pages', 6)
    },
  },
] satisfies Case[]
