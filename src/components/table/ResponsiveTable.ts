import { useEventListener, useResizeObserver } from '@vueuse/core'
import { Empty, Pagination, type PaginationProps } from 'antdv-next'
import {
  computed,
  defineComponent,
  h,
  isReactive,
  nextTick,
  provide,
  ref,
  shallowReactive,
  shallowRef,
  type PropType,
  type PublicProps,
  type Ref,
  type VNode,
  type VNodeChild,
} from 'vue'
import LoadFailed from '@/components/common/LoadFailed.vue'
import LoadingSpin from '@/components/common/LoadingSpin'
import { loadDicts } from '@/composables/useDict'
import { useIsMobile } from '@/composables/useIsMobile'
import type { InputScope } from '@/composables/inputScope'
import { pagerItem } from '@/composables/pagerItem'
import type { TableColumn, TableSize } from '@/composables/useTable'
import { translate } from '@/utils/i18n'
import { isSameContent } from '@/utils/sameContent'
import { cellContent } from './cellContent'
import { useCellSlots, type CellsOf, type CellSlots } from './cellSlot'
import { nameCutText } from './cutText'
import { RowWindow } from './RowWindow'
import { shownColumns } from './shownColumns'
import { TableHead } from './TableHead'
import { TABLE_PARTS, TICKS_WIDTH, TOGGLE_WIDTH, type Opening, type ShownColumn } from './tableParts'
import { TableRow } from './TableRow'
import { TextRow } from './TextRow'
import { TotalRow } from './TotalRow'
import { useFolding } from './useFolding'
import { childrenOf, useShownRows, type Page, type RowKey, type ShownRow } from './useShownRows'
import { useTicks, type RowSelection } from './useTicks'
import { useWidths } from './useWidths'
import './table.css'
import './print.css'

/** The width in which cells fade before they slide under a pinned one; see table.css. */
const FADE = 28

const TYPED_INTO = 'input:not([type=checkbox], [type=radio]), textarea'

/** A table with more rows draws only those near the screen. */
export const LONG_TABLE = 100

export interface Expandable<Row extends object = object> {
  expandedRowKeys?: readonly RowKey[]
  rowExpandable?: (row: Row) => boolean
  expandedRowRender?: (row: Row) => VNodeChild
  onExpandedRowsChange?: (keys: RowKey[]) => unknown
  onExpand?: (isOpen: boolean, row: Row) => unknown
}

/**
 * Every table: one element of the browser's own, which lays it out. Its headings and totals stay in sight, and so do what a
 * row is about and its buttons.
 */
const ResponsiveTable = defineComponent({
  name: 'ResponsiveTable',
  props: {
    columns: { type: Array as PropType<readonly TableColumn[]>, default: () => [] },
    dataSource: Array as PropType<readonly object[]>,
    rowKey: { type: [String, Function] as PropType<string | ((row: object) => RowKey)>, default: 'key' },
    size: String as PropType<TableSize>,
    bordered: Boolean,
    sticky: Boolean,
    scroll: Object as PropType<TableScroll>,
    loading: Boolean,
    retry: Function as PropType<() => Promise<unknown>>,
    locale: Object as PropType<{ emptyText?: string }>,
    pagination: { type: [Object, Boolean] as PropType<TablePager | boolean>, default: true },
    rowSelection: Object as PropType<RowSelection>,
    expandable: Object as PropType<Expandable>,
    rowClassName: Function as PropType<(row: object, index: number) => string>,
    onRow: Function as PropType<(row: object, index: number) => object>,
    onRowClick: Function as PropType<(row: object) => unknown>,
    footer: Function as PropType<() => VNodeChild>,
    totalLabel: String,
    totalsNothing: Boolean,
    marksEmpty: Function as PropType<(row: object) => boolean>,
    folds: Boolean,
    drawnAtOnce: { type: Number, default: LONG_TABLE },
    cells: Function as PropType<CellsOf>,
  },
  emits: { change: (_page: Page) => true },
  setup(props, { emit, expose, slots }) {
    loadDicts(dictsOf(props.columns))
    const isPhone = useIsMobile()
    const scroller = shallowRef<HTMLElement>()
    const body = shallowRef<HTMLTableSectionElement>()
    const rows = () => props.dataSource ?? []
    const keyOf = (record: object): RowKey => {
      const { rowKey } = props
      return typeof rowKey === 'function' ? rowKey(record) : (record as Record<string, RowKey>)[rowKey]!
    }

    const ownOpenKeys = shallowRef<readonly RowKey[]>([])
    const openKeys = computed(() => new Set(props.expandable?.expandedRowKeys ?? ownOpenKeys.value))
    const detailsOf = (row: object, index: number) =>
      slots.expandedRowRender?.({ record: row, index }) ?? props.expandable?.expandedRowRender?.(row)
    const opening = computed((): Opening => {
      if (rows().some(childrenOf)) return 'nest'
      return slots.expandedRowRender || props.expandable?.expandedRowRender ? 'row' : undefined
    })

    function toggle({ record, key }: ShownRow): void {
      const isOpen = !openKeys.value.has(key)
      const keys = isOpen ? [...openKeys.value, key] : [...openKeys.value].filter((other) => other !== key)
      ownOpenKeys.value = keys
      props.expandable?.onExpandedRowsChange?.(keys)
      props.expandable?.onExpand?.(isOpen, record)
    }

    const { sortOrder, sortBy, page, turnTo, pageOf, pageRows, shownRows } = useShownRows({
      rows,
      columns: () => leaves.value.map(({ column }) => column),
      keyOf,
      openKeys: () => (opening.value === 'nest' ? openKeys.value : new Set()),
      pager: () => (props.pagination === true ? {} : props.pagination),
    })
    const ticks = useTicks(
      () => props.rowSelection,
      rows,
      () => pageRows.value,
      keyOf,
    )

    const cells = useCellSlots(() => props.cells)
    const folded = useFolding(() => (props.folds && props.columns) || [])
    const leaves = computed(() =>
      shownColumns(folded.value ?? props.columns, {
        isPhone: isPhone.value,
        boxes: (opening.value === 'row' ? TOGGLE_WIDTH : 0) + (props.rowSelection ? TICKS_WIDTH : 0),
        whole: typeof props.scroll?.x === 'number' ? props.scroll.x : undefined,
        holdsInput: (name) => props.drawnAtOnce < LONG_TABLE && Boolean(cells(name)),
      }),
    )
    const cellColumns = computed<readonly ShownColumn[]>((before) =>
      before && areSameCells(before, leaves.value) ? before : leaves.value,
    )
    const boxPins = computed(() => {
      if (isPhone.value || !leaves.value.some(({ className }) => className.includes('fix-start'))) return {}
      const pinned = (offset: number) => ({
        class: 'ant-table-cell-fix ant-table-cell-fix-start',
        style: { insetInlineStart: `${offset}px` },
      })
      return { toggle: pinned(0), ticks: pinned(opening.value === 'row' ? TOGGLE_WIDTH : 0) }
    })
    const rowInputs = shallowReactive(new Map<RowKey, InputScope>())
    const unsettled = computed((before: readonly RowKey[] = []) => {
      const keys = [...rowInputs].filter(([, inputs]) => inputs.isUnsettled()).map(([key]) => key)
      return isSameContent(keys, before) ? before : keys
    })
    const aside = computed((): readonly ShownRow[] => {
      if (!unsettled.value.length) return NO_ROWS
      const here = new Set(shownRows.value.map(({ key }) => key))
      const isAside = (key: RowKey) => unsettled.value.includes(key) && !here.has(key)
      return rows().flatMap((record, index) => {
        const key = keyOf(record)
        return isAside(key) ? { record, key, index, place: index, level: 0 } : []
      })
    })
    const isLong = () => shownRows.value.length > props.drawnAtOnce
    const longest = shallowReactive(new Map<string, Ref<string>>())
    const held = useWidths({ scroller, body, columns: () => leaves.value, rows, isLong })

    const content = cellContent({
      cells,
      isFolded: () => Boolean(folded.value),
      marksEmpty: () => props.marksEmpty,
    })

    provide(TABLE_PARTS, {
      columns: cellColumns,
      ticks,
      boxPins,
      opening,
      openKeys,
      canOpen: (record) => props.expandable?.rowExpandable?.(record) ?? true,
      toggle,
      details: ({ record, index }) => detailsOf(record, index) as VNodeChild,
      content(cell, column) {
        if (column.column.align === 'right' && isLong()) noteLength(column.key, cell.text)
        return content(cell, column)
      },
      rowInputs,
      rowClass: ({ record, index }) => props.rowClassName?.(record, index) ?? '',
      rowAttributes: (record, index) => ({
        ...(props.onRowClick && clickableRow(record)),
        ...props.onRow?.(record, index),
      }),
      buttonsInRow: computed(() => (folded.value ? Infinity : 2)),
      longest,
      held,
    })

    function noteLength(key: string, text: unknown): void {
      if (typeof text !== 'string' && typeof text !== 'number') return
      const known = longest.get(key)
      if (!known) longest.set(key, ref(String(text)))
      else if (String(text).length > known.value.length) known.value = String(text)
    }

    const clickableRow = (row: object) => ({
      class: 'clickable-row',
      tabindex: 0,
      onClick({ target }: MouseEvent) {
        const isOwnClick = (target as Element).closest('a, button, [role=button], input, label, .ant-select')
        if (!isOwnClick && !getSelection()?.toString()) props.onRowClick?.(row)
      },
      onKeydown({ key, target, currentTarget }: KeyboardEvent) {
        if (key === 'Enter' && target === currentTarget) props.onRowClick?.(row)
      },
    })

    /** The rows may be gone, and what covers them stops only clicks. Typing goes on. */
    function keepFromPressing(event: KeyboardEvent): void {
      if (event.key !== 'Enter' && event.key !== ' ') return
      if ((event.target as Element).matches(TYPED_INTO)) return
      event.preventDefault()
      event.stopPropagation()
    }

    /** Pinned columns cast a shadow on those that have slid under them. */
    function markHidden(): void {
      const element = scroller.value
      if (!element) return
      const { scrollLeft, scrollWidth, clientWidth, scrollHeight, clientHeight } = element
      element.classList.toggle('hides-start', scrollLeft > 0)
      const hiddenEnd = scrollWidth - clientWidth - scrollLeft
      element.classList.toggle('hides-end', hiddenEnd > 1)
      // Every cell inherits it and is styled anew by it, so it is there only near the end.
      const isNearEnd = hiddenEnd > 1 && hiddenEnd < FADE
      element.style.setProperty('--hidden-end', isNearEnd ? `${hiddenEnd}px` : null)
      // Without a button or an input, it could be scrolled by no key.
      const scrolls = scrollWidth > clientWidth || scrollHeight > clientHeight
      if (scrolls && !element.querySelector('a[href], button:enabled, input:enabled')) element.tabIndex = 0
      else element.removeAttribute('tabindex')
    }
    useEventListener(scroller, 'scroll', markHidden, { passive: true })
    useResizeObserver([scroller, body] as never, markHidden)
    useEventListener(scroller, 'mouseover', nameCutText)

    const showFromTop = () => scroller.value?.scrollTo?.({ top: 0 })

    /** What a field couldn't take waits on its page, unless the server gives the pages one by one. */
    function turn(current: number, pageSize: number): void {
      const isWhole = rows().length >= (page.value?.total ?? 0)
      if (!isWhole && [...rowInputs.values()].some((inputs) => inputs.showRefusal())) return
      turnTo({ current, pageSize })
      showFromTop()
      emit('change', { current, pageSize })
    }

    function reveal(event: Event): void {
      const key = (event.target as Element).closest<HTMLElement>('tr[hidden]')?.dataset.rowKey
      const row = aside.value.find((each) => String(each.key) === key)
      if (!row) return
      event.preventDefault()
      turn(pageOf(row.record), page.value!.pageSize)
    }

    function sort(key: string): void {
      sortBy(key)
      const { current, pageSize } = page.value ?? {}
      // The first rows of the new order stand on the first page, unless a server keeps the other pages.
      if (pageSize && current !== 1 && rows().length > pageSize) turn(1, pageSize)
      else showFromTop()
    }

    const wanted = shallowRef<RowKey>()

    async function drawRow(key: RowKey): Promise<void> {
      wanted.value = key
      await nextTick()
    }

    async function showRow(key: RowKey): Promise<HTMLElement | undefined> {
      await drawRow(key)
      const drawn = body.value?.querySelectorAll<HTMLElement>(':scope > [data-row-key]') ?? []
      const row = [...drawn].find(({ dataset }) => dataset.rowKey === String(key))
      row?.scrollIntoView({ block: 'center' })
      return row
    }
    expose({ drawRow, showRow })

    /** Records that can't tell of their changes are drawn again with each new list. */
    const listOf = (record: object) => (isReactive(record) ? undefined : props.dataSource)

    const drawTableRow = ({ record, key, index, place, level }: ShownRow) => {
      const isAside = aside.value.some((row) => row.key === key)
      return h(TableRow, { key, record, rowKey: key, index, place, level, list: listOf(record), isAside })
    }

    const drawText = ({ record, key }: ShownRow, height: number) =>
      folded.value ? undefined : h(TextRow, { key: `${key} as text`, record, list: listOf(record), height })

    function emptyRow(): VNode {
      const { retry, loading, locale } = props
      const text = locale?.emptyText
      const content = retry
        ? h(LoadFailed, { retry })
        : loading
          ? h('div', { class: 'table-filling' })
          : (text ?? h(Empty, { image: Empty.PRESENTED_IMAGE_SIMPLE }))
      return h('tr', { class: 'ant-table-placeholder' }, [
        h('td', { class: 'ant-table-cell', colspan: cellColumns.value.length + 2 }, [
          h('div', { class: 'in-sight' }, [content]),
        ]),
      ])
    }

    const bodyRows = () =>
      shownRows.value.length
        ? h(RowWindow, {
            rows: shownRows.value,
            draw: drawTableRow,
            drawText,
            limit: props.drawnAtOnce,
            wanted: wanted.value,
            unsettled: unsettled.value,
            aside: aside.value,
            body: () => body.value,
          })
        : emptyRow()

    const totals = () =>
      (rows().length > 0 || props.totalsNothing) &&
      cellColumns.value.some(({ column }) => column.total) &&
      h('tfoot', { class: 'ant-table-summary' }, [
        h(TotalRow, { columns: leaves.value, rows: rows(), label: props.totalLabel }),
      ])

    const pager = () =>
      Boolean(page.value?.total) &&
      h(Pagination, {
        size: props.size && props.size !== 'large' ? 'small' : undefined,
        itemRender: pagerItem,
        ...(typeof props.pagination === 'object' && props.pagination),
        ...page.value,
        showSizeChanger: sizeChanger(props.pagination, page.value!.total),
        class: 'ant-table-pagination',
        onChange: turn,
      } as never)

    return () =>
      h(
        'div',
        {
          class: ['ant-table-wrapper', folded.value && 'folded-table'],
          'aria-busy': props.loading || undefined,
          onReveal: reveal,
        },
        [
          h(
            'div',
            {
              class: [
                'ant-table',
                props.size === 'small' && 'ant-table-small',
                props.size === 'middle' && 'ant-table-medium',
                props.bordered && 'ant-table-bordered',
              ],
              onKeydownCapture: props.loading ? keepFromPressing : undefined,
            },
            [
              h(
                'div',
                {
                  ref: scroller,
                  class: ['ant-table-body', props.sticky && 'scrolls-with-page'],
                  // What is usual is there before the browser lays the first rows out; see useWidths.ts.
                  'data-columns': rows().length ? 'at-ease' : undefined,
                  style: { maxHeight: heightOf(props.scroll?.y) },
                },
                [
                  h('table', [
                    h(TableHead, {
                      columns: folded.value ?? props.columns,
                      shown: leaves.value,
                      sortOrder: sortOrder.value,
                      title:
                        slots.headerCell &&
                        ((column: TableColumn) => slots.headerCell!({ column }) as VNodeChild),
                      onSort: sort,
                    }),
                    h('tbody', { ref: body, class: 'ant-table-tbody' }, [bodyRows()]),
                    totals(),
                  ]),
                ],
              ),
              props.loading && h('div', { class: 'table-busy' }, [h(LoadingSpin)]),
              props.footer && h('div', { class: 'ant-table-footer' }, [props.footer()]),
            ],
          ),
          pager(),
        ],
      )
  },
})

const dictsOf = (columns: readonly TableColumn[]): string[] =>
  columns.flatMap(({ dict, children = [] }) => [...(dict ? [dict] : []), ...dictsOf(children)])

/** Others fill the room that their page gives them. */
function heightOf(y: TableScroll['y']): string | undefined {
  return typeof y === 'number' ? `${y}px` : y === '100%' ? undefined : y
}

/** The kit puts a select's name on its frame, where no screen reader finds it. */
const SIZE_CHANGER = {
  'aria-label': undefined,
  onVnodeMounted: ({ el }: VNode) =>
    el?.parentElement
      ?.querySelector('.ant-select input')
      ?.setAttribute('aria-label', translate('common.table.pageSize')),
}

function sizeChanger(pager: TablePager | boolean, total: number): object | false {
  const isOffered = (typeof pager === 'object' ? pager.showSizeChanger : undefined) ?? total > 50
  return isOffered && SIZE_CHANGER
}

const NO_ROWS: readonly ShownRow[] = []

/** What only the headings show. */
const HEADING_SETTINGS = new Set(['title', 'width', 'sortable', 'total'])

/** Pages make their columns anew for many a reason; the cells are drawn again only when these look different. */
function areSameCells(shown: readonly ShownColumn[], next: readonly ShownColumn[]): boolean {
  return shown.length === next.length && shown.every((column, at) => isSameColumn(column, next[at]!))
}

function isSameColumn(shown: ShownColumn, next: ShownColumn): boolean {
  const names = Object.keys({ ...shown.column, ...next.column }) as (keyof TableColumn)[]
  return (
    shown.className === next.className &&
    JSON.stringify(shown.attributes) === JSON.stringify(next.attributes) &&
    names.every((name) => HEADING_SETTINGS.has(name) || Object.is(shown.column[name], next.column[name]))
  )
}

export interface TableScroll {
  /** What the page has in mind for the width of the whole table; columns without one share what the others leave. */
  x?: number | string
  /** The height at which the rows begin to scroll; `100%` fills the page. */
  y?: number | string
}

export type TablePager = Omit<PaginationProps, 'onChange'>

export interface ResponsiveTableProps<Row extends object> {
  columns?: readonly TableColumn<Row>[]
  dataSource?: readonly Row[]
  rowKey?: string | ((row: Row) => RowKey)
  size?: TableSize
  bordered?: boolean
  /** Its headings stay in sight while the page scrolls. */
  sticky?: boolean
  scroll?: TableScroll
  loading?: boolean
  /** Given when the rows could not be loaded. */
  retry?: () => Promise<unknown>
  locale?: { emptyText?: string }
  pagination?: TablePager | boolean
  rowSelection?: RowSelection<Row>
  expandable?: Expandable<Row>
  rowClassName?: (row: Row, index: number) => string
  /** Attributes and listeners of a row. */
  onRow?: (row: Row, index: number) => object
  /** A click on a row, outside its buttons and inputs, or Enter on it. */
  onRowClick?: (row: Row) => unknown
  footer?: () => VNodeChild
  /** What the total row says in front of the first total. */
  totalLabel?: string
  /** The total row shows without any rows, too. */
  totalsNothing?: boolean
  /** The rows that show a dash where they have no value; what a column's `render` leaves blank stays so. */
  marksEmpty?: (row: Row) => boolean
  /** Its rows stand as blocks on a phone that is too narrow for them; see `useFolding`. */
  folds?: boolean
  /** With more rows, only those near the screen are drawn. */
  drawnAtOnce?: number
  /** The slots of the component around the table. */
  cells?: CellsOf
  onChange?: (page: Page) => unknown
}

export interface TableHandle {
  /** Has a row drawn although it is far from the screen. */
  drawRow: (key: RowKey) => Promise<void>
  /** Scrolls to a row and answers it. */
  showRow: (key: RowKey) => Promise<HTMLElement | undefined>
}

type Slots<Row extends object> = CellSlots<Row> & {
  headerCell?: (heading: { column: TableColumn<Row> }) => unknown
  expandedRowRender?: (row: { record: Row; index: number }) => unknown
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
    expose: (exposed: TableHandle) => void
  }
}

export default ResponsiveTable as unknown as GenericTable
