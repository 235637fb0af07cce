import readWorkbook, { readSheet, SheetNotFoundError } from 'read-excel-file/universal'
import writeExcelFile from 'write-excel-file/universal'

export type CellValue = string | number | boolean | null | undefined

export interface Sheet {
  name: string
  widths: number[]
  /** The header row first. */
  rows: CellValue[][]
  /** The columns whose cells stay texts, whatever is typed there. */
  textColumns?: boolean[]
}

/**
 * What a spreadsheet program makes of a typed 12345678901234567890 and of 3-4 unless the cell is formatted as text, of a
 * formula that has no result, and of a cell that is merged with the one that holds their text.
 */
export type TypedAs = 'longNumber' | 'date' | 'fault' | 'merged'

export interface SheetCells {
  /** Row by row from row 1, empty where a cell has none. */
  texts: string[][]
  /** At the same places, what may have been typed otherwise; rows without such cells are empty. */
  typedAs: (TypedAs | undefined)[][]
}

/** Spreadsheet programs keep 15 digits of a number. */
const FIRST_LONG_NUMBER = 1e15
/** #N/A, #DIV/0!, #NAME? and the like. */
const FAULT = /^#(N\/A|[A-Z_]+(\/0)?[!?])$/
/** What a date cell shows that holds no date. */
const NO_DATE = '#####'

/** Its first and last cell, by the numbers of their rows and columns. */
type Range = [[row: number, column: number], [row: number, column: number]]

/** The cells of the first worksheet; null without one. */
async function readCells(file: Blob): Promise<SheetCells | null> {
  try {
    const rows = await readSheet(file)
    const { merged = [] } = rows as typeof rows & { merged?: Range[] }
    const cells: SheetCells = {
      texts: rows.map((row) => row.map(cellText)),
      typedAs: rows.map((row) => (row.some(typedAs) ? row.map(typedAs) : [])),
    }
    for (const range of merged) markMerged(cells, range)
    return cells
  } catch (error) {
    if (error instanceof SheetNotFoundError) return null
    throw error
  }
}

function markMerged({ texts, typedAs }: SheetCells, [[top, left], [bottom, right]]: Range): void {
  if (!texts[top - 1]?.[left - 1]) return
  for (const [at, row] of typedAs.slice(top - 1, bottom).entries())
    for (let column = left; column <= right; column += 1) if (at || column > left) row[column - 1] = 'merged'
}

function typedAs(cell: unknown): TypedAs | undefined {
  if (cell instanceof Date) return 'date'
  if (typeof cell === 'string') return FAULT.test(cell) ? 'fault' : undefined
  return typeof cell === 'number' && Math.abs(cell) >= FIRST_LONG_NUMBER ? 'longNumber' : undefined
}

/** The texts of every worksheet. */
async function readSheets(file: Blob): Promise<{ name: string; rows: string[][] }[]> {
  const sheets = await readWorkbook(file)
  return sheets.map(({ sheet, data }) => ({ name: sheet, rows: data.map((row) => row.map(cellText)) }))
}

/** Links, formulas and rich text arrive as their shown text or result. */
function cellText(cell: string | number | boolean | Date | null): string {
  if (cell === null) return ''
  if (cell instanceof Date) {
    const isDate = cell.getTime() >= Date.UTC(1900, 0) && cell.getTime() < Date.UTC(10_000, 0)
    return isDate ? cell.toISOString().slice(0, 10) : NO_DATE
  }
  return String(cell).trim()
}

/** Below the rows of a sheet with text columns, people go on typing. */
const ROWS_TO_TYPE_IN = 1000

function writeSheet({ name, widths, rows: [header = [], ...rows], textColumns }: Sheet): Promise<Blob> {
  const asText = (value: CellValue) => ({
    value: value == null ? undefined : String(value),
    type: String,
    format: '@',
  })
  const cells = textColumns
    ? [...rows, ...Array.from({ length: ROWS_TO_TYPE_IN }, () => header.map(() => null))].map((row) =>
        row.map((value, column) => (textColumns[column] ? asText(value) : value)),
      )
    : rows
  return writeExcelFile([header.map((title) => ({ value: title ?? '', fontWeight: 'bold' })), ...cells], {
    sheet: sheetName(name),
    columns: widths.map((width) => ({ width })),
    stickyRowsCount: 1,
  }).toBlob()
}

/** Spreadsheet programs refuse longer names and these characters. */
function sheetName(name: string): string {
  return name.slice(0, 31).replace(/[[\]/\\:*?]/g, '-') || 'Sheet1'
}

/** What a worker does for the page. */
export const workbookJobs = { readCells, readSheets, writeSheet }
