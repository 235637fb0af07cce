import { Table, type TableEmits, type TableProps, type TableSlots } from 'antdv-next'
import {
  computed,
  defineComponent,
  h,
  onMounted,
  provide,
  ref,
  shallowRef,
  toRef,
  type PropType,
  type PublicProps,
  type ShallowRef,
  type VNode,
} from 'vue'
import DictTag from '@/components/common/DictTag.vue'
import LoadFailed from '@/components/common/LoadFailed.vue'
import ColleagueLink from '@/components/people/ColleagueLink.vue'
import { useElementWidth } from '@/composables/useElementWidth'
import { useIsMobile } from '@/composables/useIsMobile'
import { retryOf, type TableColumn } from '@/composables/useTable'
import { hasRenderableContent, useCellSlot, useSteadySlots } from './cellSlot'
import {
  arrangeColumns,
  COLLEAGUE_NAME_COLUMNS,
  type ArrangedColumn,
  type TableScroll,
} from './responsiveColumns'
import { CELL_RENDERER, TABLE_ROWS, TableBody, type CellRenderer } from './tableBody'
import { useActionColumnWidth } from './useActionColumnWidth'
import './table.css'

type KitHandle = InstanceType<typeof Table>

/** Answers that come at once shouldn't make the table blink. */
const LOADING = { delay: 150 }

const FILLING = { emptyText: () => h('div', { class: 'table-filling' }) }

const COMPONENTS = { body: { wrapper: TableBody } }

/** The kit's table with row actions that fit their column, links on colleagues' names and a phone layout. */
const ResponsiveTable = defineComponent({
  name: 'ResponsiveTable',
  inheritAttrs: false,
  props: {
    columns: Array as PropType<TableColumn[]>,
    scroll: Object as PropType<TableScroll>,
    dataSource: Array as PropType<readonly object[]>,
  },
  setup(props, { attrs, slots, expose }) {
    const table = shallowRef<KitHandle | null>(null)
    const isMobile = useIsMobile()
    const element = computed(() => (isMobile.value ? table.value?.nativeElement : null))
    const tableWidth = useElementWidth(element)
    const { width: actionWidth, containerHooks } = useActionColumnWidth(isMobile)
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

    const pageCell = useCellSlot('bodyCell')
    const areSlotsSteady = useSteadySlots()
    const renderCell: CellRenderer = (cell) => {
      const given = pageCell({ ...cell, value: cell.text })
      const column = cell.column as ArrangedColumn
      const isDrawn = hasRenderableContent(given)
      if (isDrawn && column.holdsActions) return h('div', { class: 'row-actions', ...containerHooks }, given)
      const content = isDrawn ? given : (dictTag(column, cell.text) ?? colleagueLink(column, cell.record))
      const below = column.below?.(cell.record)
      return below ? [content ?? String(cell.text ?? ''), h('div', { class: 'cell-below' }, below)] : content
    }
    provide(CELL_RENDERER, renderCell)
    provide(TABLE_ROWS, toRef(props, 'dataSource'))
    expose({ table })

    return () => {
      const { bodyCell: _drawnHere, ...otherSlots } = slots
      const { loading, locale, ...settings } = kitSettings(attrs)
      // A virtual table draws its rows in a way of its own, and only the visible ones.
      const isVirtual = 'virtual' in settings && settings.virtual !== false
      const retry = retryOf(props.dataSource)
      const isFilling = Boolean(loading) && !props.dataSource?.length
      return h(
        Table,
        {
          components: isVirtual ? undefined : COMPONENTS,
          ...settings,
          dataSource: props.dataSource,
          loading: loading === true ? LOADING : loading,
          locale: retry ? { emptyText: () => h(LoadFailed, { retry }) } : isFilling ? FILLING : locale,
          columns: arranged.value.columns,
          scroll: arranged.value.scroll,
          bodyCell: renderCell,
          ref: table,
        } as object,
        { ...otherSlots, $stable: areSlotsSteady() },
      )
    }
  },
})

/** Pages write attributes both ways, `row-key` and `rowKey`. */
function kitSettings(attrs: Record<string, unknown>): TableProps {
  const camelCase = (name: string) => name.replace(/-(\w)/g, (_, letter: string) => letter.toUpperCase())
  return Object.fromEntries(Object.entries(attrs).map(([name, value]) => [camelCase(name), value]))
}

function dictTag({ dict, render }: TableColumn, value: unknown): VNode | undefined {
  return dict && !render ? h(DictTag, { type: dict, value: value as string | number | null }) : undefined
}

function colleagueLink(column: TableColumn, row: object): VNode | undefined {
  const record = row as Record<string, unknown>
  const nameField = String(column.dataIndex)
  const userId = record[COLLEAGUE_NAME_COLUMNS[nameField] ?? ''] as string | number | null | undefined
  if (userId == null || column.customRender) return undefined
  return h(ColleagueLink, { userId, name: record[nameField] as string })
}

interface Cell<Row extends object> {
  column: TableColumn<Row>
  record: Row
  index: number
  text: never
  value: never
}

export interface ResponsiveTableProps<Row extends object> extends Omit<
  TableProps<Row>,
  'columns' | 'dataSource' | 'rowKey' | 'scroll'
> {
  columns?: TableColumn<Row>[]
  dataSource?: readonly Row[]
  rowKey?: string | ((row: Row) => string | number)
  scroll?: TableScroll
  onChange?: TableEmits<Row>['change']
}

type Slots<Row extends object> = Omit<TableSlots<Row>, 'bodyCell'> & {
  bodyCell?: (cell: Cell<Row>) => unknown
}

/** Typed as templates read it, so that slots know the rows by the columns and rows given. */
type GenericTable = <Row extends object>(
  props: ResponsiveTableProps<Row> & PublicProps,
) => VNode & {
  __ctx?: {
    props: ResponsiveTableProps<Row> & PublicProps
    slots: Slots<Row>
    attrs: object
    emit: object
    expose: (exposed: { table: ShallowRef<KitHandle | null> }) => void
  }
}

export default ResponsiveTable as unknown as GenericTable
