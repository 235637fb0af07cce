import readWorkbook, { readSheet, SheetNotFoundError } from 'read-excel-file/universal'
import writeExcelFile from 'write-excel-file/universal'

export type CellValue = string | number | boolean | null | undefined

export interface Sheet {
  name: string
  widths: number[]
  /** The header row first. */
  rows: CellValue[][]
}

/** The texts of the first worksheet, row by row from row 1, empty where a cell has none; null without a worksheet. */
async function readCellTexts(file: Blob): Promise<string[][] | null> {
  try {
    return (await readSheet(file)).map((row) => row.map(cellText))
  } catch (error) {
    if (error instanceof SheetNotFoundError) return null
    throw error
  }
}

/** The same of every worksheet. */
async function readSheets(file: Blob): Promise<{ name: string; rows: string[][] }[]> {
  const sheets = await readWorkbook(file)
  return sheets.map(({ sheet, data }) => ({ name: sheet, rows: data.map((row) => row.map(cellText)) }))
}

/** Links, formulas and rich text arrive as their shown text or result, error values as empty cells. */
function cellText(cell: string | number | boolean | Date | null): string {
  if (cell === null) return ''
  if (cell instanceof Date) return Number.isNaN(cell.getTime()) ? '' : cell.toISOString().slice(0, 10)
  return String(cell).trim()
}

function writeSheet({ name, widths, rows: [header = [], ...rows] }: Sheet): Promise<Blob> {
  return writeExcelFile([header.map((title) => ({ value: title ?? '', fontWeight: 'bold' })), ...rows], {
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
export const workbookJobs = { readCellTexts, readSheets, writeSheet }
