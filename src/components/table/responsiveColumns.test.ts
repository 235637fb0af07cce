import { expect, test } from 'vitest'
import type { TableColumn } from '@/composables/useTable'
import { arrangeColumns, type TableSpace } from './responsiveColumns'

const desktop: TableSpace = { isMobile: false, actionWidth: 0, tableWidth: 0, growsWithRows: false }
const phone: TableSpace = { isMobile: true, actionWidth: 300, tableWidth: 360, growsWithRows: false }

const name: TableColumn = { key: 'name', dataIndex: 'name', width: 200 }
const actions = (width?: number, title?: string): TableColumn => ({ key: 'action', title, width })

test.each([
  ['grows to its buttons', { ...desktop, actionWidth: 152 }, actions(120, '操作'), 1200, 152, 1232],
  ['keeps a declared width that suffices', { ...desktop, actionWidth: 90 }, actions(120), 1200, 120, 1200],
  ['is as wide as its buttons without a width', { ...desktop, actionWidth: 96 }, actions(), 1200, 96, 1296],
  ['waits for the first measurement', desktop, actions(), 1200, undefined, 1200],
  ['is capped on a phone', phone, actions(160), 900, 101, 841],
  ['stays usable on a narrow phone', { ...phone, tableWidth: 250 }, actions(160), 900, 78, 818],
  ['is capped at 114 on a wide phone', { ...phone, tableWidth: 500 }, actions(160), 900, 114, 854],
  ['gets the cap on a phone without a width', phone, actions(), 900, 101, 900],
  ['leaves other titles alone', { ...desktop, actionWidth: 152 }, actions(120, '处理'), 1200, 120, 1200],
])('the action column %s', (_, space, column, x, width, scrollX) => {
  const { columns, scroll } = arrangeColumns([name, column], { x }, space)
  expect(columns?.[0]).toBe(name)
  expect(columns?.[1]?.width).toBe(width)
  expect(scroll?.x).toBe(scrollX)
})

test('room to spare is for all columns but the one of the buttons', () => {
  const sized = [name, { ...name, key: 'code', width: 50 }, actions(100)]
  const widths = (columns: TableColumn[], scroll: object, space = desktop) => {
    const arranged = arrangeColumns(columns, scroll, space)
    return [...arranged.columns!.map(({ width }) => width), arranged.scroll?.x]
  }
  expect(widths(sized, { x: 300, y: '100%' })).toEqual(['80%', '20%', 100, 318])
  expect(widths(sized, { x: 800, y: '100%' })).toEqual(['80%', '20%', 100, 768])
  const flexible = [name, { key: 'values' }, actions(100)]
  expect(widths(flexible, { x: 800, y: '100%' })).toEqual([200, undefined, 100, 800])
  expect(widths(sized, { x: 350, y: '100%' }, phone)).toEqual([200, 50, 100, 350])
})

test('a text keeps away from the number before it', () => {
  const amount: TableColumn = { key: 'amount', align: 'right', width: 100 }
  const { columns } = arrangeColumns([amount, amount, name, amount, actions(100)], undefined, desktop)
  const isApart = columns!.map(({ className }) => className === 'number-before-text')
  expect(isApart).toEqual([false, true, false, false, false])
})

test('columns in groups are arranged like others', () => {
  const { columns, scroll } = arrangeColumns(
    [{ title: '组', children: [name, actions(100)] }],
    { x: 500 },
    { ...desktop, actionWidth: 130 },
  )
  expect(columns?.[0]?.children?.map(({ width }) => width)).toEqual([200, 130])
  expect(scroll?.x).toBe(530)
})

test('only the table in a phone page card stops scrolling by itself', () => {
  const scroll = { x: 900, y: '100%' }
  expect(arrangeColumns([name], scroll, { ...phone, growsWithRows: true }).scroll).toEqual({ x: 900 })
  expect(arrangeColumns([name], scroll, phone).scroll).toEqual(scroll)
  expect(arrangeColumns([], scroll, phone).scroll).toBe(scroll)
})
