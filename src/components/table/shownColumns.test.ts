import { expect, test } from 'vitest'
import type { TableColumn } from '@/composables/useTable'
import { shownColumns } from './shownColumns'

const name: TableColumn = { key: 'name', width: 300 }
const amount: TableColumn = { key: 'amount', width: 100, align: 'right' }
const action: TableColumn = { key: 'action', title: '操作', width: 500 }
const desktop = { isPhone: false, boxes: 0 }

const widths = (columns: TableColumn[], space = {}) =>
  shownColumns(columns, { ...desktop, ...space }).map(({ width }) => Object.values(width).join(' '))

test('columns share the width and keep seven eighths of theirs, figures less; buttons take what they need', () => {
  expect(widths([name, amount, action])).toEqual(['75.000% 261px', '25.000% 60px', '1px'])
  // An input shrinks with its column.
  const hasSlot = (slotName: string) => slotName === 'cell.amount'
  expect(widths([name, amount], { hasSlot })).toEqual(['75.000% 261px', '25.000% 87px'])
  // One without a width takes what the others leave.
  expect(widths([{ ...name, width: undefined }, amount], { whole: 500 })).toEqual(['348px', '100px 60px'])
})

const pins = (columns: TableColumn[], space = {}) =>
  shownColumns(columns, { ...desktop, ...space }).map(
    ({ className, style }) =>
      /cell-fix-(start|end)/.exec(className)?.[1] &&
      (style.insetInlineStart ?? `end ${style.insetInlineEnd}`),
  )

test('pinned columns stand behind the boxes and one another', () => {
  const [first, second] = [name, amount].map((column) => ({ ...column, fixed: 'left' as const }))
  const [quantity, supplier] = [amount, name].map((column) => ({ ...column, fixed: 'right' as const }))
  expect(pins([name, quantity!, supplier!])).toEqual([undefined, 'end 300px', 'end 0px'])
  // One in the middle stays at the edge until its own place comes into sight.
  expect(pins([name, quantity!, name])).toEqual([undefined, 'end 0px', undefined])
  expect(pins([first!, second!, amount, action], { boxes: 32 })).toEqual([
    '32px',
    '332px',
    undefined,
    'end 0px',
  ])
})

test('on a phone, what a row is about stays in sight', () => {
  const number: TableColumn = { title: '#', width: 40 }
  expect(pins([number, name, { ...amount, fixed: 'left' }, action], { isPhone: true })).toEqual([
    '0px',
    '40px',
    undefined,
    'end 0px',
  ])
})

test('a text keeps away from the number before it', () => {
  const isApart = shownColumns([amount, amount, name, amount, action], desktop).map(({ className }) =>
    className.includes('number-before-text'),
  )
  expect(isApart).toEqual([false, true, false, false, false])
})
