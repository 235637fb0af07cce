import { defineComponent, h, inject } from 'vue'
import type { TableColumn } from '@/composables/useTable'
import { columnValue } from '@/composables/useTableColumns'
import { TABLE_PARTS } from './tableParts'

/** Stands for a row that is away from the screen: no more than its texts, in its height. */
export const TextRow = defineComponent({
  name: 'TextRow',
  props: ['record', 'list', 'height'],
  setup(props) {
    const { columns, opening, ticks } = inject(TABLE_PARTS)!
    return () => {
      const boxes = Number(opening.value === 'row') + Number(Boolean(ticks.selection.value))
      const texts = columns.value.map(({ column }) => findableText(column, props.record))
      // Hundreds of such rows are laid out in each frame of scrolling, so empty cells join the one before them.
      const cells: { text: string; colspan: number }[] = []
      for (const text of [...Array<string>(boxes).fill(''), ...texts])
        if (text || !cells.length) cells.push({ text, colspan: 1 })
        else cells.at(-1)!.colspan += 1
      return h(
        'tr',
        { class: 'row-as-text', 'aria-hidden': true, style: { height: `${props.height}px` } },
        cells.map(({ text, colspan }) => h('td', { class: 'ant-table-cell', colspan }, text)),
      )
    }
  },
})

/** Names and codes, and no values that stand for other words. */
function findableText(column: TableColumn, record: object): string {
  const texts = [!column.dict && columnValue(record, column), column.below?.(record)]
  return texts.filter((text) => typeof text === 'string').join(' ')
}
