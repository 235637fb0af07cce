/*
 * Mounts a whole table, not the total row alone, compares that row with the data row above it, and
 * checks when an empty table shows it.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { h } from 'vue'
import type { TableColumn } from '@/composables/useTable'
import { formatMoney, sumBy } from '@/utils/number'
import ResponsiveTable from './ResponsiveTable'

interface Row {
  id: number
  amount: number
}

const columns: TableColumn<Row>[] = [
  { title: '单号', dataIndex: 'id' },
  { title: '金额', dataIndex: 'amount', align: 'right', total: (rows) => formatMoney(sumBy(rows, 'amount')) },
  { title: '备注', dataIndex: 'remark' },
]
const mountTable = (dataSource: Row[], totalsNothing = false) =>
  mount(() =>
    h(ResponsiveTable<Row>, { rowKey: 'id', pagination: false, columns, dataSource, totalsNothing }),
  )

test('a total stands in line with the amounts above it', () => {
  const table = mountTable([{ id: 1, amount: 2.5 }])
  // The label takes just the one column before the first total, so index 1 is the amount's cell in
  // both rows.
  const [amount, total] = ['[data-row-key]', '.total-row'].map((row) => table.findAll(`${row} > td`)[1]!)
  expect([amount!.text(), total!.text()]).toEqual(['2.5', '2.50'])
  expect(total!.classes().sort()).toEqual(amount!.classes().sort())
})

test('only a table that totals nothing, too, keeps its total row when it is empty', () => {
  expect(mountTable([]).find('.total-row').exists()).toBe(false)
  // The sum of no rows is 0, which the column's `total` formats as 0.00.
  expect(mountTable([], true).get('.total-row').text()).toContain('0.00')
})
