/*
 * Measures the sales order form with many lines, on the desktop and on the phone, and the grid
 * that enters variants by two attributes. Orders and variants are put into the demo database
 * first, then the form is driven as a user would. The order cases share editOrder, and choose
 * serves the pickers.
 */
import type { Page } from '@playwright/test'
import { actor } from '../demo-server/access.ts'
import { placeOrder } from '../demo-server/modules/scm/orderBook.ts'
import { addVariants, attributes, materials } from '../demo-server/modules/wms/catalogue.ts'
import type { Case, Visit } from '../scripts/bench/visit.ts'

const LINES = '.line-items .ant-table-row'

/**
 * Typing narrows the options, and the first visible one with the text is taken. Without
 * `:visible`, a dropdown that was closed but is still in the document could match.
 */
async function choose(page: Page, name: string, text: string): Promise<void> {
  await page.getByRole('combobox', { name }).last().fill(text)
  await page.locator('.ant-select-item-option:visible', { hasText: text }).first().click()
}

/** Opens the form of an order with so many lines. */
async function editOrder(visit: Visit, count: number, list?: string): Promise<void> {
  const { page, server } = visit
  // The goods with a retail price are used in turn, so the order can have more lines than there
  // are goods.
  const goods = server.db(materials).rows.filter(({ retailPrice, isTemplate }) => retailPrice && !isTemplate)
  const items = Array.from({ length: count }, (_, index) => ({
    materialId: goods[index % goods.length]!.id,
    qty: 100,
  }))
  // Placed before the list opens, and the first edit button is pressed below, so the list has to
  // show this order on top.
  placeOrder(actor(server.db, 'sales'), 'sales', { partnerId: 2, items })
  await visit.open('/scm/sales', list)
  // The row's menu may have taken the button in, and presses it in the same way.
  const edit = page.getByText(/^编\s?辑$/).first()
  await visit.untilShown('click until it can be edited', () => edit.dispatchEvent('click'), LINES)
}

export default [
  {
    name: 'an order of 200 lines',
    async run(visit) {
      const { page } = visit
      await editOrder(visit, 200)
      let requests = 0
      // Listens only once the form is open, so the count holds the requests that follow the change
      // of customer.
      page.on('request', (request) => (requests += Number(request.url().includes('/scm/pricing/default'))))
      await choose(page, '客户', 'C0003')
      await page.locator('.price-hint').first().waitFor()
      visit.record('price requests for a change of customer', requests, 'requests', 1)
      await visit.keystroke(page.getByRole('spinbutton', { name: '含税单价' }).first())
      await visit.keystroke(page.getByRole('spinbutton', { name: '数量' }).first())
      await visit.scroll(page.locator(LINES))
    },
  },
  {
    name: 'an order of 20 lines on the phone',
    phone: true,
    async run(visit) {
      await editOrder(visit, 20, '.record-list')
      await visit.keystroke(visit.page.getByRole('spinbutton', { name: '含税单价' }).first())
    },
  },
  {
    name: 'a grid of 10 × 10 variants',
    async run(visit) {
      const { page, server } = visit
      // Ids must not clash between the two attributes: A has 9000 to 9009, B has 9010 to 9019. Ten
      // values each make 100 variants of DIM-402.
      const choices = ['A', 'B'].map((name, index) => {
        const values = Array.from({ length: 10 }, (_, n) => ({
          id: 9000 + index * 10 + n,
          value: name + n,
          code: null,
        }))
        return server.db(attributes).insert({ name, sort: 9, status: 1, remark: '', values }).values
      })
      const table = server.db(materials)
      addVariants(
        table,
        table.rows.find(({ code }) => code === 'DIM-402')!,
        choices,
      )
      await visit.open('/scm/sales')
      await page.getByRole('button', { name: '新增销售订单' }).click()
      await choose(page, '客户', 'C0002')
      await page.getByRole('button', { name: '按规格录入' }).click()
      await choose(page, '搜索款式编码或名称', 'DIM-402')
      const cells = page.locator('.variant-matrix').getByRole('spinbutton')
      // Every cell gets a quantity, so that confirming has all 100 variants to add to the order.
      for (let index = 0; index < 100; index += 1) await cells.nth(index).fill('2')
      await visit.keystroke(cells.first())
      const confirm = page.getByRole('button', { name: '添加到明细' })
      await visit.untilShown('click until the lines show', () => confirm.click(), LINES)
    },
  },
] satisfies Case[]
