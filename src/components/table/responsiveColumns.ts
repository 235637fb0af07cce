/*
 * Adds up column widths for the layout code, going down into groups and leaving out hidden
 * columns.
 */
import type { TableColumn } from '@/composables/useTable'

/** The columns' widths together. */
export function widthOf<Row extends object>(columns: readonly TableColumn<Row>[], unsized = 0): number {
  // A group counts by its children alone, whatever width it declares; a column without a width
  // counts as unsized, which is 0 unless given.
  return columns
    .filter(({ hidden }) => !hidden)
    .reduce(
      (sum, { width, children }) => sum + (children ? widthOf(children, unsized) : (width ?? unsized)),
      0,
    )
}
