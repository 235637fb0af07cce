import type { CSSProperties } from 'vue'
import type { TableColumn } from '@/composables/useTable'
import { translate } from '@/utils/i18n'
import { slotNameOf } from './cellSlot'
import { widthOf } from './responsiveColumns'
import type { ShownColumn } from './tableParts'
import type { Folded } from './useFolding'

interface Space {
  isPhone: boolean
  /** What the boxes and toggles before the page's own columns take. */
  boxes: number
  /** The width that the page has in mind for the whole table; columns without one of their own share what is left. */
  whole?: number
  /** Whether a column's cells hold inputs. */
  holdsInput?: (slotName: string) => boolean
}

/** What a text ends in "…" for, and an input, may be so much narrower before the table scrolls. */
const LEAST_SHARE = 0.87
/** Six characters and the "…". */
const BEGINNING = 118
const UNSIZED = 120
/** What is longer than this without a blank, such as an address, ends in "…". */
const LONGEST_WORD = 240
/** On phones, what a row is about stays in sight and leaves most of the width to the others. */
const PHONE_NAME = 112

/**
 * The lowest columns in their order. The browser shares the width by their contents; a declared width is what a column keeps
 * of it when there isn't room for all. Only what has no width of its own, such as inputs, is as wide as declared.
 */
export function shownColumns(given: readonly TableColumn[], space: Space): ShownColumn[] {
  const columns = given.flatMap(lowest)
  const sized = columns.filter((column) => !isActionColumn(column))
  const loose = sized.filter(({ width }) => width === undefined)
  const rest = Math.max(UNSIZED, ((space.whole ?? 0) - widthOf(sized)) / loose.length)
  const pins = pinsOf(columns, space.isPhone)
  let offset = space.isPhone ? 0 : space.boxes

  function widthFor(column: TableColumn, isPinned: boolean, isExact: boolean): CSSProperties {
    if (isActionColumn(column)) return { width: '1px' }
    const { width = rest } = column
    if (isExact || (space.isPhone && isPinned)) {
      const exact = `${space.isPhone ? Math.min(width, PHONE_NAME) : width}px`
      return { width: exact, minWidth: exact }
    }
    const hasContentWidth = !column.ellipsis && !space.holdsInput?.(slotNameOf(column))
    if (hasContentWidth) return { '--least': `${width}px` }
    const floor = column.ellipsis ? BEGINNING : 0
    return {
      '--least': `${Math.max(floor, Math.round(LEAST_SHARE * width))}px`,
      '--width': `${Math.max(floor, width)}px`,
      '--floor': `${floor}px`,
    }
  }

  const taken = new Set<string>()
  /** Cells keep what is typed in them when a column comes or goes before them. */
  function keyFor(slotName: string, at: number): string {
    const key = taken.has(slotName) ? `${slotName} ${at}` : slotName
    taken.add(slotName)
    return key
  }

  /** However wide a field inside a cell would like to be, the column keeps to what is declared. */
  function widestFor({ width }: TableColumn, slotName: string): CSSProperties {
    const isLimited = width && (width > LONGEST_WORD || space.holdsInput?.(slotName))
    return isLimited ? { maxWidth: `${width}px` } : {}
  }

  const pinnedAfter = (at: number) => columns.filter((_, place) => place > at && pins[place] === 'end')

  return columns.map((column, at) => {
    const pin = pins[at]
    const next = columns[at + 1]
    const isFigure = column.align === 'right'
    const { foldedTitle, isWide } = column as Folded
    const holdsActions = isActionColumn(column)
    const align = holdsActions ? 'right' : column.align
    // Beside it stands another pinned column, which must know its width.
    const isExact = Boolean(pin) && pins[at + (pin === 'start' ? 1 : -1)] === pin
    const className = [
      'ant-table-cell',
      // A text close behind a number reads like its unit.
      isFigure && next && next.align !== 'right' && !isActionColumn(next) && 'number-before-text',
      holdsActions && 'row-actions-cell',
      pin && `ant-table-cell-fix ant-table-cell-fix-${pin}`,
      pin && !isExact && 'cell-fix-edge',
      column.className,
    ]
    const style: CSSProperties = {
      ...(align && { textAlign: align }),
      ...(pin === 'start' && { insetInlineStart: `${offset}px` }),
      ...(pin === 'end' && { insetInlineEnd: `${widthOf(pinnedAfter(at), UNSIZED)}px` }),
    }
    if (isExact && pin === 'start') offset += column.width ?? UNSIZED
    const slotName = slotNameOf(column)
    return {
      column,
      key: keyFor(slotName, at),
      slotName,
      holdsActions,
      tag: column.rowScope ? 'th' : 'td',
      className: className.filter(Boolean).join(' '),
      style,
      width: widthFor(column, pin === 'start', isExact),
      attributes: {
        scope: column.rowScope,
        'data-title': foldedTitle,
        'data-wide': isWide || undefined,
        style: { ...style, ...widestFor(column, slotName) },
      },
    } satisfies ShownColumn
  })
}

const lowest = (column: TableColumn): TableColumn[] =>
  column.hidden ? [] : (column.children?.flatMap(lowest) ?? [column])

function isActionColumn({ key, title }: TableColumn): boolean {
  return key === 'action' && (!title || title === translate('common.action.operation'))
}

type Pin = 'start' | 'end' | undefined

function pinsOf(columns: readonly TableColumn[], isPhone: boolean): Pin[] {
  const isFolded = columns.some((column) => 'foldedTitle' in column)
  if (isFolded) return []
  const name = columns.findIndex(({ title }) => title !== '#')
  return columns.map((column, at) => {
    // Out of sight, nobody would know of them.
    if (isActionColumn(column)) return 'end'
    if (at <= name && name <= 1) return 'start'
    if (isPhone) return undefined
    const { fixed } = column
    if (fixed === 'left') return 'start'
    // How much room the buttons take is the browser's business.
    return fixed === 'right' && !columns.some(isActionColumn) ? 'end' : undefined
  })
}
