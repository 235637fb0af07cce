/*
 * Turns a role's Markdown manual into an A4 PDF held in memory. The joined chapters become a list
 * of tokens: the first gives the title, and the others are drawn in order, each by the function
 * for its type. The drawing functions share only the document, whose `y` says where the next piece
 * starts, so each has to leave it below what it drew. Page numbers come last, when the number of
 * pages is known.
 */
import { readFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { marked, type Token, type Tokens } from 'marked'
import PDFDocument from 'pdfkit'
import { BOLD_FONT, REGULAR_FONT } from '../demo-server/fonts.ts'

const root = resolve(import.meta.dirname, '..')
export const MANUALS = join(root, 'manuals')

const MARGIN = 64
const BLUE = '#2563eb'
const INK = '#1e293b'
const SOFT = '#64748b'

type Paper = PDFKit.PDFDocument

const innerWidth = (paper: Paper) => paper.page.width - 2 * MARGIN

/** Starts a new page when less than the given height is left. */
function keepTogether(paper: Paper, height: number): void {
  if (paper.y + height > paper.page.height - MARGIN) paper.addPage()
}

function drawTitle(paper: Paper, text: string): void {
  paper.rect(0, 0, paper.page.width, 132).fill(BLUE)
  paper.image(join(root, 'public/tavora-logo.png'), MARGIN, 38, { width: 30 })
  paper
    .font('bold')
    .fontSize(13)
    .fillColor('#fff')
    .text('Tavora', MARGIN + 40, 44)
  paper.fontSize(24).text(text, MARGIN, 78)
  // The banner is 132 high, so the text begins 28 below it.
  paper.y = 160
}

function drawHeading(paper: Paper, text: string, depth: number): void {
  const size = depth === 1 ? 19 : 14
  // A chapter's heading wants half a page free and otherwise opens a new one. A smaller heading
  // asks for 14 + 70 = 84, which leaves room for some text below it.
  keepTogether(paper, depth === 1 ? paper.page.height / 2 : size + 70)
  // On a fresh page `y` equals the margin, and the gap above the heading is left out.
  if (paper.y > MARGIN) paper.y += depth === 1 ? 36 : 16
  paper
    .font('bold')
    .fontSize(size)
    .fillColor(depth === 1 ? BLUE : INK)
  paper.text(text, MARGIN)
  paper.y += 5
}

function drawItem(paper: Paper, mark: string, text: string): void {
  const options = { width: innerWidth(paper) - 22, lineGap: 5 }
  paper.font('regular').fontSize(11)
  keepTogether(paper, paper.heightOfString(text, options))
  // Writing the mark moves `y` down, so the top is kept for the text to start at the same height.
  const top = paper.y
  paper.fillColor(BLUE).text(mark, MARGIN, top, { width: 20 })
  paper.fillColor(INK).text(text, MARGIN + 22, top, options)
  paper.y += 3
}

function drawNote(paper: Paper, text: string): void {
  const options = { width: innerWidth(paper) - 28, lineGap: 4 }
  paper.font('regular').fontSize(10.5)
  // The box has to be filled before the text, or it would cover it. So the height is measured
  // first, with the font, size and options that the text will have.
  const height = paper.heightOfString(text, options) + 16
  keepTogether(paper, height + 6)
  const top = paper.y + 4
  paper.rect(MARGIN, top, innerWidth(paper), height).fill('#eff5ff')
  paper.rect(MARGIN, top, 3, height).fill(BLUE)
  paper.fillColor('#334155').text(text, MARGIN + 16, top + 9, options)
  paper.y = top + height + 6
}

/**
 * A token of a type without a case here, such as a table or a code block, leaves no trace in the
 * PDF.
 */
function drawToken(paper: Paper, token: Token): void {
  switch (token.type) {
    case 'heading':
      return drawHeading(paper, token.text, (token as Tokens.Heading).depth)
    case 'list': {
      const { items, ordered } = token as Tokens.List
      return items.forEach((item, index) => drawItem(paper, ordered ? `${index + 1}.` : '•', item.text))
    }
    case 'blockquote':
      return drawNote(paper, (token as Tokens.Blockquote).text.trim())
    case 'paragraph':
      paper.font('regular').fontSize(11).fillColor(INK)
      paper.text(token.text, MARGIN, paper.y, { width: innerWidth(paper), lineGap: 5 })
  }
}

function numberPages(paper: Paper, title: string): void {
  // Going back to earlier pages works only because `bufferPages` holds them until the end.
  const { start, count } = paper.bufferedPageRange()
  for (let page = start; page < start + count; page += 1) {
    paper.switchToPage(page)
    // Below the margin the library would start a new page for the line.
    paper.page.margins.bottom = 0
    const y = paper.page.height - 40
    paper.font('regular').fontSize(9).fillColor(SOFT)
    paper.text(title, MARGIN, y, { lineBreak: false })
    paper.text(`${page + 1} / ${count}`, MARGIN, y, { width: innerWidth(paper), align: 'right' })
  }
}

/**
 * These roles get their own chapters and those for everybody, without the staff's.
 */
const PARTNERS = ['supplier', 'dealer']

/** One role's manual: its own chapters, then those that everybody needs, and those for the company's own people. */
export const manualText = (role: string): string =>
  [role, 'chapters/everybody', ...(PARTNERS.includes(role) ? [] : ['chapters/staff'])]
    .map((name) => readFileSync(join(MANUALS, `${name}.md`), 'utf8'))
    .join('\n')

export function manualPdf(role: string): Promise<Buffer> {
  // A manual has to begin with its heading, as the first token is taken for the title and not
  // drawn as a chapter.
  const [title, ...chapters] = marked.lexer(manualText(role))
  const name = (title as Tokens.Heading).text
  const paper = new PDFDocument({
    size: 'A4',
    margin: MARGIN,
    bufferPages: true,
    // The time of the build would give the same manual another name in each release.
    info: { Title: name, Author: 'Tavora', CreationDate: new Date(0) },
  })
  const parts: Buffer[] = []
  paper.on('data', (part: Buffer) => parts.push(part))
  const done = new Promise<Buffer>((settle, fail) => {
    paper.on('end', () => settle(Buffer.concat(parts)))
    paper.on('error', fail)
  })
  paper.registerFont('regular', REGULAR_FONT)
  paper.registerFont('bold', BOLD_FONT)
  drawTitle(paper, name)
  for (const token of chapters) drawToken(paper, token)
  numberPages(paper, name)
  paper.end()
  return done
}
