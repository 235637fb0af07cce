/*
 * Turns a stock document into the description that printDocuments works from: head fields, line
 * columns, rows, totals and signatures. The kind decides the labels, the head and the location
 * columns, while the rest is shared by receipts, issues and transfers. Formatting happens here
 * through value functions and ready texts, and the finished print is filed under a title with the
 * document number and a key made of the kind.
 */
import type { StockDoc, StockDocLine } from '@/api/wms/doc'
import type { PrintColumn, PrintField } from '@/composables/print/printDoc'
import { printDocuments } from '@/composables/print/printDocuments'
import { standardPrintColumns } from '@/composables/print/registry'
import { findDictItem } from '@/composables/useDict'
import { translate } from '@/utils/i18n'
import {
  formatLocation,
  formatQty,
  formatSerials,
  STOCK_DOC_KINDS,
  type StockDocKind,
} from '@/utils/wms/helpers'

type DictItems = Parameters<typeof findDictItem>[0]

/**
 * The caller supplies the dictionaries by name. Labels of the head are looked up during the call,
 * so a dictionary that arrives later does not reach this print.
 */
export function printStockDoc(
  kind: StockDocKind,
  doc: StockDoc,
  dicts: Record<string, DictItems>,
): Promise<void> {
  const { label, warehouseLabel, typeLabel, typeDict, categoryLabel, categoryDict } = STOCK_DOC_KINDS[kind]
  // A code that its dictionary does not know is printed as it is, so the field is not left blank.
  const labelOf = (dict: string, value?: string | null) => findDictItem(dicts[dict], value)?.label ?? value
  const warehouse: PrintField = [warehouseLabel, doc.warehouseName]
  // A transfer names both its warehouses where the other kinds name type, category and one
  // warehouse. PRINT_NAMES has no entry for transfers, so it may be read only in the second
  // branch.
  const head: PrintField[] =
    kind === 'transfer'
      ? [warehouse, [translate('wms.doc.toWarehouse'), doc.toWarehouseName]]
      : [
          [typeLabel!, labelOf(typeDict!, doc.bizType), false, PRINT_NAMES[kind].type],
          [categoryLabel!, labelOf(categoryDict!, doc.ioCategory), false, PRINT_NAMES[kind].category],
          warehouse,
        ]
  // The field is a parameter because a transfer prints two such columns, from and to, out of the
  // same line.
  const location = (key: string, field: 'locationCode' | 'toLocationCode'): PrintColumn<StockDocLine> => ({
    title: translate(key),
    value: (line) => formatLocation(line[field]),
  })
  // One line with a warehouse of its own is enough to add the column for all of them.
  const hasWarehouses = doc.items.some(({ warehouseId }) => warehouseId)

  return printDocuments<StockDocLine>(
    {
      title: label,
      no: doc.docNo,
      fields: [
        ...head,
        [translate('wms.common.bizDate'), doc.bizDate],
        [translate('wms.common.sourceNo'), doc.sourceNo],
        [translate('wms.common.totalQty'), formatQty(doc.totalQty)],
      ],
      columns: [
        ...standardPrintColumns<StockDocLine>(),
        ...(hasWarehouses ? [{ title: translate('wms.common.warehouse'), key: 'warehouseName' }] : []),
        ...(kind === 'transfer'
          ? [
              location('wms.doc.fromLocation', 'locationCode'),
              location('wms.doc.toLocation', 'toLocationCode'),
            ]
          : [location('wms.common.location', 'locationCode')]),
        { title: translate('wms.common.batch'), key: 'batchNo' },
        {
          title: translate('common.field.quantity'),
          key: 'qty',
          align: 'right',
          // The total below is filed under the same key, qty.
          value: ({ qty }) => formatQty(qty),
        },
        {
          title: translate('wms.common.serialNo'),
          value: ({ serialNos }) => formatSerials(serialNos),
        },
      ],
      rows: doc.items,
      totals: { qty: formatQty(doc.totalQty) },
      note: doc.remark,
      signs: [
        [translate('wms.doc.prepared'), doc.createByName],
        [translate('wms.doc.confirmed'), doc.confirmByName],
        translate('wms.doc.handler'),
      ],
    },
    `${label} ${doc.docNo}`,
    `wms.${kind}`,
  )
}

/** What the templates call these fields, whatever the language. */
const PRINT_NAMES = {
  in: { type: '入库类型', category: '入库类别' },
  out: { type: '出库类型', category: '出库类别' },
}
