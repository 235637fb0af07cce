/*
 * Turns label records into one HTML page with a `section` for each, sized by a shared style block.
 * What a code says comes from the label type's `content`, not from the layout's fields, so hiding
 * a field leaves it unchanged. `labelHtml` draws Code 128 unless the layout asks for QR, and
 * changes to QR when the bars would come out too thin. Texts from records, aliases and
 * translations pass through `escapeHtml` where they enter the markup; the libraries' SVG goes in
 * as it is.
 */
import { translate } from '../i18n'
import type { LabelLayout } from './layout'
import { LABEL_TYPE_MAP, type LabelRecord, type LabelTypeKey } from './types'

/** Millimetres between a label's edge and what is on it. */
const PADDING = 2

/** Millimetres; label printers draw dots of 0.125 mm, and common scanners miss bars of a single one. */
const THINNEST_BAR = 0.18

/** A complete page for the printer, with one sheet per record. */
export async function buildLabelHtml(
  key: LabelTypeKey,
  records: readonly LabelRecord[],
  layout: LabelLayout,
): Promise<string> {
  const labels = await Promise.all(records.map((record) => labelHtml(key, record, layout)))
  return `<!doctype html>
<html>
<head>
<meta charset="utf-8">
<title>${escapeHtml(translate('wms.label.title'))}</title>
<style>${styles(layout)}</style>
</head>
<body>${labels.join('')}</body>
</html>`
}

async function labelHtml(key: LabelTypeKey, record: LabelRecord, layout: LabelLayout): Promise<string> {
  const lines = layout.fields
    .filter((field) => !field.hidden && toText(record[field.key]))
    .map(({ key, alias }) => {
      const prefix = alias && `<span class="alias">${escapeHtml(alias)}</span>`
      return `<p>${prefix}${escapeHtml(record[key])}</p>`
    })
  const content = toText(LABEL_TYPE_MAP[key].content(record))
  const bars = content && layout.codeType !== 'QR' && (await code128(content, layout))
  // Only `undefined` means too thin. Empty content gives an empty string, which keeps the `bars`
  // layout and leaves out the code block.
  const isQr = layout.codeType === 'QR' || bars === undefined
  const code = isQr ? content && (await qrCode(content, layout)) : bars
  const blocks = [`<div class="lines">${lines.join('')}</div>`, code && `<div class="code">${code}</div>`]
  return `<section class="${isQr ? 'qr' : 'bars'}">${(isQr ? blocks.reverse() : blocks).join('')}</section>`
}

async function qrCode(content: string, { showText }: LabelLayout): Promise<string> {
  const { toString } = await import('qrcode')
  const symbol = await toString(content, { type: 'svg', errorCorrectionLevel: 'M', margin: 0 })
  return symbol + (showText ? `<p>${escapeHtml(content)}</p>` : '')
}

/** The drawing's unit is the width of the thinnest bar; its box stretches it. Nothing when no scanner could read that. */
async function code128(content: string, { showText, width }: LabelLayout): Promise<string | undefined> {
  const { default: encode } = await import('jsbarcode')
  const symbol: { encodings?: { data: string }[] } = {}
  // Given a plain object, JsBarcode stores the encoding in it instead of drawing. The `valid`
  // callback keeps content that can't be encoded from throwing; `encodings` then stays unset.
  encode(symbol, content, { format: 'CODE128', valid: () => undefined })
  const [{ data: units } = { data: '' }] = symbol.encodings ?? []
  // A message, not `undefined`, so `labelHtml` shows it in place of the bars and doesn't turn to
  // QR.
  if (!units)
    return `<p class="error">${escapeHtml(translate('wms.label.codeError', { value: content }))}</p>`

  // Scanners need ten units of white at both ends, or fail on dark boxes. The label's padding is part of them.
  const white = Math.max(0, (10 * (width - 2 * PADDING) - PADDING * units.length) / width)
  // With `IPC` on a 60 mm label, 68 units get about 7.07 of white at each end: 56 / 82.13 gives
  // 0.68 mm per unit, and 4.8 mm of white plus 2 mm of padding make the ten units.
  if ((width - 2 * PADDING) / (units.length + 2 * white) < THINNEST_BAR) return undefined

  // A run of ones becomes one rectangle 25 high: `11011` gives `M0 0h2v25h-2z` and `M3
  // 0h2v25h-2z`.
  const bars = [...units.matchAll(/1+/g)].map(
    ({ index, 0: { length } }) => `M${index} 0h${length}v25h-${length}z`,
  )
  const text = `<text x="${units.length / 2}" y="33" font-size="7.5" text-anchor="middle">${escapeHtml(content)}</text>`
  const box = [-white, 0, units.length + 2 * white, showText ? 35 : 25]
  return `<svg viewBox="${box.join(' ')}" preserveAspectRatio="none"><path d="${bars.join('')}"/>${showText ? text : ''}</svg>`
}

function styles({ width, height, fontSize }: LabelLayout): string {
  // On a label of 60 × 40 mm this is min(36, 27) = 27 mm; the lines get the rest of the width.
  const side = Math.min(height - 2 * PADDING, width * 0.45)
  return `
@page { size: ${width}mm ${height}mm; margin: 0 }
* { box-sizing: border-box; margin: 0 }
body { color: #000; font-family: system-ui, "PingFang SC", "Microsoft YaHei", sans-serif }
section { display: flex; width: ${width}mm; height: ${height}mm; padding: ${PADDING}mm; overflow: hidden; break-after: page; font-size: ${fontSize}pt; line-height: 1.25 }
section:last-child { break-after: auto }
.lines p { overflow: hidden; text-overflow: ellipsis; white-space: nowrap }
.lines p:first-child { font-size: ${fontSize + 2}pt; font-weight: 600 }
.alias { margin-right: 1mm; color: #444 }
.bars { flex-direction: column }
.bars .code { flex: 1; min-height: 0; padding-top: 1mm }
.bars svg { display: block; width: 100%; height: 100% }
.qr { gap: 2mm; align-items: center }
.qr .lines { flex: 1; min-width: 0 }
.qr .code { flex: none; width: ${side}mm; text-align: center }
.qr svg { display: block; width: ${side}mm; height: ${side}mm }
.qr .code p { font-size: 7pt; overflow-wrap: anywhere }
.error { color: #c00; font-size: 8pt }
@media screen {
  body { padding: 8px; background: #f0f0f0 }
  section + section { margin-top: 8px }
  section { background: #fff; outline: 1px solid #ccc }
}`
}

/**
 * Zero and `false` become text and so count as filled; null and undefined turn empty.
 */
const toText = (value: unknown) => (value == null ? '' : String(value))

const ENTITIES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' }
/**
 * Single quotes stay as they are, so an attribute value built from such text needs double quotes
 * around it.
 */
const escapeHtml = (value: unknown) => toText(value).replace(/[&<>"]/g, (character) => ENTITIES[character]!)
