import { zonedDate } from './date'
import { shownFileName } from './fileName'
import { narrow } from './halfWidth'
import { translate } from './i18n'
import type { CellValue, SheetCells, TypedAs } from './workbook'

export type { CellValue, TypedAs } from './workbook'

export interface ExportColumn {
  title: string
  /** In characters. */
  width?: number
}

export interface ExcelColumn {
  /** Field of the imported record. */
  key: string
  title: string
  required?: boolean
  width?: number
  type?: 'text' | 'number' | 'int' | 'date' | 'bool'
  /** The bounds of the field in the record's form. */
  min?: number
  max?: number
  /** 13% counts as 13. */
  percent?: boolean
  /** No two rows have the same in all columns of this kind. */
  identifies?: boolean
  /** Dictionary type whose labels and values the cell may hold. */
  dict?: string
  /** Cell texts and what they stand for, such as department names and ids. */
  lookup?: () => ReadonlyMap<string, unknown> | Promise<ReadonlyMap<string, unknown>>
}

/** A text that isn't what was typed. */
export interface RetypedCell {
  text: string
  typedAs: TypedAs
}

/** The cells' texts by column key; `rowNum` is the worksheet's own row number. */
export interface ImportedRow {
  rowNum: number
  [key: string]: string | number | RetypedCell | undefined
}

export function downloadBlob(blob: Blob, fileName: string) {
  const link = document.createElement('a')
  link.href = URL.createObjectURL(blob)
  link.download = shownFileName(fileName)
  link.click()
  setTimeout(() => URL.revokeObjectURL(link.href), 1000)
}

export async function exportExcel(
  name: string,
  columns: readonly ExportColumn[],
  rows: readonly (readonly CellValue[])[],
  { withStamp = true, textColumns }: { withStamp?: boolean; textColumns?: boolean[] } = {},
) {
  const stamp = withStamp ? `_${zonedDate().format('YYYYMMDDHHmm')}` : ''
  const file = await runJob('writeSheet', {
    name,
    widths: columns.map(({ title, width }) => width ?? Math.max(10, 2 * title.length + 4)),
    rows: [columns.map(({ title }) => title), ...rows.map((row) => row.map(writableCell))],
    textColumns,
  })
  downloadBlob(file, `${name}${stamp}.xlsx`)
}

/**
 * The first worksheet's rows below the header, by the columns' titles. `placeByColumn` tells where they stand among the headers
 * instead, as `readExcelHeaders` lists them: several may have the same text.
 */
export async function readExcelRows(
  file: Blob,
  columns: readonly ExcelColumn[],
  placeByColumn?: Readonly<Record<string, number | undefined>>,
): Promise<ImportedRow[]> {
  const { texts, typedAs } = await readSheet(file)
  const [header = [], ...rows] = texts
  const positionOf = positionsIn(headingsOf(header), placeByColumn)

  const missing = columns.filter((column) => column.required && positionOf(column) === undefined)
  if (missing.length) {
    const titles = missing.map(({ title }) => title).join(translate('components.excel.listSep'))
    throw new Error(translate('components.excel.missingColumns', { columns: titles }))
  }

  const found = columns.flatMap((column) => {
    const position = positionOf(column)
    return position === undefined ? [] : [{ key: column.key, position, isText: holdsText(column) }]
  })
  return rows.flatMap((row, index) => {
    const retyped = typedAs[index + 1] ?? []
    const isMerged = (position: number) => retyped[position] === 'merged'
    if (!found.some(({ position }) => row[position])) return []
    const values = found
      .filter(({ position }) => row[position] || isMerged(position))
      .map(({ key, position, isText }) => {
        const lost = (isText || isMerged(position)) && retyped[position]
        return [key, lost ? { text: row[position], typedAs: lost } : row[position]]
      })
    return [{ ...Object.fromEntries(values), rowNum: index + 2 }]
  })
}

/**
 * The headers of what `readExcelRows` leaves out, for whoever thinks that all is imported. Beside all columns of the template,
 * others are only to be read: our own exports have some.
 */
export async function readUnusedHeaders(
  file: Blob,
  columns: readonly ExcelColumn[],
  placeByColumn?: Readonly<Record<string, number | undefined>>,
): Promise<string[]> {
  const [header = [], ...rows] = (await readSheet(file)).texts
  const headings = headingsOf(header)
  const used = columns.map(positionsIn(headings, placeByColumn))
  if (!used.includes(undefined)) return []
  return header.flatMap((_, position) => {
    const { text } = headings.find((heading) => heading.position === position) ?? {}
    if (text) return used.includes(position) ? [] : text
    const isFilled = rows.some((row) => row[position])
    return isFilled ? translate('components.excel.unnamed', { column: lettersOf(position) }) : []
  })
}

/** A, B … Z, AA, as spreadsheet programs call their columns. */
const lettersOf = (position: number): string =>
  (position < 26 ? '' : lettersOf(Math.floor(position / 26) - 1)) + String.fromCharCode(65 + (position % 26))

/** The header texts and the first rows that hold anything below them. */
export async function readExcelHeaders(file: Blob, sampleCount = 3) {
  const [header = [], ...rows] = (await readSheet(file)).texts
  const headings = headingsOf(header)
  const samples: string[][] = []
  for (const row of rows) {
    if (samples.length >= sampleCount) break
    const texts = headings.map(({ position }) => row[position] ?? '')
    if (texts.some(Boolean)) samples.push(texts)
  }
  return { headers: headings.map(({ text }) => text), samples }
}

/** The cell texts of every worksheet. */
export function readExcelSheets(file: Blob) {
  return runJob('readSheets', file)
}

export function downloadExcelTemplate(
  title: string,
  columns: readonly ExcelColumn[],
  sample?: Readonly<Record<string, CellValue>>,
) {
  return exportExcel(
    translate('components.excel.templateName', { name: title }),
    columns.map((column) => ({ title: `${column.required ? '*' : ''}${column.title}`, width: column.width })),
    sample ? [columns.map(({ key }) => sample[key])] : [],
    { withStamp: false, textColumns: columns.map(holdsText) },
  )
}

const holdsText = ({ type }: ExcelColumn) => !type || type === 'text'

/** Templates mark required columns with a star. */
const headingsOf = (header: readonly string[]) =>
  header
    .map((text, position) => ({
      text: text
        .replace(/^[*＊]/, '')
        .replace(/\s+/g, ' ')
        .trim(),
      position,
    }))
    .filter(({ text }) => text)

/** People break long headings, write them in capitals or as wide as a character, and write out what the star means. */
const nameOf = (heading: string) =>
  narrow(heading)
    .toLowerCase()
    .replace(/\s/g, '')
    .replace(/\((必填|required)\)$/, '')

const positionsIn =
  (headings: ReturnType<typeof headingsOf>, placeByColumn?: Readonly<Record<string, number | undefined>>) =>
  ({ key, title }: ExcelColumn): number | undefined => {
    if (placeByColumn) return headings[placeByColumn[key] ?? -1]?.position
    // Two columns may differ in nothing but their capitals.
    const exact = headings.findLast(({ text }) => text === title)
    return (exact ?? headings.findLast(({ text }) => nameOf(text) === nameOf(title)))?.position
  }

/** What would make spreadsheet programs call the whole file damaged stays out of it. */
function writableCell(value: CellValue): CellValue {
  if (typeof value === 'number') return Number.isFinite(value) ? value : null
  if (typeof value === 'string') return value.slice(0, 32_767) || null
  return value
}

const sheets = new WeakMap<Blob, Promise<SheetCells>>()

/** The import dialog reads the headers and the rows of a file one after the other. */
function readSheet(file: Blob): Promise<SheetCells> {
  let sheet = sheets.get(file)
  if (!sheet) {
    sheet = readAnew(file)
    sheets.set(file, sheet)
  }
  return sheet
}

async function readAnew(file: Blob): Promise<SheetCells> {
  const cells = await runJob('readCells', file).catch(() => {
    const isOther = file instanceof File && !/\.xlsx$/i.test(file.name)
    throw new Error(translate(isOther ? 'components.import.saveAsXlsx' : 'components.import.parseFailed'))
  })
  if (!cells) throw new Error(translate('components.excel.noSheet'))
  return cells
}

type Jobs = typeof import('./workbook').workbookJobs

/** A workbook of 20,000 rows takes seconds, so it is read and written beside the page. */
async function runJob<Job extends keyof Jobs>(job: Job, input: Parameters<Jobs[Job]>[0]) {
  type Result = Awaited<ReturnType<Jobs[Job]>>
  if (!('Worker' in window)) {
    const { workbookJobs } = await import('./workbook')
    return (await workbookJobs[job](input as never)) as Result
  }
  const worker = new Worker(new URL('./workbook.worker.ts', import.meta.url), { type: 'module' })
  try {
    return await new Promise<Result>((resolve, reject) => {
      worker.onmessage = ({ data }: MessageEvent<{ result: Result } | { failure: string }>) =>
        'failure' in data ? reject(new Error(data.failure)) : resolve(data.result)
      worker.onerror = ({ message }) => reject(new Error(message))
      // oxlint-disable-next-line unicorn/require-post-message-target-origin -- only windows have one
      worker.postMessage({ job, input })
    })
  } finally {
    worker.terminate()
  }
}
