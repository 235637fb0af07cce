/*
 * Turns an extraction of unknown shape into parts that a view can draw. Plain values become
 * labelled fields and lists become tables; both take their labels from the translations, with the
 * raw name as fallback, and their texts from one function that writes nested objects as JSON.
 */
import type { TableColumn } from '@/composables/useTable'
import { translateOr } from '@/utils/i18n'

interface ExtractedRow {
  number: number
  cells: string[]
}

/**
 * The test is on the text, not the value: 0 and false stay, as "0" and "false", while null and a
 * blank text drop out.
 */
export function extractedFields(extracted: Record<string, unknown>) {
  return Object.entries(extracted)
    .filter(([, value]) => !Array.isArray(value) && valueText(value))
    .map(([name, value]) => ({ key: name, label: fieldLabel(name), content: valueText(value) }))
}

/** Each list as a table, with a column for every member that holds something in any of its rows. */
export function extractedLists(extracted: Record<string, unknown>) {
  return Object.entries(extracted).flatMap(([name, list]) => {
    if (!Array.isArray(list) || !list.length) return []
    // A row that is no object is wrapped under the list's own name, so `tags: ['a']` gives one
    // column `tags`.
    const records = list.map(
      (row: unknown) => (row && typeof row === 'object' ? row : { [name]: row }) as Record<string, unknown>,
    )
    const members = [...new Set(records.flatMap((record) => Object.keys(record)))].filter((member) =>
      records.some((record) => record[member] != null),
    )
    const rows = records.map((record, index): ExtractedRow => ({
      number: index + 1,
      cells: members.map((member) => valueText(record[member])),
    }))
    const columns: TableColumn<ExtractedRow>[] = [
      { title: '#', dataIndex: 'number', width: 50 },
      ...members.map((member, index) => ({
        title: fieldLabel(member),
        key: `cell-${index}`,
        width: 130,
        ellipsis: true,
        // Cells are found by position, so `cells` and the columns must both follow the order of
        // `members`.
        render: (_: unknown, row: ExtractedRow) => row.cells[index],
      })),
    ]
    return { name, label: fieldLabel(name), columns, rows }
  })
}

const fieldLabel = (name: string) => translateOr(`ai.extract.field.${name}`, name)

function valueText(value: unknown): string {
  if (value == null) return ''
  return typeof value === 'object' ? JSON.stringify(value) : String(value)
}
