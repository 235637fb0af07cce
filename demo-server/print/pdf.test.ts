/*
 * Renders small print jobs with `renderPdf` and reads the text back through pdf.js, so the tests
 * judge what stands on which page and not how it looks. `order` makes a document of a chosen
 * length, `print` returns one string per page, and each test overrides the parts it is about.
 */
import { getDocument } from 'pdfjs-dist/legacy/build/pdf.mjs'
import { expect, it } from 'vitest'
import type { PrintJob, PrintJobDoc } from '../../src/api/system/print.ts'
import { renderPdf } from './pdf.ts'

const texts = { total: '合计', remark: '备注：', page: (page: number, pages: number) => `${page}/${pages}` }

/**
 * The markup in the field value has to come out as plain text. The total follows the row count, so
 * two rows give the 10 that the first test looks for.
 */
const order = (rows: number): PrintJobDoc => ({
  title: '采购订单',
  no: 'PO001',
  companyName: '远帆',
  note: '送货前通知仓库',
  slip: false,
  fields: [{ key: '供应商', label: '供应商', value: '恒芯<b>电子', wide: false }],
  columns: [
    { key: '物料名称', title: '物料名称', right: false },
    { key: '数量', title: '数量', right: true },
  ],
  rows: Array.from({ length: rows }, (_, index) => ({ 物料名称: `物料${index + 1}号`, 数量: '5' })),
  totals: { 数量: String(rows * 5) },
  signs: [{ key: '制单', label: '制单', value: '许巍' }],
  sections: [],
})

async function print(docs: PrintJobDoc[], layout: Partial<PrintJob['layout']> = {}): Promise<string[]> {
  // A4 upright in millimetres, unless the test overrides it.
  const full = { width: 210, height: 297, margin: 10, fontSize: 10, theme: 'standard', ...layout }
  const data = new Uint8Array(await renderPdf({ title: '打印', layout: full, docs }, texts))
  const pdf = await getDocument({ data, verbosity: 0 }).promise
  const pages = Array.from({ length: pdf.numPages }, async (_, index) => {
    const { items } = await (await pdf.getPage(index + 1)).getTextContent()
    // Joined without separators, so a text that the PDF stores in several pieces is still found.
    // Items without a string count as empty.
    return items.map((item) => ('str' in item ? item.str : '')).join('')
  })
  return Promise.all(pages)
}

it('prints every part of a document', async () => {
  const [page] = await print([order(2)])
  for (const part of [
    '远帆',
    '采购订单',
    'PO001',
    '恒芯<b>电子',
    '物料2号',
    '合计',
    '10',
    '备注：送货前',
    '制单：许巍',
  ]) {
    expect(page).toContain(part)
  }
})

it('repeats the head on further pages and counts the pages of each document', async () => {
  const pages = await print([order(60), order(1)], { width: 297, height: 210, theme: 'graphite' })
  // The second document fills just the last page, so all the others belong to the first.
  const long = pages.slice(0, -1)
  expect(long.length).toBeGreaterThan(1)
  long.forEach((page, index) => {
    expect(page).toContain('物料名称')
    // The total is that of the document, not of the whole file.
    expect(page).toContain(`采购订单 PO001 ${index + 1}/${long.length}`)
  })
  // No row is lost or repeated at a page break. The repeated heading 物料名称 has no digits and does
  // not match.
  expect(long.join('').match(/物料\d+号/g)).toHaveLength(60)
  expect(pages.at(-1)).toContain('物料1号')
})

it.each([{}, { totals: {} }, { note: '' }])('never asks for signatures below nothing: %o', async (parts) => {
  // The row counts must straddle the page break: some fit on one page, others need two. Otherwise
  // the check on the last page would prove nothing.
  const pageCounts = new Set<number>()
  for (let rows = 3; rows <= 7; rows++) {
    const pages = await print([{ ...order(rows), ...parts }], { height: 120 })
    // The last row has to stand on the same page as the signature, and before it.
    expect(pages.at(-1)).toMatch(new RegExp(`物料${rows}号.*制单`))
    pageCounts.add(pages.length)
  }
  expect(pageCounts).toEqual(new Set([1, 2]))
})

it('goes on with a long list of serial numbers on the next page, and breaks none of them', async () => {
  // All have the same length, so none is contained in another and the counting below stays exact.
  const serials = Array.from({ length: 150 }, (_, index) => `SN${2_600_000 + index}`)
  const columns = ['物料编码', '规格型号', '批次', '库位', '单价', '金额', '序列号'].map((title) => ({
    key: title,
    title,
    right: false,
  }))
  const row = { 物料编码: 'MAN-SEN-H04', 单价: '1,234,567.89', 金额: '13,778.01', 序列号: serials.join(', ') }
  const pages = await print([{ ...order(1), columns, rows: [row, row], totals: {} }], {
    width: 148,
    height: 210,
  })
  expect(pages[0]).toContain(serials[0])
  const printed = pages.join('')
  // Both rows are the same, so each text must occur twice, which splits the output into three
  // parts.
  for (const text of [...serials, 'MAN-SEN-H04', '1,234,567.89']) expect(printed.split(text)).toHaveLength(3)
})

it('labels the totals once when the document has labelled them itself', async () => {
  // The total of the first column already holds the label, so the one from `texts` must not be
  // added.
  const [page] = await print([{ ...order(1), totals: { 物料名称: '合计' } }])
  expect(page!.match(/合计/g)).toHaveLength(1)
})

it('puts several slips on a page', async () => {
  const slip = { ...order(0), slip: true, columns: [], totals: {} }
  expect(await print([slip, slip, slip])).toHaveLength(1)
})
