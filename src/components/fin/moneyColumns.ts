import type { TableColumn } from '@/composables/useTable'
import { formatMoney } from '@/utils/number'
import { markNegative } from './ledgerCells'

export const formatYuan = (amount: unknown) => `¥${formatMoney(amount)}`

/** Red below zero. */
export const signedMoney = (amount?: number | null) => markNegative(amount, formatMoney(amount))

export const moneyColumn = <Row extends object>(
  title: string,
  dataIndex: string | string[],
  width: number,
  render: TableColumn<Row>['render'] = (amount) => formatMoney(amount),
): TableColumn<Row> => ({ title, dataIndex, width, align: 'right', render })
