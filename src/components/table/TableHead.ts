/*
 * Draws the table's head as one or more rows of headings, with groups above the columns that they
 * hold. On each render the tree of columns is laid out as rows of headings with their spans, and
 * each heading then becomes a cell. The cells for opening and ticking rows stand only in the first
 * row and reach down through the others. Sorting isn't kept here: a heading emits its key, and the
 * order to show comes back as a prop.
 */
import { CaretDownOutlined, CaretUpOutlined } from '@antdv-next/icons'
import { defineComponent, h, inject, mergeProps, type PropType, type VNode, type VNodeChild } from 'vue'
import type { TableColumn } from '@/composables/useTable'
import { columnKey } from '@/composables/useTableColumns'
import { translate } from '@/utils/i18n'
import { hasRenderableContent } from './cellSlot'
import { TABLE_PARTS, TICKS_WIDTH, TOGGLE_WIDTH, type ShownColumn } from './tableParts'
import { TickBox } from './TickBox'
import type { SortOrder } from './useShownRows'

interface Heading {
  column: TableColumn
  columnCount: number
  rowCount: number
  /** Where it stands above a single column. */
  shown?: ShownColumn
}

/** The headings, those of groups above their columns'. */
export const TableHead = defineComponent({
  name: 'TableHead',
  props: {
    columns: { type: Array as PropType<readonly TableColumn[]>, required: true },
    shown: { type: Array as PropType<readonly ShownColumn[]>, required: true },
    sortOrder: Object as PropType<SortOrder>,
    /** What the page draws in place of a title. */
    title: Function as PropType<(column: TableColumn) => VNodeChild>,
  },
  emits: { sort: (_key: string) => true },
  setup(props, { emit }) {
    const { ticks, opening, longest, held, boxPins } = inject(TABLE_PARTS)!

    // These cells come before the columns' headings. Their rowspan is the number of heading rows,
    // which is why they are added at the first level only.
    function boxes(rowCount: number): VNode[] {
      const { selection, all, tickAll } = ticks
      const cells: VNode[] = []
      const settings = (width: number) => ({
        rowspan: rowCount,
        style: { width: `${width}px`, minWidth: `${width}px` },
      })
      const pins = boxPins.value
      if (opening.value === 'row')
        cells.push(
          h(
            'td',
            mergeProps(
              {
                ...settings(TOGGLE_WIDTH),
                key: 'toggle',
                class: 'ant-table-cell ant-table-row-expand-icon-cell',
              },
              { ...pins.toggle },
            ),
          ),
        )
      // Without a selection there is at most the toggle's cell.
      if (!selection.value) return cells
      const { type, columnTitle } = selection.value
      const { isTicked, isPartial, isDisabled } = all.value
      const label = translate('common.table.selectAll')
      const box = () =>
        h(TickBox, { label, checked: isTicked, isPartial, disabled: isDisabled, onTick: tickAll })
      // A title given by the page replaces the box. With radio buttons there is nothing to tick
      // for all rows, so without a title the cell is an empty td and not a heading.
      cells.push(
        h(
          columnTitle || type !== 'radio' ? 'th' : 'td',
          mergeProps(
            {
              ...settings(TICKS_WIDTH),
              key: 'ticks',
              class: 'ant-table-cell ant-table-selection-column',
              'data-title': label,
            },
            { ...pins.ticks },
          ),
          [columnTitle ?? (type === 'radio' ? undefined : box())],
        ),
      )
      return cells
    }

    // Is spread last into the cell's style, so a held width wins over the column's own. Without
    // one, nothing is added.
    function heldWidth({ key }: ShownColumn) {
      const width = held.value?.get(key)
      return width && { width: `${width}px` }
    }

    function sorting(column: TableColumn) {
      const { sortOrder } = props
      const key = columnKey(column)
      // Is false for a column by which the table isn't sorted; aria-sort is then left out.
      const order = sortOrder?.key === key && (sortOrder.isDescending ? 'descending' : 'ascending')
      return {
        order,
        settings: {
          tabindex: 0,
          'aria-sort': order || undefined,
          onClick: () => emit('sort', key),
          // The heading is a th with a tabindex, not a button, so the keys that would press a
          // button have to be handled here.
          onKeydown(event: KeyboardEvent) {
            if (event.key !== 'Enter' && event.key !== ' ') return
            // Space would scroll the rows.
            event.preventDefault()
            emit('sort', key)
          },
        },
      }
    }

    function cell({ column, columnCount, rowCount, shown }: Heading, key: string): VNode {
      const drawn = props.title?.(column)
      const title = column.title as string | (() => VNodeChild)
      // What the page draws wins over the column's title, unless it would render nothing.
      const text = hasRenderableContent(drawn) ? drawn : typeof title === 'function' ? title() : title
      // A group has no shown column, so it can't be sorted even if it is marked as sortable.
      const sort = column.sortable && shown ? sorting(column) : undefined
      const content = sort
        ? h('span', { class: 'sort-heading' }, [
            h('span', text as string),
            h('span', { class: `sort-marks ${sort.order || ''}`, 'aria-hidden': true }, [
              h(CaretUpOutlined),
              h(CaretDownOutlined),
            ]),
          ])
        : text
      return h(
        'th',
        {
          key,
          scope: columnCount > 1 ? 'colgroup' : 'col',
          colspan: columnCount > 1 ? columnCount : undefined,
          rowspan: rowCount > 1 ? rowCount : undefined,
          class: [shown?.className ?? 'ant-table-cell', sort && 'ant-table-column-has-sorters'],
          style: shown && { ...shown.style, ...shown.width, ...heldWidth(shown) },
          'data-longest': shown && longest.get(shown.key)?.value,
          ...sort?.settings,
        },
        [content],
      )
    }

    return () => {
      const rows = headingRows(props.columns, props.shown)
      return h(
        'thead',
        { class: 'ant-table-thead' },
        rows.map((row, level) =>
          h('tr', { key: level }, [
            ...(level ? [] : boxes(rows.length)),
            ...row.map((heading, at) => cell(heading, heading.shown?.key ?? `group ${at}`)),
          ]),
        ),
      )
    }
  },
})

/**
 * Walks the tree depth first. Take a column A and a group G of B and C: the depth is 2, row 0
 * holds A with a rowCount of 2 and G with a columnCount of 2, and row 1 holds B and C. The list of
 * shown columns must have the visible columns in this same order, here A, B, C, since they are
 * matched by place and not by key.
 */
function headingRows(columns: readonly TableColumn[], shown: readonly ShownColumn[]): Heading[][] {
  const rows: Heading[][] = []
  const depth = depthOf(columns)
  let place = 0
  const add = (column: TableColumn, level: number): number => {
    // A hidden column must not advance the place, or every later heading would get its neighbour's
    // key and width. The 0 also keeps it out of its group's columnCount.
    if (column.hidden) return 0
    const heading: Heading = { column, columnCount: 1, rowCount: 1 }
    ;(rows[level] ??= []).push(heading)
    if (column.children) {
      heading.columnCount = column.children.reduce((count, child) => count + add(child, level + 1), 0)
    } else {
      heading.shown = shown[place++]
      // Reaches down to the last row: at depth 3, a column at level 1 spans 2 rows.
      heading.rowCount = depth - level
    }
    return heading.columnCount
  }
  for (const column of columns) add(column, 0)
  return rows
}

/**
 * A hidden group counts as 1, so its children add no row. The leading 1 covers an empty list.
 */
const depthOf = (columns: readonly TableColumn[]): number =>
  Math.max(1, ...columns.map(({ children, hidden }) => (children && !hidden ? 1 + depthOf(children) : 1)))
