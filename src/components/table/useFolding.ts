import { useWindowSize } from '@vueuse/core'
import { computed, type Ref } from 'vue'
import { useIsMobile } from '@/composables/useIsMobile'
import type { TableColumn } from '@/composables/useTable'
import { widthOf } from './responsiveColumns'
import './folding.css'

/** What a page's margins leave of a phone's width. */
const MARGINS = 40

/** Columns that are this wide on a desktop need a phone's whole width. */
const WIDE_COLUMN = 200

/**
 * On phones, the cells that have no room beside the first one stand below it, each under its column's title, so that none is
 * out of sight. Gives nothing where the columns fit; a grid with groups of columns scrolls.
 */
export function useFolding<Row extends object>(
  columns: () => readonly TableColumn<Row>[],
): Readonly<Ref<TableColumn<Row>[] | undefined>> {
  const isMobile = useIsMobile()
  const { width } = useWindowSize()
  return computed(() => {
    const shown = columns().filter(({ hidden }) => !hidden)
    const fits = !isMobile.value || widthOf(shown, 120) <= width.value - MARGINS
    return fits || shown.some(({ children }) => children) ? undefined : shown.map(foldedColumn)
  })
}

/** What a folded column's cells show of it: plain values, so that a column made anew draws no cell again. */
export interface Folded {
  foldedTitle?: TableColumn['title']
  isWide?: boolean
}

function foldedColumn<Row extends object>(column: TableColumn<Row>): TableColumn<Row> & Folded {
  const { key, title, width } = column
  return {
    ...column,
    fixed: undefined,
    ellipsis: false,
    width: undefined,
    foldedTitle: key !== 'action' && title !== '#' ? title : undefined,
    isWide: Number(width) >= WIDE_COLUMN,
  }
}
