import { useInjectTableContext } from '@v-c/table/dist/context/TableContext.js'
import { defineComponent, h, onBeforeUnmount, type PropType, type VNode } from 'vue'
import { translate } from '@/utils/i18n'
import type { ArrangedColumn } from './responsiveColumns'

/**
 * Tells the header and the pinned columns how wide the columns are. The kit's own row asks cell by cell, which makes the
 * browser lay the page out early, and holds a second copy of the header's controls. Where the header stands still in a
 * table of its own, this row names the columns for screen readers.
 */
export const MeasureRow = defineComponent({
  name: 'MeasureRow',
  props: { columnKeys: { type: Array as PropType<(string | number)[]>, required: true } },
  setup(props) {
    const table = useInjectTableContext()
    const sizes = new ResizeObserver((entries) => {
      for (const { target } of entries) {
        const { cellIndex, offsetWidth } = target as HTMLTableCellElement
        const key = props.columnKeys[cellIndex]
        if (offsetWidth && key !== undefined) table.onColumnResize(key, offsetWidth)
      }
    })
    const hooks = {
      onVnodeMounted: ({ el }: VNode) => sizes.observe(el as Element),
      onVnodeBeforeUnmount: ({ el }: VNode) => sizes.unobserve(el as Element),
    }
    onBeforeUnmount(() => sizes.disconnect())

    function nameOf(index: number): string {
      const { heading, title } = (table.flattenColumns[index] ?? {}) as ArrangedColumn
      const name = heading ?? title
      return typeof name === 'string' ? name : translate('common.action.select')
    }

    return () => {
      const isHeader = Boolean(table.fixHeader)
      return h(
        'tr',
        { class: `${table.prefixCls}-measure-row table-spacer`, 'aria-hidden': !isHeader || undefined },
        props.columnKeys.map((key, index) =>
          isHeader
            ? h('th', { key, scope: 'col', ...hooks }, h('span', { class: 'column-name' }, nameOf(index)))
            : h('td', { key, ...hooks }),
        ),
      )
    }
  },
})
