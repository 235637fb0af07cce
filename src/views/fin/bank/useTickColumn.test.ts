/*
 * Checks that the selection follows the rows, without drawing the column.
 */
import { expect, test } from 'vitest'
import { nextTick, ref } from 'vue'
import { useTickColumn } from './useTickColumn'

test('what a filter hides is no longer ticked', async () => {
  const rows = ref([{ id: 1 }, { id: 2 }, { id: 3 }])
  const selected = ref([1, 2])
  useTickColumn(rows, selected, {
    single: false,
    keyOf: ({ id }) => id,
    nameOf: String,
    isLocked: () => false,
  })
  rows.value = [{ id: 2 }, { id: 3 }]
  // The watcher runs after the assignment, not during it, so the selection is still [1, 2] until
  // this has been awaited.
  await nextTick()
  expect(selected.value).toEqual([2])
})
