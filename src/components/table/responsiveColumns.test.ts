/*
 * Checks the widths, pins and scroll sizes that arrangeColumns gives for a set of columns, a
 * declared scroll size and the space of the table. The cases spread a desktop or phone space and
 * change only what they are about. Widths and scroll.x are checked together, since a column that
 * grows or shrinks must change the scrolled width as well.
 */
import { expect, test } from 'vitest'
import type { TableColumn } from '@/composables/useTable'
import { arrangeColumns, type TableSpace } from './responsiveColumns'

/**
 * Nothing is measured yet here: both widths are 0 until a case sets them.
 */
const desktop: TableSpace = { isMobile: false, actionWidth: 0, tableWidth: 0, growsWithRows: false }
const phone: TableSpace = { isMobile: true, actionWidth: 56, tableWidth: 360, growsWithRows: false }

const name: TableColumn = { key: 'name', dataIndex: 'name', width: 200 }
const actions = (width?: number, title?: string): TableColumn => ({ key: 'action', title, width })
/**
 * An explicit fixed: false, unlike a column that leaves it out, lets the action column shrink
 * below its declared 120.
 */
const loose = { ...actions(120), fixed: false }

// Each row gives the space, the action column, the declared scroll width and then the expected
// column width and scroll width. The last follows the difference: 120 growing to 152 turns 1200
// into 1232, and 120 shrinking to 90 gives 1170. An action column without a width counts as 0 in
// the 1200, so its 96 are added whole.
test.each([
  ['grows to its buttons', { actionWidth: 152 }, actions(120, '操作'), 1200, 152, 1232],
  ['keeps a declared width that suffices', { actionWidth: 90 }, actions(120), 1200, 120, 1200],
  ['is declared too wide', { actionWidth: 90, tableWidth: 400 }, loose, 1200, 90, 1170],
  ['takes no more than its share before that', { tableWidth: 400 }, loose, 1200, 116, 1196],
  ['is as wide as its buttons without a width', { actionWidth: 96 }, actions(), 1200, 96, 1296],
  [
    'grows to its heading',
    { actionWidth: 56, columnWidths: new Map([[1, 70]]) },
    actions(56),
    1200,
    70,
    1214,
  ],
  ['waits for the first measurement', {}, actions(), 1200, undefined, 1200],
  ['leaves other titles alone', { actionWidth: 152 }, actions(120, '处理'), 1200, 120, 1200],
])('the action column %s', (_, space, column, x, width, scrollX) => {
  // The action column stands second, so key 1 of columnWidths in the heading case means this
  // column.
  const { columns, scroll } = arrangeColumns([name, column], { x }, { ...desktop, ...space })
  expect(columns?.[0]).toMatchObject(name)
  expect(columns?.[1]?.width).toBe(width)
  expect(scroll?.x).toBe(scrollX)
})

test('buttons stay in sight when the table scrolls', () => {
  const fixedAt = (tableWidth: number) =>
    arrangeColumns([name, actions(48)], { x: 800 }, { ...desktop, tableWidth }).columns!.at(-1)!.fixed
  // The declared 800 exceed a table of 700, which has to scroll, but fit into one of 900, where
  // nothing needs pinning.
  expect([fixedAt(700), fixedAt(900)]).toEqual(['right', undefined])
})

// A table of 360 that scrolls narrows the name from 200 to 120 and the menu from 160 to 56,
// together 176 and so just under half. The scrolled width loses the same 80 and 104: 660 becomes
// 476.
test('on a phone the name stays in sight and leaves half of the table to the other columns', () => {
  const pinned = (columns: TableColumn[], x: number) => {
    const arranged = arrangeColumns(columns, { x }, phone)
    return [...arranged.columns!.map(({ fixed, width }) => [fixed, width]), arranged.scroll?.x]
  }
  // Its own pin is dropped on a phone, or it would take the room meant for scrolling.
  const amount: TableColumn = { key: 'amount', width: 300, fixed: 'left' }
  const menu = { ...actions(160), fixed: 'right' as const }
  expect(pinned([name, amount, menu], 660)).toEqual([['left', 120], [undefined, 300], ['right', 56], 476])
  // After a column titled "#" the name is still the one that is pinned, but it gets only 96.
  expect(pinned([{ title: '#', width: 40 }, name, menu], 600)[1]).toEqual(['left', 96])
  // 200 fit into 360, so neither pin nor width changes.
  expect(pinned([name], 200)).toEqual([[undefined, 200], 200])
})

test('a column is never narrower than what it holds', () => {
  // Keys are positions, so 1 is the amount, whose content needs 130 although 100 are declared.
  const columnWidths = new Map([[1, 130]])
  const amount: TableColumn = { key: 'amount', width: 100 }
  const fixed = arrangeColumns([name, amount], { x: 300 }, { ...desktop, columnWidths, isFixed: true })
  // The name may shrink to 87% of its 200, which is 174; with the 130 of the amount that makes
  // 304, and both widths are shares of it.
  expect([fixed.columns?.map(({ width }) => width), fixed.scroll?.x]).toEqual([
    [`${(100 * 174) / 304}%`, `${(100 * 130) / 304}%`],
    304,
  ])
  const grouped = arrangeColumns(
    [name, { title: '组', children: [amount] }],
    { x: 300, y: '100%' },
    { ...desktop, columnWidths },
  )
  // The measured width reaches the column inside the group, and the 30 it gains are added to the
  // 300.
  expect([grouped.columns?.[1]?.children?.[0]?.width, grouped.scroll?.x]).toEqual([130, 330])
})

test('room to spare is for all columns but the one of the buttons', () => {
  const sized = [name, { ...name, key: 'code', width: 50 }, actions(100)]
  const widths = (columns: TableColumn[], scroll: object) => {
    const arranged = arrangeColumns(columns, scroll, desktop)
    return [...arranged.columns!.map(({ width }) => width), arranged.scroll?.x]
  }
  // 200 and 50 share their room as 80% and 20%, while the buttons keep 100 px. The least width is
  // 174 + 44 + 100 = 318.
  expect(widths(sized, { x: 300, y: '100%' })).toEqual(['80%', '20%', 100, 318])
  // The declared 800 are 450 more than the columns' own 350, and that surplus is added to the 318.
  expect(widths(sized, { x: 800, y: '100%' })).toEqual(['80%', '20%', 100, 768])
  const flexible = [name, { key: 'values' }, actions(100)]
  // A column without a width takes the spare room itself, so the others keep their pixels and the
  // 800 stand.
  expect(widths(flexible, { x: 800, y: '100%' })).toEqual([200, undefined, 100, 800])
})

// With enough room the menu keeps its 300, and 696 + 300 make 996. Otherwise it gets what whole
// columns leave: 800 - 696 = 104.
test('buttons give way to one more whole column, and the first view ends with one', () => {
  const columns = [...['a', 'b', 'c', 'd'].map((key) => ({ key, width: 200 })), actions(300)]
  const arranged = (tableWidth: number) => {
    const { actionRoom, scroll } = arrangeColumns(
      columns,
      { x: 1100, y: '100%' },
      { ...desktop, tableWidth, actionWidth: 60, leastActionWidth: 48 },
    )
    return [actionRoom, scroll?.x]
  }
  // All four need 696 px beside a menu of 48.
  expect(arranged(1200)).toEqual([300, 996])
  expect(arranged(800)).toEqual([104, 756])
  // Exactly the least menu of 48 is left beside four columns, so this is the narrowest table that
  // still shows them all.
  expect(arranged(744)).toEqual([48, 756])
  // Only three columns of 174 fit, leaving 650 - 522 = 128. For scrolling, three share the 590
  // beside a menu of 60, about 196.7 each; four such columns and the menu make 847.
  expect(arranged(650)).toEqual([128, 847])
})

test('a text keeps away from the number before it', () => {
  const amount: TableColumn = { key: 'amount', align: 'right', width: 100 }
  const { columns } = arrangeColumns([amount, amount, name, amount, actions(100)], undefined, desktop)
  const isApart = columns!.map(({ className }) => className === 'number-before-text')
  // Only the second amount has a text after it. The first is followed by another number and the
  // last by the buttons, which don't read like a unit.
  expect(isApart).toEqual([false, true, false, false, false])
})

test('columns in groups are arranged like others', () => {
  const { columns, scroll } = arrangeColumns(
    [{ title: '组', children: [name, actions(100)] }],
    { x: 500 },
    { ...desktop, actionWidth: 130 },
  )
  // The action column is found inside the group too; its 30 extra pixels turn 500 into 530.
  expect(columns?.[0]?.children?.map(({ width }) => width)).toEqual([200, 130])
  expect(scroll?.x).toBe(530)
})

test('only the table in a phone page card stops scrolling by itself', () => {
  const scroll = { x: 900, y: '100%' }
  // The key must be gone altogether, not just undefined.
  expect(arrangeColumns([name], scroll, { ...phone, growsWithRows: true }).scroll).not.toHaveProperty('y')
  expect(arrangeColumns([name], scroll, phone).scroll?.y).toBe('100%')
  // Without columns there is nothing to arrange, and the very same scroll object comes back.
  expect(arrangeColumns([], scroll, phone).scroll).toBe(scroll)
})
