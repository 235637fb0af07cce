import { useInjectTableContext } from '@v-c/table/dist/context/TableContext.js'
import { defineComponent, h, onBeforeUnmount, type PropType, type VNode } from 'vue'

/**
 * Tells the header and the pinned columns how wide the columns are. The kit's own row asks cell by cell, which makes the
 * browser lay the page out early, and holds a second copy of the header's controls.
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

    return () =>
      h(
        'tr',
        { class: `${table.prefixCls}-measure-row table-spacer`, 'aria-hidden': true },
        props.columnKeys.map((key) => h('td', { key, ...hooks })),
      )
  },
})
