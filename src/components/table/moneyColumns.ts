/*
 * Builds right-aligned table columns for figures. The number and quantity variants go through the
 * money one and differ in how they turn the value into text.
 */
import { h, type VNodeChild } from 'vue'
import type { TableColumn } from '@/composables/useTable'
import { joinWords } from '@/utils/format'
import { formatDecimal, formatMoney } from '@/utils/number'

/** Red below zero. */
export const markNegative = (value: number | null | undefined, text: string): VNodeChild =>
  h('span', { class: { 'qty-negative': Number(value) < 0 } }, text)

/**
 * Number(null) is 0 and Number(undefined) is NaN, and neither is below zero, so a missing amount
 * isn't marked.
 */
export const signedMoney = (amount?: number | null) => markNegative(amount, formatMoney(amount))

export const moneyColumn = <Row extends object>(
  title: string,
  dataIndex: string | string[],
  width: number,
  render: TableColumn<Row>['render'] = (amount) => formatMoney(amount),
): TableColumn<Row> => ({ title, dataIndex, width, align: 'right', render })

/**
 * Its own default steps in before moneyColumn's, so a column without a render shows a decimal.
 */
export const numberColumn = <Row extends object>(
  title: string,
  dataIndex: string,
  width: number,
  render: TableColumn<Row>['render'] = (qty) => formatDecimal(qty),
) => moneyColumn<Row>(title, dataIndex, width, render)

/** A quantity with its row's unit. */
export const quantityColumn = <Row extends { unit?: string | null }>(
  title: string,
  dataIndex: string,
  width: number,
) => moneyColumn<Row>(title, dataIndex, width, (qty, { unit }) => joinWords(formatDecimal(qty), unit))
