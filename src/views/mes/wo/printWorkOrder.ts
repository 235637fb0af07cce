/*
 * Lays out a work order for printing: header fields, a table of its materials, a section for its
 * operations and places to sign. The data comes from the order passed in; nothing is fetched here.
 */
import type { WoMaterial, WorkOrder } from '@/api/mes/wo'
import type { PrintColumn } from '@/composables/print/printDoc'
import { localizePrintName } from '@/composables/print/names'
import { printDocuments } from '@/composables/print/printDocuments'
import { standardPrintColumns } from '@/composables/print/registry'
import { formatQty, formatUsage, materialText, qtyText } from '@/utils/wms/helpers'

/**
 * Used twice: as the title on the sheet, and localized, followed by the order number, as the
 * second argument of the print call.
 */
const TITLE = '生产任务单'

const quantity = (title: string, value: (line: WoMaterial) => string): PrintColumn<WoMaterial> => ({
  title,
  align: 'right',
  value,
})

/** The task sheet; what the operations yield is filled in by hand. */
export function printWorkOrder(order: WorkOrder): Promise<void> {
  // The last three columns have a title but no key, so they are tied to no field of an operation.
  const operations = {
    title: '工序',
    columns: [
      { title: '工序号', key: 'seq' },
      { title: '工序', key: 'name' },
      { title: '工作中心', key: 'workCenterName' },
      ...['合格数', '报废数', '操作员'].map((title) => ({ title })),
    ],
    rows: order.ops,
  }
  // The operations section is dropped when the order has none. A supplement of 0 or null leaves
  // its cell empty, whereas the other quantities go through their formatter whatever they are.
  return printDocuments<WoMaterial>(
    {
      title: TITLE,
      no: order.woNo,
      fields: [
        ['产品', materialText(order)],
        ['BOM 版本', order.bomVersion],
        ['计划数量', qtyText(order.qty, order.unit)],
        ['计划开工', order.planStart],
        ['计划完工', order.planEnd],
        ['完工入库仓库', order.warehouseName],
      ],
      columns: [
        ...standardPrintColumns<WoMaterial>(),
        quantity('单位用量', ({ unitQty }) => formatUsage(unitQty)),
        quantity('需求数量', ({ requiredQty }) => formatQty(requiredQty)),
        quantity('补料', ({ supplementQty }) => (Number(supplementQty) ? formatQty(supplementQty) : '')),
        quantity('已领', ({ issuedQty }) => formatQty(issuedQty)),
      ],
      rows: order.materials,
      sections: order.ops.length ? [operations] : [],
      note: order.remark,
      signs: [['制单', order.createByName], '生产主管', '仓库'],
    },
    `${localizePrintName(TITLE)} ${order.woNo}`,
    'mes.workOrder',
  )
}
