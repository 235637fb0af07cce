/*
 * Builds the texts, columns and pager settings that the analysis tables have in common, all worded
 * from one group of message keys.
 */
import type { TableColumn } from '@/composables/useTable'
import { joinWords } from '@/utils/format'
import { translate } from '@/utils/i18n'
import { formatAmount } from '@/utils/scm/lines'

export const text = (key: string, values?: Record<string, unknown>) =>
  translate(`fin.analysis.${key}`, values)

/**
 * The key repeats the data index, and a custom render gets the cell's value first and its row
 * second.
 */
export const figureColumn = <Row extends object>(
  title: string,
  dataIndex: string,
  width: number,
  render: TableColumn<Row>['render'] = formatAmount,
): TableColumn<Row> => ({ title, key: dataIndex, dataIndex, width, align: 'right', render })

export const materialColumn = (width: number): TableColumn<{ code: string; name: string }> => ({
  title: text('material'),
  key: 'material',
  width,
  render: (_, { code, name }) => joinWords(code, name),
})

/**
 * Page size and threshold are one number, so a pager has at least two pages: 20 rows show none, 21
 * do.
 */
const PAGE_SIZE = 20

/** A short table has no pager. */
export const pagerFor = (rows: readonly object[] | null) =>
  (rows?.length ?? 0) > PAGE_SIZE && {
    pageSize: PAGE_SIZE,
    showSizeChanger: false,
    showTotal: (total: number) => translate('common.table.total', { total }),
  }
