/*
 * Turns the first document of a print job into the XML of a report design. Page measures become
 * whole points, and fields, signatures and columns become positioned elements that a template
 * sorts into title, column header, detail and summary. Labels and headings are written into the
 * design, while values stay expressions that look them up by the job's own keys when the report is
 * filled.
 */
import type { PrintJob } from '../../src/api/system/print.ts'
import { themeOf } from './themes.ts'

/**
 * Points per millimetre: a page 210 mm wide becomes 595 points, and a margin of 10 mm becomes 28.
 */
const POINTS = 72 / 25.4

const escape = (text: string) =>
  text.replace(/[&<>"]/g, (sign) => ({ '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' })[sign]!)
/**
 * JSON quoting also yields a valid Java string literal for quotes, backslashes and line breaks.
 */
const javaText = (text: string) => JSON.stringify(text)

/** The job's first document as a report design, to be changed in a report designer and uploaded again. */
export function buildJrxml({ type = 'document', layout, docs }: PrintJob): string {
  // Undefined when the job has no documents; the fallbacks below then give a design without
  // fields, columns or signatures.
  const doc = docs[0]
  const theme = themeOf(layout.theme)
  const [pageWidth, pageHeight, margin] = [layout.width, layout.height, layout.margin].map((mm) =>
    Math.round(mm * POINTS),
  )
  const width = pageWidth! - 2 * margin!
  const line = Math.round(layout.fontSize * 1.8)
  const columns = doc?.columns ?? []
  // Equal shares, rounded down so that the columns never exceed the width: four columns in 539
  // points get 134 each. Widths set on the columns are not used.
  const cell = columns.length ? Math.floor(width / columns.length) : width

  // Positions count from the top left of the enclosing band. `style` is ready attribute text and
  // must start with a space.
  const element = (kind: string, x: number, y: number, w: number, inner: string, style = '') =>
    `      <element kind="${kind}" x="${x}" y="${y}" width="${w}" height="${line}" fontSize="${layout.fontSize}"${style}>${inner}</element>`
  const value = (expression: string) => `<expression><![CDATA[${expression}]]></expression>`
  const fixed = (text: string) => `<text><![CDATA[${text}]]></text>`

  const fields = (doc?.fields ?? []).map((field, index) => {
    // Three to a line, below the company name, title and number. With a width of 539 and a line of
    // 18, index 4 lands at x 179, y 72.
    const [x, y] = [(index % 3) * Math.floor(width / 3), line * (3 + Math.floor(index / 3))]
    const text = `${javaText(`${field.label}: `)} + $P{FIELDS}.get(${javaText(field.key)})`
    return element('textField', x, y, Math.floor(width / 3), value(text), ' blankWhenNull="true"')
  })
  // Signatures share the second line of the summary, under the note.
  const signs = (doc?.signs ?? []).map((sign, index, all) => {
    const w = Math.floor(width / all.length)
    return element(
      'textField',
      index * w,
      line,
      w,
      value(`${javaText(`${sign.label}: `)} + $P{SIGNS}.get(${javaText(sign.key)})`),
    )
  })
  const heads = columns.map((column, index) =>
    element(
      'staticText',
      index * cell,
      0,
      cell,
      fixed(column.title),
      ` mode="Opaque" backcolor="${theme.fill}" bold="true"`,
    ),
  )
  // Each `$F{}` name needs the matching field declaration that the template writes from the same
  // columns.
  const cells = columns.map((column, index) => {
    const align = column.right ? ' hTextAlign="Right"' : ''
    return element(
      'textField',
      index * cell,
      0,
      cell,
      value(`$F{${column.key}}`),
      ` blankWhenNull="true" textAdjust="StretchHeight"${align}`,
    )
  })
  // Three fixed lines plus the rows of fields: four fields at a line of 18 need 90.
  const titleHeight = line * (3 + Math.ceil(fields.length / 3))

  return `<?xml version="1.0" encoding="UTF-8"?>
<jasperReport name="${escape(type)}" language="java" pageWidth="${pageWidth}" pageHeight="${pageHeight}" columnWidth="${width}" leftMargin="${margin}" rightMargin="${margin}" topMargin="${margin}" bottomMargin="${margin}">
${['TITLE', 'NO', 'COMPANY_NAME', 'NOTE'].map((name) => `  <parameter name="${name}" class="java.lang.String"/>`).join('\n')}
${['FIELDS', 'SIGNS', 'TOTALS'].map((name) => `  <parameter name="${name}" class="java.util.Map"/>`).join('\n')}
  <parameter name="SECTIONS" class="java.util.List"/>
${columns.map((column) => `  <field name="${escape(column.key)}" class="java.lang.String"/>`).join('\n')}
  <title height="${titleHeight}">
${[
  element('textField', 0, 0, width, value('$P{COMPANY_NAME}'), ' blankWhenNull="true" hTextAlign="Center"'),
  element(
    'textField',
    0,
    line,
    width,
    value('$P{TITLE}'),
    ` bold="true" forecolor="${theme.accent}" hTextAlign="Center"`,
  ),
  element('textField', 0, line * 2, width, value('$P{NO}'), ' blankWhenNull="true" hTextAlign="Right"'),
  ...fields,
].join('\n')}
  </title>
  <columnHeader height="${columns.length ? line : 0}">
${heads.join('\n')}
  </columnHeader>
  <detail>
    <band height="${columns.length ? line : 0}">
${cells.join('\n')}
    </band>
  </detail>
  <summary height="${line * 2}">
${[element('textField', 0, 0, width, value('$P{NOTE}'), ' blankWhenNull="true"'), ...signs].join('\n')}
  </summary>
</jasperReport>
`
}
