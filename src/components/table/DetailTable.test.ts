/*
 * Mounts a detail table on a simulated phone and reads which amount cells carry their column
 * title, in the row and in the totals.
 */
import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { testRouter } from '@/composables/testing'
import type { TableColumn } from '@/composables/useTable'
import DetailTable from './DetailTable.vue'

interface Row {
  id: number
  name: string
  amount: number
}

function titlesOnPhone(width: number, props: object = {}) {
  // Every media query matches, whatever it asks.
  vi.stubGlobal('matchMedia', () => ({ matches: true, addEventListener() {}, removeEventListener() {} }))
  vi.stubGlobal('innerWidth', 360)
  const columns: TableColumn<Row>[] = [
    { title: '单据', dataIndex: 'name', width },
    { title: '金额', dataIndex: 'amount', width, total: (rows) => String(rows.length) },
  ]
  const table = mount(DetailTable<Row>, {
    props: { rows: [{ id: 1, name: '甲', amount: 5 }], columns, ...props },
    global: { plugins: [testRouter()] },
  })
  return table.findAll('.folded-table [data-title="金额"]').map((cell) => cell.text())
}

test('a phone names the values that have no room beside the first one, totals included', () => {
  // Two columns of 200 need 400 of the 360 pixels, so the amount is named; its total is the row
  // count, 1.
  expect(titlesOnPhone(200)).toEqual(['5', '1'])
  // Two columns of 120 fit in 360.
  expect(titlesOnPhone(120)).toEqual([])
  expect(titlesOnPhone(200, { bordered: true })).toEqual([])
})
