/*
 * Builds what a list of orders shows for either order kind: the table columns, plus short texts
 * and tags worked out from a single row. A column names a field of the row, and some add a `below`
 * function that receives the whole row. The progress column uses the progress text in this way.
 * Notes on the amount and tags for the version and the source are exported for the caller to
 * place, since no column here uses them.
 */
import type { OrderRow } from '@/api/scm/order'
import { isForeignCurrency, moneyWithSymbol } from '@/composables/fin/useCurrencies'
import type { TableColumn } from '@/composables/useTable'
import { OrderSource } from '@/enums'
import { translate } from '@/utils/i18n'
import { percentOf, toNumber } from '@/utils/number'
import { ORDER_KINDS, type OrderKind } from '@/utils/scm/kinds'
import { formatQty } from '@/utils/wms/helpers'

export const progressText = ({ doneQty, totalQty }: OrderRow): string =>
  `${formatQty(doneQty)} / ${formatQty(totalQty)} · ${percentOf(doneQty, totalQty)}%`

/**
 * Each entry is either a text or false, and the filter drops the false ones, so an order in the
 * base currency with a discount of 0 gets an empty list. `Number` cuts trailing zeros off a rate
 * that comes as text: "7.1000" is shown as 7.1.
 */
export const amountNotes = (row: OrderRow): string[] =>
  [
    isForeignCurrency(row.currency) && `${row.currency} @${Number(row.exchangeRate)}`,
    toNumber(row.wholeDiscount) !== 0 &&
      translate('scm.wholeDiscount.value', { amount: moneyWithSymbol(row.wholeDiscount, row.currency) }),
  ].filter((note) => note !== false)

export function tagsOf({ version, source }: OrderRow): { text: string; color: string }[] {
  // Partial, because a source without an entry here simply gets no tag.
  const sources: Partial<Record<OrderSource, { text: string; color: string }>> = {
    [OrderSource.MRP]: { text: 'MRP', color: 'purple' },
    [OrderSource.CONSIGN]: { text: translate('scm.order.sourceConsign'), color: 'cyan' },
    [OrderSource.DEALER]: { text: translate('scm.order.sourceDealer'), color: 'purple' },
    [OrderSource.IMPORT]: { text: translate('scm.order.sourceImport'), color: 'lime' },
    [OrderSource.DIRECT]: { text: translate('scm.order.sourceDirect'), color: 'blue' },
  }
  // `flat` removes the empty arrays that stand for no tag. Version 3 from MRP gives V3 and then
  // MRP; version 1 gives no version tag.
  return [version > 1 ? { text: `V${version}`, color: 'blue' } : [], sources[source] ?? []].flat()
}

export function orderColumns(kind: OrderKind): TableColumn<OrderRow>[] {
  const { partnerLabel, warehouseLabel } = ORDER_KINDS[kind]
  return [
    {
      title: translate('scm.order.orderNo'),
      dataIndex: 'orderNo',
      width: 170,
      // Without an external number this returns the empty value itself, not a text with a gap in
      // it.
      below: ({ externalNo: no }) => no && translate('scm.order.externalNoValue', { no }),
    },
    {
      title: partnerLabel,
      key: 'partner',
      dataIndex: 'partnerName',
      width: 170,
      below: (row) => row.partnerCode,
    },
    {
      title: translate('scm.order.orderDeliveryDate'),
      key: 'dates',
      dataIndex: 'orderDate',
      width: 140,
      below: ({ deliveryDate }) => translate('scm.order.deliveryValue', { date: deliveryDate || '-' }),
    },
    { title: translate('scm.order.totalAmount'), key: 'totalAmount', width: 125, align: 'right' },
    {
      title: translate('common.field.status'),
      dataIndex: 'status',
      width: 95,
      dict: 'scm_order_status',
    },
    {
      title: translate(kind === 'sales' ? 'scm.order.outProgress' : 'scm.order.inProgress'),
      key: 'progress',
      width: 150,
      below: progressText,
    },
    { title: warehouseLabel, dataIndex: 'warehouseName', width: 115 },
    { title: translate('scm.order.preparedBy'), dataIndex: 'createByName', width: 95 },
    { title: translate('common.field.remark'), dataIndex: 'remark', width: 120, ellipsis: true },
    { title: translate('common.field.createTime'), dataIndex: 'createTime', width: 120 },
  ]
}
