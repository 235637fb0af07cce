/*
 * Builds the columns of the document list for one kind of stock document. The kind settles only
 * the middle part: a transfer gets a single route column, the others get type, category and
 * warehouse with the dictionaries of their kind. Titles are translated during the call, so the
 * columns have to be built again to follow a change of language.
 */
import type { StockDocRow } from '@/api/wms/doc'
import { numberColumn } from '@/components/table/moneyColumns'
import type { TableColumn } from '@/composables/useTable'
import { dotted } from '@/utils/format'
import { translate } from '@/utils/i18n'
import { STOCK_DOC_KINDS, type StockDocKind } from '@/utils/wms/helpers'
import { signedQty } from '../stockColumns'

export function stockDocColumns(kind: StockDocKind): TableColumn<StockDocRow>[] {
  const { typeLabel, typeDict, categoryLabel, categoryDict } = STOCK_DOC_KINDS[kind]
  // These go between the document number and the date. The route is composed of two fields and
  // therefore has a key and a render function in place of a dataIndex.
  const places: TableColumn<StockDocRow>[] =
    kind === 'transfer'
      ? [
          {
            title: translate('wms.doc.fromTo'),
            key: 'route',
            width: 190,
            render: (_, { warehouseName, toWarehouseName }) => `${warehouseName} → ${toWarehouseName}`,
            // Boolean keeps a 0 or null from becoming the text under the route; false stands for
            // no text.
            below: ({ inTransit }) => Boolean(inTransit) && translate('wms.doc.inTransitTransfer'),
          },
        ]
      : [
          { title: typeLabel, dataIndex: 'bizType', width: 100, dict: typeDict },
          { title: categoryLabel, key: 'category', dataIndex: 'ioCategory', width: 100, dict: categoryDict },
          {
            title: translate('wms.common.warehouse'),
            key: 'warehouse',
            dataIndex: 'warehouseName',
            width: 105,
          },
        ]
  return [
    {
      title: translate('wms.common.docNo'),
      key: 'docNo',
      dataIndex: 'docNo',
      width: 170,
      below: origin,
      belowTitle: translate('wms.doc.origin'),
    },
    ...places,
    { title: translate('wms.common.bizDate'), dataIndex: 'bizDate', width: 105 },
    numberColumn(translate('wms.common.totalQty'), 'totalQty', 110, signedQty),
    { title: translate('common.field.status'), dataIndex: 'status', width: 90, dict: 'wms_doc_status' },
    { title: translate('wms.common.createBy'), dataIndex: 'createByName', width: 85 },
    {
      title: translate('wms.doc.confirmed'),
      key: 'confirmed',
      width: 130,
      // A name counts only together with a confirmation time. If either is missing, the cell shows
      // a dash.
      render: (_, { confirmTime, confirmByName }) => (confirmTime && confirmByName) || '-',
      below: ({ confirmTime }) => confirmTime,
      belowTitle: translate('wms.doc.confirmTime'),
    },
    { title: translate('common.field.remark'), dataIndex: 'remark', width: 120, ellipsis: true },
    { title: translate('common.field.createTime'), dataIndex: 'createTime', width: 115 },
  ]
}

/**
 * Where a document came from: its source number, the document it reverses, both or neither. A part
 * that is missing goes to dotted as an empty or other falsy value.
 */
function origin({ sourceNo, redOf, redOfNo }: StockDocRow): string {
  const source = sourceNo && translate('wms.doc.sourceN', { no: sourceNo })
  // redOf decides whether this is a reversal. The number is only nicer to read, so with redOf 7
  // and no redOfNo the text names 7.
  const reversal = redOf && translate('wms.doc.reverseOfN', { no: redOfNo || redOf })
  return dotted(source, reversal)
}
