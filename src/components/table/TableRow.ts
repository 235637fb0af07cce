/*
 * Draws a table row and, once it has been opened, a second row with its details. The component
 * holds little itself: columns, ticks, open keys and the page's own drawing come from the injected
 * table parts, and clicks go back to them. Each cell's value is read from the record, passed
 * through the column's render function and then through the table's content function. Depending on
 * the opening mode, the button that opens a row has a cell of its own or stands in the first
 * column.
 */
import {
  computed,
  defineComponent,
  h,
  inject,
  mergeProps,
  onBeforeUnmount,
  type VNode,
  type VNodeChild,
} from 'vue'
import { inputScope, provideInputScope, useInputScope } from '@/composables/inputScope'
import { translate } from '@/utils/i18n'
import { printable } from './cellText'
import { TABLE_PARTS, type ShownColumn } from './tableParts'
import { TickBox } from './TickBox'
import { childrenOf, type ShownRow } from './useShownRows'

/** One row with what opens below it. It is drawn again only when something that it shows has changed. */
export const TableRow = defineComponent({
  name: 'TableRow',
  props: ['record', 'rowKey', 'index', 'place', 'level', 'list', 'isAside'],
  setup(props) {
    const table = inject(TABLE_PARTS)!
    // Puts the props together again as the shape that the table's functions take.
    const row = computed((): ShownRow => ({
      record: props.record,
      key: props.rowKey,
      index: props.index,
      place: props.place,
      level: props.level,
    }))
    const { ticks, opening, rowInputs } = table
    // Gives the row's inputs a scope of their own inside the surrounding one, and lets the table
    // find it by key. The key is read here and again on unmounting, so a component has to keep its
    // rowKey for life.
    rowInputs.set(props.rowKey, provideInputScope(inputScope(useInputScope())))
    onBeforeUnmount(() => rowInputs.delete(props.rowKey))
    // As a computed boolean it redraws the row only when its own tick changes, not when another
    // row is ticked.
    const isTicked = computed(() => Boolean(ticks.selection.value) && ticks.isTicked(props.rowKey))
    const isOpen = computed(() => table.openKeys.value.has(props.rowKey))
    const hasDetails = computed(() => opening.value === 'row' && table.canOpen(props.record))
    let wasOpen = false

    function toggle(canOpen: boolean): VNode {
      const state = !canOpen ? 'spaced' : isOpen.value ? 'expanded' : 'collapsed'
      return h('button', {
        type: 'button',
        class: `ant-table-row-expand-icon ant-table-row-expand-icon-${state}`,
        'aria-label': translate(isOpen.value ? 'common.table.collapseRow' : 'common.table.expandRow'),
        'aria-expanded': isOpen.value,
        onClick(event: MouseEvent) {
          // Otherwise the click would also reach a click handler that the page has set on the row.
          event.stopPropagation()
          table.toggle(row.value)
        },
      })
    }

    function tickCell(): VNode {
      const { type } = ticks.selection.value!
      // The label and the disabled state are taken out to be passed by name. The other settings
      // are spread first, so they can't replace the type, the tick or its handler.
      const { disabled, 'aria-label': label, ...others } = ticks.settingsOf(props.record)
      const settings = { key: 'tick', class: 'ant-table-cell ant-table-selection-column' }
      return h('td', mergeProps(settings, { ...table.boxPins.value.ticks }), [
        h(TickBox, {
          ...others,
          type,
          disabled,
          label: label ?? translate('common.action.select'),
          checked: isTicked.value,
          onTick: (checked: boolean, takesRange: boolean) => ticks.tick(props.record, checked, takesRange),
        }),
      ])
    }

    // Both the render function and the table's content function get the row's place as their
    // index, whereas the row's attributes are asked for with props.index.
    function content(shown: ShownColumn): VNodeChild {
      const { column } = shown
      const value = valueAt(props.record, column.dataIndex)
      const text = column.render ? column.render(value as never, props.record, props.place) : value
      return printable(table.content({ column, record: props.record, index: props.place, text }, shown))
    }

    function cell(shown: ShownColumn, at: number): VNode {
      const { column, className, attributes, key } = shown
      // Judges the raw value, not what is drawn. "INV-2024/07" is never cut, while a text with a
      // space or with 25 characters may be.
      const isCut = column.ellipsis && !isShortCode(valueAt(props.record, column.dataIndex))
      const settings = {
        key,
        ...attributes,
        class: isCut ? `${className} ant-table-cell-ellipsis` : className,
      }
      const drawn = content(shown)
      // In a tree only the first column has the indent and the button: a row at level 2 is moved
      // in by 30 pixels.
      return h(
        shown.tag,
        settings,
        opening.value === 'nest' && at === 0
          ? [
              h('span', { class: 'tree-indent', style: { width: `${15 * props.level}px` } }),
              toggle(Boolean(childrenOf(props.record)?.length)),
              h('div', { class: 'tree-cell' }, [drawn]),
            ]
          : [drawn],
      )
    }

    function detailsRow(): VNode | undefined {
      // Details are first made when the row is opened. From then on they are only hidden, so what
      // was typed or loaded in them is still there when it opens again.
      wasOpen ||= isOpen.value
      if (!hasDetails.value || !wasOpen) return undefined
      // The 1 is the toggle's cell, which is there whenever details are. Five columns with a
      // selection make 7.
      const count = table.columns.value.length + 1 + Number(Boolean(ticks.selection.value))
      return h(
        'tr',
        {
          key: 'details',
          class: 'ant-table-expanded-row',
          style: { display: isOpen.value && !props.isAside ? '' : 'none' },
        },
        [
          h('td', { class: 'ant-table-cell', colspan: count }, [
            h('div', { class: 'in-sight' }, [table.details(row.value)]),
          ]),
        ],
      )
    }

    return () => {
      const drawn = h(
        'tr',
        mergeProps(
          {
            key: 'row',
            class: [
              `ant-table-row ant-table-row-level-${props.level}`,
              isTicked.value && 'ant-table-row-selected',
              table.rowClass(row.value),
            ],
            'data-row-key': props.rowKey,
            hidden: props.isAside,
          },
          table.rowAttributes(props.record, props.index),
        ),
        [
          opening.value === 'row' &&
            h(
              'td',
              mergeProps(
                { key: 'toggle', class: 'ant-table-cell ant-table-row-expand-icon-cell' },
                { ...table.boxPins.value.toggle },
              ),
              [toggle(hasDetails.value)],
            ),
          ticks.selection.value && tickCell(),
          ...table.columns.value.map(cell),
        ],
      )
      const details = detailsRow()
      // The details must directly follow their row: RowWindow looks for them in the next sibling
      // to add their height.
      return details ? [drawn, details] : drawn
    }
  },
})

/** Such as the number of a document, of which every character counts. */
const isShortCode = (value: unknown) =>
  typeof value === 'number' || (typeof value === 'string' && /^[\w./:-]{1,24}$/.test(value))

/**
 * Follows a path such as ['owner', 'name']. A null or missing step gives undefined instead of
 * throwing, and a plain string is one name, even with dots in it.
 */
function valueAt(record: object, dataIndex: string | string[] | undefined): unknown {
  if (!dataIndex) return undefined
  return [dataIndex]
    .flat()
    .reduce<unknown>((owner, name) => (owner as Record<string, unknown> | null)?.[name], record)
}
