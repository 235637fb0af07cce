import { Comment, isVNode } from 'vue'
import type { DictItem } from '@/api/system/dict'
import { useDictStore } from '@/stores/dict'
import { exportExcel } from '@/utils/excel'
import { translate } from '@/utils/i18n'
import { findDictItem } from './useDict'
import type { TableColumn } from './useTable'
import { columnValue } from './useTableColumns'

type Dicts = Map<string, DictItem[]>

/** Writes a workbook with what the columns show of the rows. */
export async function exportRows<Row extends object>(
  name: string,
  columns: TableColumn<Row>[],
  rows: readonly Row[],
): Promise<void> {
  const exported = columns.flatMap(workbookColumns)
  const dicts = await loadDicts(exported.flatMap(({ dict }) => dict ?? []))
  await exportExcel(
    name,
    exported.map(({ title = '', width }) => ({ title, width: width ? Math.round(width / 7) : 16 })),
    rows.map((row, index) => exported.map((column) => cellValue(row, index, column, dicts))),
  )
}

function workbookColumns<Row extends object>(column: TableColumn<Row>): TableColumn<Row>[] {
  const { key, dataIndex, title, children, below, belowTitle, belowValue, exportValue, exportAs } = column
  if (column.hidden || key === 'action') return []
  if (children?.length) {
    return children.flatMap(workbookColumns).map((child) => ({ ...child, title: `${title} ${child.title}` }))
  }
  if (!dataIndex && !key && !exportValue) return []
  if (exportAs) return exportAs.flatMap(workbookColumns)
  if (!below || !belowTitle) return [column]
  return [
    { ...column, below: undefined },
    { title: belowTitle, exportValue: belowValue ?? ((row) => textOf(below(row))) },
  ]
}

async function loadDicts(types: string[]): Promise<Dicts> {
  const store = useDictStore()
  return new Map(
    await Promise.all([...new Set(types)].map(async (type) => [type, await store.load(type)] as const)),
  )
}

function cellValue<Row extends object>(row: Row, index: number, column: TableColumn<Row>, dicts: Dicts) {
  if (column.exportValue) return workbookValue(column.exportValue(row))
  const first = workbookValue(shownValue(row, index, column, dicts))
  const second = textOf(column.below?.(row))
  return second ? [first, second].filter((line) => line !== '').join(' / ') : first
}

function shownValue<Row extends object>(row: Row, index: number, column: TableColumn<Row>, dicts: Dicts) {
  const value = columnValue(row, column) as never
  if (column.dict) return findDictItem(dicts.get(column.dict), value)?.label || value
  const drawn = column.customRender?.({ text: value, value, record: row, index })
  const text = textOf(drawn ?? column.render?.(value, row, index)).trim()
  // A formatted number stays one that can be added up, and the dash of an empty cell is no value.
  const isNumber = typeof value === 'number' && /\d/.test(text)
  return isNumber || !text || text === '-' ? value : text
}

function textOf(node: unknown): string {
  if (Array.isArray(node)) return node.map(textOf).filter(Boolean).join(' ')
  if (typeof node === 'string' || typeof node === 'number') return String(node)
  if (!isVNode(node) || node.type === Comment) return ''
  const slot = (node.children as { default?: (scope: object) => unknown } | null)?.default
  return textOf(slot ? slot({}) : node.children)
}

function workbookValue(value: unknown): string | number | boolean {
  if (value == null) return ''
  if (Array.isArray(value)) return value.join(translate('components.excel.listSep'))
  if (typeof value === 'object') return JSON.stringify(value)
  return value as string | number | boolean
}
