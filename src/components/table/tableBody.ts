/*
 * Draws the table body in place of the kit's own cells, so that a change reaches as few rows as
 * possible. The body turns the row nodes that the kit passes in its slot into light row components
 * and hands them to RowWindow. What cells of a column share is worked out once and provided to the
 * rows, which add what depends on their record. Pinned positions travel as CSS variables on the
 * tbody, and the kit's own cells and tree toggles are small components that follow the kit's
 * context by themselves.
 */
import { useInjectTableContext } from '@v-c/table/dist/context/TableContext.js'
import ExpandedRow from '@v-c/table/dist/Body/ExpandedRow.js'
import {
  cloneVNode,
  computed,
  defineComponent,
  Fragment,
  h,
  inject,
  isReactive,
  isVNode,
  mergeProps,
  onMounted,
  onUpdated,
  provide,
  shallowRef,
  type ComputedRef,
  type CSSProperties,
  type InjectionKey,
  type Ref,
  type VNode,
  type VNodeChild,
} from 'vue'
import { translate } from '@/utils/i18n'
import { MeasureRow } from './MeasureRow'
import { RowWindow, type WindowSettings } from './RowWindow'
import type { Folded } from './useFolding'

type KitTable = ReturnType<typeof useInjectTableContext>
type KitColumn = KitTable['flattenColumns'][number]

export interface TableCell {
  column: KitColumn
  record: object
  /**
   * The place among the siblings, as content passes renderIndex here.
   */
  index: number
  /**
   * What the column's render gave, or the plain value from the record if it has none.
   */
  text: unknown
}

/** Draws a cell's content; what the column itself gives stands when this gives nothing. */
export type CellRenderer = (cell: TableCell) => VNodeChild

export const CELL_RENDERER: InjectionKey<CellRenderer> = Symbol('cell renderer')

/** The rows that the page has given. */
export const TABLE_ROWS: InjectionKey<Readonly<Ref<unknown>>> = Symbol('table rows')

/**
 * The body injects this without a fallback, so a component above it has to provide it.
 */
export const ROW_WINDOW: InjectionKey<WindowSettings> = Symbol('row window')

/** What all cells of a column have in common. */
interface ColumnCells {
  column: KitColumn
  key: string
  /** The kit's own columns, for selecting and expanding, draw themselves. */
  isKits: boolean
  tag: 'td' | 'th'
  attributes: Record<string, unknown>
  /**
   * Set for a pinned edge column with an ellipsis; its content then gets a span of its own inside
   * the cell.
   */
  wrapsText: boolean
}

const COLUMN_CELLS: InjectionKey<ComputedRef<ColumnCells[]>> = Symbol('column cells')

/**
 * The body of every table. The kit draws each cell as a component, and all of them again whenever a row is
 * selected, a page is loading or a width was measured. Here a row is one component, drawn again only when
 * something that it shows has changed.
 */
export const TableBody = defineComponent({
  name: 'TableBody',
  setup(_, { slots }) {
    const table = useInjectTableContext()
    // The getter receives its previous result. Returning that same array while nothing relevant
    // has changed keeps everything computed from it, and so the rows, from being drawn again.
    const columns = computed<readonly KitColumn[]>((shown) =>
      shown && sameColumns(shown, table.flattenColumns) ? shown : table.flattenColumns,
    )
    provide(
      COLUMN_CELLS,
      computed(() => columns.value.map((column, index) => columnCells(table, columns.value, column, index))),
    )
    // Kept apart from the column cells: scrolling or measuring changes only the style of the
    // tbody.
    const pins = computed(() => pinnedPositions(table))
    const rows = inject(TABLE_ROWS)
    const settings = inject(ROW_WINDOW)!
    const element = shallowRef<HTMLTableSectionElement>()
    // A function, because the element exists only after mounting.
    const body = () => element.value

    /** A table without buttons or inputs can be scrolled by keyboard all the same. */
    function offerFocus(): void {
      // The parent of the table element is taken as the scroller. The check runs after each update
      // too, since rows with buttons or inputs may have come or gone.
      const scroller = element.value?.closest('table')?.parentElement
      if (scroller?.querySelector('a[href], button:enabled, input:enabled'))
        scroller.removeAttribute('tabindex')
      else scroller?.setAttribute('tabindex', '0')
    }
    onMounted(offerFocus)
    onUpdated(offerFocus)

    // A rowSpan of 0 means that a cell of an earlier row reaches into this one, so the two rows
    // belong together.
    function continues({ props }: VNode): boolean {
      const { record, index } = props as unknown as RowProps
      return columns.value.some(
        ({ onCell }) => (onCell?.(record, index) as { rowSpan?: number })?.rowSpan === 0,
      )
    }

    // Takes only the plain row data from the kit's node and leaves its other props behind, which
    // would otherwise draw the row again when they change.
    function lightRow({ key, props }: VNode): VNode {
      const { record, rowKey, index, renderIndex, indent } = props as unknown as RowProps
      // A record that can't tell of its changes is drawn again with every new list.
      const list = isReactive(record) ? undefined : rows?.value
      return h(TableRow, { key: key!, record, rowKey, index, renderIndex, indent, list })
    }

    // The kit gives a row for measuring and then either a list of rows or what stands for an empty table.
    function lightPart(part: VNode): VNode {
      // Checked before the fragment test, as the measuring row is a component of its own and would
      // be passed on unchanged there.
      if (part.props?.columnsKey) return h(MeasureRow, { columnKeys: part.props.columnsKey })
      if (part.type !== Fragment) return part
      return h(RowWindow, { rows: part.children as VNode[], draw: lightRow, continues, settings, body })
    }

    // CSS variables are inherited, so the cells find their pinned positions here.
    return () => h('tbody', { ref: element, style: pins.value }, slots.default?.().map(lightPart))
  },
})

interface RowProps {
  record: Record<string, unknown>
  rowKey: string | number
  index: number
  /** The place among its siblings; in a tree it differs from the place in the table. */
  renderIndex: number
  indent: number
  list?: unknown
}

const TableRow = defineComponent({
  name: 'TableRow',
  props: ['record', 'rowKey', 'index', 'renderIndex', 'indent', 'list'],
  // The props must be declared, list included, although nothing here reads it: Vue draws the
  // component again when a declared prop changes, and that is how a new list reaches rows with
  // plain records.
  setup(given) {
    const row = given as RowProps
    const table = useInjectTableContext()
    const columns = inject(COLUMN_CELLS)!
    const renderCell = inject(CELL_RENDERER)
    const className = computed(() => {
      const { prefixCls, rowClassName } = table
      const own =
        typeof rowClassName === 'function' ? rowClassName(row.record, row.index, row.indent) : rowClassName
      return [`${prefixCls}-row ${prefixCls}-row-level-${row.indent}`, own].filter(Boolean).join(' ')
    })
    // The set of open keys is shared by all rows. Through this computed a row is drawn again only
    // when its own answer changes.
    const isExpanded = computed(() => table.expandedKeys.has(row.rowKey))
    const canExpand = computed(
      () => table.expandableType === 'row' && (!table.rowExpandable || table.rowExpandable(row.record)),
    )
    // Needs no reactivity, as it changes only while the row is being drawn.
    let wasExpanded = false

    // A tree row can be toggled by click even where canExpand is false, since that covers only
    // rows with extra content.
    function toggleByClick(event: MouseEvent): void {
      if (table.expandRowByClick && (canExpand.value || table.expandableType === 'nest')) {
        table.onTriggerExpand(row.record, event)
      }
    }

    // Only one column holds the toggle, the first unless the table names another. The indent grows
    // with the level: at an indentSize of 15, level 2 gets 30px.
    function treeToggle(position: number): VNodeChild[] {
      if (table.expandableType !== 'nest' || position !== (table.expandIconColumnIndex || 0)) return []
      const { prefixCls, indentSize, childrenColumnName } = table
      return [
        h('span', {
          class: `${prefixCls}-row-indent indent-level-${row.indent}`,
          style: { paddingLeft: `${indentSize * row.indent}px` },
        }),
        h(TreeToggle, {
          record: row.record,
          expanded: isExpanded.value,
          expandable: Boolean((row.record[childrenColumnName] as unknown[] | undefined)?.length),
        }),
      ]
    }

    // The injected renderer sees the column's own result as text. Only null or undefined from it
    // falls back to that text; an empty string or 0 stands.
    function content({ column, isKits, wrapsText }: ColumnCells, position: number): VNodeChild {
      if (isKits) return h(KitCell, { position, record: row.record, index: row.renderIndex })
      const value = valueAt(row.record, column.dataIndex)
      const text = column.render ? column.render(value, row.record, row.renderIndex) : value
      const shown = printable(
        renderCell?.({ column, record: row.record, index: row.renderIndex, text }) ?? text,
      )
      return wrapsText ? h('span', { class: `${table.prefixCls}-cell-content` }, [shown]) : shown
    }

    function cell(shared: ColumnCells, position: number): VNode | null {
      // Unlike render, onCell gets the place in the whole table, not the one among siblings.
      const own = shared.column.onCell?.(row.record, row.index) as Record<string, unknown> | undefined
      // Both spellings of the spans are accepted, and the camel-case one wins when both are given.
      const { colSpan = own?.colspan, rowSpan = own?.rowspan, className, ...attributes } = own ?? {}
      // A span of 0 means that a neighbour covers this place. An extra cell here would push the
      // rest of the row aside.
      if (colSpan === 0 || rowSpan === 0) return null
      const key = shared.key
      const toggle = treeToggle(position)
      const shown = content(shared, position)
      // mergeProps joins classes and styles of the column and the cell, while other attributes of
      // the cell win. Without onCell a plain copy will do.
      return h(
        shared.tag,
        own
          ? mergeProps(
              { key },
              shared.attributes,
              { class: className, colspan: colSpan, rowspan: rowSpan },
              attributes,
            )
          : { key, ...shared.attributes },
        toggle.length ? [...toggle, h('div', { class: 'tree-cell' }, [shown])] : [shown],
      )
    }

    function expandedRow(): VNode | undefined {
      // Once opened, the extra row stays in place and is only told that it is closed, so its
      // content keeps its state. Rows never opened don't build theirs.
      wasExpanded ||= isExpanded.value
      if (!canExpand.value || !wasExpanded) return undefined
      const { prefixCls, expandedRowClassName: own } = table
      const className = typeof own === 'function' ? own(row.record, row.index, row.indent) : own
      return h(
        ExpandedRow,
        {
          key: 'expanded',
          expanded: isExpanded.value,
          className: `${prefixCls}-expanded-row ${prefixCls}-expanded-row-level-${row.indent + 1} ${className || ''}`,
          prefixCls,
          component: 'tr',
          cellComponent: 'td',
          colSpan: columns.value.length,
          isEmpty: false,
        },
        () => table.expandedRowRender(row.record, row.index, row.indent + 1, isExpanded.value),
      )
    }

    return () => {
      const { className: ownClass, ...attributes } = table.onRow?.(row.record, row.index) ?? {}
      // mergeProps chains listeners, so a click handler from onRow runs after toggleByClick and
      // doesn't replace it.
      const drawn = h(
        'tr',
        mergeProps(
          {
            key: 'row',
            class: [className.value, ownClass],
            'data-row-key': row.rowKey,
            onClick: toggleByClick,
          },
          attributes,
        ),
        columns.value.map(cell),
      )
      const expanded = expandedRow()
      return expanded ? [drawn, expanded] : drawn
    }
  },
})

/** The kit makes its icon's function anew with every tick; that shouldn't draw the whole row again. */
const TreeToggle = defineComponent({
  name: 'TreeToggle',
  props: ['record', 'expanded', 'expandable'],
  // Reading expandIcon inside this render function makes the toggle depend on it, not the row
  // around it.
  setup(toggle) {
    const table = useInjectTableContext()
    return () => {
      const { record, expanded, expandable } = toggle
      return table.expandIcon({
        prefixCls: table.prefixCls,
        record,
        expanded,
        expandable,
        onExpand: table.onTriggerExpand,
      })
    }
  },
})

/** Follows the kit's newest column, so that its boxes and buttons act on what is selected or open now. */
const KitCell = defineComponent({
  name: 'KitCell',
  props: ['position', 'record', 'index'],
  setup(cell) {
    const table = useInjectTableContext()
    return () => {
      // Looks the column up in the table by position. sameColumn ignores a new render of the kit's
      // columns, so the column kept for the row may hold an outdated one.
      const column = table.flattenColumns[cell.position]
      const drawn = column?.render?.(undefined, cell.record, cell.index) as VNodeChild
      // Plain elements are left as they are; a component such as a checkbox gets a label for
      // screen readers unless it brings its own.
      const isNameless = isVNode(drawn) && typeof drawn.type !== 'string' && !drawn.props?.['aria-label']
      return isNameless ? cloneVNode(drawn, { 'aria-label': translate('common.action.select') }) : drawn
    }
  },
})

/**
 * The kit marks its own columns with this key; its presence counts, whatever the value.
 */
const KIT_COLUMN = 'VC_TABLE_INTERNAL_COL_DEFINE'

/** What only the header shows, and what the kit makes anew each time. */
const HEADER_SETTINGS = new Set(['title', 'width', 'neededWidth', 'onHeaderCell', 'sorter', KIT_COLUMN])

/**
 * Order matters: two columns that have changed places make the lists different.
 */
function sameColumns(shown: readonly KitColumn[], next: readonly KitColumn[]): boolean {
  return shown.length === next.length && shown.every((column, index) => sameColumn(column, next[index]!))
}

function sameColumn(shown: KitColumn, next: KitColumn): boolean {
  const isKits = KIT_COLUMN in shown
  if (isKits !== KIT_COLUMN in next) return false
  // The names of both are needed, so that a setting which was added or removed is noticed as well.
  const names = Object.keys({ ...shown, ...next }) as (keyof KitColumn)[]
  // Compares by identity. A render function or dataIndex array created anew counts as a change and
  // draws the rows again, so pages gain by keeping theirs.
  return names.every(
    (name) =>
      HEADER_SETTINGS.has(name) || (isKits && name === 'render') || Object.is(shown[name], next[name]),
  )
}

/**
 * Works out all that doesn't depend on a record. It needs the neighbouring columns to tell which
 * pinned one stands at an edge.
 */
function columnCells(
  table: KitTable,
  columns: readonly KitColumn[],
  column: KitColumn,
  index: number,
): ColumnCells {
  const { prefixCls } = table
  const { foldedTitle, isWide } = column as Folded
  // If all columns are pinned to the start, none can scroll beneath them, and they are treated as
  // not pinned.
  const pinned = columns.every(({ fixed }) => fixed === 'start') ? undefined : column.fixed
  // The edge is the last column pinned to the start or the first pinned to the end: with start,
  // start and none, it is the second.
  const startEdge = pinned === 'start' && columns[index + 1]?.fixed !== 'start'
  const endEdge = pinned === 'end' && columns[index - 1]?.fixed !== 'end'
  const names = [
    'cell',
    column.ellipsis && 'cell-ellipsis',
    pinned && `cell-fix ${prefixCls}-cell-fix-${String(pinned)}`,
    startEdge && 'cell-fix-start-shadow',
    endEdge && 'cell-fix-end-shadow',
  ]
  // The prefix goes only to these names; the column's own className is added as it is.
  const classes = names.filter(Boolean).map((name) => `${prefixCls}-${String(name)}`)
  return {
    column,
    key: String(column.key ?? index),
    isKits: KIT_COLUMN in column,
    tag: column.rowScope ? 'th' : 'td',
    attributes: {
      class: [...classes, column.className].filter(Boolean).join(' '),
      scope: column.rowScope,
      'data-title': foldedTitle,
      'data-wide': isWide || undefined,
      style: {
        ...(column.align && { textAlign: column.align }),
        ...(pinned && pinnedStyle(pinned === 'start', index, columns.length)),
      },
    },
    wrapsText: Boolean(column.ellipsis) && (startEdge || endEdge),
  }
}

/** Where a pinned column stands is known to the whole body, so that measuring it draws no row again. */
function pinnedStyle(atStart: boolean, index: number, count: number): CSSProperties {
  // Earlier columns get the higher offset at the start and later ones at the end. Of 5 columns,
  // those at 0 and 1 get 10 and 9 when pinned to the start, and the one at 4 gets 4 when pinned to
  // the end.
  return {
    [atStart ? 'insetInlineStart' : 'insetInlineEnd']: `var(--pin-${index})`,
    '--pin-shadow': `var(--pin-shadow-${index})`,
    '--z-offset': atStart ? count * 2 - index : index,
    '--z-offset-reverse': atStart ? count + index : count - index,
  }
}

/**
 * Writes the variables that pinnedStyle refers to, so both must number the columns alike, by their
 * place in the flattened list.
 */
function pinnedPositions({ fixedInfoList, scrollInfo }: KitTable): CSSProperties {
  // Before anything is measured both are 0, and no shadow shows unless an offset calls for it.
  const [scrolled = 0, range = 0] = scrollInfo ?? []
  const positions: Record<string, string | number> = {}
  fixedInfoList.forEach((info, index) => {
    const { fixStart, fixEnd, offsetFixedStartShadow: before = 0, offsetFixedEndShadow: after = 0 } = info
    // Columns that aren't pinned get no variables.
    if (typeof fixStart !== 'number' && typeof fixEnd !== 'number') return
    // The shadow shows while something is hidden beneath the column. With a range of 300, an end
    // column without an offset has it at 0 and loses it at 299, as the last pixel doesn't count.
    const covers = typeof fixStart === 'number' ? scrolled - before >= 1 : range - scrolled - after > 1
    positions[`--pin-${index}`] = `${fixStart ?? fixEnd}px`
    positions[`--pin-shadow-${index}`] = covers ? 1 : 0
  })
  return positions
}

/**
 * A path such as ['supplier', 'name'] is followed step by step, and a null or undefined on the way
 * gives undefined instead of an error. Without a dataIndex there is no value, and render has to
 * use the record.
 */
function valueAt(record: object, dataIndex: KitColumn['dataIndex']): unknown {
  if (dataIndex == null || dataIndex === '') return undefined
  const path = Array.isArray(dataIndex) ? dataIndex : [dataIndex]
  return path.reduce<unknown>(
    (owner, name) => (owner as Record<string, unknown> | null)?.[name as string],
    record,
  )
}

/** Objects have no text of their own. */
export function printable(value: unknown): VNodeChild {
  // A Date or a plain object becomes null and leaves the cell empty. Arrays and nodes pass, as Vue
  // can draw them.
  return typeof value === 'object' && !Array.isArray(value) && !isVNode(value) ? null : (value as VNodeChild)
}
