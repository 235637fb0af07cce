import { Checkbox, Radio } from 'antdv-next'
import { computed, h, watch, type Ref } from 'vue'
import type { TableColumn } from '@/composables/useTable'
import { translate } from '@/utils/i18n'

interface Ticking<Row> {
  /** One row at a time. */
  single: boolean
  keyOf: (row: Row) => number
  nameOf: (row: Row) => string
  isLocked: (row: Row) => boolean
}

/**
 * A column of boxes for thousands of rows. With `row-selection` the kit goes through every row at each tick;
 * here only the boxes on the screen follow the selection.
 */
export function useTickColumn<Row extends object>(
  rows: Readonly<Ref<Row[] | undefined>>,
  selected: Ref<number[]>,
  { single, keyOf, nameOf, isLocked }: Ticking<Row>,
): TableColumn<Row> {
  const ticked = computed(() => new Set(selected.value))
  const keys = computed(() => rows.value?.map(keyOf) ?? [])

  // Nobody deletes or matches what a filter has hidden.
  watch(keys, (shown) => {
    const rest = new Set(shown)
    if (!selected.value.every((key) => rest.has(key)))
      selected.value = selected.value.filter((key) => rest.has(key))
  })

  function toggle(changed: number[], on: boolean): void {
    const next = new Set(single ? [] : selected.value)
    for (const key of changed) {
      if (on) next.add(key)
      else next.delete(key)
    }
    selected.value = [...next]
  }

  function HeadBox() {
    const isTicked = (key: number) => ticked.value.has(key)
    const some = keys.value.some(isTicked)
    const all = some && keys.value.every(isTicked)
    return h(Checkbox, {
      'aria-label': translate('common.table.selectAll'),
      checked: all,
      indeterminate: some && !all,
      disabled: !keys.value.length,
      onChange: () => toggle(keys.value, !all),
    })
  }

  function RowBox({ row }: { row: Row }) {
    const checked = ticked.value.has(keyOf(row))
    const box = {
      'aria-label': nameOf(row),
      checked,
      disabled: isLocked(row),
      onChange: () => toggle([keyOf(row)], !checked),
    }
    return single ? h(Radio, box) : h(Checkbox, box)
  }

  return {
    key: 'tick',
    width: 40,
    align: 'center',
    // The kit also draws a function; our columns ask for a text only because of exports and the column chooser.
    title: single ? undefined : ((() => h(HeadBox)) as never),
    render: (_, row) => h(RowBox, { row }),
  }
}
