/*
 * Builds the data of the warehouse screen from stock movements, current stock, deliveries and
 * stock documents. Receipts and issues are picked out of the movements once and then cut by day,
 * month or type, while the list of latest documents goes back to all movements so that transfers
 * and counts appear too. Positive stock rows feed the totals, the warehouses and the alerts. The
 * viewer supplies both the database and the language for labels.
 */
import type { WarehouseScreenData } from '../../../../src/api/bi/screen.ts'
import { movements, stock, type Movement, type StoredStock } from '../../../books/stockTables.ts'
import { day } from '../../../clock.ts'
import { sumOf } from '../../../money.ts'
import type { Call } from '../../../module.ts'
import type { Database } from '../../../state.ts'
import { deliveries } from '../../scm/deliveryBook.ts'
import { tradeDocs } from '../../scm/tradeBook.ts'
import { materials } from '../../wms/catalogue.ts'
import { isLowStock, stockDocs } from '../../wms/docBook.ts'
import { warehouseName } from '../../wms/stockNames.ts'
import { groups, isThisMonth, labelOf, lastFortnight, LATEST } from './sums.ts'

/**
 * Just the two parts of a call that are needed, so the screen does not depend on a request's body
 * or parameters.
 */
type Viewer = Pick<Call, 'db' | 'say'>

/**
 * Takes the size of the net sum: rows of -5 and -3 give 8, but rows of 5 and -3 give 2. Callers
 * must therefore not mix directions where they want a gross quantity.
 */
const qtyOf = (rows: readonly { qty: number }[]) => Math.abs(sumOf(rows, ({ qty }) => qty))
/**
 * A document with several movement lines counts once.
 */
const docCount = (rows: Movement[]) => new Set(rows.map(({ docNo }) => docNo)).size
/**
 * One material held in several warehouses or batches counts once.
 */
const skuCount = (rows: StoredStock[]) => new Set(rows.map(({ materialId }) => materialId)).size

/** The screen has its own words for the types of receipts and issues, but not for these. */
function typeLabel({ db, say }: Viewer, { bizType, docBizType }: Movement): string {
  if (bizType === 'TRANSFER') return say('调拨', 'Transfer')
  if (bizType === 'CHECK') return say('盘点', 'Stock Count')
  // Movements other than IN look up the issue types, so transfers and counts have to be handled
  // before this.
  return labelOf(db, bizType === 'IN' ? 'wms_in_type' : 'wms_out_type', docBizType)
}

/**
 * Groups appear in the order of their first movement, so the last ones are the documents that
 * began latest in the table, and reversing puts the newest on top.
 */
function latestDocs(viewer: Viewer): WarehouseScreenData['docs'] {
  const { db } = viewer
  return groups(db(movements).rows, ({ docNo }) => docNo)
    .slice(-LATEST)
    .reverse()
    .map(([docNo, lines]) => {
      // Groups are never empty, so the first line exists and stands for the whole document. It
      // also sets the direction that is counted: a transfer with lines of -5 and 5 shows 5, where
      // adding both would show 0.
      const first = lines[0]!
      return {
        time: first.createTime,
        docNo,
        kind: first.bizType,
        bizType: first.docBizType,
        typeLabel: typeLabel(viewer, first),
        warehouse: warehouseName(db, first.warehouseId),
        // A transfer has a line out and a line in for the same goods.
        qty: qtyOf(lines.filter(({ qty }) => qty > 0 === first.qty > 0)),
      }
    })
}

/**
 * Low stock starts from the materials rather than from the stock rows, so that a material with
 * nothing left can still be listed, with quantity 0. Expiring goods are listed by stock row, and
 * since the limit has no lower end, goods already past their date are included.
 */
function alerts(db: Database, held: StoredStock[]) {
  const byMaterial = new Map(groups(held, ({ materialId }) => materialId))
  return {
    lowStock: db(materials)
      .rows.filter(({ id, status, isTemplate }) => status === 1 && !isTemplate && isLowStock(db, id))
      .map(({ id, name, spec, safetyStock }) => ({
        name: [name, spec].filter(Boolean).join(' '),
        qty: qtyOf(byMaterial.get(id) ?? []),
        safety: safetyStock ?? 0,
      })),
    expiring: held.flatMap(({ materialId, batchNo, expiryDate, qty }) =>
      expiryDate && expiryDate <= day(30)
        ? [{ name: db(materials).get(materialId).name, batchNo, expiryDate, qty }]
        : [],
    ),
  }
}

export function warehouseScreen(viewer: Viewer): WarehouseScreenData {
  const { db } = viewer
  // Transfers and counts are left out, so moving goods between warehouses does not raise the day's
  // figures.
  const flows = db(movements).rows.filter(({ bizType }) => bizType === 'IN' || bizType === 'OUT')
  // Without a date it means today, worked out anew at each call.
  const moved = (kind: string, date = day()) =>
    flows.filter(({ bizType, bizDate }) => bizType === kind && bizDate === date)
  const month = flows.filter(({ bizDate }) => isThisMonth(bizDate))
  // Rows at zero or below are dropped here, which keeps them out of the totals, the warehouses and
  // the expiry list alike.
  const held = db(stock).rows.filter(({ qty }) => qty > 0)
  const waiting = db(deliveries).rows.filter(({ status }) => status === 'PENDING' || status === 'PICKED')
  // Worked out once, so that the two counts among the key figures match the lists returned below.
  const { lowStock, expiring } = alerts(db, held)
  return {
    kpi: {
      todayInQty: qtyOf(moved('IN')),
      todayInDocs: docCount(moved('IN')),
      todayOutQty: qtyOf(moved('OUT')),
      todayOutDocs: docCount(moved('OUT')),
      pendingPick: waiting.filter(({ status }) => status === 'PENDING').length,
      pendingShip: waiting.filter(({ status }) => status === 'PICKED').length,
      shippedToday: db(tradeDocs).rows.filter(({ kind, bizDate }) => kind === 'salesOut' && bizDate === day())
        .length,
      transit: db(stockDocs).rows.filter(({ status }) => status === 'TRANSIT').length,
      skus: skuCount(held),
      stockQty: qtyOf(held),
      lowStock: lowStock.length,
      expiring: expiring.length,
    },
    trend: lastFortnight().map((date) => ({
      day: date,
      inQty: qtyOf(moved('IN', date)),
      outQty: qtyOf(moved('OUT', date)),
    })),
    deliveries: waiting
      .map(({ deliveryNo, customerName, warehouseId, shipDate, status }) => ({
        deliveryNo,
        customer: customerName,
        warehouse: warehouseName(db, warehouseId),
        shipDate,
        status,
        statusLabel: labelOf(db, 'scm_delivery_status', status),
      }))
      .sort((a, b) => (a.shipDate ?? '9').localeCompare(b.shipDate ?? '9')),
    warehouses: groups(held, ({ warehouseId }) => warehouseId)
      .map(([id, rows]) => ({ name: warehouseName(db, id), qty: qtyOf(rows), skus: skuCount(rows) }))
      .sort((a, b) => b.qty - a.qty),
    byType: groups(month, ({ bizType, docBizType }) => `${bizType} ${docBizType}`)
      .map(([, lines]) => {
        // The joined key is dropped, and both of its parts are read from the first line, which
        // shares them with the rest of its group.
        const first = lines[0]!
        return {
          kind: first.bizType,
          value: first.docBizType ?? '',
          label: typeLabel(viewer, first),
          qty: qtyOf(lines),
        }
      })
      .sort((a, b) => b.qty - a.qty),
    docs: latestDocs(viewer),
    lowStock,
    expiring,
  }
}
