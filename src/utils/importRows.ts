import type { AxiosRequestConfig } from 'axios'
import { zonedDate } from './date'
import { narrowCode } from './halfWidth'
import type { CellValue, ExcelColumn, ImportedRow, TypedAs } from './excel'
import { translate } from './i18n'
import { readNumber } from './numberText'

/** A worksheet row as the server gets it; fields whose cells are empty are left out. */
export interface ImportRow {
  /** The worksheet's own row number. */
  rowNum: number
  data: Record<string, unknown>
}

export interface ImportError {
  rowNum: number
  message: string
}

export interface ImportResult {
  imported: number
  /** Nothing was imported unless this is empty. */
  errors: ImportError[]
}

/** Sends the rows of a workbook to the server, all at once; request functions hand the settings to the client. */
export type Importer<Result extends ImportResult = ImportResult> = (
  body: { rows: ImportRow[] },
  settings?: Pick<AxiosRequestConfig, 'timeout' | 'onUploadProgress'> & { signal?: AbortSignal },
) => Promise<Result>

/** By column key: the cell texts that a column accepts and the values they stand for. */
export type ColumnChoices = ReadonlyMap<string, ReadonlyMap<string, unknown>>

const AMBIGUOUS = Symbol('ambiguous')

/** The choices of a column that names records; a name that several of them bear is an error in its row. */
export function idsByName(records: readonly { id: number; name: string }[]): ReadonlyMap<string, unknown> {
  const ids = new Map<string, unknown>()
  for (const { id, name } of records) ids.set(name, ids.has(name) ? AMBIGUOUS : id)
  return ids
}

/** How very small and very large numbers come out of a cell. */
const WITH_EXPONENT = /^[+-]?\d+(\.\d+)?e[+-]?\d+$/i
const DATE = /^(\d{4})[-/.年](\d{1,2})[-/.月](\d{1,2})日?$/
const YES = ['是', 'y', '1', '启用', 'yes', 'true', 'enabled']
const NO = ['否', 'n', '0', '停用', 'no', 'false', 'disabled']

const RETYPED: Record<TypedAs, string> = {
  longNumber: 'components.import.longNumber',
  date: 'components.import.typedAsDate',
  fault: 'components.import.formulaFault',
  merged: 'components.import.merged',
}

/** Turns cell texts into the values of the columns; a row with cells that don't fit also gives an error. */
export function convertRows(
  rows: readonly ImportedRow[],
  columns: readonly ExcelColumn[],
  choices: ColumnChoices,
  /** The template's example row. */
  sample?: Readonly<Record<string, CellValue>>,
): { rows: ImportRow[]; errors: ImportError[] } {
  const errors: ImportError[] = []
  const firstRows = new Map<string, number>()
  const names = columns.filter(({ identifies }) => identifies)
  const converted = rows.map((row) => {
    const data: Record<string, unknown> = {}
    const faults: string[] = []
    if (sample && columns.every(({ key }) => (row[key] ?? '') === String(sample[key] ?? ''))) {
      errors.push({ rowNum: row.rowNum, message: translate('components.import.isExample') })
      return { rowNum: row.rowNum, data }
    }
    for (const column of columns) {
      const { key, title: name, required } = column
      const cell = row[key]
      if (cell === undefined || cell === '') {
        if (required) faults.push(translate('components.import.required', { name }))
        continue
      }
      if (typeof cell === 'object') {
        faults.push(translate(RETYPED[cell.typedAs], { name, value: cell.text }))
        continue
      }
      const value = cellValue(column, String(cell), choices.get(key))
      if (value === undefined) faults.push(translate(faultKey(column, choices), { name, value: cell }))
      else if (value === AMBIGUOUS)
        faults.push(translate('components.import.ambiguous', { name, value: cell }))
      else {
        data[key] = value
        faults.push(...outOfBounds(column, value))
      }
    }
    if (names.length && names.every(({ key }) => key in data)) {
      const identity = JSON.stringify(names.map(({ key }) => data[key]))
      const first = firstRows.get(identity)
      if (first === undefined) firstRows.set(identity, row.rowNum)
      else {
        const name = names.map(({ title }) => title).join(translate('components.excel.listSep'))
        faults.push(translate('components.import.repeated', { name, row: first }))
      }
    }
    if (faults.length) {
      errors.push({ rowNum: row.rowNum, message: faults.join(translate('components.import.sep')) })
    }
    return { rowNum: row.rowNum, data }
  })
  return { rows: converted, errors }
}

function outOfBounds(
  { title: name, min = -Infinity, max = Infinity }: ExcelColumn,
  value: unknown,
): string[] {
  if (typeof value !== 'number') return []
  if (value < min) return [translate('components.import.tooSmall', { name, value, min })]
  return value > max ? [translate('components.import.tooLarge', { name, value, max })] : []
}

/** Nothing for a text that the column can't take. */
function cellValue(
  { type, percent }: ExcelColumn,
  text: string,
  choices?: ReadonlyMap<string, unknown>,
): unknown {
  if (choices) return choices.get(text) ?? choices.get(narrowCode(text))
  if (type === 'number') return decimal(text, Number.isFinite, percent ? '%' : undefined)
  // Larger whole numbers would lose their last digits.
  if (type === 'int') return decimal(text, Number.isSafeInteger)
  if (type === 'date') return isoDate(text)
  if (type === 'bool') return yesOrNo(text.trim().toLowerCase())
  return narrowCode(text)
}

function faultKey({ key, type }: ExcelColumn, choices: ColumnChoices): string {
  if (choices.has(key)) return 'components.import.notFound'
  if (type === 'date') return 'components.import.invalidDate'
  return type === 'bool' ? 'components.import.invalidBool' : 'components.import.invalidNumber'
}

function decimal(text: string, isValid: (value: number) => boolean, unit?: string): number | undefined {
  const value = WITH_EXPONENT.test(text) ? Number(text) : readNumber(text, unit)
  return value != null && isValid(value) ? value : undefined
}

function isoDate(text: string): string | undefined {
  const date = DATE.exec(text)
    ?.slice(1)
    .map((part) => part.padStart(2, '0'))
    .join('-')
  return date && zonedDate(date, 'YYYY-MM-DD', true).isValid() ? date : undefined
}

function yesOrNo(text: string): 0 | 1 | undefined {
  if (YES.includes(text)) return 1
  return NO.includes(text) ? 0 : undefined
}
