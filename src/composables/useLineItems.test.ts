/*
 * Exercises the line helpers on plain refs, without a component: adding and removing rows, the
 * keys they get, the form path of a cell, and totals that follow later edits.
 */
import { expect, test } from 'vitest'
import { ref } from 'vue'
import { useLineItems } from './useLineItems'

interface Line {
  key?: string
  id?: number
  qty: number
  amount?: number
}

test('lines join at the end or the start with the defaults and a key of their own', () => {
  const form = ref<{ items?: Line[] }>({ items: [] })
  const { addRow, itemName, removeRow } = useLineItems<Line>(() => form.value.items, {
    newRow: (lines) => ({ qty: lines.length + 1 }),
  })
  const first = addRow()
  const second = addRow({ qty: 9 })
  const top = addRow({ key: 'own' }, { first: true })
  // The line on top counts two earlier ones, hence 3, while the given 9 wins over the default 2.
  expect(form.value.items!.map(({ key, qty }) => [key === 'own', qty])).toEqual([
    [true, 3],
    [false, 1],
    [false, 9],
  ])
  expect(first.key).toMatch(/^row-\d+-\d+$/)
  expect(first.key).not.toBe(second.key)
  expect(itemName(second, 'qty')).toEqual(['items', 2, 'qty'])

  removeRow(top)
  // Already gone, the line has index -1, and nothing else may be removed in its place.
  removeRow(top)
  removeRow(1)
  expect(form.value.items).toEqual([first])
  form.value.items = undefined
  expect(() => removeRow(first)).not.toThrow()
})

test('a sum follows its lines and is rounded once', () => {
  const lines = ref<Line[]>([1, 2, 3].map((qty) => ({ qty, amount: 0.333 })))
  const { addRow, total } = useLineItems(lines)
  const amount = total('amount')
  const plain = total(
    ({ qty }) => qty / 8,
    (sum) => sum,
  )
  // Three times 0.333 makes 0.999, rounded to 1; rounding each line first would give 0.99.
  expect([amount.value, plain.value]).toEqual([1, 0.75])
  // The returned line is the reactive one, so this write reaches the total: 0.999 + 5 gives 6.
  addRow({ qty: 2, amount: 4 }).amount = 5
  expect([amount.value, plain.value]).toEqual([6, 1])
})

test('a saved line is known by its id', () => {
  const { withKey } = useLineItems<Line>([])
  expect(withKey({ id: 42, qty: 1 }).key).toBe('item-42')
  const unsaved = { qty: 1 }
  expect(withKey(unsaved).key).not.toBe(withKey(unsaved).key)
})
