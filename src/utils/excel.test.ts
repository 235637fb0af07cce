/*
 * Checks import and export on real workbooks held in memory. For reading, a helper writes a small
 * workbook and swaps its second row for hand-made cell XML, so that cells appear which the writing
 * library wouldn't produce by itself. For writing, the browser's download is intercepted, and the
 * caught file is read back through the same jobs that imports use. Failures are checked by the
 * translated message that the user gets.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import readExcelFile from 'read-excel-file/universal'
import writeExcelFile from 'write-excel-file/universal'
import {
  downloadExcelTemplate,
  exportExcel,
  readExcelHeaders,
  readExcelRows,
  readUnusedHeaders,
  type ExcelColumn,
} from './excel'
import { workbookJobs } from './workbook'

// Keeps the real jobs but records their calls, so that the tests below can look at the widths and
// text columns handed to the writer.
vi.mock('./workbook', { spy: true })

const columns: ExcelColumn[] = [
  { key: 'code', title: '编码', required: true },
  { key: 'qty', title: '数量', required: true, width: 14, type: 'number' },
  { key: 'due', title: '交期', type: 'date' },
]

/** A workbook as spreadsheet programs write it; `sheetData` holds the rows below the first, `more` what follows them. */
function workbook(header: string[], sheetData: string, more = '') {
  // Written as the second row only to get the three formats into the workbook's style table. The
  // row itself is replaced afterwards, but cells in `sheetData` can still point to the formats
  // with s="1" to s="3".
  const styled = [
    { value: new Date(0), format: 'yyyy-mm-dd' }, // makes style 1 a date
    { value: 0, format: '0%' }, // style 2 a percentage
    { value: 0, format: '00000' }, // and style 3 a code of five digits
  ]
  // The header in row 1 stays. The `s` flag lets the pattern run across line breaks, and `more`
  // goes right behind the closing tag because merged cells are listed after the sheet's data.
  const transform = (xml: string) =>
    xml.replace(/<row r="2".*<\/row>/s, sheetData).replace('</sheetData>', `</sheetData>${more}`)
  return writeExcelFile([header, styled], undefined, {
    features: [{ files: { transform: { 'xl/worksheets/sheet{id}.xml': { transform } } } }],
  }).toBlob()
}

/**
 * An inline string carries its text in the cell itself, so no table of shared strings has to be
 * kept in step. The value goes in unescaped and must not contain markup characters.
 */
const text = (cell: string, value: string) => `<c r="${cell}" t="inlineStr"><is><t>${value}</t></is></c>`

describe('reading', () => {
  // Covers rich text in two runs, results of formulas, an empty result, blanks, a boolean and a
  // date with a time of day, whose fraction .99 is dropped.
  it('gives every kind of cell as the text that the user sees', async () => {
    const file = await workbook(
      ['编码', '数量', '交期'],
      `<row r="2"><c r="A2" t="inlineStr"><is><r><t>M-</t></r><r><rPr><b/></rPr><t>001 </t></r></is></c>
        <c r="B2"><f>1+2</f><v>3</v></c><c r="C2" s="1"><v>45413</v></c></row>
       <row r="3"><c r="A3" t="str"><f>HYPERLINK("x","M-002")</f><v>M-002</v></c><c r="B3"><v>12.5</v></c>
        <c r="C3" t="str"><f>""</f><v></v></c></row>
       <row r="4">${text('A4', '  ')}</row>
       <row r="6"><c r="B6" t="b"><v>0</v></c><c r="C6" s="1"><v>45413.99</v></c></row>`,
    )
    // Row 4 holds only spaces and row 5 doesn't exist. Both are left out, yet the last row keeps
    // its worksheet number 6, so that messages can point to it.
    expect(await readExcelRows(file, columns)).toEqual([
      { rowNum: 2, code: 'M-001', qty: '3', due: '2024-05-01' },
      { rowNum: 3, code: 'M-002', qty: '12.5' },
      { rowNum: 6, qty: 'false', due: '2024-05-01' },
    ])
  })

  it('tells texts that a spreadsheet program has changed, and takes 13% as it shows', async () => {
    const file = await workbook(
      ['编码', '数量', '交期'],
      `<row r="2"><c r="A2"><v>12345678901234500000</v></c><c r="B2" s="2"><v>0.13</v></c></row>
       <row r="3"><c r="A3" s="1"><v>46085</v></c><c r="B3"><v>999999999999999</v></c></row>
       <row r="4"><c r="A4"><v>999999999999999</v></c></row>`,
    )
    // Only the text column reports a changed type; the same kind of number under 数量 comes as plain
    // text. Fifteen digits pass unmarked even in the text column, while the number with twenty is
    // marked.
    expect(await readExcelRows(file, columns)).toEqual([
      { rowNum: 2, code: { text: '12345678901234500000', typedAs: 'longNumber' }, qty: '13%' },
      { rowNum: 3, code: { text: '2026-03-04', typedAs: 'date' }, qty: '999999999999999' },
      { rowNum: 4, code: '999999999999999' },
    ])
  })

  it('loses nothing that a cell shows in place of its value', async () => {
    const file = await workbook(
      ['编码', '数量', '交期'],
      `<row r="2"><c r="A2" s="3"><v>123</v></c><c r="B2" t="e"><f>1/0</f><v>#DIV/0!</v></c>
        <c r="C2" s="1"><v>202611301200</v></c></row>
       <row r="3"><c r="A3" t="e"><v>#N/A</v></c><c r="B3"><f>1+2</f></c><c r="C3" s="1"><v>0</v></c></row>`,
    )
    // The format of five digits turns 123 into 00123. A date that can't be shown, too large or 0,
    // becomes #####, and a formula without a stored result reads as #N/A. The fault is marked in
    // the text column alone.
    expect(await readExcelRows(file, columns)).toEqual([
      { rowNum: 2, code: '00123', qty: '#DIV/0!', due: '#####' },
      { rowNum: 3, code: { text: '#N/A', typedAs: 'fault' }, qty: '#N/A', due: '#####' },
    ])
  })

  it('names the rows that a merged cell leaves empty, but none that it only makes higher', async () => {
    // B2:B4 spans two records, so row 3 lacks its quantity and must say so. A5:A6 and B5:B6 only
    // make one record higher, and C2:C4 has no value that could be missing.
    const merged = ['A3:A4', 'B2:B4', 'C2:C4', 'A5:A6', 'B5:B6'].map((ref) => `<mergeCell ref="${ref}"/>`)
    const file = await workbook(
      ['编码', '数量', '交期'],
      `<row r="2">${text('A2', 'M-001')}${text('B2', '5')}</row><row r="3">${text('A3', 'M-002')}</row>
       <row r="4"></row><row r="5">${text('A5', 'M-003')}${text('B5', '1')}</row><row r="6"></row>
       <row r="7">${text('A7', 'M-004')}</row>`,
      `<mergeCells>${merged.join('')}</mergeCells>`,
    )
    // Rows 4 and 6 have no text of their own in any known column and vanish, merged or not. Row 7
    // lies outside the merged cells, so its missing quantity is simply absent.
    expect(await readExcelRows(file, columns)).toEqual([
      { rowNum: 2, code: 'M-001', qty: '5' },
      { rowNum: 3, code: 'M-002', qty: { text: '', typedAs: 'merged' } },
      { rowNum: 5, code: 'M-003', qty: '1' },
      { rowNum: 7, code: 'M-004' },
    ])
  })

  // Extra headers are told only when a column of the template wasn't found: 物料名称 goes unmentioned
  // because all three are there. A column without a header is named by its letter if it holds
  // something, as C does; the empty D isn't.
  it.each([
    [
      ['编码（必填）', '数\n量', '期限', '备注'],
      ['期限', '备注'],
    ],
    [['*编码', '数量(必填)', '交 期', '物料名称'], []],
    [['编码', '数量', '', ''], ['C 列（没有标题）']],
  ])('takes the headers %j and tells what it leaves out: %j', async (headers, unused) => {
    const cells = `${text('A2', 'M')}${text('B2', '5')}${text('C2', '2026-03-05')}`
    const file = await workbook(headers, `<row r="2">${cells}</row>`)
    // Compares only these fields, as `due` is found under some of the headers and not under
    // others.
    expect(await readExcelRows(file, columns)).toMatchObject([{ rowNum: 2, code: 'M', qty: '5' }])
    expect(await readUnusedHeaders(file, columns)).toEqual(unused)
  })

  // The last case has two headers that differ only in capitals. The exact one must win, or the
  // column would read "other" from B2.
  it.each([
    ['Customer Code', 'customer code'],
    ['Customer Code', '* Customer\ncode (Required)'],
    ['SKU', '＊ＳＫＵ（必填）'],
    ['金额(元)', '金额（元）'],
    ['A价', 'A价', 'a价'],
  ])('knows the column %j by the header %j', async (title, ...headers) => {
    const file = await workbook(headers, `<row r="2">${text('A2', 'M')}${text('B2', 'other')}</row>`)
    const column = { key: 'code', title, required: true }
    expect(await readExcelRows(file, [column])).toEqual([{ rowNum: 2, code: 'M' }])
  })

  // Of the two columns 数量 the last one counts, so the quantity is 2 and not 1. The star before 编码
  // may be followed by a space.
  it('finds columns by their headers in any order, the last of equal ones', async () => {
    const file = await workbook(
      ['数量', '数量', '', '* 编码'],
      `<row r="2"><c r="A2"><v>1</v></c><c r="B2"><v>2</v></c>${text('D2', 'M')}</row>`,
    )
    expect(await readExcelRows(file, columns)).toEqual([{ rowNum: 2, code: 'M', qty: '2' }])
  })

  it('takes mapped places in place of the titles, also of equal headers', async () => {
    const file = await workbook(
      ['', 'Price', 'Price', '数量'],
      `<row r="2">${text('B2', 'first')}${text('C2', 'second')}${text('D2', '5')}</row>`,
    )
    // Places count only the headers that have a text: the empty A is skipped, so 0 means column B
    // and 1 means C.
    expect(await readExcelRows(file, columns, { code: 0, qty: 1 })).toEqual([
      { rowNum: 2, code: 'first', qty: 'second' },
    ])
    // Once places are given, titles no longer help: 数量 stands in column D, but without a place it
    // counts as missing.
    await expect(readExcelRows(file, columns, { code: 0 })).rejects.toThrow('缺少列：数量，请使用导入模板')
  })

  it('gives headers with the first rows that hold anything', async () => {
    const file = await workbook(
      ['*编码', '', '数量'],
      `<row r="2">${text('B2', 'no header')}</row><row r="4">${text('A4', 'a')}</row>
       <row r="5">${text('C5', 'b')}</row><row r="6">${text('A6', 'c')}</row>`,
    )
    // Row 2 has a value only where there is no header, so it is no sample. Row 6 comes after the
    // two that were asked for. Gaps stay as empty texts to keep the values under their headers.
    const samples = [
      ['a', ''],
      ['', 'b'],
    ]
    expect(await readExcelHeaders(file, 2)).toEqual({ headers: ['编码', '数量'], samples })
  })

  it('says clearly what is wrong with a file', async () => {
    const wrongColumns = await workbook(['交期'], '')
    await expect(readExcelRows(wrongColumns, columns)).rejects.toThrow('缺少列：编码、数量，请使用导入模板')
    // Turns each character into one byte; a string given to the Blob directly would be encoded as
    // UTF-8, and the last content would come out longer.
    for (const content of ['', 'code,qty', 'PK not a zip', '\xd0\xcf\x11\xe0']) {
      const file = new Blob([Uint8Array.from(content, (char) => char.charCodeAt(0))])
      await expect(readExcelRows(file, columns)).rejects.toThrow('文件解析失败，请使用导入模板')
      // The same bytes under a name that doesn't end in .xlsx get the advice to save the file
      // anew; a Blob without a name can't.
      const old = new File([file], '物料.xls')
      await expect(readExcelRows(old, columns)).rejects.toThrow('请先在表格程序中将文件另存为 .xlsx，再导入')
    }
  })
})

describe('writing', () => {
  let saved: { name: string; file: Blob }

  beforeEach(() => {
    let file: Blob
    // Only the date stands still. Timers go on as usual, so nothing that waits for one while
    // writing gets stuck.
    vi.useFakeTimers({ now: new Date('2025-03-01T01:05:00Z'), toFake: ['Date'] })
    // The link knows only an address, so the file is kept here. The download creates the address
    // before it clicks, which is why `file` is set by then.
    vi.spyOn(URL, 'createObjectURL').mockImplementation((blob) => {
      file = blob as Blob
      return 'blob:saved'
    })
    // A plain function, since `this` has to be the link whose `download` holds the file's name.
    vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function (this: HTMLAnchorElement) {
      saved = { name: this.download, file }
    })
  })
  afterEach(() => {
    vi.useRealTimers()
    vi.restoreAllMocks()
  })

  it('saves what it was given, under the name and the time in UTC+08:00', async () => {
    await exportExcel(
      '入库/出库',
      [{ title: '编码' }, { title: '数量' }],
      [
        ['=1+1 & <b>', 12.5],
        ['', true],
        ['x'.repeat(40_000), Number.NaN],
      ],
    )
    // 01:05 in UTC is 09:05 in the stamp. The slash stays in the file's name, though a worksheet's
    // name can't have it.
    expect(saved.name).toBe('入库/出库_202503010905.xlsx')
    const [header, ...rows] = (await workbookJobs.readCells(saved.file))!.texts
    expect(header).toEqual(['编码', '数量'])
    // The text that looks like a formula comes back as it was given, so it was stored as text and
    // its special characters survived.
    expect(rows.slice(0, 2)).toEqual([
      ['=1+1 & <b>', '12.5'],
      ['', 'true'],
    ])
    // A cell holds at most 32,767 characters, so the 40,000 are cut. NaN has no form in a
    // worksheet and is written as an empty cell.
    expect(rows[2]).toEqual(['x'.repeat(32_767), ''])
  })

  it.each([
    ['入库/出库', '入库-出库'],
    ['物'.repeat(40), '物'.repeat(31)],
    ['', 'Sheet1'],
  ])('names the worksheet for "%s" as spreadsheet programs allow', async (name, sheet) => {
    await exportExcel(name, [{ title: '编码' }, { title: 'x'.repeat(20) }, { title: '数量', width: 7 }], [], {
      withStamp: false,
    })
    expect(saved.name).toBe(`${name}.xlsx`)
    expect((await readExcelFile(saved.file))[0]!.sheet).toBe(sheet)
    // Two characters give 2 × 2 + 4 = 8, which is raised to 10; twenty give 44. A width that the
    // column sets itself is kept, even below 10.
    expect(vi.mocked(workbookJobs.writeSheet).mock.lastCall![0].widths).toEqual([10, 44, 7])
  })

  it('makes templates that can be read back', async () => {
    await downloadExcelTemplate('物料', columns, { code: 'M-001', qty: 5 })
    expect(saved.name).toBe('物料导入模板.xlsx')
    expect((await workbookJobs.readCells(saved.file))!.texts[0]).toEqual(['*编码', '*数量', '交期'])
    // The stars that mark required columns are taken off again when the headers are read, and 交期,
    // for which the sample has nothing, is left out.
    expect(await readExcelRows(saved.file, columns)).toEqual([{ rowNum: 2, code: 'M-001', qty: '5' }])
    // Only 编码 has no type and so counts as text; numbers and dates don't.
    expect(vi.mocked(workbookJobs.writeSheet).mock.lastCall![0].textColumns).toEqual([true, false, false])
  })
})
