import { h } from 'vue'
import type { TableColumn } from '@/composables/useTable'
import { formatMoney } from '@/utils/number'

export const formatYuan = (amount: unknown) => `¥${formatMoney(amount)}`

/** Red below zero. */
export const signedMoney = (amount: unknown, format: (amount: unknown) => string = formatMoney) =>
  h('span', { class: { 'qty-negative': Number(amount) < 0 } }, format(amount))

export const moneyColumn = <Row extends object>(
  title: string,
  dataIndex: string | string[],
  width: number,
  render: TableColumn<Row>['render'] = (amount) => formatMoney(amount),
): TableColumn<Row> => ({ title, dataIndex, width, align: 'right', render })
