/*
 * Lays out a contract as an A4 PDF from a paper whose values are already text. `renderContract`
 * goes through the template line by line, fills in the variables, hands a line that holds only the
 * items variable to `drawItems`, and closes with `drawSignatures`. The drawing functions share the
 * document's cursor, font and colour, so each has to set what it needs and leave the cursor where
 * the next can go on.
 */
import { buffer } from 'node:stream/consumers'
import type { ContractTemplateFields } from '../../../../src/api/scm/contractTemplate.ts'
import { BOLD_FONT, REGULAR_FONT } from '../../../fonts.ts'
import { themeOf } from '../../../print/themes.ts'

/**
 * Also used to check templates. Being global, it would carry `lastIndex` from one `test` or `exec`
 * to the next; `replace` and `matchAll` do not have that trouble.
 */
export const PLACEHOLDER = /\{\{\s*([A-Za-z][A-Za-z0-9]*)\s*\}\}/g

export interface Signature {
  name: string
  time: string
  /** A PNG data URL; the seeds have none. */
  picture: string | null
}

/** All that a contract's PDF file is made of: the same paper gives the same file. */
export interface Paper {
  template: ContractTemplateFields
  values: Record<string, string>
  /** The first row is the head. */
  items: string[][]
  company?: Signature
  party?: Signature
}

type Pdf = PDFKit.PDFDocument

/**
 * PDF lengths are in points, 72 to an inch of 25.4 mm, so a margin of 20 mm is about 56.7 points.
 */
const MM = 72 / 25.4
const INK = '#1f1f1f'
/**
 * One share for each column of the items table; together they make 1, the full width between the
 * margins.
 */
const COLUMN_SHARES = [0.07, 0.39, 0.14, 0.15, 0.09, 0.16]
const ITEMS_LINE = /^\s*\{\{\s*items\s*\}\}\s*$/

export async function renderContract(paper: Paper): Promise<Buffer> {
  const { template, values, company } = paper
  const theme = themeOf(template.theme)
  const size = template.fontSize ?? 11
  // In one pass, so that braces in a contract's own texts stay as they are.
  const fill = (text: string) =>
    text.replace(PLACEHOLDER, (_, key: string) => (Object.hasOwn(values, key) ? values[key]! : ''))

  // Loaded on first use, since it would slow the server's start.
  const { default: PdfFile } = await import('pdfkit')
  // A signed paper takes its creation date from the company's signing time, so that drawing it
  // again gives the same bytes. The fixed +08:00 keeps the host's time zone out of it.
  const pdf = new PdfFile({
    size: 'A4',
    margin: (template.margin ?? 20) * MM,
    info: {
      Title: values.contractName,
      CreationDate: company ? new Date(`${company.time.replace(' ', 'T')}+08:00`) : new Date(),
    },
  })
  pdf.registerFont('regular', REGULAR_FONT).registerFont('bold', BOLD_FONT)
  pdf.font('bold', size + 8).fillColor(theme.accent)
  pdf.text(fill(template.title), { align: 'center' }).moveDown(0.6)

  for (const line of [...template.content.split('\n'), '', ...template.footer.split('\n')]) {
    // Set again for every line, because the items table leaves its own font and colour behind.
    pdf.font('regular', size).fillColor(INK)
    if (ITEMS_LINE.test(line)) drawItems(pdf, paper, size - 1)
    else pdf.text(fill(line) || ' ', { lineGap: 2 })
  }
  drawSignatures(pdf, paper)
  pdf.end()
  return buffer(pdf)
}

const innerWidth = ({ page }: Pdf) => page.width - page.margins.left - page.margins.right

function makeRoom(pdf: Pdf, height: number): void {
  if (pdf.y + height > pdf.page.height - pdf.page.margins.bottom) pdf.addPage()
}

function drawItems(pdf: Pdf, { items, template }: Paper, size: number): void {
  const theme = themeOf(template.theme)
  const { left } = pdf.page.margins
  const widths = COLUMN_SHARES.map((share) => share * innerWidth(pdf))
  pdf.y += 6
  items.forEach((cells, row) => {
    // `heightOfString` measures with the current font, so the font comes first. The 8 points are 4
    // of padding on either side: a tallest text of 24 makes a row of 32.
    pdf.font(row ? 'regular' : 'bold', size)
    const height =
      8 + Math.max(...cells.map((text, i) => pdf.heightOfString(text, { width: widths[i]! - 8 })))
    makeRoom(pdf, height)
    const top = pdf.y
    let x = left
    cells.forEach((text, column) => {
      const width = widths[column]!
      pdf.rect(x, top, width, height).lineWidth(0.5)
      pdf.fillAndStroke(row ? '#ffffff' : theme.fill, theme.line).fillColor(row ? INK : theme.headText)
      pdf.text(text, x + 4, top + 4, { width: width - 8, align: column > 1 ? 'right' : 'left' })
      x += width
    })
    // Writing a cell moves the cursor, so the next row starts from the saved top plus the height,
    // not from where the last text ended.
    pdf.y = top + height
  })
  // Text placed at a given x leaves the cursor in the last column; without this the lines after
  // the table would start there.
  pdf.x = left
  pdf.y += 8
}

function drawSignatures(pdf: Pdf, { values, company, party }: Paper): void {
  makeRoom(pdf, 170)
  const top = pdf.y + 20
  const half = innerWidth(pdf) / 2
  const sides = [
    [`我方：${values.companyName}`, company] as const,
    [`对方：${values.partnerName}`, party] as const,
  ]
  sides.forEach(([heading, signature], side) => {
    const x = pdf.page.margins.left + side * half
    const width = half - 16
    pdf.font('bold', 10).text(heading, x, top, { width, height: 30, ellipsis: true })
    if (signature?.picture) pdf.image(signature.picture, x, top + 32, { fit: [width, 64] })
    pdf
      .font('regular')
      .text(`签署人：${signature?.name ?? ''}`, x, top + 100, { width, height: 16, ellipsis: true })
    pdf.text(`签署时间：${signature?.time ?? ''}`, x, top + 118, { width })
  })
}
