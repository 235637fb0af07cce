/*
 * Mounts the pivot table with one row and 60 customers of two measures each, and checks that it
 * draws just part of the columns while the figures stay under the right ones. With the totals that
 * makes 61 groups, or 122 columns.
 */
import { mount } from '@vue/test-utils'
import { expect, it } from 'vitest'
import type { OlapCube, PivotQuery } from '@/api/bi/olap'
import PivotTable from './PivotTable.vue'

const cube = {
  key: 'SALES',
  dims: [
    { key: 'material', label: '物料' },
    { key: 'customer', label: '客户' },
  ],
  measures: [
    { key: 'amount', label: '销售额', format: 'MONEY' },
    { key: 'qty', label: '数量', format: 'QTY' },
  ],
} as OlapCube
const config = { cube: 'SALES', row: 'material', col: 'customer' } as PivotQuery

const customers = Array.from({ length: 60 }, (_, index) => index + 1)
/**
 * Customer keys are numbers in the totals but texts in the cells, so the table has to match 2 with
 * "2".
 */
const result = {
  rowTotals: [{ r: 'A', amount: 900, qty: 90 }],
  colTotals: customers.map((c) => ({ c, amount: c * 10, qty: c })),
  // The first customer has bought nothing.
  cells: customers.slice(1).map((c) => ({ r: 'A', c: String(c), amount: c, qty: 1 })),
  total: { amount: 9999, qty: 999 },
}

it('draws the columns near the screen, each with its own figures, and reaches the totals', async () => {
  const table = mount(PivotTable, { props: { cube, config, result } })
  const cells = (part: string) => table.findAll(`${part} td`)
  const texts = (part: string) => cells(part).map((cell) => cell.text())
  const columns = (part: string) =>
    cells(part).reduce((sum, cell) => sum + Number(cell.attributes('colspan') ?? 1), 0)

  // Customer 1 has no cell and shows dashes; customer 2 follows with its 2.00 and 1.
  expect(texts('tbody').slice(0, 4)).toEqual(['-', '-', '2.00', '1'])
  expect(cells('tbody').length).toBeLessThan(60)

  const scroller = table.find('.scroller')
  scroller.element.scrollLeft = 61 * 230 - 800
  await scroller.trigger('scroll')
  expect(texts('tbody').slice(-4)).toEqual(['60.00', '1', '900.00', '90'])
  expect(texts('tfoot').slice(-4)).toEqual(['600.00', '60', '9,999.00', '999'])
  // Columns that aren't drawn must still be covered by a colspan, or body and footer would shift
  // against each other.
  for (const part of ['tbody', 'tfoot']) expect(columns(part)).toBe(122)
})
