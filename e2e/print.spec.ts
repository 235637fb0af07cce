/*
 * Prints each kind of document from the page where users find it and checks the data sent for the
 * PDF. A table built from the demo database gives the address, the button and any step needed to
 * open the document. One loop goes through it in a single signed-in page, intercepts the print
 * request and compares its type, title, names and values. Each preview is closed before the next
 * document, so the pages and dialogs don't get in each other's way.
 */
import type { Page } from '@playwright/test'
import { workOrders } from '../demo-server/modules/mes/workOrderBook.ts'
import { deliveries } from '../demo-server/modules/scm/deliveryBook.ts'
import { orders } from '../demo-server/modules/scm/orderBook.ts'
import { tradeDocs } from '../demo-server/modules/scm/tradeBook.ts'
import { stockDocs } from '../demo-server/modules/wms/docBook.ts'
import type { Database } from '../demo-server/state.ts'
import type { PrintJob } from '../src/api/system/print.ts'
import { expect, test, wholeBrowser } from './fixtures.ts'
import { answerWithMarkup, MARKUP } from './markup.ts'
import { Guide } from './walk/guide.ts'

interface Printout {
  /**
   * Must equal the type in the print request.
   */
  type: string
  title: string
  /**
   * Can carry a query that opens one document straight away.
   */
  address: string
  /** Goes from the page to the document. */
  open?: (page: Page) => Promise<unknown>
  /**
   * The end of the button's name, taken as Print when left out.
   */
  button?: string
}

/** Every kind of document that has a template, with the place where users print it. */
function printouts(db: Database): Printout[] {
  // Addresses the first row, as in /wms/in?chatKind=stockDoc&chatId=7. With no rows the id reads
  // undefined, so the demo data needs at least one document of each kind.
  const linked = (path: string, kind: string, rows: { id: number }[]) =>
    `${path}?chatKind=${kind}&chatId=${rows[0]?.id}`
  // Path and kind are separate because they are spelled differently, as in purchase-in and
  // purchaseIn. Stock documents use one word for both.
  const trade = (path: string, kind: string) =>
    linked(
      `/scm/${path}`,
      'tradeDoc',
      db(tradeDocs).rows.filter((doc) => doc.kind === kind),
    )
  const stock = (kind: string) =>
    linked(
      `/wms/${kind}`,
      'stockDoc',
      db(stockDocs).rows.filter((doc) => doc.kind === kind),
    )
  // A packing list needs boxes, so deliveries without them are passed over.
  const packed = db(deliveries).rows.filter(({ boxes }) => boxes.length)
  const delivery = linked('/scm/delivery', 'delivery', packed)
  const purchase = linked('/scm/purchase', 'purchaseOrder', db(orders.purchase).rows)
  const sale = linked('/scm/sales', 'salesOrder', db(orders.sales).rows)
  const work = linked('/mes/wo', 'workOrder', db(workOrders).rows)

  const openFirst = (page: Page) => page.locator('.ant-table-row .text-button').first().click()
  const choose = (name: string) => (page: Page) => page.getByText(name, { exact: true }).click()
  const chooseCustomer = async (page: Page) => {
    await page.getByRole('combobox', { name: 'Customer' }).click()
    await page.locator('.ant-select-item-option:visible').first().click()
  }
  const [report, income, cash] = ['/fin/report', 'Income Statement', 'Cash Flow Statement']
  const [pickList, packingList] = ['Print Pick List', 'Packing List']

  return [
    { type: 'scm.purchaseOrder', title: 'Purchase Order', address: purchase },
    { type: 'scm.salesOrder', title: 'Sales Order', address: sale },
    { type: 'scm.purchaseIn', title: 'Purchase Receipt', address: trade('purchase-in', 'purchaseIn') },
    {
      type: 'scm.purchaseReturn',
      title: 'Purchase Return',
      address: trade('purchase-return', 'purchaseReturn'),
    },
    { type: 'scm.salesOut', title: 'Sales Delivery', address: trade('sales-out', 'salesOut') },
    { type: 'scm.salesReturn', title: 'Sales Return', address: trade('sales-return', 'salesReturn') },
    { type: 'scm.pickList', title: 'Pick List', address: delivery, button: pickList },
    {
      type: 'scm.wavePick',
      title: 'Wave Pick List',
      address: '/scm/wave',
      open: openFirst,
      button: pickList,
    },
    // Beside the pick list nothing would open, because the address would stay the same.
    { type: 'scm.packingList', title: packingList, address: delivery, button: packingList },
    { type: 'wms.in', title: 'Inbound Order', address: stock('in') },
    { type: 'wms.out', title: 'Outbound Order', address: stock('out') },
    { type: 'wms.transfer', title: 'Transfer Order', address: stock('transfer') },
    { type: 'fin.voucher', title: 'Accounting Voucher', address: '/fin/voucher', open: openFirst },
    { type: 'fin.balanceSheet', title: 'Balance Sheet', address: report },
    { type: 'fin.incomeStatement', title: income, address: report, open: choose(income) },
    { type: 'fin.cashFlow', title: cash, address: report, open: choose(cash) },
    {
      type: 'fin.partnerStatement',
      title: 'Customer Statement',
      address: '/fin/partner-statement',
      open: chooseCustomer,
    },
    { type: 'mes.workOrder', title: 'Work Order', address: work },
    { type: 'hr.payslip', title: 'Payslip', address: '/hr/payroll', button: 'Print Payslips' },
  ]
}

test.use(wholeBrowser)

test('every document prints from its page, with names that its template knows', async ({ page, demo }) => {
  test.slow()
  await answerWithMarkup(page)
  await demo.signIn(page, 'admin', { locale: 'en-US' })
  const guide = new Guide(page, '/nowhere')
  await guide.load('/nowhere')
  for (const { type, title, address, open, button = 'Print' } of printouts(demo.server.db)) {
    await test.step(type, async () => {
      await guide.goTo(address)
      await open?.(page)
      // On a quiet machine the click would follow the last one sooner than anybody's, and is then ignored.
      await page.waitForTimeout(600)
      // Set up before the click, since the answer could otherwise come before anyone waits for it.
      const printing = page.waitForResponse((answer) => answer.url().endsWith('/system/print/pdf'))
      // The name has to end in the label as a separate word, so an icon's name may precede it, but
      // Reprint wouldn't match. The last match is taken because an opened document comes after the
      // list's own buttons.
      await page
        .getByRole('button', { name: new RegExp(`(^| )${button}$`) })
        .last()
        .click()
      const job = (await printing).request().postDataJSON() as PrintJob
      const [doc] = job.docs
      expect(job.type).toBe(type)
      expect(doc!.title).toContain(title)
      // The templates go by the Chinese names, and the reader sees the English ones.
      const items = [
        ...doc!.fields,
        ...doc!.signs,
        ...doc!.columns.map(({ key, title }) => ({ key, label: title })),
      ]
      const chinese = /[\u4e00-\u9fff]/
      // Collects the entries that break the rule: a key without Chinese characters, or a label
      // that still has some. The key 单价 with the label Unit Price passes, while 单价 with 单价, or
      // price with Unit Price, is listed.
      expect(items.filter(({ key, label }) => !chinese.test(key) || chinese.test(label))).toEqual([])
      // Values that were missing when turned into text would show up as one of these words.
      expect(JSON.stringify(job)).not.toMatch(/undefined|NaN|\[object/)
      const values = [...doc!.fields.map(({ value }) => value), ...doc!.rows.flatMap(Object.values)]
      // The marked text must arrive in the values unchanged, which also proves that the answers
      // carried it into the document.
      expect(values.join()).toContain(MARKUP)
      const preview = page.getByRole('dialog').last()
      // The preview shows the PDF from a blob in the page's memory, not from a server address.
      await expect(preview.locator('iframe')).toHaveAttribute('src', /^blob:/)
      await preview.getByRole('button', { name: 'Close' }).click()
    })
  }
})
