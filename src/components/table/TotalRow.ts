import { defineComponent, h, inject, type PropType, type VNode, type VNodeChild } from 'vue'
import type { TableColumn } from '@/composables/useTable'
import { translate } from '@/utils/i18n'
import { TABLE_PARTS, type ShownColumn } from './tableParts'

/** A component, so that a total is worked out again only when something that it counts has changed. */
const Total = ({
  total,
  rows,
}: {
  total: NonNullable<TableColumn['total']>
  rows: readonly object[]
}): VNodeChild => total(rows)
Total.props = ['total', 'rows']

/** The columns' totals, after a label in the columns before the first of them. */
export const TotalRow = defineComponent({
  name: 'TotalRow',
  props: {
    columns: { type: Array as PropType<readonly ShownColumn[]>, required: true },
    rows: { type: Array as PropType<readonly object[]>, required: true },
    label: String,
  },
  setup(props) {
    const table = inject(TABLE_PARTS)!

    function labelCells(before: number, boxes: number): VNode[] {
      const columns = props.columns.slice(0, before)
      // A cell is pinned only if all its columns are; else the totals would slide under the pinned columns.
      const pinned = columns.filter(({ className }) => className.includes('cell-fix-start')).length
      const labelSpan = boxes + (pinned || before)
      const label = h(
        'td',
        {
          key: 'label',
          colspan: labelSpan,
          class: pinned ? 'ant-table-cell ant-table-cell-fix ant-table-cell-fix-start' : 'ant-table-cell',
        },
        props.label ?? translate('common.field.total'),
      )
      const rest = before + boxes - labelSpan
      return rest ? [label, h('td', { key: 'rest', colspan: rest, class: 'ant-table-cell' })] : [label]
    }

    return () => {
      const { columns } = props
      const first = columns.findIndex(({ column }) => column.total)
      const boxes = Number(table.opening.value === 'row') + Number(Boolean(table.ticks.selection.value))
      return h('tr', { class: 'total-row' }, [
        ...(first + boxes ? labelCells(first, boxes) : []),
        ...columns
          .slice(first)
          .map(({ column: { total, title }, key, className, style }) =>
            h('td', { key, class: className, style, 'data-title': title }, [
              total && h(Total, { total, rows: props.rows }),
            ]),
          ),
      ])
    }
  },
})
