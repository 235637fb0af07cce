import { useEventListener } from '@vueuse/core'
import {
  Table,
  TableSummary,
  type TableEmits,
  type TablePaginationConfig,
  type TableProps,
  type TableSlots,
} from 'antdv-next'
import {
  computed,
  defineComponent,
  h,
  nextTick,
  onMounted,
  provide,
  ref,
  shallowRef,
  toRef,
  type PropType,
  type PublicProps,
  type ShallowRef,
  type VNode,
  type VNodeChild,
  watch,
} from 'vue'
import DictTag from '@/components/common/DictTag.vue'
import LoadFailed from '@/components/common/LoadFailed.vue'
import TextButton from '@/components/common/TextButton'
import ColleagueLink from '@/components/people/ColleagueLink.vue'
import { useElementWidth } from '@/composables/useElementWidth'
import { useIsMobile } from '@/composables/useIsMobile'
import { pagerItem, type TableColumn } from '@/composables/useTable'
import { columnKey } from '@/composables/useTableColumns'
import { translate } from '@/utils/i18n'
import { showRefusal } from '@/utils/refusedFields'
import {
  hasRenderableContent,
  isDash,
  useCellSlots,
  useSteadySlots,
  type CellsOf,
  type CellSlots,
} from './cellSlot'
import {
  arrangeColumns,
  COLLEAGUE_NAME_COLUMNS,
  type ArrangedColumn,
  type TableScroll,
} from './responsiveColumns'
import { RowActions } from './RowActions'
import type { RowKey } from './RowWindow'
import {
  CELL_RENDERER,
  printable,
  ROW_WINDOW,
  TABLE_ROWS,
  TableBody,
  type CellRenderer,
  type TableCell,
} from './tableBody'
import { nameCutText } from './cutText'
import { TotalRow } from './TotalRow'
import { useFolding } from './useFolding'
import { useNeededWidths } from './useNeededWidths'
import './table.css'

type KitHandle = InstanceType<typeof Table>

/** Answers that come at once shouldn't make the table blink. */
const LOADING = { delay: 150 }

const FILLING = { emptyText: () => h('div', { class: 'table-filling' }) }

const COMPONENTS = { body: { wrapper: TableBody } }

/** What tables had when they were last shown. */
const knownWidths = new Map<string, number>()

/** A table with more rows draws only those near the screen. */
export const LONG_TABLE = 100

/**
 * The kit's table with row actions that fit their column, links on colleagues' names, a total row and a phone layout,
 * for any number of rows.
 */
const ResponsiveTable = defineComponent({
  name: 'ResponsiveTable',
  inheritAttrs: false,
  props: {
    columns: Array as PropType<TableColumn[]>,
    scroll: Object as PropType<TableScroll>,
    dataSource: Array as PropType<readonly object[]>,
    drawnAtOnce: { type: Number, default: LONG_TABLE },
    totalLabel: String,
    totalsNothing: Boolean,
    marksEmpty: Function as PropType<(row: object) => boolean>,
    folds: Boolean,
    retry: Function as PropType<() => Promise<unknown>>,
    cells: Function as PropType<CellsOf>,
    onRowClick: Function as PropType<(row: object) => unknown>,
  },
  setup(props, { attrs, slots, expose }) {
    const table = shallowRef<KitHandle | null>(null)
    const isMobile = useIsMobile()
    const element = computed(() => table.value?.nativeElement)
    const page = location.pathname
    const density = () => attrs.size ?? 'large'
    const key = () =>
      [page, isMobile.value ? 'phone' : 'desktop', density(), shownKeys(props.columns)].join(' ')
    const tableWidth = useElementWidth(element, knownWidths.get(key()))
    watch([key, tableWidth], ([name, width]) => knownWidths.set(name, width))
    useEventListener(element, 'mouseover', nameCutText)
    useEventListener(element, 'click', keepRefused, { capture: true })
    const isInCard = ref(false)
    onMounted(() => {
      isInCard.value = Boolean(table.value?.nativeElement.closest('.table-card'))
      // The kit's spinner would have all rows read aloud at every change.
      table.value?.nativeElement.querySelector('.ant-spin')?.removeAttribute('aria-live')
    })
    const folded = useFolding(() => (props.folds && props.columns) || [])
    const isFolded = computed(() => Boolean(folded.value))
    const needed = useNeededWidths(element, {
      key,
      isMobile,
      tableWidth,
      isFolded: () => isFolded.value,
      actionRoom: () => arranged.value.actionRoom,
    })
    const isLong = () => (props.dataSource?.length ?? 0) > props.drawnAtOnce
    const scroll = () => (folded.value && props.scroll ? { ...props.scroll, x: undefined } : props.scroll)
    const arranged = computed(() =>
      arrangeColumns(folded.value ?? props.columns, scroll(), {
        isMobile: isMobile.value,
        actionWidth: needed.value.actions,
        leastActionWidth: needed.value.leastActions,
        columnWidths: needed.value.columns,
        kitColumns: needed.value.kitColumns,
        tableWidth: (tableWidth.value || innerWidth) - needed.value.scrollbar,
        growsWithRows: isMobile.value && isInCard.value,
        isFixed: isLong() || [attrs.tableLayout, attrs['table-layout']].includes('fixed'),
      }),
    )

    const cells = useCellSlots(() => props.cells)
    const areSlotsSteady = useSteadySlots()
    const renderCell: CellRenderer = (cell) => {
      const column = cell.column as ArrangedColumn
      const given = cells(column.slotName!)?.(cell)
      const drawn = hasRenderableContent(given) ? given : undefined
      const text = cell.text as VNodeChild
      const actions = column.holdsActions && (drawn ?? (column.render && text))
      if (hasRenderableContent(actions)) return h(RowActions, { buttons: actions })
      const isBlank = !column.render && !column.holdsActions && (text == null || text === '')
      // A phone has no room for what isn't there.
      if (isFolded.value && isDash(drawn ?? text)) return ''
      const content =
        drawn ??
        (isBlank && !isFolded.value && props.marksEmpty?.(cell.record) ? '-' : undefined) ??
        (column.open && !isBlank ? opener(column, cell) : undefined) ??
        (column.render ? text : (dictTag(column, text) ?? colleagueLink(column, cell.record)))
      const below = column.below?.(cell.record)
      return below ? [printable(content ?? text), h('div', { class: 'cell-below' }, below)] : content
    }
    const wanted = shallowRef<RowKey>(null)
    provide(CELL_RENDERER, renderCell)
    provide(TABLE_ROWS, toRef(props, 'dataSource'))
    provide(ROW_WINDOW, { limit: toRef(props, 'drawnAtOnce'), wanted })

    async function drawRow(key: string | number): Promise<void> {
      wanted.value = key
      await nextTick()
    }

    async function showRow(key: string | number): Promise<HTMLElement | undefined> {
      await drawRow(key)
      const rows = table.value?.nativeElement.querySelectorAll<HTMLElement>('[data-row-key]') ?? []
      const row = [...rows].find(({ dataset }) => dataset.rowKey === String(key))
      row?.scrollIntoView({ block: 'center' })
      return row
    }
    expose({ table, drawRow, showRow })

    const clickableRow = (row: object) => ({
      class: 'clickable-row',
      tabindex: 0,
      onClick({ target }: MouseEvent) {
        const isOwnClick = (target as Element).closest('a, button, input, label, .ant-select')
        if (!isOwnClick && !getSelection()?.toString()) props.onRowClick?.(row)
      },
      onKeydown({ key, target, currentTarget }: KeyboardEvent) {
        if (key === 'Enter' && target === currentTarget) props.onRowClick?.(row)
      },
    })
    const totals = () =>
      h(TableSummary, { fixed: true }, () =>
        h(TotalRow, { rows: props.dataSource!, label: props.totalLabel }),
      )

    return () => {
      const { loading, locale, pagination, ...settings } = kitSettings(attrs)
      const count = props.dataSource?.length ?? 0
      const { retry } = props
      const isFilling = Boolean(loading) && !count
      return h(
        Table,
        {
          components: COMPONENTS,
          // Columns as wide as their content would change while rows come and go.
          tableLayout: isLong() ? 'fixed' : undefined,
          onRow: props.onRowClick && clickableRow,
          summary: (count || props.totalsNothing) && hasTotals(props.columns) ? totals : undefined,
          ...settings,
          class: [attrs.class, folded.value && 'folded-table'],
          pagination: pagination !== false && namedPager(pagination, count),
          dataSource: props.dataSource,
          loading: loading === true ? LOADING : loading,
          locale: retry ? { emptyText: () => h(LoadFailed, { retry }) } : isFilling ? FILLING : locale,
          columns: arranged.value.columns,
          scroll: arranged.value.scroll,
          bodyCell: renderCell,
          ref: table,
        } as object,
        { ...slots, $stable: areSlotsSteady() },
      )
    }
  },
})

/** Another page would take away what a field couldn't take. */
function keepRefused(event: MouseEvent): void {
  const isTurning = (event.target as Element).closest('.ant-pagination')
  if (isTurning && showRefusal(event.currentTarget as Element)) event.stopPropagation()
}

/** Pages write attributes both ways, `row-key` and `rowKey`. */
function kitSettings(attrs: Record<string, unknown>): TableProps {
  const camelCase = (name: string) => name.replace(/-(\w)/g, (_, letter: string) => letter.toUpperCase())
  return Object.fromEntries(Object.entries(attrs).map(([name, value]) => [camelCase(name), value]))
}

/** Widths are noted by place, and a hidden column has none. */
function shownKeys(columns: readonly TableColumn[] = []): string {
  const shown = columns.filter(({ hidden }) => !hidden)
  return shown
    .map((column) => columnKey(column) + (column.children ? `(${shownKeys(column.children)})` : ''))
    .join()
}

/** The kit puts a select's name on its frame, where no screen reader finds it. */
const SIZE_CHANGER = {
  'aria-label': undefined,
  onVnodeMounted: ({ el }: VNode) =>
    el?.parentElement
      ?.querySelector('.ant-select input')
      ?.setAttribute('aria-label', translate('common.table.pageSize')),
}

function namedPager(pager: TablePaginationConfig = {}, count: number): object {
  const offersSizes = pager.showSizeChanger ?? (pager.total ?? count) > 50
  return { itemRender: pagerItem, ...pager, showSizeChanger: offersSizes && SIZE_CHANGER }
}

function hasTotals(columns: TableColumn[] = []): boolean {
  return columns.some(({ total, children, hidden }) => !hidden && (total || hasTotals(children)))
}

function dictTag({ dict }: TableColumn, value: unknown): VNode | undefined {
  return dict ? h(DictTag, { type: dict, value: value as string | number | null }) : undefined
}

function opener(column: TableColumn, { record, text }: TableCell): VNode {
  const shown = column.render ? text : (dictTag(column, text) ?? text)
  return h(TextButton, { onClick: () => column.open!(record) }, () => printable(shown))
}

function colleagueLink(column: TableColumn, row: object): VNode | undefined {
  const record = row as Record<string, unknown>
  const nameField = String(column.dataIndex)
  const userId = record[COLLEAGUE_NAME_COLUMNS[nameField] ?? ''] as string | number | null | undefined
  if (userId == null) return undefined
  return h(ColleagueLink, { userId, name: record[nameField] as string })
}

export interface ResponsiveTableProps<Row extends object> extends Omit<
  TableProps<Row>,
  'columns' | 'dataSource' | 'rowKey' | 'scroll' | 'virtual'
> {
  columns?: TableColumn<Row>[]
  dataSource?: readonly Row[]
  rowKey?: string | ((row: Row) => string | number)
  scroll?: TableScroll
  /** With more rows, only those near the screen are drawn. */
  drawnAtOnce?: number
  /** What the total row says in front of the first total. */
  totalLabel?: string
  /** The total row shows without any rows, too. */
  totalsNothing?: boolean
  /** The rows that show a dash where they have no value; what a column's `render` leaves blank stays so. */
  marksEmpty?: (row: Row) => boolean
  onChange?: TableEmits<Row>['change']
  /** Its rows stand as blocks on a phone that is too narrow for them; see `useFolding`. */
  folds?: boolean
  /** Given when the rows could not be loaded. */
  retry?: () => Promise<unknown>
  /** The slots of the component around the table. */
  cells?: CellsOf
  /** A click on a row, outside its buttons and inputs, or Enter on it. */
  onRowClick?: (row: Row) => unknown
}

export interface TableHandle {
  /** Has a row drawn although it is far from the screen. */
  drawRow: (key: string | number) => Promise<void>
  /** Scrolls to a row and answers it. */
  showRow: (key: string | number) => Promise<HTMLElement | undefined>
}

type Slots<Row extends object> = Omit<TableSlots<Row>, 'bodyCell'> & CellSlots<Row>

/** Typed as templates read it, so that slots know the rows by the columns and rows given. */
type GenericTable = <Row extends object>(
  props: ResponsiveTableProps<Row> & PublicProps,
) => VNode & {
  __ctx?: {
    props: ResponsiveTableProps<Row> & PublicProps
    slots: Slots<Row>
    attrs: object
    emit: object
    expose: (exposed: TableHandle & { table: ShallowRef<KitHandle | null> }) => void
  }
}

export default ResponsiveTable as unknown as GenericTable
