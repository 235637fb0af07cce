import { computed, toValue, type ComputedRef, type MaybeRefOrGetter } from 'vue'
import { round2, sumBy } from '@/utils/number'

interface LineItem {
  key?: string
  id?: number | string | null
}

interface LineItemsOptions<Line> {
  /** The defaults of a new line. */
  newRow?: (lines: readonly Line[]) => Partial<Line>
  /** The form field that holds the lines. */
  field?: string
}

export interface LineItems<Line> {
  addRow: (values?: Partial<Line>, options?: { first?: boolean }) => Line
  removeRow: (line: Line | number) => void
  /** A copy with the key that tables know the line by. */
  withKey: <Saved extends object>(line: Saved) => Saved & { key: string }
  total: (
    amount: keyof Line | ((line: Line) => unknown),
    round?: (sum: number) => number,
  ) => ComputedRef<number>
  /** The path by which the form validates one cell. */
  itemName: (line: Line, name: keyof Line & string) => [string, number, string]
}

/** The editable lines of a document; the array itself belongs to the page's form. */
export function useLineItems<Line extends object>(
  lines: MaybeRefOrGetter<Line[] | null | undefined>,
  { newRow, field = 'items' }: LineItemsOptions<Line> = {},
): LineItems<Line> {
  const current = () => toValue(lines) ?? []

  return {
    addRow(values, { first = false } = {}) {
      const items = current()
      const line = { ...newRow?.(items), ...values } as Line & LineItem
      line.key ||= generateRowKey()
      if (first) items.unshift(line)
      else items.push(line)
      // Taken from the list again, the line is the reactive one.
      return items.at(first ? 0 : -1) ?? line
    },
    removeRow(line) {
      const items = current()
      const index = typeof line === 'number' ? line : items.indexOf(line)
      if (index >= 0) items.splice(index, 1)
    },
    withKey: (line) => ({ ...line, key: getItemRowKey(line) }),
    total: (amount, round = round2) => computed(() => sumBy(current(), amount, round)),
    itemName: (line, name) => [field, current().indexOf(line), name],
  }
}

let generatedKeys = 0

export function generateRowKey(): string {
  return `row-${Date.now()}-${++generatedKeys}`
}

/** The row key of a saved line, or a new one. */
export function getItemRowKey({ id }: LineItem): string {
  return id == null ? generateRowKey() : `item-${id}`
}
