/*
 * Gives a statement its two outputs, a printed document and an Excel file. Both take their columns
 * from columnsOf and their texts from cellText, so they show the same layout and figures. Printing
 * adds column ids, header fields and signature labels, while the export turns amount texts back
 * into numbers. The rows come in already paired, so lines hidden at that step are missing from
 * both outputs.
 */
import type { PrintColumn } from '@/composables/print/printDoc'
import { printFieldName } from '@/composables/print/names'
import { printCompanyName, printDocuments } from '@/composables/print/printDocuments'
import { useUserStore } from '@/stores/user'
import { exportExcel } from '@/utils/excel'
import {
  ALIGNS,
  amountText,
  columnsOf,
  KINDS,
  periodText,
  text,
  titleOf,
  type Statement,
  type StatementColumn,
  type StatementRow,
} from './statement'

/** Millimetres. */
const PRINT_WIDTHS = {
  balance: { name: 33, lineNo: 8, amount: 26 },
  income: { name: 84, lineNo: 12, amount: 30 },
  cash: { name: 126, lineNo: 12, amount: 48 },
}
const SHEET_WIDTHS = { name: 36, lineNo: 8, amount: 18 }

/** The templates know the columns by these names, in whatever language the titles come. */
const AMOUNT_NAMES = {
  balance: ['endBalance', 'beginYearBalance'],
  income: ['monthAmount', 'yearAmount', 'lastYearAmount'],
  cash: ['amount'],
}

/**
 * Finds the id of a column for the print templates. An amount is named by its position, so index 1
 * of an income statement is yearAmount; on the right half the name gets a suffix, as in
 * endBalanceRight.
 */
function printName({ kind }: Statement, { title, side, role, index }: StatementColumn): string {
  const isRight = side === 'right'
  if (role === 'name') {
    return printFieldName(isRight ? 'liabilitiesEquity' : kind === 'balance' ? 'assets' : 'item')!
  }
  const name = role === 'lineNo' ? role : AMOUNT_NAMES[kind][index]
  const known = name && printFieldName(isRight ? `${name}Right` : name)
  // The halves of a balance sheet share their amount titles, so a right-hand column without a
  // known name gets an id text of its own instead of the bare title.
  return known ?? (isRight ? text('rightColumnId', { title }) : title)
}

function cellText({ side, role, index }: StatementColumn, row: StatementRow): string {
  const line = row[side]
  // The halves can differ in length, which leaves a row without a line on one side.
  if (!line) return ''
  // One full-width space for each level, so a name at level 2 is indented by two.
  if (role === 'name') return '\u3000'.repeat(line.level) + line.name
  return role === 'lineNo' ? String(line.lineNo ?? '') : amountText(line, index)
}

export const printColumns = (statement: Statement): PrintColumn<StatementRow>[] =>
  columnsOf(statement).map((column) => ({
    title: column.title,
    id: printName(statement, column),
    width: PRINT_WIDTHS[statement.kind][column.role],
    align: ALIGNS[column.role],
    value: (row) => cellText(column, row),
  }))

export function printStatement(statement: Statement, rows: StatementRow[]): Promise<void> {
  const { kind, formNo: form } = statement
  // The print name is the message key unless a third argument says otherwise, as for preparedBy.
  const field = (key: string, value: string, name = key) =>
    [text(key), value, false, printFieldName(name)] as const
  return printDocuments(
    {
      title: titleOf(kind),
      fields: [
        field('preparedBy', printCompanyName(), 'preparer'),
        field('period', periodText(statement)),
        field('unit', form ? text('yuanWithForm', { form }) : text('yuan')),
      ],
      columns: printColumns(statement),
      rows,
      signs: [
        [text('headOfUnit'), null, printFieldName('entityHead')],
        [text('chiefAccountant'), null, printFieldName('accountingManager')],
        [text('preparer'), useUserStore().displayName, printFieldName('tabulator')],
      ],
    },
    `${titleOf(kind)} ${periodText(statement)}`,
    `fin.${KINDS[kind].name}`,
  )
}

export function sheetRows(statement: Statement, rows: StatementRow[]): (string | number)[][] {
  const columns = columnsOf(statement)
  return rows.map((row) =>
    columns.map((column) => {
      const cell = cellText(column, row)
      // The test for a digit keeps blank cells blank, as Number('') would be 0. '1,234.50' becomes
      // 1234.5, while line numbers stay text.
      return column.role === 'amount' && /\d/.test(cell) ? Number(cell.replaceAll(',', '')) : cell
    }),
  )
}

export const exportStatement = (statement: Statement, rows: StatementRow[]) =>
  exportExcel(
    `${titleOf(statement.kind)}_${periodText(statement)}`,
    columnsOf(statement).map(({ title, role }) => ({ title, width: SHEET_WIDTHS[role] })),
    sheetRows(statement, rows),
  )
