/*
 * Keeps production plans and compares them with the work orders made from them and the sales
 * orders they serve. Produced quantities aren't stored: showPlan derives them from the work
 * orders, and the list, the limit for new work orders and the dashboard rely on it.
 * unplannedProducts turns the open rest of a sale into draft plans, and followOrder brings later
 * cuts of that sale back into them. Both directions meet in otherQty, which has to be set again
 * whenever a quantity is entered. Work orders can be made from a plan only while it is CONFIRMED.
 */
import type { PlanWorkOrder, ProductionPlan, ProductionPlanPayload } from '../../../src/api/mes/plan.ts'
import type { ProductionPlanStatus } from '../../../src/enums.ts'
import { madeBy, type Actor, type Made } from '../../access.ts'
import { Refusal } from '../../answers.ts'
import { materialText } from '../../books/stockTables.ts'
import { day, isDate } from '../../clock.ts'
import { seenBy } from '../../dataScope.ts'
import { notify } from '../../messages.ts'
import { defineModule } from '../../module.ts'
import { round4, sumOf } from '../../money.ts'
import { codeRule, nextNo } from '../../numbers.ts'
import { defineTable, type Database } from '../../state.ts'
import {
  expectUnderWay,
  isUnderWay,
  openQty,
  orderClosed,
  orderRemoved,
  orders,
  orderSaved,
  type OrderNews,
  type StoredOrder,
} from '../scm/orderBook.ts'
import { orderTraced } from '../scm/orderTrace.ts'
import { materialByCode } from '../scm/pricing.ts'
import { materialNames } from '../wms/stockNames.ts'
import { standIn } from '../workflow/approvers.ts'
import { defaultBomOf } from './bomBook.ts'
import { planningGroup } from './menuGroups.ts'
import { toReceiveQty, usableQty } from './supply.ts'
import { draftWorkOrder, isOpen, workOrders, type StoredWorkOrder } from './workOrderBook.ts'

/**
 * The names and both quantities are left out because showPlan works them out on each reading.
 */
export interface StoredPlan
  extends Omit<ProductionPlan, 'materialCode' | 'materialName' | 'woQty' | 'finishedQty'>, Made {
  /**
   * Null for a plan entered by hand, which therefore never follows a sale.
   */
  salesOrderId: number | null
  /** What its sales order gets from elsewhere, by what was ordered when the plan's quantity was entered. */
  otherQty: number
}

export const productionPlans = defineTable<StoredPlan>()

/**
 * Work orders point to their plan by its number, which toWorkOrder writes into sourceNo. Repairs
 * aren't looked up here but through the order they repair, in givenBy.
 */
const ordersOf = (db: Database, { planNo }: StoredPlan) =>
  db(workOrders).rows.filter(({ sourceNo }) => sourceNo === planNo)

const finishedIn = ({ finishedQty }: StoredWorkOrder) => finishedQty

/** An order that has ended gives back what it didn't make. */
const expectedOf = (db: Database) => (order: StoredWorkOrder) =>
  round4(order.finishedQty + (isOpen(order) ? toReceiveQty(db, order) : 0))

/** Scrap, and what an ended order has made and never received. */
function failedQty(order: StoredWorkOrder): number {
  const scrap = sumOf(order.ops, ({ scrapQty }) => scrapQty)
  // Good pieces of the last operation are the ones ready to be received; an order without
  // operations has none.
  const made = order.ops.at(-1)?.goodQty ?? 0
  // With 3 scrapped, 95 good at the end and 90 received, an open order has failed 3, since the
  // other 5 may still come in. Once it has ended, they count too, which makes 8.
  return isOpen(order) ? scrap : round4(scrap + Math.max(0, made - order.finishedQty))
}

/** What a work order gives the plan, together with its failed pieces that are repaired. */
function givenBy(db: Database, order: StoredWorkOrder, qtyOf: (order: StoredWorkOrder) => number): number {
  // A repair belongs to the order whose pieces it mends, so it is found by that order's id.
  const repairs = db(workOrders).rows.filter(
    ({ woType, sourceWoId }) => woType === 'REWORK' && sourceWoId === order.id,
  )
  // Repairs can only make good what failed. An order that gives 90 with 8 failed and repairs for
  // 10 counts as 98, not 100.
  return round4(qtyOf(order) + Math.min(failedQty(order), sumOf(repairs, qtyOf)))
}

/**
 * Returns a copy, so changing the result doesn't change the plan. woQty can exceed qty, for
 * example after the sale was cut.
 */
export function showPlan(db: Database, plan: StoredPlan): ProductionPlan {
  const own = ordersOf(db, plan)
  return {
    ...plan,
    ...materialNames(db, plan.materialId),
    woQty: sumOf(own, (order) => givenBy(db, order, expectedOf(db))),
    finishedQty: sumOf(own, (order) => givenBy(db, order, finishedIn)),
  }
}

/** Also what its work orders have lost again. */
function hasRest(db: Database, plan: StoredPlan): boolean {
  return plan.status === 'CONFIRMED' && showPlan(db, plan).woQty < plan.qty
}

/**
 * Gives the plan back, so that callers can check and use it in one expression.
 */
export function expectPlan(plan: StoredPlan, status: ProductionPlanStatus): StoredPlan {
  if (plan.status === status) return plan
  throw new Refusal(
    `计划 ${plan.planNo} 当前状态不能执行此操作`,
    `The status of plan ${plan.planNo} does not allow this`,
  )
}

/**
 * Picks out just these four fields. An edit may send the whole row back, and its status, number or
 * order must not get into the plan.
 */
function termsOf(db: Database, { materialId, qty, dueDate, remark }: ProductionPlanPayload) {
  // Written as a negation so that a missing quantity or NaN is refused too.
  if (!(qty > 0) || !isDate(dueDate))
    throw new Refusal('请填写大于 0 的数量和需求日期', 'Enter a quantity above 0 and the due date')
  const name = materialText(db, materialId)
  if (!defaultBomOf(db, materialId))
    throw new Refusal(`${name} 没有可用的默认 BOM`, `${name} has no usable default BOM`)
  return { materialId, qty, dueDate, remark: remark || null }
}

/** Shipped or still to be shipped. */
function orderedQty(db: Database, salesOrderId: number | null, materialId: number): number {
  const sale = db(orders.sales).find(salesOrderId)
  // Nothing counts as ordered from a sale that is closed or not found, which makes followOrder
  // close a plan with no surplus of its own.
  if (!sale || sale.status === 'CLOSED') return 0
  const lines = sale.items.filter((line) => line.materialId === materialId)
  // Shipped pieces stay in the sum, so a delivery alone doesn't look like a cut.
  return sumOf(lines, (line) => line.doneQty + openQty(line))
}

/**
 * Planning 8600 of 9000 ordered gives 400. Planning 9500 gives -500, a surplus the planner wanted,
 * which followOrder keeps when the order shrinks.
 */
const otherQtyOf = (db: Database, salesOrderId: number | null, { materialId, qty }: ProductionPlanPayload) =>
  round4(orderedQty(db, salesOrderId, materialId) - qty)

/** Nobody makes what the customer has cancelled. Work orders are the planner's to change. */
function followOrder({ db }: Actor, { kind, order }: OrderNews): void {
  if (kind !== 'sales') return
  // Drafts follow the order as well as confirmed plans. The rows come oldest first.
  const plans = db(productionPlans).rows.filter(
    ({ salesOrderId, status }) => salesOrderId === order.id && status !== 'CLOSED',
  )
  // The newest gives way first, and the others needn't do so again.
  for (const plan of plans.toReversed()) {
    // The old quantity is read here because the message needs it after the plan has changed.
    const { planNo, materialId, createBy, qty: before } = plan
    // With 8800 ordered and 8600 from elsewhere, a plan for 400 goes down to 200.
    const qty = Math.max(0, round4(orderedQty(db, order.id, materialId) - plan.otherQty))
    // A plan is never raised here. What an order gains shows up in unplannedProducts and gets a
    // plan of its own.
    if (qty >= before) continue
    // What this plan gives up, the other plans no longer have to count as coming from elsewhere.
    // After a cut of 200, an older plan for 8600 has 400 - 200 = 200 in otherQty, and 8800 - 200
    // leaves it at 8600. Without this step it would be cut a second time. The value stops at 0,
    // and one already below 0 stays, so that a wanted surplus neither grows nor vanishes.
    for (const other of plans)
      if (other !== plan && other.materialId === materialId)
        other.otherQty = Math.max(Math.min(0, other.otherQty), round4(other.otherQty - (before - qty)))
    // A closed plan keeps its last quantity.
    if (qty) plan.qty = qty
    else plan.status = 'CLOSED'
    const { woQty } = showPlan(db, plan)
    notify(db, [standIn(db, createBy)?.id ?? createBy], {
      category: 'REMIND',
      title: `销售订单 ${order.orderNo} 已减少，计划 ${planNo} 由 ${before} ${qty ? `改为 ${qty}` : '关闭'}`,
      content: `${materialText(db, materialId)}${woQty > qty ? `：工单已安排 ${woQty}，请核对是否减少工单数量。` : ''}`,
      link: `/mes/plan?keyword=${planNo}`,
    })
  }
}

/**
 * termsOf comes first, so refused input doesn't use up a plan number.
 */
const draftPlan = (by: Actor, input: ProductionPlanPayload, sale?: StoredOrder): StoredPlan =>
  by.db(productionPlans).insert({
    ...termsOf(by.db, input),
    otherQty: otherQtyOf(by.db, sale?.id ?? null, input),
    planNo: nextNo(by.db, 'mes_plan'),
    source: sale ? 'SALES' : 'MANUAL',
    salesOrderId: sale?.id ?? null,
    salesOrderNo: sale?.orderNo ?? null,
    status: 'DRAFT',
    ...madeBy(by),
  })

/** What an open plan hasn't in its work orders can still be ordered from it, also pieces that were scrapped on the way. */
const comingOf = ({ status, qty, woQty, finishedQty }: ProductionPlan): number =>
  round4((status === 'CLOSED' ? woQty : Math.max(qty, woQty)) - finishedQty)

/**
 * The need for one product of a sale, summed over its lines.
 */
interface Unplanned {
  materialId: number
  /** Neither planned nor made for the order. */
  qty: number
  /** Whether stock won't do. */
  isShort: boolean
  /**
   * From the first open line of the product; null if that has no delivery date.
   */
  dueDate: string | null
}

/** What is still to be shipped of products that are made here, as far as no plan brings it. */
function unplannedProducts(db: Database, sale: StoredOrder): Unplanned[] {
  // Lines with nothing left to ship drop out, and so do products without a default bill, which
  // termsOf would refuse.
  const made = sale.items.filter((line) => openQty(line) && defaultBomOf(db, line.materialId))
  return [...new Set(made.map(({ materialId }) => materialId))].flatMap((materialId) => {
    const lines = made.filter((line) => line.materialId === materialId)
    // Closed plans are included, because their work orders may still deliver and what they
    // finished may still be in stock.
    const plans = db(productionPlans)
      .rows.filter((plan) => plan.salesOrderId === sale.id && plan.materialId === materialId)
      .map((plan) => showPlan(db, plan))
    const [open, usable] = [sumOf(lines, openQty), usableQty(db, materialId)]
    const coming = sumOf(plans, comingOf)
    const finished = sumOf(plans, ({ finishedQty }) => finishedQty)
    // Finished pieces count only as far as usable stock still holds that many. With 100 open, 30
    // coming, 50 finished and 20 usable, 100 - 30 - 20 = 50 remain to plan.
    const qty = round4(open - coming - Math.min(usable, finished))
    // The quantity leaves aside stock that wasn't made for this order, but isShort counts all of
    // it. With 80 usable in the same example, 20 are still unplanned, yet 80 + 30 covers the 100
    // and nothing is short.
    return qty > 0
      ? { materialId, qty, isShort: open > round4(usable + coming), dueDate: lines[0]!.deliveryDate }
      : []
  })
}

/** Whether something has to be made for it that nobody has planned. */
export const isShort = (db: Database, sale: StoredOrder): boolean =>
  isUnderWay(sale) && unplannedProducts(db, sale).some((product) => product.isShort)

/** One plan for each, where stock lacks any only for those. */
function planSale(by: Actor, sale: StoredOrder): number {
  expectUnderWay(sale)
  const products = unplannedProducts(by.db, sale)
  if (!products.length)
    throw new Refusal('该订单没有尚未计划的自制产品', 'The order has no in-house product left to plan')
  const short = products.filter((product) => product.isShort)
  // If nothing is short, all products are planned, so a planner can still make for the order what
  // stock could supply.
  const planned = short.length ? short : products
  for (const { materialId, qty, dueDate } of planned) {
    // Falls back from the line to the whole order, and then to two weeks from today.
    const date = dueDate ?? sale.deliveryDate ?? day(14)
    draftPlan(by, { materialId, qty, dueDate: date, remark: null }, sale)
  }
  return planned.length
}

/**
 * Turns part or all of a confirmed plan into a draft work order.
 */
function toWorkOrder(by: Actor, plan: StoredPlan, { qty, ...rest }: PlanWorkOrder): void {
  // The status is checked here too, because history() calls this without going through the route.
  const { materialId, planNo: sourceNo, salesOrderId } = expectPlan(plan, 'CONFIRMED')
  // A plan for 1500 with 400 in work orders leaves 1100. Pieces lost on the way come off woQty and
  // can be ordered again.
  const left = round4(plan.qty - showPlan(by.db, plan).woQty)
  if (!qty || qty > left)
    throw new Refusal(`数量须大于 0 且不超过 ${left}`, `The quantity must be above 0 and at most ${left}`)
  // The plan's own values come after the input, so a request can't name another product or source.
  draftWorkOrder(by, { ...rest, materialId, qty, source: 'PLAN', sourceNo, salesOrderId })
}

/**
 * A last number asks for a work order of that size, which needs the status CONFIRMED.
 */
const SEEDS: [
  daysAgo: number,
  code: string,
  qty: number,
  status: ProductionPlanStatus,
  remark: string,
  woQty?: number,
][] = [
  [20, 'SEN-W05', 300, 'CLOSED', '客户项目延期，不再生产'],
  [5, 'THA-100', 1500, 'CONFIRMED', '旺季备货', 400],
  [4, 'VAC-020', 1200, 'CONFIRMED', '经销商季度备货'],
  [1, 'RLM-404', 600, 'DRAFT', '补充安全库存'],
  [0, 'SEN-C02', 240, 'DRAFT', '新风项目预投'],
]

export default defineModule({
  name: 'mes',
  menus: {
    '/mes': [
      planningGroup({
        id: 6011,
        name: ['生产计划', 'Production Plans'],
        path: 'plan',
        component: 'mes/plan/index',
        icon: 'ScheduleOutlined',
        perms: 'mes:plan:list',
        roles: ['planner'],
        buttons: {
          'mes:plan:add': ['新增计划', 'Add plans'],
          'mes:plan:edit': ['修改计划', 'Edit plans'],
          'mes:plan:remove': ['删除计划', 'Delete plans'],
          'mes:plan:confirm': ['确认与关闭', 'Confirm and close'],
        },
      }),
    ],
  },
  codeRules: { mes_plan: codeRule(['生产计划', 'Production plan'], 'MP') },

  listeners: [
    orderSaved.listen(followOrder),
    orderClosed.listen(followOrder),
    orderRemoved.listen(followOrder),
    orderTraced.listen(({ db }, { kind, order, trace }) => {
      if (kind !== 'sales') return
      // Closed plans stay in the trace. woCount leaves out repairs, as these don't carry the
      // plan's number.
      trace.plans = db(productionPlans)
        .rows.filter(({ salesOrderId }) => salesOrderId === order.id)
        .map((plan) => ({ ...showPlan(db, plan), woCount: ordersOf(db, plan).length }))
    }),
  ],

  history({ db, on }) {
    for (const [daysAgo, code, qty, status, remark, woQty] of SEEDS) {
      on(-daysAgo, 'plan', 'planner', (by) => {
        const plan = draftPlan(by, { materialId: materialByCode(db, code).id, qty, dueDate: day(30), remark })
        // Set directly, since a seeded plan may start in any status, even CLOSED.
        plan.status = status
        if (woQty)
          toWorkOrder(by, plan, { qty: woQty, planStart: day(8), planEnd: day(16), warehouseId: null })
      })
    }
  },

  dashboard(call) {
    const { db, can, say } = call
    const todo = (title: string, link: string, count: number) => ({
      module: say('生产制造', 'Manufacturing'),
      title,
      count,
      level: 'normal' as const,
      link: `/mes/plan?${link}`,
    })
    // Counts just the sales this user may see, and skips the work for someone who can't add plans.
    const short = can('mes:plan:add')
      ? seenBy(call)(orders.sales).rows.filter((sale) => isShort(db, sale))
      : []
    // Needs both permissions, for seeing the plans and for making work orders from them. hasRest
    // also serves the toWo filter, so the number and the filtered list agree.
    const open =
      can('mes:plan:list') && can('mes:wo:add')
        ? db(productionPlans).rows.filter((plan) => hasRest(db, plan))
        : []
    return {
      todos: [
        todo(
          say('缺货待计划的销售订单', 'Sales orders short of stock to plan'),
          'fromSales=short',
          short.length,
        ),
        todo(say('待转工单的生产计划', 'Production plans to put into work orders'), 'toWo=1', open.length),
      ],
    }
  },

  routes({ db, post, put, resource }) {
    const planOf = (id: number, status: ProductionPlanStatus) =>
      expectPlan(db(productionPlans).get(id), status)
    const [adding, confirming] = [{ perm: 'mes:plan:add' }, { perm: 'mes:plan:confirm' }]
    // Adding and editing have routes of their own below, because they must check the terms and set
    // otherQty. The toWo filter fetches the stored plan by id, which is what hasRest works on.
    resource('/mes/plan', productionPlans, {
      only: ['list', 'remove'],
      perms: 'mes:plan',
      search: ['planNo', 'materialCode', 'materialName', 'salesOrderNo'],
      filters: { toWo: ({ id }, value) => value !== 'true' || hasRest(db, db(productionPlans).get(id)) },
      show: (plan: StoredPlan) => showPlan(db, plan),
      // Once confirmed, a plan can be closed but no longer deleted.
      removing: (plan) => expectPlan(plan, 'DRAFT'),
    })
    post<number, ProductionPlanPayload>('/mes/plan', (call) => draftPlan(call, call.body).id, adding)
    post<number>('/mes/plan/from-sales/:id', (call) => planSale(call, db(orders.sales).get(call.id)), adding)
    put<void, ProductionPlanPayload>(
      '/mes/plan/:id',
      ({ id, body }) => {
        const plan = planOf(id, 'DRAFT')
        // termsOf throws before anything is assigned, so a refused edit leaves the plan as it was.
        // otherQty is taken anew, as it depends on both product and quantity.
        Object.assign(plan, termsOf(db, body), { otherQty: otherQtyOf(db, plan.salesOrderId, body) })
      },
      {
        perm: 'mes:plan:edit',
      },
    )
    post(
      '/mes/plan/confirm/:ids',
      ({ ids }) => ids.forEach((id) => (planOf(id, 'DRAFT').status = 'CONFIRMED')),
      confirming,
    )
    // Without void the route would answer the assigned status. Work orders already made go on.
    post('/mes/plan/:id/close', ({ id }) => void (planOf(id, 'CONFIRMED').status = 'CLOSED'), confirming)
    post<void, PlanWorkOrder>(
      '/mes/plan/:id/to-wo',
      (call) => toWorkOrder(call, planOf(call.id, 'CONFIRMED'), call.body),
      {
        perm: 'mes:wo:add',
      },
    )
  },
})
