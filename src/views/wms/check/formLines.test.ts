/*
 * Checks which lines are filled from the books and which are passed over.
 */
import { expect, it } from 'vitest'
import { bookWhenCounted, fillWithBook, toFormLine, type FormLine } from './formLines'

it('fills only the lines that are still open with the book quantity', () => {
  const counted = toFormLine({ id: 1, bookQty: 10, actualQty: 8 })
  // The books went from 12 to 10 since the line was made, so the count must go by 10.
  const open = { ...toFormLine({ id: 2, bookQty: 12 }), bookQty: 10 }
  const serial = toFormLine({ id: 3, bookQty: 2, serialEnabled: 1 })
  const handMade: FormLine = { ...toFormLine({ id: 4 }), manual: true }
  const lines = [counted, open, serial, handMade]

  expect(fillWithBook(lines)).toBe(1)
  expect(lines.map(({ actualQty }) => actualQty)).toEqual([8, 10, null, null])
  expect(bookWhenCounted(open)).toBe(10)
})
