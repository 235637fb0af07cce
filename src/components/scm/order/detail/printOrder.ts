/*
 * Turns an order into the description of a printed document and hands it to the shared printing.
 * Header fields, columns, the total and the signature lines are built from the order as it is
 * passed in, with nothing read anew. Sales and purchase orders share the layout and differ in
 * their labels and in the template key at the end.
 */
import type { Order, OrderLine } from '@/api/scm/order'
import { isForeignCurrency, moneyWithSymbol } from '@/composables/fin/useCurrencies'
import type { PrintField } from '@/composables/print/printDoc'
import { printDocuments } from '@/composables/print/printDocuments'
import { standardPrintColumns } from '@/composables/print/registry'
import { translate } from '@/utils/i18n'
import { formatPrice, toNumber } from '@/utils/number'
import { ORDER_KINDS, type OrderKind } from '@/utils/scm/kinds'
import { formatAmount } from '@/utils/scm/lines'
import { orderedQtyText } from './orderTexts'

const text = (key: string, values?: Record<string, unknown>) => translate(`scm.order.${key}`, values)

/**
 * The caller gets the promise of the printing itself, so a failure there reaches whoever called.
 */
export function printOrder(kind: OrderKind, order: Order): Promise<void> {
  const { label, partnerLabel, warehouseLabel } = ORDER_KINDS[kind]
  const { currency, version, wholeDiscount } = order
  // A field that doesn't apply becomes false and is filtered out before printing. Version 1 leaves
  // no trace on paper, while version 3 prints as V3; the exchange rate shows only for a foreign
  // currency.
  const fields: (PrintField | false)[] = [
    [partnerLabel, `${order.partnerCode ?? ''} ${order.partnerName ?? ''}`],
    [text('orderDate'), order.orderDate],
    [text('deliveryDate'), order.deliveryDate],
    [warehouseLabel, order.warehouseName],
    [text('totalAmount'), moneyWithSymbol(order.totalAmount, currency)],
    toNumber(wholeDiscount) !== 0 && [
      translate('scm.wholeDiscount.label'),
      moneyWithSymbol(wholeDiscount, currency),
    ],
    [text('taxAmount'), moneyWithSymbol(order.taxAmount, currency)],
    isForeignCurrency(currency) && [text('currencyRate'), `${currency} @${toNumber(order.exchangeRate)}`],
    version > 1 && [text('version'), `V${version}`],
  ]

  return printDocuments<OrderLine>(
    {
      title: label,
      no: order.orderNo,
      fields: fields.filter((field) => field !== false),
      columns: [
        ...standardPrintColumns<OrderLine>(),
        { title: translate('common.field.quantity'), align: 'right', value: orderedQtyText },
        { title: text('taxPrice'), align: 'right', value: ({ price }) => formatPrice(price) },
        { title: text('taxRate'), align: 'right', value: ({ taxRate }) => `${toNumber(taxRate)}%` },
        {
          title: text('totalAmount'),
          key: 'amount',
          align: 'right',
          // This column's key is also the one used in the totals. The figure there is the order's
          // own total, not a sum of the rows, so a discount on the whole order can make the two
          // differ.
          value: ({ amount }) => formatAmount(amount),
        },
        { title: text('deliveryDate'), key: 'deliveryDate' },
      ],
      rows: order.items,
      totals: { amount: formatAmount(order.totalAmount) },
      note: order.remark,
      signs: [
        [text('prepared'), order.createByName],
        [text('approved'), order.approveByName],
        text('partnerSign', { partner: partnerLabel }),
      ],
    },
    `${label} ${order.orderNo}`,
    kind === 'sales' ? 'scm.salesOrder' : 'scm.purchaseOrder',
  )
}
