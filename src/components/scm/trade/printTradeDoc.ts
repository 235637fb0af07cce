/*
 * Turns a trade document into a printout: head fields, a table of its lines, the total and the
 * places to sign. The kind decides the labels and the last argument given to `printDocuments`,
 * such as `scm.purchaseIn`. Some fields and the warehouse column appear only where the document
 * has something to say in them.
 */
import type { TradeDoc, TradeDocLine } from '@/api/scm/trade'
import { formatForeignAmount, isForeignCurrency } from '@/composables/fin/useCurrencies'
import type { PrintField } from '@/composables/print/printDoc'
import { printDocuments } from '@/composables/print/printDocuments'
import { standardPrintColumns } from '@/composables/print/registry'
import { OrderSource } from '@/enums'
import { translate } from '@/utils/i18n'
import { formatPrice, formatYuan, toNumber } from '@/utils/number'
import { ORDER_KINDS, TRADE_DOC_KINDS, type TradeDocKind } from '@/utils/scm/kinds'
import { formatAmount } from '@/utils/scm/lines'
import { formatLocation, formatQty, formatSerials } from '@/utils/wms/helpers'

const text = (key: string, values?: Record<string, unknown>) => translate(`scm.trade.${key}`, values)

export function printTradeDoc(kind: TradeDocKind, doc: TradeDoc): Promise<void> {
  // The partner's label hangs on the kind of order behind the document, so it is looked up in two
  // steps.
  const { label, orderKind } = TRADE_DOC_KINDS[kind]
  const { partnerLabel } = ORDER_KINDS[orderKind]
  const fields: PrintField[] = [
    [text('orderNo'), doc.orderNo + (doc.orderSource === OrderSource.DIRECT ? ` (${text('direct')})` : '')],
    [partnerLabel, doc.partnerName],
    [text('warehouse'), doc.warehouseName],
    [text('bizDate'), doc.bizDate],
    [text('wmsDocNo'), doc.wmsDocNo],
    [text('totalAmount'), formatYuan(doc.totalAmount)],
  ]
  // A discount of 0 gets no field at all.
  if (toNumber(doc.wholeDiscount)) {
    fields.push([translate('scm.wholeDiscount.label'), formatYuan(doc.wholeDiscount)])
  }
  // The total above is printed in yuan; a document in a foreign currency also shows its own amount
  // together with the exchange rate.
  if (isForeignCurrency(doc.currency)) {
    fields.push([text('originalCurrency'), formatForeignAmount(doc.currency, doc.amountFc, doc.exchangeRate)])
  }
  // Added to the table only when at least one line names a warehouse. Otherwise the head has
  // already said it for all lines.
  const warehouse = {
    title: text('warehouse'),
    // Once the column is there, a line without a warehouse name of its own shows that of the
    // document.
    value: ({ warehouseName }: TradeDocLine) => warehouseName ?? doc.warehouseName,
  }

  return printDocuments<TradeDocLine>(
    {
      title: text('printTitle', { kind: label }),
      no: doc.docNo,
      fields,
      columns: [
        ...standardPrintColumns<TradeDocLine>(),
        ...(doc.items.some(({ warehouseId }) => warehouseId) ? [warehouse] : []),
        { title: text('location'), value: ({ locationCode }) => formatLocation(locationCode) },
        { title: text('batch'), key: 'batchNo' },
        { title: translate('common.field.quantity'), align: 'right', value: ({ qty }) => formatQty(qty) },
        { title: text('taxPrice'), align: 'right', value: ({ price }) => formatPrice(price) },
        {
          title: text('totalAmount'),
          key: 'amount',
          align: 'right',
          // The column's key is the same as that of the entry in `totals`, which holds the
          // document's total and not a sum made here.
          value: ({ amount }) => formatAmount(amount),
        },
        {
          title: text('serialNo'),
          key: 'serialNos',
          value: ({ serialNos }) => formatSerials(serialNos),
        },
      ],
      rows: doc.items,
      totals: { amount: formatAmount(doc.totalAmount) },
      note: doc.remark,
      signs: [
        [text('prepared'), doc.createByName],
        text('storekeeper'),
        text('partnerSign', { partner: partnerLabel }),
      ],
    },
    `${label} ${doc.docNo}`,
    `scm.${kind}`,
  )
}
