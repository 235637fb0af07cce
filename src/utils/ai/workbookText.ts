import { readExcelSheets } from '@/utils/excel'

export const MAX_SHEETS = 3
export const MAX_SHEET_ROWS = 300

export interface WorkbookText {
  text: string
  /** The rows of the sheets that were read, and the whole sheets, that hold something but lie beyond the limits. */
  omittedRows: number
  omittedSheets: number
}

/** A workbook as a model reads it: a block for each sheet, a line for each row, tabs between the cells. */
export async function workbookToText(file: Blob): Promise<WorkbookText> {
  const sheets = (await readExcelSheets(file)).map(({ name, rows }) => ({
    name,
    lines: rows.map(rowText).filter(Boolean),
  }))
  const read = sheets.slice(0, MAX_SHEETS).filter(({ lines }) => lines.length)
  return {
    text: read
      .map(({ name, lines }) => [`# ${name}`, ...lines.slice(0, MAX_SHEET_ROWS)].join('\n'))
      .join('\n\n'),
    omittedRows: read.reduce((sum, { lines }) => sum + Math.max(0, lines.length - MAX_SHEET_ROWS), 0),
    omittedSheets: sheets.slice(MAX_SHEETS).filter(({ lines }) => lines.length).length,
  }
}

function rowText(cells: string[]): string {
  return cells
    .map((cell) => cell.replace(/[\t\r\n]+/g, ' '))
    .join('\t')
    .trimEnd()
}
