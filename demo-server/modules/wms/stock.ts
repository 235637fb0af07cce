// What is in stock now, and what of it is held or reserved.
import type { ReservationRow } from '../../../src/api/wms/reservation.ts'
import type { StockRow, StockSummaryRow, StockTotals } from '../../../src/api/wms/stock.ts'
import { releaseHold } from '../../books/holds.ts'
import { releaseReservation } from '../../books/reservations.ts'
import {
  freeQty,
  holds,
  isOwned,
  movements,
  reservations,
  serials,
  stock,
  unitCostOf,
  type Hold,
  type Reservation,
  type StoredStock,
} from '../../books/stockTables.ts'
import { defineModule, type Call } from '../../module.ts'
import { round2, round4, sumOf } from '../../money.ts'
import { toPage } from '../../resource.ts'
import { isFound } from '../../search.ts'
import type { Database } from '../../state.ts'
import { materials } from './catalogue.ts'
import { isLowStock } from './docBook.ts'
import { enquiriesGroup } from './menuGroups.ts'
import { COST_PERM, equals, materialNames, named, wantedMaterials } from './stockNames.ts'

/**
 * The common filter behind lists, summaries and totals. Slots with quantity 0 are still included;
 * each caller decides whether to show them.
 */
function slotsFor(call: Call): StoredStock[] {
  const { db, query } = call
  const wanted = wantedMaterials(call)
  return db(stock).rows.filter(
    (row) =>
      wanted.has(row.materialId) &&
      equals(row.warehouseId, query.warehouseId) &&
      equals(row.locationId, query.locationId) &&
      isFound(query.batchNo, row.batchNo),
  )
}

/** A supplier's goods on consignment are worth nothing to the company. */
function costsOf({ db, can }: Call, materialId: number, slots: StoredStock[]) {
  // Without the right the fields are missing altogether, not null, and the test on costs checks
  // exactly that.
  if (!can(COST_PERM)) return {}
  return { unitCost: round4(unitCostOf(db, materialId)), amount: round2(worthOf(db, slots)) }
}

/**
 * Returns an unrounded sum so that callers round once at the end. Slots in warehouses that are not
 * the company's own add 0.
 */
const worthOf = (db: Database, slots: StoredStock[]): number =>
  slots.reduce(
    (sum, { warehouseId, materialId, qty }) =>
      sum + (isOwned(db, warehouseId) ? qty * unitCostOf(db, materialId) : 0),
    0,
  )

const byCode = (a: { materialCode: string }, b: { materialCode: string }) =>
  a.materialCode.localeCompare(b.materialCode)

/**
 * One row for each slot, so a material can appear several times, ordered by code and then batch.
 * Query values are text, hence the comparison with 'true'.
 */
const stockRows = (call: Call): StockRow[] =>
  slotsFor(call)
    .filter(({ qty }) => qty || call.query.showZero === 'true')
    .map((row) => Object.assign(named(call.db, row), costsOf(call, row.materialId, [row])))
    .toSorted((a, b) => byCode(a, b) || (a.batchNo ?? '').localeCompare(b.batchNo ?? ''))

/** What has run out is the lowest stock of all, so it is listed with the low whether or not zeros are shown. */
function summaryRows(call: Call): StockSummaryRow[] {
  const { db, query } = call
  const slots = slotsFor(call)
  // Starts from the materials and not from the slots, because a material that has run out may have
  // no slot left and would otherwise never be listed as low.
  const rows = [...wantedMaterials(call)].flatMap((materialId) => {
    const { safetyStock, isTemplate } = db(materials).get(materialId)
    const own = slots.filter((row) => row.materialId === materialId)
    // Templates are skipped. With a warehouse chosen, so are materials without a slot there, which
    // would otherwise fill the list with goods never kept in it.
    if (isTemplate || (query.warehouseId && !own.length)) return []
    const [qty, frozenQty] = [sumOf(own, (row) => row.qty), sumOf(own, (row) => row.frozenQty)]
    // The low list ignores `showZero` and asks `isLowStock`, passing the warehouse if one is
    // chosen; a missing one turns into NaN and then undefined. The normal list shows what has a
    // quantity, or everything on request.
    const isListed =
      query.lowStock === 'true'
        ? isLowStock(db, materialId, Number(query.warehouseId) || undefined)
        : qty || query.showZero === 'true'
    if (!isListed) return []
    const costs = costsOf(call, materialId, own)
    // When the user may not see costs, `costs` is an empty object and adds nothing to the row.
    return { materialId, safetyStock, qty, frozenQty, ...materialNames(db, materialId), ...costs }
  })
  return rows.toSorted(byCode)
}

export default defineModule({
  name: 'wms',
  menus: {
    '/wms': [
      enquiriesGroup(
        {
          id: 4021,
          name: ['库存查询', 'Stock'],
          path: 'stock',
          component: 'wms/stock/index',
          icon: 'DatabaseOutlined',
          perms: 'wms:stock:list',
          roles: ['warehouse', 'gm', 'purchaser', 'planner', 'accountant'],
          buttons: { [COST_PERM]: ['查看成本', 'See costs'] },
        },
        {
          id: 4025,
          name: ['库存冻结', 'Quality Hold'],
          path: 'hold',
          component: 'wms/hold/index',
          icon: 'SafetyOutlined',
          perms: 'wms:hold:list',
          roles: ['warehouse', 'gm', 'quality'],
          buttons: { 'wms:hold:release': ['放行', 'Release'] },
        },
        {
          id: 4026,
          name: ['库存预留', 'Reservations'],
          path: 'reservation',
          component: 'wms/reservation/index',
          icon: 'FlagOutlined',
          perms: 'wms:reservation:list',
          roles: ['warehouse', 'gm', 'sales'],
          buttons: { 'wms:reservation:release': ['释放', 'Release'] },
        },
      ),
    ],
  },

  routes({ db, get, post, del, resource }) {
    const reading = { perm: 'wms:stock:list' }
    // Pickers on other pages read it too.
    get('/wms/stock', (call) => toPage(stockRows(call), call.query))
    get('/wms/stock/summary', (call) => toPage(summaryRows(call), call.query), reading)
    get<StockTotals>(
      '/wms/stock/total',
      (call) => {
        // Uses the same functions as the two lists, so the totals cover all their rows and not
        // just the current page.
        const rows = call.query.summary === 'true' ? summaryRows(call) : stockRows(call)
        // The slots know nothing of the low-stock choice made in `summaryRows`, so they are
        // narrowed to the listed materials before their worth is added up.
        const listed = new Set(rows.map(({ materialId }) => materialId))
        // The rounded amounts of hundreds of rows would come to some cents more or less than the ledger has.
        const slots = slotsFor(call).filter(({ materialId }) => listed.has(materialId))
        // Here a hidden amount is null, as the totals have a fixed shape, while the rows leave it
        // out.
        return {
          qty: sumOf<StockTotals>(rows, ({ qty }) => qty),
          amount: call.can(COST_PERM) ? round2(worthOf(db, slots)) : null,
        }
      },
      reading,
    )
    get<Record<number, number>>(
      '/wms/stock/unit-cost',
      ({ query: { materialIds = '' } }) => {
        // Dropping empty pieces matters because splitting an empty text still gives one: without
        // the filter it would become material 0.
        const ids = materialIds.split(',').filter(Boolean).map(Number)
        // A material whose cost is 0 gets no entry, so the reader has to expect missing ids.
        return Object.fromEntries(
          ids.map((id) => [id, round4(unitCostOf(db, id))]).filter(([, cost]) => cost),
        )
      },
      { perm: COST_PERM },
    )
    // Lists the pieces of one slot. Warehouse and material are both needed: a missing one becomes
    // NaN, which equals nothing, and the answer is an empty list.
    get<string[]>('/wms/stock/serials', ({ query }) =>
      db(serials)
        .rows.filter(
          (piece) =>
            piece.status === 'IN_STOCK' &&
            piece.warehouseId === Number(query.warehouseId) &&
            piece.materialId === Number(query.materialId) &&
            // A slot without a location is one of its own.
            (piece.locationId ?? 0) === Number(query.locationId ?? 0) &&
            equals(piece.batchNo, query.batchNo),
        )
        .map(({ serialNo }) => serialNo),
    )

    resource('/wms/hold', holds, {
      only: ['list'],
      perms: 'wms:hold',
      search: ['materialCode', 'materialName', 'sourceNo', 'docNo'],
      // The hold's own `sourceNo` is shown as `docNo`, and `sourceNo` becomes that of the movement
      // behind the hold. If the movement has none, both show the same number. `docNo` is set after
      // the spread so that it wins over a field of that name.
      show: (hold: Hold) => ({
        ...named(db, hold),
        docNo: hold.sourceNo,
        sourceNo: db(movements).get(hold.movementId).sourceNo ?? hold.sourceNo,
      }),
    })
    post<void, { remark: string | null }>(
      '/wms/hold/:id/release',
      (call) => releaseHold(call, call.id, call.body.remark),
      { perm: 'wms:hold:release' },
    )

    resource('/wms/reservation', reservations, {
      only: ['list'],
      perms: 'wms:reservation',
      search: ['materialCode', 'materialName'],
      show: (row: Reservation): ReservationRow => named(db, row),
    })
    del('/wms/reservation/:id', (call) => releaseReservation(call, call.id), {
      perm: 'wms:reservation:release',
    })
    // Answers the free quantity in one warehouse by material id. Unlike the unit costs, a result
    // of 0 keeps its entry.
    get<Record<number, number>>('/wms/reservation/free', ({ query: { warehouseId, materialIds = '' } }) =>
      Object.fromEntries(
        materialIds.split(',').map((id) => [id, freeQty(db, Number(id), Number(warehouseId))]),
      ),
    )
  },
})
