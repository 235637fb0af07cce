/*
 * Describes table columns that a caller puts into its own list. Fields are named by plain strings,
 * which nothing checks against the row type. Money columns go through moneyColumn, and the rest
 * are built here as objects.
 */
import { h } from 'vue'
import TextButton from '@/components/common/TextButton'
import { moneyColumn } from '@/components/table/moneyColumns'
import type { TableColumn } from '@/composables/useTable'
import { translate } from '@/utils/i18n'
import { formatYuan } from '@/utils/number'
import { formatQty } from '@/utils/wms/helpers'

/** The column whose text opens the row. */
export const linkColumn = <Row extends object>(
  title: string,
  text: (row: Row) => string,
  open: (row: Row) => unknown,
  below?: TableColumn<Row>['below'],
): TableColumn<Row> => ({
  title,
  key: 'link',
  width: 200,
  below,
  // The cell's own value is passed over: the text and the click both work on the whole row.
  render: (_, row) => h(TextButton, { onClick: () => open(row) }, () => text(row)),
})

export const dictStatusColumn = <Row extends object>(dict: string): TableColumn<Row> => ({
  title: translate('common.field.status'),
  dataIndex: 'status',
  width: 130,
  dict,
})

export const yuanColumn = <Row extends object>(title: string, field: string) =>
  moneyColumn<Row>(title, field, 140, formatYuan)

export const qtyColumn = <Row extends object>(title: string, field: string): TableColumn<Row> => ({
  title,
  dataIndex: field,
  width: 110,
  align: 'right',
  render: formatQty,
})

/**
 * Makes copies, so the caller's lines stay as they are: { id: 7 } comes back as { id: 7, key: 7 }.
 */
export const keyed = <Line extends { id: number }>(lines: Line[]) =>
  lines.map((line) => ({ ...line, key: line.id }))
