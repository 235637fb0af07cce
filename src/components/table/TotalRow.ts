import { useInjectTableContext } from '@v-c/table/dist/context/TableContext.js'
import { TableSummaryCell } from 'antdv-next'
import { defineComponent, h, type PropType, type VNodeChild } from 'vue'
import type { TableColumn } from '@/composables/useTable'
import { translate } from '@/utils/i18n'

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
  props: { rows: { type: Array as PropType<readonly object[]>, required: true }, label: String },
  setup(props) {
    const table = useInjectTableContext()
    return () => {
      const columns = table.flattenColumns as readonly TableColumn[]
      const first = columns.findIndex(({ total }) => total)
      // A cell is pinned only if all its columns are; else the totals would slide under the pinned columns.
      const pinned = table.flattenColumns.slice(0, first).filter(({ fixed }) => fixed === 'start').length
      const labelSpan = pinned || first
      const label = () => props.label ?? translate('common.field.total')
      const cells = columns.map(({ total, align, title, className }, index) => {
        if (index >= first)
          return h(
            TableSummaryCell,
            { index, align, className, 'data-title': title },
            () => total && h(Total, { total, rows: props.rows }),
          )
        if (index === labelSpan) return h(TableSummaryCell, { index, colSpan: first - labelSpan })
        return index === 0 && h(TableSummaryCell, { index, colSpan: labelSpan }, label)
      })
      return h('tr', { class: 'total-row' }, cells)
    }
  },
})
