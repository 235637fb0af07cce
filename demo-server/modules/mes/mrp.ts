// Material requirements: demand is exploded level by level and netted against stock and open orders.
import type { MrpDemand, MrpResult, MrpResultPayload, MrpRun } from '../../../src/api/mes/plan.ts'
import { madeBy, type Actor } from '../../access.ts'
import { Refusal } from '../../answers.ts'
import { reservations } from '../../books/stockTables.ts'
import { addDays, day, firstDayOf, period } from '../../clock.ts'
import { defineModule } from '../../module.ts'
import { round4, sumOf } from '../../money.ts'
import { codeRule, nextNo } from '../../numbers.ts'
import { defineTable, type Database } from '../../state.ts'
import { isUnderWay, openQty, orders } from '../scm/orderBook.ts'
import { suppliers } from '../scm/partners.ts'
import { defaultPrice } from '../scm/pricing.ts'
import { materials } from '../wms/catalogue.ts'
import { materialNames } from '../wms/stockNames.ts'
import { defaultBomOf, neededQty } from './bomBook.ts'
import { forecasts } from './forecasts.ts'
import { planOf } from './materials.ts'
import { planningGroup } from './menuGroups.ts'
import { expectPlan, productionPlans, showPlan, type StoredPlan } from './productionPlans.ts'
import {
  leadDaysOf,
  lotFor,
  notBeforeToday,
  onOrderQty,
  orderSupplies,
  usableQty,
  usualSupplierId,
  type Supply,
} from './supply.ts'
import { openWorkOrders, toIssueQty } from './workOrderBook.ts'

/**
 * Keeps ids only; the results route adds the names when it reads the lines, so they follow later
 * changes to materials and suppliers.
 */
interface StoredResult extends Omit<MrpResult, 'materialCode' | 'materialName' | 'supplierName'> {
  runId: number
  materialId: number
}

/**
 * A quantity of 0 is allowed for needs added during a run: it brings a material up for netting
 * without raising its gross demand.
 */
interface Need {
  materialId: number
  qty: number
  date: string
}

/**
 * The two counts are left out because `show` works them out from the result lines on each read.
 */
const runs = defineTable<Omit<MrpRun, 'resultCount' | 'pendingCount'>>()
export const mrpResults = defineTable<StoredResult>()

const resultsOf = (db: Database, id: number) => db(mrpResults).rows.filter(({ runId }) => runId === id)

/** Without the lines that the plans stand for. */
const salesNeeds = (db: Database, plans: StoredPlan[]): Need[] =>
  db(orders.sales)
    .rows.filter(isUnderWay)
    .flatMap(({ id, items, deliveryDate }) =>
      items
        .filter(
          (line) =>
            !plans.some(
              ({ salesOrderId, materialId }) => salesOrderId === id && materialId === line.materialId,
            ),
        )
        .map((line) => ({
          materialId: line.materialId,
          qty: openQty(line),
          date: line.deliveryDate ?? deliveryDate ?? day(),
        })),
    )

/**
 * The upper bound is excluded, so 2 months counted in May cover May and June. The current month's
 * demand is dated to its first day, which may have passed; `net` moves such dates up to today.
 */
const forecastNeeds = (db: Database, months: number): Need[] =>
  db(forecasts)
    .rows.filter((row) => row.period >= period() && row.period < period(months))
    .map(({ materialId, qty, period: month }) => ({ materialId, qty, date: firstDayOf(month) }))

/**
 * One level only, with phantoms kept as parts of their own, unlike the function of the same name
 * in materials.ts. A bought material has no parts here even if it has a bill of materials.
 */
const partsOf = (db: Database, materialId: number) =>
  planOf(db, materialId).effectiveSupplyType === 'BUY' ? [] : (defaultBomOf(db, materialId)?.items ?? [])

/** Each material at its deepest level, so that all its demand is known when its turn comes. */
function levelsOf(db: Database, needs: Need[]): [materialId: number, level: number][] {
  const levels = new Map<number, number>()
  function sink(materialId: number, level: number): void {
    // Goes on only if this path is deeper than the ones before, and then pushes the parts down
    // again. A screw used directly in a product and also in its subassembly is first seen at level
    // 1 or 2 and ends at 2. The recursion relies on bills of materials that do not contain
    // themselves.
    if ((levels.get(materialId) ?? -1) >= level) return
    levels.set(materialId, level)
    for (const part of partsOf(db, materialId)) sink(part.materialId, level + 1)
  }
  for (const { materialId } of needs) sink(materialId, 0)
  // Parents come before their parts. `run` depends on this order, as it adds the needs of the
  // parts while it walks the list.
  return [...levels].toSorted((a, b) => a[1] - b[1])
}

/**
 * Without a supplier there is no purchase price, so made materials get null.
 */
const priceOf = (db: Database, materialId: number, partnerId: number | null, qty: number) =>
  partnerId ? defaultPrice(db, 'purchase', { partnerId, materialId, qty }).price : null

/** `isNeeded` tells the sales orders whose lines are among the needs: their reservations must not count again. */
function net(db: Database, materialId: number, needs: Need[], isNeeded: (salesOrderId: number) => boolean) {
  const supplyType = planOf(db, materialId).effectiveSupplyType
  // A phantom is never stocked or ordered. All its stock figures are 0, so its net demand equals
  // its gross demand and passes straight on to its parts.
  const isPhantom = supplyType === 'PHANTOM'
  const drawn = openWorkOrders(db).flatMap((order) =>
    order.materials.filter((line) => line.materialId === materialId),
  )
  // Sales reservations whose order lines are already among the needs are left out, or the same
  // demand would count twice.
  const reserved = db(reservations).rows.filter(
    (row) => row.materialId === materialId && row.sourceType === 'SALES' && !isNeeded(row.sourceId),
  )
  const grossQty = sumOf(needs, ({ qty }) => qty)
  const onHandQty = isPhantom ? 0 : usableQty(db, materialId)
  const scheduledQty = isPhantom ? 0 : onOrderQty(db, materialId)
  const allocatedQty = isPhantom ? 0 : round4(sumOf(drawn, toIssueQty) + sumOf(reserved, ({ qty }) => qty))
  const safetyQty = isPhantom ? 0 : (db(materials).get(materialId).safetyStock ?? 0)
  // With 500 gross, 100 allocated, 200 safety stock, 300 on hand and 250 on order, the net is 500
  // + 100 + 200 - 300 - 250 = 250. A surplus gives 0. Allocations or safety stock alone can cause
  // a shortage, even with no gross demand.
  const netQty = Math.max(0, round4(grossQty + allocatedQty + safetyQty - onHandQty - scheduledQty))
  const suggestQty = isPhantom ? netQty : lotFor(db, materialId, netQty)
  // The earliest need sets the date for the whole quantity, and a date in the past becomes today.
  // The caller must pass at least one need.
  const requiredDate = notBeforeToday(needs.map(({ date }) => date).toSorted()[0]!)
  const supplierId = isPhantom || supplyType === 'MAKE' ? null : usualSupplierId(db, materialId)
  return {
    supplyType,
    grossQty,
    onHandQty,
    scheduledQty,
    allocatedQty,
    safetyQty,
    netQty,
    suggestQty,
    requiredDate,
    releaseDate: notBeforeToday(addDays(requiredDate, -leadDaysOf(db, materialId))),
    supplierId,
    price: priceOf(db, materialId, supplierId, suggestQty),
    status: suggestQty && !isPhantom ? ('NEW' as const) : ('NONE' as const),
  }
}

/** Parts that open work orders wait for may be short, too. Their quantity is allocated already. */
const partsToIssue = (db: Database, productId: number): Need[] =>
  openWorkOrders(db)
    .filter(({ materialId }) => materialId === productId)
    .flatMap(({ materials: parts, planStart }) =>
      parts.filter(toIssueQty).map(({ materialId }) => ({ materialId, qty: 0, date: planStart ?? day() })),
    )

/**
 * Gathers the needs, expires the suggestions still open, and then nets one material after another
 * from the top level down. Needs for parts are appended to the same list, where the lower levels
 * find them. Returns the id of the new run.
 */
function run(by: Actor, { planIds, includeSales, forecastMonths }: MrpDemand): number {
  const { db } = by
  const plans = planIds.map((id) => expectPlan(db(productionPlans).get(id), 'CONFIRMED'))
  const sources = [
    plans.length && '生产计划',
    includeSales && '销售订单',
    forecastMonths && `${forecastMonths} 个月预测`,
  ].filter(Boolean)
  // Refused before anything is written, so the suggestions of the previous run stay open.
  if (!sources.length) throw new Refusal('请选择需求来源', 'Choose what to plan for')
  // A plan asks only for what is not finished yet: 100 planned with 30 finished leaves 70.
  // Whatever is already covered falls out through the filter at the end.
  const needs: Need[] = [
    ...plans.map((plan) => ({
      materialId: plan.materialId,
      qty: plan.qty - showPlan(db, plan).finishedQty,
      date: plan.dueDate,
    })),
    ...(includeSales ? salesNeeds(db, plans) : []),
    ...forecastNeeds(db, forecastMonths),
  ].filter(({ qty }) => qty > 0)

  // Leaves only one run's suggestions open at a time; otherwise the same demand could be released
  // twice. Released lines keep their status.
  for (const old of db(mrpResults).rows) if (old.status === 'NEW') old.status = 'EXPIRED'
  const planNos = plans.map(({ planNo }) => planNo).join('、') || null
  const { id: runId } = db(runs).insert({
    runNo: nextNo(db, 'mes_mrp'),
    planNos,
    sources: sources.join('、'),
    ...madeBy(by),
  })
  // The levels are worked out once from the first needs, while `needs` itself grows inside the
  // loop.
  for (const [materialId, levelNo] of levelsOf(db, needs)) {
    const own = needs.filter((need) => need.materialId === materialId)
    // A part can have a level but no need, when nothing is suggested for the products above it.
    if (!own.length) continue
    // A plan made for a sales order stands for that order's line, so the reservations of that
    // order must be left out even when sales orders are not a source.
    const isNeeded = (id: number) =>
      includeSales || plans.some((plan) => plan.salesOrderId === id && plan.materialId === materialId)
    const netted = net(db, materialId, own, isNeeded)
    // Has to come before the check below: open work orders wait for their parts even if no more of
    // the product is suggested.
    needs.push(...partsToIssue(db, materialId))
    if (!netted.grossQty && !netted.suggestQty) continue
    const line = db(mrpResults).insert({ runId, materialId, levelNo, releaseNo: null, ...netted })
    // Parts are needed for the full suggested lot, not just the net demand, and on the day the
    // parent is released. A phantom passes its demand on in the same way.
    for (const part of line.suggestQty ? partsOf(db, materialId) : []) {
      needs.push({
        materialId: part.materialId,
        qty: neededQty(part, line.suggestQty),
        date: line.releaseDate,
      })
    }
  }
  return runId
}

/**
 * Guards both editing and releasing. Only a NEW line passes, so nothing is ordered twice and
 * phantom lines, which are stored as NONE, are never ordered.
 */
function openResult(db: Database, id: number): StoredResult {
  const line = db(mrpResults).get(id)
  if (line.status !== 'NEW')
    throw new Refusal('该建议已下达或已失效', 'This suggestion has been released or has expired')
  return line
}

/** Each plan gets a work order for what it still lacks, and the last one the lot's surplus, too. */
function shareAmongPlans(line: StoredResult, plans: (StoredPlan & { openQty: number })[]): Supply[] {
  let left = line.suggestQty
  const shares = plans.map((plan, index) => {
    // With 1000 suggested and plans lacking 300 and 400, the first gets 300 and the last takes the
    // remaining 700. With only 250 suggested, the first gets 250 and the last 0, which is dropped
    // below.
    const qty = index < plans.length - 1 ? Math.min(left, plan.openQty) : left
    left = round4(left - qty)
    return { ...line, qty, plan }
  })
  const wanted = shares.filter(({ qty }) => qty > 0)
  // Without plans to serve, the whole quantity becomes a single supply that names no plan.
  return wanted.length ? wanted : [{ ...line, qty: line.suggestQty }]
}

function release(by: Actor, resultIds: number[], warehouseId?: number | null): string[] {
  // Repeated ids are dropped, and each line is checked before the first order is placed.
  const lines = [...new Set(resultIds)].map((id) => openResult(by.db, id))
  if (!lines[0]) throw new Refusal('请选择要下达的建议', 'Select the suggestions to release')
  // The first line's run can speak for all of them, since each run expires the open lines of
  // earlier ones.
  const { runNo: sourceNo, planNos } = by.db(runs).get(lines[0].runId)
  // Plans that still lack work orders, the earliest due first. If a suggestion falls short, the
  // later plans go without.
  const open = by
    .db(productionPlans)
    .rows.filter(({ planNo }) => planNos?.includes(planNo))
    .map((plan) => ({ ...plan, openQty: round4(plan.qty - showPlan(by.db, plan).woQty) }))
    .filter(({ openQty }) => openQty > 0)
    .toSorted((a, b) => a.dueDate.localeCompare(b.dueDate))
  // Only made materials are split among plans; other lines are ordered whole.
  const supplies = lines.flatMap((line) =>
    shareAmongPlans(
      line,
      open.filter(({ materialId }) => line.supplyType === 'MAKE' && materialId === line.materialId),
    ),
  )
  const numbers = orderSupplies(by, supplies, { source: 'MRP', sourceNo, warehouseId })
  for (const line of lines) {
    // Relies on `orderSupplies` returning one number per supply in the same order. A line split
    // among several plans collects all of its numbers.
    const own = numbers.filter((_, index) => supplies[index]!.materialId === line.materialId)
    Object.assign(line, { status: 'RELEASED', releaseNo: own.join('、') })
  }
  // Supplies may share a document, so each number is returned once.
  return [...new Set(numbers)]
}

export default defineModule({
  name: 'mes',
  menus: {
    '/mes': [
      planningGroup({
        id: 6012,
        name: ['物料需求计算', 'Material Requirements'],
        path: 'mrp',
        component: 'mes/mrp/index',
        icon: 'CalculatorOutlined',
        perms: 'mes:mrp:list',
        roles: ['planner'],
        buttons: {
          'mes:mrp:run': ['运算与需求预测', 'Run and forecast'],
          'mes:mrp:release': ['调整与下达', 'Adjust and release'],
        },
      }),
    ],
  },
  codeRules: { mes_mrp: codeRule(['MRP 运算', 'MRP run'], 'MRP') },

  history({ db, on }) {
    // The first run looks at confirmed plans alone, the second adds two months of forecast and
    // expires what the first left open.
    for (const forecastMonths of [0, 2]) {
      on(forecastMonths ? 0 : -3, 'book', 'planner', (by) => {
        const planIds = db(productionPlans).rows.flatMap(({ id, status }) =>
          status === 'CONFIRMED' ? id : [],
        )
        run(by, { planIds, includeSales: false, forecastMonths })
      })
    }
  },

  dashboard({ db, can, say }) {
    const count = db(mrpResults).rows.filter(({ status }) => status === 'NEW').length
    // The reminder is only for users who may release the suggestions.
    if (!count || !can('mes:mrp:release')) return {}
    const title = say('待下达的 MRP 建议', 'MRP suggestions to release')
    return {
      todos: [{ module: say('生产制造', 'Manufacturing'), title, count, level: 'normal', link: '/mes/mrp' }],
    }
  },

  routes({ db, get, post, put, resource }) {
    const releasing = { perm: 'mes:mrp:release' }
    resource('/mes/mrp', runs, {
      only: ['list'],
      perms: 'mes:mrp',
      show(row): MrpRun {
        const lines = resultsOf(db, row.id)
        return {
          ...row,
          resultCount: lines.length,
          pendingCount: lines.filter(({ status }) => status === 'NEW').length,
        }
      },
    })
    get<MrpResult[]>(
      '/mes/mrp/:id/results',
      ({ id }) =>
        resultsOf(db, db(runs).get(id).id).map((line) => ({
          ...line,
          ...materialNames(db, line.materialId),
          supplierName: db(suppliers).find(line.supplierId)?.name ?? null,
        })),
      { perm: 'mes:mrp:list' },
    )
    post<number, MrpDemand>('/mes/mrp/run', (call) => run(call, call.body), { perm: 'mes:mrp:run' })
    put<void, MrpResultPayload>(
      '/mes/mrp/result/:id',
      ({ id, body: { suggestQty, supplierId, price } }) => {
        const line = openResult(db, id)
        // Written as a negation so that a missing or non-numeric quantity is refused as well; 0 is
        // accepted.
        if (!(suggestQty >= 0)) throw new Refusal('数量不能小于 0', 'The quantity cannot be below 0')
        // Without a price, one is looked up for the new supplier and quantity, while a price of 0
        // is kept. Only this line changes: suggestions for its parts keep the quantities of the
        // run.
        Object.assign(line, {
          suggestQty,
          supplierId,
          price: price ?? priceOf(db, line.materialId, supplierId, suggestQty),
        })
      },
      releasing,
    )
    post<string[], { resultIds: number[]; warehouseId?: number | null }>(
      '/mes/mrp/release',
      (call) => release(call, call.body.resultIds, call.body.warehouseId),
      releasing,
    )
  },
})
