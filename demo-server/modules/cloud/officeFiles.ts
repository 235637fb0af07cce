// The text of office files, which is all that the demo's editor knows of them.
import { buffer } from 'node:stream/consumers'
import { Refusal } from '../../answers.ts'
import { REGULAR_FONT } from '../../fonts.ts'
import { unzip, zip } from './zip.ts'

export type OfficeType = 'docx' | 'xlsx' | 'pptx'
/** A document's one list of paragraphs, a sheet's rows of cells, or the lines of each slide. */
export type OfficeText = string[][]

export const isOfficeType = (type: string): type is OfficeType => ['docx', 'xlsx', 'pptx'].includes(type)

const SCHEMAS = 'http://schemas.openxmlformats.org'
const RELATIONS = `${SCHEMAS}/officeDocument/2006/relationships`
const SLIDE_NAMES = `xmlns:a="${SCHEMAS}/drawingml/2006/main" xmlns:p="${SCHEMAS}/presentationml/2006/main" xmlns:r="${RELATIONS}"`
const ENTITIES: Record<string, string> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'" }
/**
 * Keeps a cell far down a sheet from turning into a huge number of fields in the editor.
 */
const MOST_ROWS = 2000

const escape = (text: string) => text.replace(/[&<>]/g, (letter) => `&#${letter.charCodeAt(0)};`)
/**
 * The added 0 lets Number read both forms: "&#65;" gives 065, which is 65, and "&#x41;" gives
 * 0x41, also 65. Unknown names are dropped.
 */
const unescape = (xml: string) =>
  xml.replace(/&(#?)(\w+);/g, (_, isNumber, name) =>
    isNumber ? String.fromCodePoint(Number(`0${name}`)) : (ENTITIES[name] ?? ''),
  )

/**
 * Finds elements by pattern, both self-closing and with content. The tag must be followed by a
 * space, a slash or the bracket, so "c" doesn't match "cols". An element nested in one of the same
 * name would end the match early. A missing part gives an empty list.
 */
const elements = (xml: string | undefined, tag: string) =>
  [...(xml ?? '').matchAll(new RegExp(`<${tag}(\\s[^>]*?)?(?:/>|>(.*?)</${tag}>)`, 'gs'))].map(
    ([, attributes = '', inner = '']) => ({ attributes, inner }),
  )
const textOf = (xml: string, tag: string) =>
  elements(xml, tag)
    .map(({ inner }) => unescape(inner))
    .join('')
/**
 * A paragraph is often split into runs, so their texts are joined: "Hel" and "lo" give "Hello". An
 * empty paragraph stays as an empty line.
 */
const paragraphs = (xml: string | undefined, prefix: string) =>
  elements(xml, `${prefix}:p`).map(({ inner }) => textOf(inner, `${prefix}:t`))

function readSheet(parts: Map<string, string>): OfficeText {
  const shared = elements(parts.get('xl/sharedStrings.xml'), 'si').map(({ inner }) => textOf(inner, 't'))
  const rows: OfficeText = []
  for (const { attributes, inner } of elements(parts.get('xl/worksheets/sheet1.xml'), 'c')) {
    // Takes "AB12" apart into the letters AB and the row 12. A cell without such a place makes
    // this throw, which readOffice turns into its refusal.
    const [, letters, row] = /\br="([A-Z]+)(\d+)"/.exec(attributes)!
    if (Number(row) > MOST_ROWS) throw new Error('Too long for the editor')
    // Reads the letters as digits from 1 to 26: AB is 1 * 26 + 2 = 28, which is index 27.
    const column = [...letters!].reduce((sum, letter) => sum * 26 + letter.charCodeAt(0) - 64, 0)
    // Text written directly in the cell has no v element. With t="s" the value is a position in
    // the shared strings and not the content.
    const value = textOf(inner, 'v') || textOf(inner, 't')
    ;(rows[Number(row) - 1] ??= [])[column - 1] = attributes.includes('t="s"')
      ? shared[Number(value)]!
      : value
  }
  // Empty cells aren't stored, so both levels have holes, which map would skip and Array.from
  // fills. A lone "x" in C2 gives an empty row, then two empty cells and "x".
  return Array.from(rows, (cells = []) => Array.from(cells, (cell = '') => cell))
}

/**
 * Whatever goes wrong inside, from a broken archive to too many rows, ends in the same refusal, so
 * callers have one kind of error to expect.
 */
export function readOffice(type: string, data: Buffer): OfficeText {
  try {
    const parts = unzip(data)
    if (type === 'xlsx') return readSheet(parts)
    if (type === 'docx') return [paragraphs(parts.get('word/document.xml'), 'w')]
    // Archive order isn't slide order. The numeric comparison puts slide2 before slide10.
    return [...parts.keys()]
      .filter((path) => /^ppt\/slides\/slide\d+\.xml$/.test(path))
      .sort((a, b) => a.localeCompare(b, 'en', { numeric: true }))
      .map((path) => paragraphs(parts.get(path), 'a'))
  } catch {
    throw new Refusal(
      '演示编辑器无法打开此文件，请下载后查看',
      'The demo editor cannot open this file. Download it instead.',
    )
  }
}

interface Part {
  path: string
  type: string
  xml: string
}

/**
 * Ids follow the position in the list, so the main part must refer to its first target as r0, the
 * second as r1.
 */
function relations(kind: string, targets: string[]): string {
  const list = targets.map(
    (path, at) => `<Relationship Id="r${at}" Type="${RELATIONS}/${kind}" Target="/${path}"/>`,
  )
  return `<Relationships xmlns="${SCHEMAS}/package/2006/relationships">${list.join('')}</Relationships>`
}

/** An archive of a main part and those that it refers to as r0, r1 and so on. */
function pack(main: Part, kind = '', others: Part[] = []): Buffer {
  const parts = [main, ...others]
  const types = parts.map(
    ({ path, type }) =>
      `<Override PartName="/${path}" ContentType="application/vnd.openxmlformats-officedocument.${type}+xml"/>`,
  )
  // The relations of a part lie in a _rels folder beside it: "xl/workbook.xml" has them in
  // "xl/_rels/workbook.xml.rels".
  return zip({
    '[Content_Types].xml': `<Types xmlns="${SCHEMAS}/package/2006/content-types"><Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>${types.join('')}</Types>`,
    '_rels/.rels': relations('officeDocument', [main.path]),
    [`${main.path.replace('/', '/_rels/')}.rels`]: relations(
      kind,
      others.map(({ path }) => path),
    ),
    ...Object.fromEntries(parts.map(({ path, xml }) => [path, xml])),
  })
}

/**
 * Each line becomes a paragraph with a single run of plain text, so no formatting is carried over.
 * The preserve attribute keeps spaces at the ends of a line.
 */
function writeDocument(text: OfficeText): Buffer {
  const body = text
    .flat()
    .map((line) => `<w:p><w:r><w:t xml:space="preserve">${escape(line)}</w:t></w:r></w:p>`)
  const xml = `<w:document xmlns:w="${SCHEMAS}/wordprocessingml/2006/main"><w:body>${body.join('')}</w:body></w:document>`
  return pack({ path: 'word/document.xml', type: 'wordprocessingml.document.main', xml })
}

/**
 * The reverse of the column reading in readSheet: index 27 gives AB.
 */
const columnName = (at: number): string =>
  (at < 26 ? '' : columnName(Math.floor(at / 26) - 1)) + String.fromCharCode(65 + (at % 26))

function writeSheet(text: OfficeText): Buffer {
  // A value is stored as a number only if it reads back exactly the same: "42" is one, while "007"
  // and "1.0" stay text and keep their zeros. The finite check keeps "NaN" and "Infinity" as text.
  // An empty value writes no cell.
  const cell = (value: string, place: string) =>
    String(Number(value)) === value && Number.isFinite(Number(value))
      ? `<c r="${place}"><v>${value}</v></c>`
      : value && `<c r="${place}" t="inlineStr"><is><t xml:space="preserve">${escape(value)}</t></is></c>`
  const rows = text.map(
    (cells, row) =>
      `<row r="${row + 1}">${cells.map((value, at) => cell(value, columnName(at) + (row + 1))).join('')}</row>`,
  )
  const names = `xmlns="${SCHEMAS}/spreadsheetml/2006/main" xmlns:r="${RELATIONS}"`
  // The r0 here is the relation that pack gives to the one sheet passed below.
  const book = `<workbook ${names}><sheets><sheet name="Sheet1" sheetId="1" r:id="r0"/></sheets></workbook>`
  const sheet = `<worksheet ${names}><sheetData>${rows.join('')}</sheetData></worksheet>`
  return pack({ path: 'xl/workbook.xml', type: 'spreadsheetml.sheet.main', xml: book }, 'worksheet', [
    { path: 'xl/worksheets/sheet1.xml', type: 'spreadsheetml.worksheet', xml: sheet },
  ])
}

function writeSlides(text: OfficeText): Buffer {
  const slides = text.map((lines, at) => {
    const body = lines.map((line) => `<a:p><a:r><a:t>${escape(line)}</a:t></a:r></a:p>`).join('')
    // Must fit the slide size set below: 600000 + 7900000 is 8500000 of 9144000 across, and 600000
    // + 5600000 is 6200000 of 6858000 down.
    const frame =
      '<p:spPr><a:xfrm><a:off x="600000" y="600000"/><a:ext cx="7900000" cy="5600000"/></a:xfrm></p:spPr>'
    const box = `<p:sp><p:nvSpPr><p:cNvPr id="2" name="Text"/><p:cNvSpPr txBox="1"/><p:nvPr/></p:nvSpPr>${frame}<p:txBody><a:bodyPr/>${body}</p:txBody></p:sp>`
    const xml = `<p:sld ${SLIDE_NAMES}><p:cSld><p:spTree><p:nvGrpSpPr><p:cNvPr id="1" name=""/><p:cNvGrpSpPr/><p:nvPr/></p:nvGrpSpPr><p:grpSpPr/>${box}</p:spTree></p:cSld></p:sld>`
    // File names count from 1 but relations from 0, so slide1.xml is r0.
    return { path: `ppt/slides/slide${at + 1}.xml`, type: 'presentationml.slide', xml }
  })
  // The format allows slide ids only from 256 upwards.
  const ids = slides.map((_, at) => `<p:sldId id="${256 + at}" r:id="r${at}"/>`).join('')
  const xml = `<p:presentation ${SLIDE_NAMES}><p:sldIdLst>${ids}</p:sldIdLst><p:sldSz cx="9144000" cy="6858000"/><p:notesSz cx="6858000" cy="9144000"/></p:presentation>`
  return pack(
    { path: 'ppt/presentation.xml', type: 'presentationml.presentation.main', xml },
    'slide',
    slides,
  )
}

export const writeOffice = (type: OfficeType, text: OfficeText): Buffer =>
  ({ docx: writeDocument, xlsx: writeSheet, pptx: writeSlides })[type](text)

/**
 * Shows the text alone, without the file's own layout. Content that can't be read is refused by
 * readOffice before any PDF is begun.
 */
export async function officeAsPdf(type: OfficeType, data: Buffer): Promise<Buffer> {
  const text = readOffice(type, data)
  // Loaded here so that the library is needed only once a preview is asked for.
  const { default: PdfFile } = await import('pdfkit')
  const pdf = new PdfFile({ size: 'A4', layout: type === 'docx' ? 'portrait' : 'landscape' })
  pdf.font(REGULAR_FONT).fontSize(type === 'pptx' ? 22 : 12)
  text.forEach((lines, at) => {
    // A new PDF already has its first page, so only the second slide and later ones add one.
    if (type === 'pptx' && at) pdf.addPage()
    pdf.text(lines.join(type === 'xlsx' ? '    ' : '\n'), { lineGap: 6 })
  })
  // Must come before the stream is collected, because buffer waits for its end.
  pdf.end()
  return buffer(pdf)
}
