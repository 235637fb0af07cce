/*
 * Checks what exportRows hands to the workbook writer, which is mocked so that no file is made.
 * The table of cases covers titles and cell values, and the last test covers column widths.
 */
import { expect, test, vi } from 'vitest'
import { exportExcel } from '@/utils/excel'
import { exportRows } from './tableExport'
import type { TableColumn } from './useTable'

vi.mock('@/utils/excel', () => ({ exportExcel: vi.fn() }))

interface Row {
  value: unknown
}

// Each case gives a name, the column's settings, the raw values, the expected title and the
// expected cells. A share of 0.125 is shown as "12.5%", so 12.5 is written and the sign moves to
// the title. "1.2万" shows one decimal, but at least two are kept, hence 12345.67.
test.each<[string, Partial<TableColumn<Row>>, unknown[], string, unknown[]]>([
  ['per cents', { render: (share: number) => `${share * 100}%` }, [0.125, 0.2], '列（%）', [12.5, 20]],
  [
    'per cents and rows without one',
    { exportValue: ({ value }) => (value ? `${value}%` : '-') },
    ['1,300.5', null],
    '列（%）',
    [1300.5, ''],
  ],
  ['a text that ends like one', {}, ['5%'], '列', ['5%']],
  [
    'per cents among texts',
    { exportValue: ({ value }) => `${value}` },
    ['5%', '约 5%'],
    '列',
    ['5%', '约 5%'],
  ],
  [
    'as many decimals as the screen',
    { render: (price: number) => `¥${price.toFixed(4)}` },
    [1 / 3],
    '列',
    [0.3333],
  ],
  ['cents that the screen leaves out', { render: () => '1.2万' }, [12345.67], '列', [12345.67]],
  ['what a calculation has left', { exportValue: () => 0.1 + 0.2 }, [0], '列', [0.3]],
])('an export holds %s', async (_, column, values, title, cells) => {
  const rows = values.map((value) => ({ value }))
  await exportRows('表', [{ title: '列', dataIndex: 'value', ...column }], rows)
  const [, [header], written] = vi.mocked(exportExcel).mock.lastCall!
  expect(header!.title).toBe(title)
  expect(written.map(([cell]) => cell)).toEqual(cells)
})

test('every column is wide enough for its dates', async () => {
  const time = '2026-12-28 09:20:00'
  const columns: TableColumn<Row>[] = [
    { title: '审核', dataIndex: 'value', width: 90, below: () => time, belowTitle: '审核时间' },
    { key: 'times', exportAs: [{ title: '开始', dataIndex: 'value' }] },
  ]
  await exportRows('表', columns, [{ value: time }])
  const [, header] = vi.mocked(exportExcel).mock.lastCall!
  // A width of 90 pixels comes to 13 characters, too few for the 19 of the time, so the content
  // must widen the column to 20.
  expect(header.map(({ width }) => width! > time.length)).toEqual([true, true, true])
})
