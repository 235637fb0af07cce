/*
 * Connects stock counts to the server: it declares their menu, number rule, approval process and
 * routes, and leaves the booking rules to checkBook. A snapshot of the stock supplies the lines to
 * be counted, the client sends them back with quantities, and confirming books or submits the
 * differences. Lines pass through showLine on their way out, which hides costs from callers
 * without the permission. The listener on stock movements enforces the freeze, and the history
 * hooks create sample counts through the same functions that the routes use.
 */
import type { StockCheckLine, StockCheckPayload, StockCheckRow } from '../../../src/api/wms/check.ts'
import type { Actor } from '../../access.ts'
import { stockMoved } from '../../books/stock.ts'
import { stock, unitCostOf } from '../../books/stockTables.ts'
import { day } from '../../clock.ts'
import { defineModule, type Call } from '../../module.ts'
import { round4 } from '../../money.ts'
import { codeRule } from '../../numbers.ts'
import type { Database } from '../../state.ts'
import { approver, flow, head } from '../workflow/design.ts'
import { matches, materials } from './catalogue.ts'
import {
  confirmCheck,
  draftCheck,
  editCheck,
  expectDraft,
  refuseWhileFrozen,
  stockChecks,
  type StoredCheck,
  type StoredCheckLine,
} from './checkBook.ts'
import { operationsGroup } from './menuGroups.ts'
import { locations, warehouseIds } from './places.ts'
import { COST_PERM } from './stockNames.ts'

/**
 * Snapshot lines have no id yet; they get one when a draft is saved.
 */
type Line = Omit<StoredCheckLine, 'id'>

const COUNTERS = ['wms:check:add', 'wms:check:edit']

/** What lies in the warehouse, in the order of its shelves and not yet counted. */
function snapshot(db: Database, warehouseId: number): Line[] {
  // Stock without a location sorts under the empty string and so comes first.
  const shelf = ({ locationId }: Line) => db(locations).find(locationId)?.code ?? ''
  const blank = { actualQty: null, serialNos: null, remark: null, costPrice: null, diffAmount: null }
  // Rows with a quantity of 0 are left out, so a count drafted from the snapshot does not list
  // emptied slots.
  return db(stock)
    .rows.filter((row) => row.warehouseId === warehouseId && row.qty)
    .map(({ locationId, materialId, batchNo, qty }) => ({
      warehouseId,
      locationId,
      materialId,
      batchNo,
      bookQty: qty,
      ...blank,
    }))
    .toSorted((a, b) => shelf(a).localeCompare(shelf(b)))
}

/**
 * Whoever enters counts also enters the cost price of gains, so these permissions reveal that
 * price even without COST_PERM. The average cost and the booked difference still need COST_PERM
 * itself.
 */
const seesGainCosts = ({ can }: Call) => [COST_PERM, ...COUNTERS].some((perm) => can(perm))

/**
 * Adds the material's and location's current details to a line. Hidden amounts are sent as null,
 * so they look the same as amounts that are not set.
 */
function showLine(call: Call, line: Line): StockCheckLine {
  const { db, can } = call
  const { code, name, spec, unit, batchEnabled, serialEnabled } = db(materials).get(line.materialId)
  return {
    ...line,
    materialCode: code,
    materialName: name,
    spec,
    unit,
    batchEnabled,
    serialEnabled,
    locationCode: db(locations).find(line.locationId)?.code ?? null,
    costPrice: seesGainCosts(call) ? line.costPrice : null,
    avgCost: can(COST_PERM) ? round4(unitCostOf(db, line.materialId)) : null,
    diffAmount: can(COST_PERM) ? line.diffAmount : null,
  }
}

/** A few plentiful slots each time, of which one is a little short and one a little over. */
function spotCheck(by: Actor, turn: number): void {
  const { db } = by
  const warehouseId = warehouseIds.raw
  // More than 100 pieces leave room for the shortage of 2 below. Serial materials are left out
  // because their counts must list matching serial numbers.
  const isLoose = (line: Line) => line.bookQty > 100 && !db(materials).get(line.materialId).serialEnabled
  // One row with a frozen quantity excludes its material, whichever warehouse the row is in.
  const held = new Set(db(stock).rows.flatMap((row) => (row.frozenQty ? row.materialId : [])))
  const lines = snapshot(db, warehouseId).filter((line) => isLoose(line) && !held.has(line.materialId))
  // Takes each seventh line, starting further along with each turn: turn 9 has remainder 2 and
  // picks indexes 2, 9 and 16. Of these the first is counted 2 short, the second as booked and the
  // third 1 over; later ones match the books.
  const items = lines
    .filter((_, index) => index % 7 === turn % 7)
    .map((line, index) => ({ ...line, actualQty: line.bookQty + ([-2, 0, 1][index] ?? 0) }))
  // draftCheck refuses an empty list, so a turn without lines ends here.
  if (!items.length) return
  confirmCheck(by, draftCheck(by, { warehouseId, bizDate: day(), freeze: false, remark: '循环抽盘', items }))
}

export default defineModule({
  name: 'wms',
  menus: {
    '/wms': [
      operationsGroup({
        id: 4015,
        name: ['库存盘点', 'Stock Counts'],
        path: 'check',
        component: 'wms/check/index',
        icon: 'ReconciliationOutlined',
        perms: 'wms:check:list',
        roles: ['warehouse'],
        buttons: {
          'wms:check:add': ['新增', 'Add'],
          'wms:check:edit': ['盘点', 'Count'],
          'wms:check:confirm': ['确认', 'Confirm'],
          'wms:check:remove': ['删除', 'Delete'],
        },
      }),
    ],
  },
  codeRules: { wms_check: codeRule(['盘点单', 'Stock count'], 'CK') },
  processes: [
    {
      key: 'wms_check',
      name: '盘点差异审批',
      category: 'INVENTORY',
      icon: 'ReconciliationOutlined',
      document: '盘点单',
      perm: 'wms:check:list',
      variables: [
        { field: 'warehouseName', label: '盘点仓库', type: 'INPUT' },
        { field: 'bizDate', label: '盘点日期', type: 'DATE' },
        { field: 'diffCount', label: '差异行数', type: 'NUMBER' },
      ],
      unpublished: true,
      flow: flow(approver('仓库主管审批', head())),
    },
  ],
  listeners: [stockMoved.listen(refuseWhileFrozen)],
  // The second hook leaves an open draft: its lines come uncounted from the snapshot, and
  // confirmCheck refuses it until at least one quantity is entered. It does not freeze the
  // warehouse.
  history({ every, on }) {
    every(45, 'inspect', 'warehouse', spotCheck)
    on(-1, 'close', 'warehouse', (by) => {
      const warehouseId = warehouseIds.finished
      const items = snapshot(by.db, warehouseId)
      draftCheck(by, { warehouseId, bizDate: day(), freeze: false, remark: '成品仓全盘', items })
    })
  },
  routes({ db, get, post, put, resource }) {
    get<StockCheckLine[]>(
      '/wms/check/snapshot',
      (call) => {
        // Query values are text, hence the conversions. A missing warehouseId becomes NaN, which
        // equals no warehouse, and the answer is an empty list.
        const { warehouseId, locationId, keyword } = call.query
        return snapshot(db, Number(warehouseId))
          .filter((line) => !locationId || line.locationId === Number(locationId))
          .filter((line) => matches(db(materials).get(line.materialId), keyword))
          .map((line) => showLine(call, line))
      },
      { perm: [...COUNTERS, 'wms:check:confirm'] },
    )
    resource<StoredCheck, StockCheckRow>('/wms/check', stockChecks, {
      only: ['list', 'get', 'remove'],
      perms: 'wms:check',
      // The stock history opens the counts that it lists, and on phones they are counted.
      readers: ['wms:stock:list', 'wms:check:edit'],
      date: 'bizDate',
      // List rows carry only the number of lines; the lines themselves come with the detail, where
      // showLine masks the costs for the caller.
      show: ({ items, ...row }) => ({ ...row, itemCount: items.length }),
      detail: ({ items }, call) => ({
        costVisible: seesGainCosts(call),
        items: items.map((line) => showLine(call, line)),
      }),
      removing: expectDraft,
    })
    post<number, StockCheckPayload>('/wms/check', (call) => draftCheck(call, call.body).id, {
      perm: 'wms:check:add',
    })
    put<void, StockCheckPayload>(
      '/wms/check/:id',
      (call) => editCheck(call, db(stockChecks).get(call.id), call.body),
      {
        perm: 'wms:check:edit',
      },
    )
    // Answers true when the differences wait for approval and false when the count was closed at
    // once.
    post<boolean>('/wms/check/:id/confirm', (call) => confirmCheck(call, db(stockChecks).get(call.id)), {
      perm: 'wms:check:confirm',
    })
  },
})
