/*
 * Turns a print job into a PDF held in one buffer. Everything is drawn through one shared sheet,
 * whose `y` is the place where the next thing goes: the draw functions move it down, and `need`
 * opens a page when the rest of this one is too short. Texts are measured before they are drawn,
 * since row heights and page breaks rest on those measures. Documents start on a page of their
 * own, while slips follow each other down a page. Page numbers come last, once the pages of the
 * whole job are known.
 */
import { BOLD_FONT, REGULAR_FONT } from '../fonts.ts'
import type {
  PrintJob,
  PrintJobColumn,
  PrintJobDoc,
  PrintJobRow,
  PrintLayout,
} from '../../src/api/system/print.ts'
import { themeOf } from './themes.ts'

/**
 * Points in a millimetre: PDFKit counts in points, the layout in millimetres. A width of 210
 * becomes about 595.
 */
const MM = 72 / 25.4
const INK = '#1f1f1f'
const MUTED = '#666666'
/**
 * Points kept free at the foot of a page even where the margin is smaller, so that page numbers
 * find room below `bottom`.
 */
const FOOTER = 14
/** Fields of a slip that stand beside each other. */
const SLIP_COLUMNS = 7

/** The texts that are not in the job. */
export interface PrintTexts {
  total: string
  /**
   * Put straight before the note, so it has to bring its own colon or blank.
   */
  remark: string
  page: (page: number, pages: number) => string
}

type Pdf = PDFKit.PDFDocument

export async function renderPdf(job: PrintJob, texts: PrintTexts): Promise<Buffer> {
  // Loaded on first use, since it would slow the server's start.
  const { default: PdfFile } = await import('pdfkit')
  // Pages are buffered because `numberPages` goes back to them, and none is opened at the start,
  // so that `newPage` can set size and paper.
  const pdf = new PdfFile({ autoFirstPage: false, bufferPages: true, info: { Title: job.title } })
  pdf.registerFont('regular', REGULAR_FONT).registerFont('bold', BOLD_FONT)
  const chunks: Buffer[] = []
  const done = new Promise<Buffer>((resolve, reject) => {
    pdf.on('data', (chunk: Buffer) => chunks.push(chunk))
    pdf.on('end', () => resolve(Buffer.concat(chunks)))
    pdf.on('error', reject)
  })

  const sheet = createSheet(pdf, job.layout)
  const starts: { doc: PrintJobDoc; first: number }[] = []
  for (const doc of job.docs) {
    if (doc.slip) drawSlip(sheet, doc)
    else {
      sheet.newPage()
      starts.push({ doc, first: pdf.bufferedPageRange().count - 1 })
      drawDocument(sheet, doc, texts)
    }
  }
  if (!job.docs.length) sheet.newPage()
  numberPages(sheet, starts, texts)
  pdf.end()
  return done
}

type Sheet = ReturnType<typeof createSheet>

/** The page that is being filled, with the place where the next thing goes. */
function createSheet(pdf: Pdf, layout: PrintLayout) {
  const theme = themeOf(layout.theme)
  const [pageWidth, pageHeight] = [layout.width * MM, layout.height * MM]
  const margin = layout.margin * MM
  const size = layout.fontSize

  // `y` starts beyond the end of a page, so the first `need` opens one, which a job that begins
  // with a slip relies on. `bottom` leaves out the larger of margin and footer.
  const sheet = {
    pdf,
    theme,
    size,
    left: margin,
    width: pageWidth - 2 * margin,
    pageWidth,
    pageHeight,
    top: margin,
    bottom: pageHeight - Math.max(margin, FOOTER),
    y: Infinity,

    newPage() {
      // PDFKit's own margins are off: it would otherwise open a page itself when a text, such as
      // the page number, goes below its margin.
      pdf.addPage({ size: [pageWidth, pageHeight], margin: 0 })
      if (theme.paper) pdf.rect(0, 0, pageWidth, pageHeight).fill(theme.paper)
      sheet.y = sheet.top
    },

    /** Starts a new page unless the height is left on this one. */
    need(height: number): boolean {
      // With `bottom` at 800 and `y` at 750, a height of 50 stays and 51 moves. The result tells
      // the caller whether `y` was set back to the top.
      if (sheet.y + height <= sheet.bottom) return false
      sheet.newPage()
      return true
    },

    text(text: string, x: number, y: number, options: TextOptions = {}) {
      const { bold, color = INK, scale = 1, width, align } = options
      pdf
        .font(bold ? 'bold' : 'regular')
        .fontSize(size * scale)
        .fillColor(color)
        .text(text, x, y, { width, align, lineGap: 0, lineBreak: width !== undefined })
    },

    heightOf(text: string, width: number, bold = false, scale = 1): number {
      // Sets the same font as `text` does, or the measure would be wrong. An empty text counts as
      // a blank, which keeps a line's height for it.
      pdf.font(bold ? 'bold' : 'regular').fontSize(size * scale)
      return pdf.heightOfString(text || ' ', { width })
    },

    widthOf(text: string, bold = false, scale = 1): number {
      return pdf
        .font(bold ? 'bold' : 'regular')
        .fontSize(size * scale)
        .widthOfString(text)
    },

    line(x1: number, y1: number, x2: number, y2: number, width = 0.5, color = theme.line) {
      pdf.moveTo(x1, y1).lineTo(x2, y2).lineWidth(width).strokeColor(color).stroke()
    },
  }
  return sheet
}

/** The label with its language's colon. */
const named = (label: string) => (/[\u2e80-\uffff]/.test(label) ? `${label}：` : `${label}: `)

interface TextOptions {
  bold?: boolean
  color?: string
  scale?: number
  width?: number
  align?: 'left' | 'center' | 'right'
}

function drawDocument(sheet: Sheet, doc: PrintJobDoc, texts: PrintTexts) {
  drawHead(sheet, doc)
  drawFields(sheet, doc.fields)
  const note = doc.note && `${texts.remark}${doc.note}`
  const noteHeight = note ? sheet.heightOf(note, sheet.width) + sheet.size * 0.8 : 0
  const endHeight = noteHeight + signsHeight(sheet, doc.signs)
  const sections = doc.sections ?? []
  if (doc.columns.length) {
    const total = doc.totals && Object.keys(doc.totals).length ? doc.totals : undefined
    // The note and signs follow the last table. If sections come, the last of them has to keep
    // their room instead.
    const after = sections.length ? 0 : endHeight
    drawTable(sheet, doc.columns, doc.rows, after, total && { values: total, label: texts.total })
  }
  for (const section of sections) {
    const titleHeight = sheet.heightOf(section.title, sheet.width, true) + 4
    sheet.need(titleHeight + sheet.size * 6)
    sheet.text(section.title, sheet.left, sheet.y, {
      bold: true,
      color: sheet.theme.accent,
      width: sheet.width,
    })
    sheet.y += titleHeight
    drawTable(sheet, section.columns, section.rows, section === sections.at(-1) ? endHeight : 0)
  }
  if (note) {
    // Asks for note and signs together, so that a page break comes before the note rather than
    // between the two.
    sheet.need(endHeight)
    sheet.text(note, sheet.left, sheet.y, { width: sheet.width })
    sheet.y += noteHeight
  }
  drawSigns(sheet, doc.signs)
}

function drawHead(sheet: Sheet, doc: PrintJobDoc) {
  const { theme, left, width, pdf, size } = sheet
  const company = doc.companyName ?? ''
  const number = doc.no ? `No. ${doc.no}` : ''
  const companyHeight = company ? size * 1.9 : 0
  const height = companyHeight + size * 2.8
  // Expects `y` at the top of a page, since the band is painted from the upper edge of the paper.
  // It reaches 0.6 of the font size below the title; of the 1.4 added at the end, 0.8 is left as a
  // gap.
  if (theme.band) {
    pdf.rect(0, 0, sheet.pageWidth, sheet.y + height + size * 0.6).fill(theme.fill)
  }
  const color = theme.band ? theme.headText : theme.accent
  const align = theme.bar || theme.band ? 'left' : 'center'
  const indent = theme.bar ? size : 0
  if (theme.bar) pdf.rect(left, sheet.y + 2, size * 0.4, height - size * 0.6).fill(theme.fill)
  if (company)
    sheet.text(company, left + indent, sheet.y, { scale: 1.1, color, width: width - indent, align })
  sheet.y += companyHeight
  sheet.text(doc.title, left + indent, sheet.y, {
    bold: true,
    scale: 1.7,
    color,
    width: width - indent,
    align,
  })
  sheet.text(number, left, sheet.y + size * 0.9, {
    color: theme.band ? color : INK,
    width,
    align: 'right',
    scale: 0.95,
  })
  sheet.y += size * 2.8
  for (let rule = 0; rule < (theme.rules ?? 0); rule++) {
    sheet.line(left, sheet.y + rule * 2, left + width, sheet.y + rule * 2, rule ? 0.5 : 1.4, theme.accent)
  }
  sheet.y += size * (theme.band ? 1.4 : 0.6)
}

/** Fields in lines of three (two on narrow paper); a wide one has a line of its own. */
function drawFields(sheet: Sheet, fields: PrintJobDoc['fields']) {
  if (!fields.length) return
  const { theme, size, pdf } = sheet
  const inset = theme.panel ? size * 0.8 : 0
  const width = sheet.width - 2 * inset
  // At size 10, 190 mm of width are 539 points or 54 font sizes, which gives three; 128 mm are 36,
  // which gives two.
  const perLine = width / size > 42 ? 3 : 2
  const cellWidth = width / perLine

  const lines: { fields: PrintJobDoc['fields']; height: number }[] = []
  let open: PrintJobDoc['fields'] = []
  // Closing an empty line does nothing, so two wide fields in a row leave no blank line between
  // them. The height is filled in once all lines are known.
  const close = () => {
    if (open.length) lines.push({ fields: open, height: 0 })
    open = []
  }
  for (const field of fields) {
    if (field.wide) close()
    open.push(field)
    if (field.wide || open.length === perLine) close()
  }
  close()

  const gap = size * 0.5
  for (const line of lines) {
    line.height = Math.max(
      ...line.fields.map((field) => {
        // The value gets what label and gap leave over, the same width as when it is drawn below;
        // the two have to change together.
        const label = sheet.widthOf(named(field.label))
        return sheet.heightOf(field.value ?? '', (field.wide ? width : cellWidth) - label - gap)
      }),
    )
  }
  const height = lines.reduce((sum, line) => sum + line.height + gap, 0)
  if (theme.panel) pdf.roundedRect(sheet.left, sheet.y, sheet.width, height + inset, 4).fill(theme.fill)
  sheet.y += inset * 0.7
  for (const line of lines) {
    if (sheet.need(line.height)) sheet.y += gap
    line.fields.forEach((field, index) => {
      const x = sheet.left + inset + index * cellWidth
      const label = named(field.label)
      const labelWidth = sheet.widthOf(label)
      sheet.text(label, x, sheet.y, { color: theme.panel ? theme.accent : MUTED })
      sheet.text(field.value ?? '', x + labelWidth, sheet.y, {
        width: (field.wide ? width : cellWidth) - labelWidth - gap,
      })
    })
    sheet.y += line.height + gap
  }
  sheet.y += theme.panel ? inset : gap * 0.6
}

interface Total {
  values: Record<string, string>
  label: string
}

/** What follows the table, `after` points high, never stands on a page without its last row. */
function drawTable(
  sheet: Sheet,
  columns: PrintJobColumn[],
  rows: PrintJobRow[],
  after: number,
  total?: Total,
) {
  const { theme, size, left, pdf } = sheet
  const hasOwnLabel = total && Object.values(total.values).includes(total.label)
  // The label goes to the first column without a total: for columns no, name and qty with a total
  // of 12 for qty, the row reads label, blank, 12. If every column has a total, the index is -1
  // and the label is left out.
  const labelled = hasOwnLabel ? -1 : columns.findIndex((column) => !(column.key in (total?.values ?? {})))
  const totals = total
    ? columns.map((column, index) => total.values[column.key] ?? (index === labelled ? total.label : ''))
    : []
  const { widths, scale } = fitColumns(sheet, columns, rows, totals, size * 0.4)
  const pad = size * 0.4 * scale
  const width = widths.reduce((sum, each) => sum + each, 0)

  /** Where a text stands in its cell: the blanks that it begins with indent all of its lines. */
  function place(text: string, index: number) {
    const [indent] = /^\u3000*/.exec(text)!
    const offset = indent ? sheet.widthOf(indent, false, scale) : 0
    return { text: text.slice(indent.length), x: pad + offset, width: widths[index]! - 2 * pad - offset }
  }

  function heightOf(cells: string[], bold = false) {
    const heights = cells.map((cell, index) => {
      const { text, width } = place(cell, index)
      return sheet.heightOf(text, width, bold, scale)
    })
    return Math.max(...heights) + 2 * pad
  }

  function drawRow(cells: string[], kind: 'head' | 'body' | 'total') {
    const bold = kind !== 'body'
    const height = heightOf(cells, bold)
    const y = sheet.y
    if (kind === 'head') pdf.rect(left, y, width, height).fill(theme.fill)
    let x = left
    cells.forEach((cell, index) => {
      const align = columns[index]!.right ? 'right' : 'left'
      const color = kind === 'head' ? theme.headText : INK
      const placed = place(cell, index)
      sheet.text(placed.text, x + placed.x, y + pad, { bold, color, scale, width: placed.width, align })
      if (theme.grid === 'cells') sheet.line(x, y, x, y + height)
      x += widths[index]!
    })
    if (theme.grid === 'cells') sheet.line(x, y, x, y + height)
    if (theme.grid === 'cells' || kind === 'head')
      sheet.line(left, y, left + width, y, kind === 'head' ? 0.8 : 0.5)
    sheet.line(left, y + height, left + width, y + height, kind === 'head' ? 0.8 : 0.5)
    sheet.y = y + height
  }

  const titles = columns.map((column) => column.title)
  const mostOfPage = (sheet.bottom - sheet.top) / 2

  /** Moves to the next page what doesn't fit on this one; a long list, as of serial numbers, goes on there. */
  function addRow(cells: string[], kind: 'body' | 'total', isOnNewPage = false): void {
    const height = heightOf(cells, kind === 'total')
    const room = sheet.bottom - sheet.y
    // With 700 points usable and 200 left, a row of 300 is below half a page and moves as a whole,
    // while one of 400 is cut and fills the 200 first. With six font sizes or less left, a high
    // row moves on before it is cut.
    const isCut = height > room && height > mostOfPage && room > size * 6
    // A row that has just come to a new page and can't be cut is drawn even if it is too high, or
    // this would open pages without end.
    if (height <= room || (isOnNewPage && !isCut)) return drawRow(cells, kind)
    const parts = cells.map((cell, index) => (isCut ? cut(cell, index) : ['', cell]))
    if (isCut) drawRow(pick(parts, 0), kind)
    sheet.newPage()
    drawRow(titles, 'head')
    addRow(pick(parts, 1), kind, true)
  }
  const pick = (parts: string[][], index: number) => parts.map((part) => part[index]!)

  /** What of a cell fits on the page, and what is left. */
  function cut(cell: string, index: number): [fits: string, rest: string] {
    const room = sheet.bottom - sheet.y - 2 * pad
    const words = cell.split(BREAKS)
    const { width } = place(cell, index)
    // Searches for the largest number of pieces that fits. At least one is taken, so that the rest
    // gets shorter; `tooMany` starts one past the end, so that a cell that fits whole leaves an
    // empty rest. Ten pieces start as 1 and 11 and try 6 first.
    let [fits, tooMany] = [1, words.length + 1]
    while (tooMany - fits > 1) {
      const count = (fits + tooMany) >> 1
      if (sheet.heightOf(words.slice(0, count).join(''), width, false, scale) <= room) fits = count
      else tooMany = count
    }
    return [words.slice(0, fits).join(''), words.slice(fits).join('')]
  }

  const cellsOf = (row: PrintJobRow) => columns.map((column) => row[column.key] ?? '')
  const heightToEnd = (lastRow: string[]) =>
    heightOf(lastRow) + (total ? heightOf(totals, true) : 0) + TABLE_GAP * size + after
  /** What is too high to be moved goes on where it stands. */
  const fits = (height: number) => sheet.y + height <= sheet.bottom || height > mostOfPage

  // The check in the loop skips the first row, so a table with one row has to keep head, row and
  // what follows together before it starts.
  const [only] = rows.length === 1 ? rows : []
  const start = only ? heightOf(titles, true) + heightToEnd(cellsOf(only)) : 0
  // If that doesn't fit, asking for `start` itself opens the page. Otherwise, as for longer
  // tables, five font sizes are enough to begin.
  sheet.need(fits(start) ? size * 5 : start)
  drawRow(titles, 'head')
  rows.forEach((row, index) => {
    const cells = cellsOf(row)
    // The last row takes the totals and what follows along to a new page, unless they fit here or
    // are too high together to be moved.
    if (index && index === rows.length - 1 && !fits(heightToEnd(cells))) {
      sheet.newPage()
      drawRow(titles, 'head')
    }
    addRow(cells, 'body')
  })
  if (total) addRow(totals, 'total')
  sheet.y += TABLE_GAP * size
}

/** Below a table, in heights of its letters. */
const TABLE_GAP = 0.8

/** Where a text may be broken: after blanks, which need their room too, and between Chinese characters. */
const BREAKS = /(?<=[\s\u2e80-\uffff])/

/** No text of a table gets smaller than this part of its size. */
const LEAST_SCALE = 0.7

/**
 * Every column gets what its longest word needs, then a share of the room for its longest text. Where the words
 * alone are too wide, the whole table is written smaller.
 */
function fitColumns(
  sheet: Sheet,
  columns: PrintJobColumn[],
  rows: PrintJobRow[],
  totals: string[],
  pad: number,
): { widths: number[]; scale: number } {
  const padding = 2 * pad + 1
  const widest = (texts: string[], bold = false) =>
    Math.max(0, ...texts.map((text) => sheet.widthOf(text, bold)))
  const needs = columns.map((column, index) => {
    // A fixed width is least and full at once, so it changes only when the table as a whole is
    // shrunk or stretched.
    if (column.width) return { least: column.width * MM, full: column.width * MM }
    // Only the first 200 rows are measured. A longer text further down doesn't widen its column
    // but wraps in it.
    const texts = rows.slice(0, 200).map((row) => row[column.key] ?? '')
    const heads = [column.title, totals[index] ?? '']
    const words = (all: string[]) => all.flatMap((text) => text.split(BREAKS))
    const full = Math.max(widest(texts), widest(heads, true))
    const readable = Math.min(full, sheet.size * 4)
    // A run of serial numbers has no blank in it, and would squeeze the figures beside it.
    const unbroken = Math.min(widest(words(texts)), column.right ? Infinity : sheet.size * 10)
    return {
      least: Math.max(unbroken, widest(words(heads), true), readable) + padding,
      full: full + padding,
    }
  })
  const sum = (pick: (need: (typeof needs)[number]) => number) =>
    needs.reduce((total, need) => total + pick(need), 0)
  const least = sum((need) => need.least)
  const full = sum((need) => need.full)
  // With 600 points needed and 540 there, each column gets 90 percent and the letters scale 0.9.
  // With 900 needed the factor would be 0.6, so 0.7 is used and the longest words may break.
  if (least >= sheet.width) {
    const widths = needs.map((need) => (need.least / least) * sheet.width)
    return { widths, scale: Math.max(LEAST_SCALE, sheet.width / least) }
  }
  // With 540 points there, 340 as the least and 740 in full, the share is 0.5: a column between 50
  // and 150 gets 100. The widths add up to the sheet's width.
  if (full > sheet.width) {
    const share = (sheet.width - least) / (full - least)
    return { widths: needs.map((need) => need.least + (need.full - need.least) * share), scale: 1 }
  }
  // What is left over goes to the texts, so that figures stand close together.
  const takes = needs.map((need, index) => (columns[index]!.width || columns[index]!.right ? 0 : need.full))
  // With 100 points over, text columns of 150 and 50 take 75 and 25. If there are only figures and
  // fixed widths, `taken` is 0 and all columns are stretched alike.
  const taken = takes.reduce((total, width) => total + width, 0)
  const widths = needs.map((need, index) =>
    taken ? need.full + (takes[index]! / taken) * (sheet.width - full) : (need.full / full) * sheet.width,
  )
  return { widths, scale: 1 }
}

const SIGNS_PER_LINE = 4

/**
 * Has to match what `drawSigns` moves down, 1.2 and 1.8 font sizes a line: five signs take two
 * lines, so 6 in all.
 */
const signsHeight = ({ size }: Sheet, signs: PrintJobDoc['signs']) =>
  Math.ceil(signs.length / SIGNS_PER_LINE) * size * 3

function drawSigns(sheet: Sheet, signs: PrintJobDoc['signs']) {
  if (!signs.length) return
  const { size, left, width } = sheet
  const perLine = Math.min(signs.length, SIGNS_PER_LINE)
  const cell = width / perLine
  for (let start = 0; start < signs.length; start += perLine) {
    sheet.need(size * 3)
    sheet.y += size * 1.2
    signs.slice(start, start + perLine).forEach((sign, index) => {
      const x = left + index * cell
      const label = named(sign.label)
      const labelWidth = sheet.widthOf(label)
      sheet.text(label, x, sheet.y, { color: MUTED })
      sheet.text(sign.value ?? '', x + labelWidth, sheet.y)
      sheet.line(x + labelWidth, sheet.y + size * 1.5, x + cell - size, sheet.y + size * 1.5, 0.5, MUTED)
    })
    sheet.y += size * 1.8
  }
}

/** A strip to cut off: names above values, several strips on a page. */
function drawSlip(sheet: Sheet, doc: PrintJobDoc) {
  const { theme, size, left, pdf } = sheet
  const cell = sheet.width / SLIP_COLUMNS
  const pad = size * 0.3
  const scale = 0.9
  const lines: PrintJobDoc['fields'][] = []
  for (let start = 0; start < doc.fields.length; start += SLIP_COLUMNS) {
    lines.push(doc.fields.slice(start, start + SLIP_COLUMNS))
  }
  const heights = lines.map((fields) =>
    (['label', 'value'] as const).map(
      (part) =>
        Math.max(
          ...fields.map((field) =>
            sheet.heightOf(field[part] ?? '', cell - 2 * pad, part === 'label', scale),
          ),
        ) +
        2 * pad,
    ),
  )
  const title = [doc.companyName, doc.title, doc.no].filter(Boolean).join('　')
  const height = size * 2 + heights.flat().reduce((sum, each) => sum + each, 0)
  sheet.need(height)

  sheet.text(title, left, sheet.y, { bold: true, color: theme.accent, width: sheet.width })
  sheet.y += size * 2
  lines.forEach((fields, line) => {
    ;(['label', 'value'] as const).forEach((part, row) => {
      const rowHeight = heights[line]![row]!
      if (part === 'label') pdf.rect(left, sheet.y, fields.length * cell, rowHeight).fill(theme.fill)
      fields.forEach((field, index) => {
        const x = left + index * cell
        const color = part === 'label' ? theme.headText : INK
        const options = {
          color,
          scale,
          bold: part === 'label',
          width: cell - 2 * pad,
          align: 'center',
        } as const
        sheet.text(field[part] ?? '', x + pad, sheet.y + pad, options)
        pdf.rect(x, sheet.y, cell, rowHeight).lineWidth(0.5).strokeColor(theme.line).stroke()
      })
      sheet.y += rowHeight
    })
  })
  sheet.y += size * 1.4
  // The dash stays set in PDFKit until `undash`; without that, lines drawn later on the page would
  // be dashed too.
  pdf.dash(3, { space: 3 })
  sheet.line(0, sheet.y, sheet.pageWidth, sheet.y, 0.4, '#999999')
  pdf.undash()
  sheet.y += size * 1.4
}

/** Each document names itself and counts its own pages at their foot. A page alone needs no number. */
function numberPages(sheet: Sheet, starts: { doc: PrintJobDoc; first: number }[], texts: PrintTexts) {
  const { pdf, pageHeight, left, width } = sheet
  const count = pdf.bufferedPageRange().count
  starts.forEach(({ doc, first }, index) => {
    // A document ends where the next begins, the last one with the job. Starts of 0, 3 and 4 among
    // 6 pages give 3, 1 and 2 pages, and the second document gets no number.
    const pages = (starts[index + 1]?.first ?? count) - first
    if (pages === 1) return
    const name = [doc.title, doc.no].filter(Boolean).join(' ')
    for (let page = 0; page < pages; page++) {
      pdf.switchToPage(first + page)
      pdf.font('regular').fontSize(8).fillColor(MUTED)
      const place = { width, align: 'center', height: 10, ellipsis: true } as const
      pdf.text(`${name}　${texts.page(page + 1, pages)}`, left, pageHeight - FOOTER + 1, place)
    }
  })
}
