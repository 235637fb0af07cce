/*
 * Runs the composable against localStorage, where two calls with the same table key act as two
 * visits to one list. The second call sees what the first one wrote.
 */
import { beforeEach, expect, test } from 'vitest'
import type { TableColumn } from './useTable'
import { columnKey, useTableColumns } from './useTableColumns'

const columns: TableColumn[] = [
  { key: 'no' },
  { dataIndex: 'name' },
  { key: '', dataIndex: ['dept', 'name'] },
  { key: 'action' },
]
const STORED = 'table-hidden-columns:hr-employee'

beforeEach(() => localStorage.clear())

test('the browser remembers what is hidden, so that new columns show', () => {
  expect(columns.map(columnKey)).toEqual(['no', 'name', 'dept.name', 'action'])
  const first = useTableColumns(columns, 'hr-employee')
  expect(first.visibleColumns.value).toEqual(columns)
  // Given out of order, yet the result follows the columns' own order, since the setter notes just
  // the two keys that are left out.
  first.checked.value = ['action', 'no']
  expect(localStorage.getItem(STORED)).toBe('["name","dept.name"]')
  expect(first.visibleColumns.value.map(columnKey)).toEqual(['no', 'action'])

  const later = useTableColumns([...columns, { key: 'new' }], 'hr-employee')
  // "new" is not among the two stored keys, so it counts as shown.
  expect(later.checked.value).toEqual(['no', 'action', 'new'])
  later.checked.value = ['no', 'name', 'dept.name', 'action', 'new']
  expect(localStorage.getItem(STORED)).toBe('[]')
})

// One value parses but is no array, the other does not parse; both must end as an empty hidden
// list.
test.each(['{"a":1}', 'no JSON'])('a stored setting that is none (%s) hides nothing', (stored) => {
  localStorage.setItem(STORED, stored)
  expect(useTableColumns(columns, 'hr-employee').checked.value).toHaveLength(4)
})
