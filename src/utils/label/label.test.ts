/*
 * Builds label pages through `resolveLabelLayout` and `buildLabelHtml`, parses them back into a
 * DOM and checks texts and classes there. `build` returns both the raw HTML and its sections,
 * since escaping has to be checked before and after parsing. Some expected texts are Chinese
 * translations, so the tests need that language to be active.
 */
import { expect, it } from 'vitest'
import { buildLabelHtml } from './document'
import { resolveLabelLayout, type LabelSettings } from './layout'
import { LABEL_TYPES, type LabelRecord, type LabelTypeKey } from './types'

async function build(key: LabelTypeKey, records: LabelRecord[], settings?: LabelSettings) {
  const html = await buildLabelHtml(key, records, resolveLabelLayout(key, settings))
  const page = new DOMParser().parseFromString(html, 'text/html')
  return { html, labels: [...page.querySelectorAll('section')] }
}
const linesOf = (label: Element) => [...label.querySelectorAll('.lines p')].map((line) => line.textContent)

it('shows the fields in the saved order, with their prefixes and without what is hidden or empty', async () => {
  const fields = [{ key: 'zone', alias: '区' }, { key: 'gone' }, { key: 'code', hidden: true }]
  const record = { code: 'A-01-02', name: '整机区', zone: 'A', warehouse: '' }
  const { labels } = await build('label.location', [record, { ...record, zone: null }], { fields })
  // `gone` is no field of this type and drops out; `name` isn't in the saved list and follows it.
  // The null zone and the empty warehouse give no line.
  expect(labels.map(linesOf)).toEqual([['区A', '整机区'], ['整机区']])
})

it('prints user texts as they are written', async () => {
  const name = `<img src=x onerror="alert(1)"> & 'Co'`
  const fields = [{ key: 'name', alias: '</style><script>' }]
  const { html, labels } = await build('label.material', [{ name, code: '</svg><b>' }], { fields })
  // The word boundary keeps `<b` from matching the page's own `<body>`.
  expect(html).not.toMatch(/<(img|script|b)\b/)
  expect(linesOf(labels[0]!)).toEqual([`</style><script>${name}`, '</svg><b>'])
  expect(labels[0]!.querySelector('text')!.textContent).toBe('</svg><b>')
})

it('codes the barcode before the code, and says when it can’t', async () => {
  const records = [
    { code: 'IPC', barcode: '697' },
    { code: 'IPC', barcode: '' },
    { code: '工控机' },
    { name: 'IPC' },
  ]
  const { labels } = await build('label.material', records)
  expect(labels.map((label) => label.querySelector('.code')?.textContent)).toEqual([
    '697',
    'IPC',
    '无法生成条码：工控机',
    undefined,
  ])
})

it('draws a code whose bars would be too thin for a scanner as a QR code', async () => {
  const codes = [24, 26].map((length) => ({ code: 'M'.repeat(length) }))
  const kinds = async (width: number) =>
    (await build('label.material', codes, { width })).labels.map(({ className }) => className)
  // Code 128 takes 35 + 11 × length units here, so 299 and 321. On 56 mm these come to 0.187 and
  // 0.174 mm, either side of the limit of 0.18; on the 66 mm within a 70 mm label, 321 units get
  // 0.206 mm.
  expect(await kinds(60)).toEqual(['bars', 'qr'])
  expect(await kinds(70)).toEqual(['bars', 'bars'])
})

it('repeats the code as text unless that is turned off', async () => {
  const textsOf = async (settings?: LabelSettings) => {
    const built = [
      await build('label.box', [{ boxNo: 'B-1' }], settings),
      await build('label.location', [{ code: 'A-1' }], settings),
    ]
    return built.map(({ labels }) => labels[0]!.querySelector('.code')!.textContent.trim())
  }
  expect(await textsOf()).toEqual(['B-1', 'A-1'])
  expect(await textsOf({ showText: false })).toEqual(['', ''])
})

it('has a name for every type and field, and a complete sample', () => {
  for (const { name, fields, sample } of LABEL_TYPES) {
    expect([name, ...fields.map(({ label }) => label)].join()).not.toContain('wms.label')
    // `barcode` is in no field list, so this doesn't ask for it.
    expect(fields.filter(({ key }) => !sample[key])).toEqual([])
  }
})
