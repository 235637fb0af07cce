import { Table, type TableProps, type TableSlots } from 'antdv-next'
import {
  Comment,
  computed,
  defineComponent,
  Fragment,
  h,
  isVNode,
  onBeforeUpdate,
  onMounted,
  provide,
  ref,
  shallowRef,
  Text,
  type PropType,
  type VNode,
  type VNodeChild,
} from 'vue'
import ColleagueLink from '@/components/people/ColleagueLink.vue'
import { useElementWidth } from '@/composables/useElementWidth'
import { useIsMobile } from '@/composables/useIsMobile'
import type { TableColumn } from '@/composables/useTable'
import { arrangeColumns, COLLEAGUE_NAME_COLUMNS, isActionColumn, type TableScroll } from './responsiveColumns'
import { CELL_RENDERER, TableBody, type CellRenderer } from './tableBody'
import { useActionColumnWidth } from './useActionColumnWidth'
import './table.css'

type KitHandle = InstanceType<typeof Table>

/** Answers that come at once shouldn't make the table blink. */
const SPINNER_DELAY = 150

const COMPONENTS = { body: { wrapper: TableBody } }

/** The kit's table with row actions that fit their column, links on colleagues' names and a phone layout. */
const ResponsiveTable = defineComponent({
  name: 'ResponsiveTable',
  inheritAttrs: false,
  props: {
    columns: Array as PropType<TableColumn[]>,
    scroll: Object as PropType<TableScroll>,
  },
  setup(props, { attrs, slots, expose }) {
    const table = shallowRef<KitHandle | null>(null)
    const isMobile = useIsMobile()
    const element = computed(() => (isMobile.value ? table.value?.nativeElement : null))
    const tableWidth = useElementWidth(element)
    const actionWidth = useActionColumnWidth(table, isMobile)
    const isInCard = ref(false)
    onMounted(() => {
      isInCard.value = Boolean(table.value?.nativeElement.closest('.table-card'))
    })
    const arranged = computed(() =>
      arrangeColumns(props.columns, props.scroll, {
        isMobile: isMobile.value,
        actionWidth: actionWidth.value,
        tableWidth: tableWidth.value || innerWidth,
        growsWithRows: isMobile.value && isInCard.value,
      }),
    )

    // A slot that the page makes anew, as inside a v-for, has to draw the rows again.
    const pageCell = shallowRef(slots.bodyCell)
    onBeforeUpdate(() => {
      pageCell.value = slots.bodyCell
    })

    const renderCell: CellRenderer = (cell) => {
      const given = pageCell.value?.({ ...cell, value: cell.text }) as VNode[] | undefined
      const column = cell.column as TableColumn
      if (hasRenderableContent(given)) {
        return isActionColumn(column) ? h('div', { class: 'row-actions' }, given) : given
      }
      return colleagueLink(column, cell.record as Record<string, unknown>)
    }
    provide(CELL_RENDERER, renderCell)
    expose({ table })

    return () => {
      const { loading, dataSource, locale, ...settings } = kitSettings(attrs)
      const isFilling = Boolean(loading) && !dataSource?.length
      return h(
        Table,
        {
          components: COMPONENTS,
          ...settings,
          dataSource,
          loading: loading === true ? { delay: SPINNER_DELAY } : loading,
          locale: isFilling ? { ...locale, emptyText: h('div', { class: 'table-filling' }) } : locale,
          columns: arranged.value.columns,
          scroll: arranged.value.scroll,
          bodyCell: renderCell,
          ref: table,
        } as TableProps,
        { ...slots, bodyCell: undefined },
      )
    }
  },
})

/** Pages write attributes both ways, `row-key` and `rowKey`. */
function kitSettings(attrs: Record<string, unknown>): TableProps {
  const camelCase = (name: string) => name.replace(/-(\w)/g, (_, letter: string) => letter.toUpperCase())
  return Object.fromEntries(Object.entries(attrs).map(([name, value]) => [camelCase(name), value]))
}

function colleagueLink(column: TableColumn, record: Record<string, unknown>): VNode | undefined {
  const nameField = String(column.dataIndex)
  const userId = record[COLLEAGUE_NAME_COLUMNS[nameField] ?? ''] as string | number | null | undefined
  if (userId == null || column.customRender) return undefined
  return h(ColleagueLink, { userId, name: record[nameField] as string })
}

/** Whether a slot has drawn anything: comments stand where a condition hides the content. */
export function hasRenderableContent(nodes: VNodeChild): boolean {
  if (Array.isArray(nodes)) return nodes.some((node) => hasRenderableContent(node as VNodeChild))
  if (nodes == null || typeof nodes === 'boolean') return false
  if (!isVNode(nodes)) return String(nodes).trim() !== ''
  if (nodes.type === Comment) return false
  if (nodes.type === Fragment) return hasRenderableContent(nodes.children as VNodeChild)
  return nodes.type !== Text || String(nodes.children).trim() !== ''
}

interface Cell<Row> {
  column: TableColumn<Row & object>
  record: Row
  index: number
  text: any
  value: any
}

type Props<Row> = Omit<TableProps<Row>, 'columns' | 'dataSource' | 'rowKey'> & {
  columns?: TableColumn<Row & object>[]
  dataSource?: readonly Row[]
  rowKey?: string | ((row: Row) => string | number)
}
type Slots<Row> = Omit<TableSlots<Row>, 'bodyCell'> & { bodyCell?: (cell: Cell<Row>) => unknown }

export default ResponsiveTable
