/*
 * Checks the statement helpers together with the outputs built on them: the pairing of lines, the
 * numbering of a cash flow and the match between print columns and templates. One small balance
 * sheet serves the pairing test and, with its kind and columns replaced, the other template cases.
 */
import { expect, it, onTestFinished } from 'vitest'
import type { ReportLine } from '@/api/fin/report'
import { normalizePrintDoc } from '@/composables/print/document'
import { printTemplatesByKey } from '@/composables/print/registry'
import { i18n } from '@/utils/i18n'
import { printColumns, sheetRows } from './output'
import { numberCashLines, pairRows, type Statement } from './statement'

const line = (name: string, values: number[], more?: Partial<ReportLine>) => ({
  name,
  level: 1,
  values,
  ...more,
})

const sheet: Statement = {
  kind: 'balance',
  period: 202603,
  columns: ['At the end', 'At the start'],
  left: [
    line('Cash', [1234.5, 0], { lineNo: 1 }),
    line('Notes', [0, 0]),
    line('Total', [0, 0], { bold: true }),
  ],
  right: [line('Loans', [0, 0]), line('Tax', [0, -2000])],
}

it('hides zero lines on each side before pairing, and exports amounts as numbers', () => {
  // Tax stands beside Cash because Loans is hidden before the halves are paired. Total is bold, so
  // it stays and shows its zeros, while the zero of Cash is left blank.
  expect(sheetRows(sheet, pairRows(sheet, true))).toEqual([
    ['\u3000Cash', '1', 1234.5, '', '\u3000Tax', '', '', -2000],
    ['\u3000Total', '', 0, 0, '', '', '', ''],
  ])
})

it('numbers only those cash flow lines that have an amount', () => {
  const lines = [null, 0, undefined, 5].map((amount) => ({ name: '', level: 0, amount }))
  // A 0 is an amount and gets a number; null and undefined make the line a title.
  expect(numberCashLines(lines).map(({ lineNo, title }) => lineNo ?? title)).toEqual([true, 1, true, 2])
})

it.each([
  ['fin.balanceSheet', sheet],
  ['fin.incomeStatement', { ...sheet, kind: 'income', columns: ['Month', 'Year', 'Last year'] }],
  ['fin.cashFlow', { ...sheet, kind: 'cash', columns: ['Sum'] }],
] as [string, Statement][])('names the English columns as the template %s knows them', (type, statement) => {
  i18n.global.locale.value = 'en-US'
  // Puts the shared locale back even when an expectation below fails.
  onTestFinished(() => void (i18n.global.locale.value = 'zh-CN'))
  const { columns } = normalizePrintDoc({ title: '', fields: [], columns: printColumns(statement) }, type)

  expect(columns.map(({ key }) => key)).toEqual(printTemplatesByKey[type]!.columns.map(({ title }) => title))
  // Printable ASCII only, so a title still in Chinese fails.
  expect(columns.map(({ title }) => title).join('')).toMatch(/^[ -~]+$/)
})
