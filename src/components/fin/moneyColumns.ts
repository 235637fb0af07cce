/*
 * Formats amounts and builds right-aligned table columns for them; a quantity column is a money
 * column with another `render`, so both keep the same shape.
 */
import type { TableColumn } from '@/composables/useTable'
import { formatDecimal, formatMoney } from '@/utils/number'
import { joinWords, markNegative } from './ledgerCells'

export const formatYuan = (amount: unknown) => `¥${formatMoney(amount)}`

/** Red below zero. */
export const signedMoney = (amount?: number | null) => markNegative(amount, formatMoney(amount))

/**
 * `render` gets the cell's value first and its row second, which is how a quantity finds its unit.
 */
export const moneyColumn = <Row extends object>(
  title: string,
  dataIndex: string | string[],
  width: number,
  render: TableColumn<Row>['render'] = (amount) => formatMoney(amount),
): TableColumn<Row> => ({ title, dataIndex, width, align: 'right', render })

/** A quantity with its row's unit. */
export const quantityColumn = <Row extends { unit?: string | null }>(
  title: string,
  dataIndex: string,
  width: number,
) => moneyColumn<Row>(title, dataIndex, width, (qty, { unit }) => joinWords(formatDecimal(qty), unit))
