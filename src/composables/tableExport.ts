import { Comment, isVNode } from 'vue'
import type { DictItem } from '@/api/system/dict'
import { useDictStore } from '@/stores/dict'
import { exportExcel, type CellValue } from '@/utils/excel'
import { translate } from '@/utils/i18n'
import { roundTo } from '@/utils/number'
import type { TableColumn } from './tableColumn'
import { findDictItem } from './useDict'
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
  const filled = exported.map((column) => {
    const cells = rows.map((row, index) => cellValue(row, index, column, dicts))
    const { title = '', width } = column
    const least = width ? Math.round(width / 7) : 16
    const isTyped = rows.some((row, index) => cells[index] && cells[index] === columnValue(row, column))
    return {
      width: Math.max(least, widthOf(cells)),
      ...(isTyped ? { title, cells } : withoutPercentSigns(title, cells)),
    }
  })
  await exportExcel(
    name,
    filled.map(({ title, width }) => ({ title, width })),
    rows.map((_, index) => filled.map(({ cells }) => cells[index])),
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
  // What the cell holds in exports is all of it, unless the second line has a title.
  if (!below || (exportValue && !belowTitle)) return [column]
  // "Product / Batch" stands above both.
  const first = { ...column, title: title?.replace(` / ${belowTitle}`, '') }
  return [first, { title: belowTitle, exportValue: belowValue ?? ((row) => textOf(below(row))) }]
}

async function loadDicts(types: string[]): Promise<Dicts> {
  const store = useDictStore()
  return new Map(
    await Promise.all([...new Set(types)].map(async (type) => [type, await store.load(type)] as const)),
  )
}

/** In characters, of which Chinese ones take two. Longer texts stay cut, so that the columns beside them are in sight. */
function widthOf(cells: CellValue[]): number {
  const MOST = 40
  const wide = (text: string) => text.length + (text.match(/[\u2e80-\uffff]/g)?.length ?? 0)
  return cells.reduce<number>((most, cell) => Math.min(MOST, Math.max(most, wide(String(cell ?? '')) + 1)), 0)
}

const PERCENT = /^[+-]?[\d,]*\.?\d+%$/

/** Per cents become numbers that can be sorted and compared; the title says what they are. */
function withoutPercentSigns(title: string, cells: CellValue[]): { title: string; cells: CellValue[] } {
  const shares = cells.filter((cell) => cell !== '' && cell !== '-')
  if (!shares.length || !shares.every((cell) => PERCENT.test(String(cell)))) return { title, cells }
  return {
    title: /[%％]/.test(title) ? title : translate('components.excel.percent', { title }),
    cells: cells.map((cell) => (PERCENT.test(String(cell)) ? Number(String(cell).replace(/[,%]/g, '')) : '')),
  }
}

function cellValue<Row extends object>(
  row: Row,
  index: number,
  column: TableColumn<Row>,
  dicts: Dicts,
): CellValue {
  if (!column.exportValue) return workbookValue(shownValue(row, index, column, dicts))
  const value = column.exportValue(row)
  return workbookValue((column.dict && findDictItem(dicts.get(column.dict), value)?.label) || value)
}

function shownValue<Row extends object>(row: Row, index: number, column: TableColumn<Row>, dicts: Dicts) {
  const value = columnValue(row, column) as never
  if (column.dict) return findDictItem(dicts.get(column.dict), value)?.label || value
  const text = textOf(column.render?.(value, row, index)).trim()
  // The dash of an empty cell is no value.
  if (!text || text === '-') return value
  // A formatted number stays one that can be added up.
  const isNumber = typeof value === 'number' && /\d/.test(text) && !PERCENT.test(text)
  return isNumber ? roundTo(value, Math.max(2, decimalsOf(text))) : text
}

const decimalsOf = (text: string) => /\.(\d+)/.exec(text)?.[1]!.length ?? 0

function textOf(node: unknown): string {
  if (Array.isArray(node)) return node.map(textOf).filter(Boolean).join(' ')
  if (typeof node === 'string' || typeof node === 'number') return String(node)
  if (!isVNode(node) || node.type === Comment) return ''
  const slot = (node.children as { default?: (scope: object) => unknown } | null)?.default
  return textOf(slot ? slot({}) : node.children)
}

/** No rate has more decimals; what comes after them was left by a calculation. */
const MOST_DECIMALS = 6

function workbookValue(value: unknown): CellValue {
  if (value == null) return ''
  if (typeof value === 'number') return roundTo(value, MOST_DECIMALS)
  if (Array.isArray(value)) return value.join(translate('components.excel.listSep'))
  if (typeof value === 'object') return JSON.stringify(value)
  return value as string | boolean
}
