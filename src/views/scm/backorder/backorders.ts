/*
 * Works out the state of backorder lines and builds the columns of their table, for sales and for
 * purchase orders alike. isBackorderShort compares the available stock with what unreservedQty
 * leaves open. buildBackorderColumns takes its headings, visible columns and row action from
 * isSales, and uses calcOverdueDays for the exported delay.
 */
import type { BackorderLine } from '@/api/scm/planning'
import { actionColumn } from '@/components/table/columns'
import type { TableColumn } from '@/composables/useTable'
import { zonedDate } from '@/utils/date'
import { translate } from '@/utils/i18n'
import { round4, toNumber } from '@/utils/number'
import { formatQty, materialText } from '@/utils/wms/helpers'

type Quantities = Pick<BackorderLine, 'openQty' | 'reservedQty' | 'availableQty'>

/** Negative while the line is not due yet. */
export const calcOverdueDays = ({ deliveryDate }: Pick<BackorderLine, 'deliveryDate'>): number =>
  deliveryDate ? zonedDate().startOf('day').diff(zonedDate(deliveryDate), 'day') : 0

/**
 * A missing quantity counts as zero. Rounding to four decimals removes floating-point noise, which
 * would otherwise decide a close comparison.
 */
export const unreservedQty = ({ openQty, reservedQty }: Quantities): number =>
  round4(toNumber(openQty) - toNumber(reservedQty))

/**
 * Stock that just suffices is not short: 10 open with 4 reserved leaves 6, so 6 available are
 * enough and 5 are not.
 */
export const isBackorderShort = (line: Quantities): boolean =>
  round4(toNumber(line.availableQty)) < unreservedQty(line)

const text = (key: string) => translate(`scm.backorder.${key}`)

/**
 * The title is a message key below scm.backorder, separate from the field, because the same field
 * can carry different headings: openQty is unshipped for sales and unreceived for purchases.
 */
const quantity = (title: string, field: keyof BackorderLine, width: number): TableColumn<BackorderLine> => ({
  title: text(title),
  key: field,
  dataIndex: field,
  width,
  align: 'right',
  render: formatQty,
  // Exports the raw value instead of the text that formatQty shows.
  exportValue: (row) => row[field],
})

/**
 * Reserved and available quantities stay in the list for purchases but are hidden. showAtp is used
 * for sales only, where it becomes the row action.
 */
export function buildBackorderColumns(
  isSales: boolean,
  showAtp: (row: BackorderLine) => void,
): TableColumn<BackorderLine>[] {
  return [
    { title: text('orderNo'), dataIndex: 'orderNo', width: 150 },
    { title: text('orderDate'), dataIndex: 'orderDate', width: 105 },
    { title: text(isSales ? 'customer' : 'supplier'), dataIndex: 'partnerName', width: 170 },
    {
      title: text('material'),
      key: 'material',
      width: 200,
      // The cell shows the text from materialText, while the export gets the bare name.
      render: (_, row) => materialText(row),
      below: ({ spec }) => spec,
      belowTitle: translate('wms.material.code'),
      belowValue: ({ materialCode }) => materialCode,
      exportValue: ({ materialName }) => materialName,
    },
    { title: translate('common.field.unit'), dataIndex: 'unit', width: 50 },
    quantity('orderQty', 'qty', 100),
    quantity(isSales ? 'unshipped' : 'unreceived', 'openQty', 100),
    { title: text('deliveryDate'), dataIndex: 'deliveryDate', width: 105 },
    {
      title: text('overdue'),
      key: 'overdue',
      width: 95,
      // A line that isn't overdue exports an empty cell: -2 becomes 0, and 0 becomes ''.
      exportValue: (row) => Math.max(0, calcOverdueDays(row)) || '',
    },
    { ...quantity('reserved', 'reservedQty', 100), hidden: !isSales },
    { ...quantity('available', 'availableQty', 105), hidden: !isSales },
    { title: text('createBy'), dataIndex: 'createByName', width: 95 },
    actionColumn(isSales ? [{ text: text('atp'), perm: null, run: showAtp }] : []),
  ]
}
