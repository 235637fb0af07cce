// How the stock came to be: all of it sums over the journal.
import type {
  BatchTraceRow,
  SerialLog,
  SerialTraceRow,
  StockFlowRow,
  StockInOutRow,
  StockLedger,
} from '../../../src/api/wms/stock.ts'
import type { Text } from '../../answers.ts'
import {
  batches,
  changesValue,
  movements,
  serials,
  stock,
  type Batch,
  type Movement,
  type SerialNumber,
} from '../../books/stockTables.ts'
import { defineModule, type Call, type PageMenu } from '../../module.ts'
import { round2, round4, sumOf } from '../../money.ts'
import { toPage } from '../../resource.ts'
import type { Database } from '../../state.ts'
import { stockDocs } from './docBook.ts'
import { enquiriesGroup } from './menuGroups.ts'
import {
  COST_PERM,
  equals,
  isInRange,
  materialNames,
  named,
  wantedMaterials,
  warehouseName,
} from './stockNames.ts'

const page = (id: number, name: Text, path: string, icon: string, role: string): PageMenu => ({
  id,
  name,
  path,
  component: `wms/${path}/index`,
  icon,
  perms: `wms:${path}:list`,
  roles: ['warehouse', 'gm', role],
})

/**
 * Drops partsCost, serials and unheld for every caller, and the price and cost fields as well
 * unless the caller has COST_PERM. The result is a new object, so callers can add to it without
 * changing the stored movement.
 */
function visible(
  { can }: Call,
  {
    bizPrice,
    costPrice,
    costAmount,
    partsCost: _parts,
    serials: _serials,
    unheld: _unheld,
    ...rest
  }: Movement,
) {
  return can(COST_PERM) ? { ...rest, bizPrice, costPrice, costAmount } : rest
}

/** Up to the range's end: those of a warehouse, or those that change what the whole company owns. */
function movementsFor(call: Call): Movement[] {
  const { db, query } = call
  const wanted = wantedMaterials(call)
  // Only the end date goes to isInRange, because ledger and inOut build their opening figures from
  // the rows before the begin date. Adding the begin date here would turn those openings into
  // zero.
  return db(movements).rows.filter(
    (row) =>
      wanted.has(row.materialId) &&
      isInRange(row.bizDate, { endDate: query.endDate }) &&
      (query.warehouseId ? equals(row.warehouseId, query.warehouseId) : changesValue(db, row)),
  )
}

/**
 * Splits the movements at the begin date: the earlier ones add up to the opening balance, the
 * others become rows with a running balance. An opening of 10 followed by +5 and -3 gives balances
 * of 15 and 12. Without a begin date the opening is zero.
 */
function ledger(call: Call): StockLedger {
  const {
    db,
    query: { beginDate = '' },
  } = call
  const costVisible = call.can(COST_PERM)
  // The slice below skips as many rows as lie before the begin date, which works only while the
  // list is in date order. The id settles the order within a day.
  const all = movementsFor(call).toSorted((a, b) => a.bizDate.localeCompare(b.bizDate) || a.id - b.id)
  const before = all.filter(({ bizDate }) => bizDate < beginDate)
  const opening = {
    qty: sumOf(before, ({ qty }) => qty),
    amount: round2(sumOf(before, (row) => row.costAmount)),
  }
  // Rows of type CHECK keep their own docId. The others find theirs by document number, or get
  // null when stockDocs has no such number.
  const docIds = new Map(db(stockDocs).rows.map(({ docNo, id }) => [docNo, id]))
  let { qty, amount } = opening
  const rows = all.slice(before.length).map((row) => {
    qty = round4(qty + row.qty)
    amount = round2(amount + row.costAmount)
    return Object.assign(visible(call, row), {
      docId: row.bizType === 'CHECK' ? row.docId : (docIds.get(row.docNo) ?? null),
      warehouseName: warehouseName(db, row.warehouseId),
      balanceQty: qty,
      balanceAmount: costVisible ? amount : null,
    })
  })
  return {
    beginDate,
    openingQty: opening.qty,
    openingAmount: costVisible ? opening.amount : null,
    costVisible,
    rows,
  }
}

const NOTHING_MOVED = {
  openQty: 0,
  purchaseIn: 0,
  productionIn: 0,
  salesReturn: 0,
  otherIn: 0,
  salesOut: 0,
  productionOut: 0,
  purchaseReturn: 0,
  otherOut: 0,
  closeQty: 0,
}

type Heading = [column: keyof typeof NOTHING_MOVED, sign: number]

/**
 * The sign turns outgoing quantities, which are negative in the journal, into positive figures: a
 * sale of -3 adds 3 to salesOut.
 */
const HEADINGS: Record<string, Heading> = {
  'IN PURCHASE': ['purchaseIn', 1],
  'IN PRODUCTION': ['productionIn', 1],
  'IN SALES_RETURN': ['salesReturn', 1],
  'OUT SALES': ['salesOut', -1],
  'OUT PRODUCTION': ['productionOut', -1],
  'OUT PURCHASE_RETURN': ['purchaseReturn', -1],
}

/** A reversal lessens the column of what it takes back. */
function headingOf({ bizType, docBizType, qty, reversalOf }: Movement): Heading {
  // Matters only for kinds without a heading of their own. A reversal has the opposite sign of
  // what it takes back, so -8 against an other receipt of 8 still lands in otherIn and brings it
  // to 0.
  const cameIn = reversalOf ? qty < 0 : qty > 0
  return HEADINGS[`${bizType} ${docBizType}`] ?? (cameIn ? ['otherIn', 1] : ['otherOut', -1])
}

/**
 * Gathers one row per material, in which closeQty equals openQty plus the in columns less the out
 * columns: opening 10, a purchase of 5 and a sale of -3 close at 12. A material without movements
 * up to the end date gets no row.
 */
function inOut(call: Call): StockInOutRow[] {
  const rows = new Map<number, StockInOutRow>()
  for (const movement of movementsFor(call)) {
    const { materialId, qty, bizDate } = movement
    const row = rows.get(materialId) ?? {
      materialId,
      ...materialNames(call.db, materialId),
      ...NOTHING_MOVED,
    }
    // movementsFor has already cut off what comes after the end date, so a row out of range here
    // is from before the begin date.
    const [column, sign]: Heading = isInRange(bizDate, call.query) ? headingOf(movement) : ['openQty', 1]
    row[column] = round4(row[column] + sign * qty)
    row.closeQty = round4(row.closeQty + qty)
    rows.set(materialId, row)
  }
  return [...rows.values()].toSorted((a, b) => a.materialCode.localeCompare(b.materialCode))
}

function journal(call: Call) {
  const { db, query } = call
  const wanted = wantedMaterials(call)
  const found = db(movements).rows.filter(
    (row) =>
      wanted.has(row.materialId) &&
      (['bizType', 'warehouseId', 'docNo', 'batchNo'] as const).every((key) =>
        equals(row[key], query[key]),
      ) &&
      isInRange(row.bizDate, query),
  )
  // Paging comes before naming, so names are looked up just for the rows of the page, last
  // recorded first.
  const { records, total } = toPage(found.toReversed(), query)
  return { records: records.map((row): StockFlowRow => named(db, visible(call, row))), total }
}

function showBatch(db: Database, batch: Batch): BatchTraceRow {
  const { materialId, batchNo } = batch
  // The batch number is matched together with its material, and the quantity adds up the slots of
  // every warehouse.
  const slots = db(stock).rows.filter((row) => row.materialId === materialId && row.batchNo === batchNo)
  return { ...batch, ...materialNames(db, materialId), qty: sumOf(slots, ({ qty }) => qty) }
}

export default defineModule({
  name: 'wms',
  menus: {
    '/wms': [
      enquiriesGroup(
        page(4022, ['库存流水', 'Movement Journal'], 'flow', 'UnorderedListOutlined', 'accountant'),
        page(4023, ['收发存汇总', 'In/Out Report'], 'inout', 'TableOutlined', 'accountant'),
        page(4024, ['批次与序列号', 'Batch & Serial Trace'], 'trace', 'NodeIndexOutlined', 'quality'),
      ),
    ],
  },

  routes({ db, get, resource }) {
    get('/wms/stock/history', ledger, { perm: ['wms:stock:list', 'wms:material:list'] })
    get('/wms/stock/in-out', (call) => toPage(inOut(call), call.query), { perm: 'wms:inout:list' })
    get('/wms/flow', journal, { perm: ['wms:flow:list', 'wms:trace:list'] })

    resource('/wms/trace/batch', batches, {
      only: ['list', 'get'],
      perms: 'wms:trace',
      search: ['materialCode', 'materialName'],
      show: (batch: Batch) => showBatch(db, batch),
      filters: {
        expireBefore: ({ expiryDate }, date) => expiryDate !== null && expiryDate <= date,
        inStock: ({ qty }, value) => value !== 'true' || qty > 0,
      },
    })
    resource('/wms/trace/serial', serials, {
      only: ['list'],
      perms: 'wms:trace',
      search: ['materialCode', 'materialName'],
      show: (piece: SerialNumber): SerialTraceRow => named(db, piece),
    })
    get<SerialLog[]>(
      '/wms/trace/serial/:id/logs',
      (call) => {
        const { materialId, serialNo } = db(serials).get(call.id)
        // The filter needs the stored row, since visible takes `serials` off. The direction is 1
        // for goods in and -1 for goods out.
        return db(movements)
          .rows.filter((row) => row.materialId === materialId && row.serials.includes(serialNo))
          .map((row) => Object.assign(named(db, visible(call, row)), { direction: Math.sign(row.qty) }))
      },
      { perm: 'wms:trace:list' },
    )
  },
})
