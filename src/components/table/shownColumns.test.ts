/*
 * Checks what shownColumns makes of declared columns: their width styles, where pinned ones stand,
 * and the class that sets a text apart from a number. Two helpers reduce the result to short
 * strings, so that a whole row of columns can be compared at once.
 */
import { expect, test } from 'vitest'
import type { TableColumn } from '@/composables/useTable'
import { shownColumns } from './shownColumns'

const name: TableColumn = { key: 'name', width: 300 }
const amount: TableColumn = { key: 'amount', width: 100, align: 'right' }
const action: TableColumn = { key: 'action', title: '操作', width: 500 }
const desktop = { isPhone: false, boxes: 0 }

/**
 * Joins the values in the order they were set; three of them are the least width, the wanted width
 * and the floor.
 */
const widths = (columns: TableColumn[], space = {}) =>
  shownColumns(columns, { ...desktop, ...space }).map(({ width }) => Object.values(width).join(' '))

test('columns keep up to their declared width, and inputs, which have none of their own, are as wide', () => {
  expect(widths([name, amount, action])).toEqual(['300px', '100px', '1px'])
  const holdsInput = () => true
  // 87% of 300 is 261, and an input has no floor. For the ellipsis column 87 and 100 both lie
  // below the floor of 118, which therefore stands in all three places.
  expect(widths([name, { ...amount, ellipsis: true }], { holdsInput })).toEqual([
    '261px 300px 0px',
    '118px 118px 118px',
  ])
  // One without a width takes what the others leave.
  expect(widths([{ ...name, width: undefined }, amount], { whole: 500 })).toEqual(['400px', '100px'])
})

/**
 * Gives the distance from the start, the distance from the end marked with "end", or undefined for
 * a column that isn't pinned.
 */
const pins = (columns: TableColumn[], space = {}) =>
  shownColumns(columns, { ...desktop, ...space }).map(
    ({ className, style }) =>
      /cell-fix-(start|end)/.exec(className)?.[1] &&
      (style.insetInlineStart ?? `end ${style.insetInlineEnd}`),
  )

test('pinned columns stand behind the boxes and one another', () => {
  const [first, second] = [name, amount].map((column) => ({ ...column, fixed: 'left' as const }))
  const [quantity, supplier] = [amount, name].map((column) => ({ ...column, fixed: 'right' as const }))
  // What a row begins with stays in sight without being asked to.
  expect(pins([name, quantity!, supplier!])).toEqual(['0px', 'end 300px', 'end 0px'])
  // One in the middle stays at the edge until its own place comes into sight.
  expect(pins([name, quantity!, name])).toEqual(['0px', 'end 0px', undefined])
  // The first column starts after the 32 of the boxes, the second after another 300. The actions
  // stand at the end without declaring it.
  expect(pins([first!, second!, amount, action], { boxes: 32 })).toEqual([
    '32px',
    '332px',
    undefined,
    'end 0px',
  ])
})

// The column titled "#" and the one after it are both pinned, the second behind the first one's
// 40. A declared pin on the amount doesn't count here.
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
  // Only a number directly before a text is marked, so neither the first amount nor the one before
  // the buttons is.
  expect(isApart).toEqual([false, true, false, false, false])
})
