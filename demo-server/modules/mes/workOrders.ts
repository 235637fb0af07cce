/*
 * Serves the work order pages of the module: their menu entry, the dashboard counts and the
 * routes. A route takes the order by the id in its path and hands the change to workOrderBook.ts
 * or workOrderDocs.ts, then answers with little more than an id or a document number. Reading goes
 * through the show functions, which add names to stored ids. They also blank cost fields for users
 * without COST_PERM, and the stock document routes drop prices that such users send.
 */
import type {
  WoCloseCost,
  WoDoc,
  WoDocPayload,
  WoReportPayload,
  WoReworkPayload,
  WorkOrder,
  WorkOrderPayload,
  WorkOrderRow,
  WoSplitPayload,
} from '../../../src/api/mes/wo.ts'
import { Refusal } from '../../answers.ts'
import { defineModule, type Call } from '../../module.ts'
import { codeRule } from '../../numbers.ts'
import { toPage } from '../../resource.ts'
import type { Database } from '../../state.ts'
import { COST_PERM, materialNames, warehouseName } from '../wms/stockNames.ts'
import { productionGroup } from './menuGroups.ts'
import { workCenters } from './plant.ts'
import {
  changeWorkOrderQty,
  closeWorkOrder,
  closingCost,
  draftWorkOrder,
  editWorkOrder,
  isInProgress,
  isLate,
  lacksMaterials,
  releaseWorkOrder,
  reportWork,
  splitWorkOrder,
  woDocs,
  woReports,
  workOrders,
  type StoredWoDoc,
  type StoredWorkOrder,
} from './workOrderBook.ts'
import { issueMaterials, receiveProducts, receiveScrap, returnMaterials } from './workOrderDocs.ts'

/** Supplements, moulds and inspections look work orders up, too. */
const READERS = ['mes:wo:list', 'mes:supplement:add', 'mes:mold:issue', 'mes:qc:add', 'mes:qc:edit']

/**
 * Takes the material lines and operations out of the row, so a list stays small; showLines
 * supplies them for the detail.
 */
function showRow(
  { materials: _lines, ops: _ops, ...order }: StoredWorkOrder,
  { db, can }: Call,
): WorkOrderRow {
  // The order of the spreads matters: the nulls come after the order's own fields and so replace
  // them. With the permission, false is spread, which adds nothing. An empty warehouse name turns
  // into null.
  return {
    ...order,
    ...materialNames(db, order.materialId),
    ...(!can(COST_PERM) && { closeCost: null, closeStockCost: null }),
    warehouseName: warehouseName(db, order.warehouseId) || null,
  }
}

/**
 * Names are looked up at each reading and put on copies of the lines, so a renamed work center
 * shows at once. One that no longer exists gives an empty name, not an error.
 */
const showLines = (db: Database, order: StoredWorkOrder): Pick<WorkOrder, 'materials' | 'ops'> => ({
  materials: order.materials.map((line) => ({ ...line, ...materialNames(db, line.materialId) })),
  ops: order.ops.map((op) => ({ ...op, workCenterName: db(workCenters).find(op.workCenterId)?.name ?? '' })),
})

/**
 * The four cost fields stay present but null without the permission, on a new object; the stored
 * document keeps its amounts.
 */
const showDoc = (doc: StoredWoDoc, { db, can }: Call): WoDoc => ({
  ...doc,
  ...(!can(COST_PERM) && { materialCost: null, laborCost: null, overheadCost: null, stockCostAdjust: null }),
  warehouseName: warehouseName(db, doc.warehouseId),
})

/**
 * Picks the seven fields that a client may set on a new order. Other keys in the body, such as a
 * status or a source, never reach draftWorkOrder this way.
 */
const ownFields = ({ materialId, bomId, qty, planStart, planEnd, warehouseId, remark }: WorkOrderPayload) => {
  return { materialId, bomId, qty, planStart, planEnd, warehouseId, remark }
}

/**
 * The button permissions are the ones that the routes below demand, and some cover two actions:
 * release also closes, change also splits, issue also returns, finish also receives scrap. A new
 * action needs its permission in both places.
 */
export default defineModule({
  name: 'mes',
  menus: {
    '/mes': [
      productionGroup({
        id: 6201,
        name: ['生产工单', 'Work Orders'],
        path: 'wo',
        component: 'mes/wo/index',
        icon: 'ProfileOutlined',
        perms: 'mes:wo:list',
        roles: ['planner', 'workshop', 'warehouse', 'gm'],
        buttons: {
          'mes:wo:add': ['新增工单', 'Add work orders'],
          'mes:wo:edit': ['修改工单', 'Edit work orders'],
          'mes:wo:release': ['下达与关闭', 'Release and close'],
          'mes:wo:change': ['改量与拆分', 'Change and split'],
          'mes:wo:issue': ['领料与退料', 'Issue and return'],
          'mes:wo:report': ['报工', 'Report work'],
          'mes:wo:finish': ['完工与报废入库', 'Receive goods and scrap'],
        },
        buttonRoles: {
          'mes:wo:add': ['planner', 'workshop'],
          'mes:wo:edit': ['planner', 'workshop'],
          'mes:wo:release': ['planner', 'workshop'],
          'mes:wo:change': ['planner', 'workshop'],
          'mes:wo:report': ['planner', 'workshop'],
          'mes:wo:issue': ['planner', 'workshop', 'warehouse'],
          'mes:wo:finish': ['planner', 'workshop', 'warehouse'],
        },
      }),
    ],
  },
  records: { mes_wo: ['/mes/wo', 'mes:wo:edit'] },
  codeRules: {
    mes_wo: codeRule(['生产工单', 'Work order'], 'WO'),
    mes_wo_doc: codeRule(['工单单据', 'Work order document'], 'WD'),
  },

  // Counts are worked out from the stored orders at each call. A user who may not list orders gets
  // no dashboard entries at all.
  dashboard({ db, can, say }) {
    if (!can('mes:wo:list')) return {}
    const { rows } = db(workOrders)
    const running = rows.filter(isInProgress)
    const about = { module: say('生产制造', 'Manufacturing'), link: '/mes/wo' }
    const waiting = (title: string, perm: string, filter: string, own: StoredWorkOrder[]) => ({
      ...about,
      title,
      count: can(perm) ? own.length : 0,
      level: 'normal' as const,
      link: `/mes/wo?${filter}`,
    })
    const drafts = rows.filter(({ status }) => status === 'DRAFT')
    const toSupply = rows.filter(lacksMaterials)
    return {
      todos: [
        waiting(say('待下达的工单', 'Work orders to release'), 'mes:wo:release', 'status=DRAFT', drafts),
        waiting(say('待领料的工单', 'Work orders to supply'), 'mes:wo:issue', 'toIssue=1', toSupply),
        {
          ...about,
          title: say('已过计划完工日的工单', 'Work orders past their planned finish'),
          count: can('mes:wo:change') ? rows.filter(isLate).length : 0,
          level: 'danger',
          link: '/mes/wo?late=1',
        },
      ],
      figures: [
        {
          key: 'wip',
          label: say('在制工单', 'Work orders in progress'),
          value: running.length,
          previous: null,
          kind: 'COUNT',
          link: about.link,
        },
      ],
    }
  },

  routes({ db, resource, get, post, put }) {
    const orderOf = ({ id }: { id: number }) => db(workOrders).get(id)
    // The query holds text, so it is converted before the strict comparison: '12' finds the rows
    // whose woId is 12. A missing woId becomes NaN, which equals nothing, and the list is empty.
    // Rows added last come first.
    const ofOrder = <T extends { woId: number }>(rows: T[], { query }: Call) =>
      rows.filter(({ woId }) => woId === Number(query.woId)).toReversed()
    const needs = (action: string) => ({ perm: `mes:wo:${action}` })

    resource('/mes/wo', workOrders, {
      only: ['list', 'get'],
      perms: { read: READERS, write: 'mes:wo:edit' },
      search: ['materialCode', 'materialName'],
      date: 'planStart',
      filters: {
        // Any value but 'true' lets each row pass. The stored order is fetched again by id, since
        // the rows of showRow have lost their materials and operations.
        late: ({ id }, value) => value !== 'true' || isLate(db(workOrders).get(id)),
        toIssue: ({ id }, value) => value !== 'true' || lacksMaterials(db(workOrders).get(id)),
      },
      show: showRow,
      detail: (order) => showLines(db, order),
    })
    // Filtering comes before paging, so toPage receives the documents of this one order only.
    get(
      '/mes/wo/docs',
      (call) =>
        toPage(
          ofOrder(db(woDocs).rows, call).map((doc) => showDoc(doc, call)),
          call.query,
        ),
      needs('list'),
    )
    // Labor and overhead cost are left out for everybody here, even with COST_PERM, whereas
    // showDoc only blanks them for those without it.
    get(
      '/mes/wo/reports',
      (call) =>
        toPage(
          ofOrder(db(woReports).rows, call).map(({ laborCost: _l, overheadCost: _o, ...report }) => report),
          call.query,
        ),
      needs('list'),
    )
    get<WoCloseCost>(
      '/mes/wo/:id/close-cost',
      (call) => {
        const [order, costVisible] = [orderOf(call), call.can(COST_PERM)]
        // Without the permission closingCost is not even called. The three nulls go out with
        // costVisible false, so the page can tell hidden amounts from amounts of zero.
        const amounts = costVisible ? closingCost(db, order) : { total: null, toStock: null, toExpense: null }
        return { standard: false, finishedQty: order.finishedQty, costVisible, ...amounts }
      },
      needs('release'),
    )

    post<number, WorkOrderPayload>(
      '/mes/wo',
      (call) => draftWorkOrder(call, ownFields(call.body)).id,
      needs('add'),
    )
    put<void, WorkOrderPayload>(
      '/mes/wo/:id',
      (call) => editWorkOrder(call, orderOf(call), call.body),
      needs('edit'),
    )
    post<number, WoReworkPayload>(
      '/mes/wo/rework',
      (call) => {
        const { sourceWoId } = call.query
        // The source order is optional; without one the rework order is drafted with no
        // sourceWoId.
        const origin = sourceWoId ? db(workOrders).get(sourceWoId) : undefined
        // Checked before anything is drafted, so a refusal leaves no order behind. A source order
        // for material 5 cannot lead to rework of material 7.
        if (origin && origin.materialId !== call.body.materialId) {
          throw new Refusal('返工产品与来源工单不一致', 'The product is not that of the source order')
        }
        // A rework order starts without a bill of materials, whatever bomId the body holds.
        const fields = ownFields({ ...call.body, bomId: null })
        return draftWorkOrder(call, { ...fields, source: 'REWORK', sourceWoId: origin?.id }).id
      },
      needs('add'),
    )
    post('/mes/wo/:id/release', (call) => releaseWorkOrder(call, orderOf(call)), needs('release'))
    post('/mes/wo/:id/close', (call) => closeWorkOrder(call, orderOf(call)), needs('release'))
    put<void, { qty: number }>(
      '/mes/wo/:id/qty',
      (call) => changeWorkOrderQty(call, orderOf(call), call.body.qty),
      needs('change'),
    )
    post<number, WoSplitPayload>(
      '/mes/wo/:id/split',
      (call) => splitWorkOrder(call, orderOf(call), call.body).id,
      needs('change'),
    )
    post<number, WoReportPayload>(
      '/mes/wo/:id/report',
      (call) => reportWork(call, orderOf(call), call.body).id,
      needs('report'),
    )
    // One handler serves four kinds of stock document; the third entry names the permission. The
    // const assertion keeps each entry a tuple, without which book would be typed as a string or a
    // function and could not be called.
    for (const [kind, book, action] of [
      ['issue', issueMaterials, 'issue'],
      ['return', returnMaterials, 'issue'],
      ['finish', receiveProducts, 'finish'],
      ['scrap', receiveScrap, 'finish'],
    ] as const) {
      post<string, WoDocPayload>(
        `/mes/wo/:id/${kind}`,
        (call) => {
          const { body, can } = call
          // Prices from a user without COST_PERM are set to null before booking, so an item sent
          // with costPrice 9 arrives without it. A body without items stays without them.
          const items = can(COST_PERM)
            ? body.items
            : body.items?.map((item) => ({ ...item, costPrice: null }))
          return book(call, orderOf(call), { ...body, items }).docNo
        },
        needs(action),
      )
    }
  },
})
