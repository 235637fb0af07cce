import { describe, expect, it } from 'vitest'
import type { ExcelColumn } from './excel'
import { convertRows } from './importRows'

const choices = new Map([['status', new Map<string, unknown>([['启用', 0]])]])

function convert(type: ExcelColumn['type'] | 'choice', text?: string, required = false) {
  const column: ExcelColumn = { key: 'cell', title: '列', required }
  const isChoice = type === 'choice'
  if (isChoice) column.key = 'status'
  else column.type = type
  const { rows, errors } = convertRows([{ rowNum: 7, [column.key]: text }], [column], choices)
  return errors[0]?.message ?? rows[0]!.data[column.key]
}

describe('a cell', () => {
  it.each([
    ['number', '1,234.50', 1234.5],
    ['number', '-1.5e3', -1500],
    ['number', '¥1,200.50', 1200.5],
    ['number', '45,50', '列「45,50」不是有效的数字'],
    ['number', '1.234,5', '列「1.234,5」不是有效的数字'],
    ['number', '#N/A', '列「#N/A」不是有效的数字'],
    ['number', '0x10', '列「0x10」不是有效的数字'],
    ['number', '1e999', '列「1e999」不是有效的数字'],
    ['int', '12', 12],
    ['int', '12.5', '列「12.5」不是有效的数字'],
    ['int', '9007199254740993', '列「9007199254740993」不是有效的数字'],
    ['date', '2024年3月5日', '2024-03-05'],
    ['date', '2024/3/5', '2024-03-05'],
    ['date', '2024.03.05', '2024-03-05'],
    ['date', '2026-11-31', '列「2026-11-31」不是有效的日期'],
    ['date', '2024-3-5 10:00', '列「2024-3-5 10:00」不是有效的日期'],
    ['date', '24-3-5', '列「24-3-5」不是有效的日期'],
    ['bool', 'YES', 1],
    ['bool', ' Enabled ', 1],
    ['bool', '停用', 0],
    ['bool', 'ok', '列请填写 是 或 否'],
    ['choice', '启用', 0],
    ['choice', '未知', '列「未知」不存在'],
    ['text', '001', '001'],
    [undefined, '1,5', '1,5'],
    ['text', 'Ｃ９０１－Ａ', 'C901-A'],
    ['text', '型号 Ｃ９０１', '型号 Ｃ９０１'],
  ] as const)('of type %s takes "%s" as %s', (type, text, value) => {
    expect(convert(type, text)).toBe(value)
  })
})

it('leaves empty cells out, or asks for them, and joins the faults of a row', () => {
  expect(convert('number')).toBeUndefined()
  expect(convert('number', undefined, true)).toBe('列不能为空')
  const columns: ExcelColumn[] = [
    { key: 'code', title: '编码', required: true },
    { key: 'qty', title: '数量', type: 'number' },
  ]
  const rows = [
    { rowNum: 2, code: 'M1' },
    { rowNum: 5, qty: 'x' },
  ]
  expect(convertRows(rows, columns, new Map())).toEqual({
    rows: [
      { rowNum: 2, data: { code: 'M1' } },
      { rowNum: 5, data: {} },
    ],
    errors: [{ rowNum: 5, message: '编码不能为空；数量「x」不是有效的数字' }],
  })
})

it('refuses what the form of the record would refuse, what a spreadsheet has changed, and doubles', () => {
  const columns: ExcelColumn[] = [
    { key: 'customer', title: '客户', identifies: true },
    { key: 'material', title: '物料', identifies: true },
    { key: 'rate', title: '税率', type: 'number', percent: true, min: 0, max: 100 },
  ]
  const rows = [
    { rowNum: 2, customer: 'C1', material: 'M1', rate: '13%' },
    { rowNum: 3, customer: 'C1', material: 'M2', rate: '-1' },
    { rowNum: 4, customer: 'C1', material: 'M1', rate: '130' },
    { rowNum: 5, customer: { text: '12345678901234500000', typedAs: 'longNumber' as const }, material: 'M1' },
    { rowNum: 6, customer: 'C1', material: { text: '2026-03-04', typedAs: 'date' as const } },
    { rowNum: 7, customer: 'C1', material: { text: '#REF!', typedAs: 'fault' as const } },
  ]
  const converted = convertRows(rows, columns, new Map())
  expect(converted.rows[0]!.data).toEqual({ customer: 'C1', material: 'M1', rate: 13 })
  expect(converted.errors).toEqual([
    { rowNum: 3, message: '税率「-1」不能小于 0' },
    { rowNum: 4, message: '税率「130」不能大于 100；客户、物料与第 2 行重复' },
    { rowNum: 5, message: expect.stringContaining('客户「12345678901234500000」是数字') },
    { rowNum: 6, message: expect.stringContaining('物料被表格程序改成了日期') },
    { rowNum: 7, message: '物料是公式错误「#REF!」，请填写实际内容' },
  ])
})

it("refuses the template's own example, but not a row that only begins like it", () => {
  const columns: ExcelColumn[] = [
    { key: 'name', title: '姓名' },
    { key: 'salary', title: '工资', type: 'number' },
    { key: 'remark', title: '备注' },
  ]
  const rows = [
    { rowNum: 2, name: '张三', salary: '8000' },
    { rowNum: 3, name: '张三', salary: '9000' },
  ]
  expect(convertRows(rows, columns, new Map(), { name: '张三', salary: 8000 }).errors).toEqual([
    { rowNum: 2, message: '这是模板的示例行，请删除或改写' },
  ])
})
