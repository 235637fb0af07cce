// The shop floor today. Each work centre takes its open operations in the order of their orders' planned starts.
import type { Board, BoardLine, BoardOp, BoardOrder } from '../../../src/api/mes/board.ts'
import type { WorkCenter } from '../../../src/api/mes/workCenter.ts'
import type { BoardOrderState, ScheduleRisk } from '../../../src/enums.ts'
import { leftToReport } from '../../../src/utils/mes/wo.ts'
import { addDays, day } from '../../clock.ts'
import { defineModule } from '../../module.ts'
import { round2, sumOf } from '../../money.ts'
import type { Database } from '../../state.ts'
import { orders } from '../scm/orderBook.ts'
import { materialNames } from '../wms/stockNames.ts'
import { capacityOn } from './capacity.ts'
import { productionGroup } from './menuGroups.ts'
import { workCenters } from './plant.ts'
import { asPlanned, toReceiveQty } from './supply.ts'
import {
  isInProgress,
  remainingHours,
  woReports,
  workOrders,
  type StoredWoReport,
  type StoredWorkOrder,
} from './workOrderBook.ts'

/**
 * The number of days that booking looks ahead before it gives up and answers null.
 */
const HORIZON = 366

/**
 * The work centre's id stays on each operation so that showLine and the filter in boardOf can
 * match by it.
 */
type Op = BoardOp & { workCenterId: number }
type Order = Omit<BoardOrder, 'ops'> & { ops: Op[] }

/** Books hours on a centre's free capacity from a date on, and answers the day on which they are done. */
function queues(db: Database, reports: StoredWoReport[]) {
  // Hours used by centre and day. Today's reports go in first, so time already worked today isn't
  // offered again.
  const taken = new Map<string, number>()
  for (const { workCenterId, reportDate, hours } of reports) {
    const key = `${workCenterId} ${reportDate}`
    taken.set(key, (taken.get(key) ?? 0) + hours)
  }
  // Each call uses up capacity for the calls after it, so the order of calls decides who gets the
  // earlier days. With 8 hours a day and 6 taken today, a job of 5 hours takes 2 today and 3
  // tomorrow, and tomorrow is the answer.
  return (workCenterId: number, from: string, hours: number): string | null => {
    const center = db(workCenters).find(workCenterId)
    // A centre that is missing or not enabled gives no date, and nothing is booked on it.
    if (center?.status !== 1) return null
    let left = hours
    for (let offset = 0; offset < HORIZON; offset += 1) {
      const date = addDays(from, offset)
      const used = taken.get(`${center.id} ${date}`) ?? 0
      // More hours may be reported than the day offers; the inner maximum then leaves 0 free
      // instead of a negative part.
      const part = Math.min(left, Math.max(0, capacityOn(db, center, date) - used))
      taken.set(`${center.id} ${date}`, used + part)
      // Rounding keeps a tiny floating-point rest from pushing the job on to another day.
      left = round2(left - part)
      if (left <= 0) return date
    }
    return null
  }
}

/**
 * Calling this books the order's open operations in `book`, so it must run once per order for each
 * board, in the order of the queue.
 */
function opsOf(
  db: Database,
  order: StoredWorkOrder,
  reports: StoredWoReport[],
  book: ReturnType<typeof queues>,
) {
  // A released order with a later planned start waits for that day. The others can go on from
  // today, even if their planned start has passed.
  let from: string | null =
    order.status === 'RELEASED' && order.planStart && order.planStart > day() ? order.planStart : day()
  return order.ops.map((op): Op => {
    const { id, seq, name, workCenterId, goodQty, scrapQty } = op
    const isDone = !leftToReport(order, op)
    const hours = remainingHours(order, op)
    // An operation may begin on the day the one before it is done. Once a date is null it stays
    // null: the later operations get no date and book no hours.
    if (!isDone) from &&= book(workCenterId, from, hours)
    return {
      id,
      seq,
      name,
      workCenterId,
      workCenterName: db(workCenters).find(workCenterId)?.name ?? null,
      state: isDone ? 'DONE' : goodQty + scrapQty ? 'DOING' : 'WAITING',
      goodQty,
      scrapQty,
      todayGood: sumOf(reports, (report) => (report.opId === id ? report.goodQty : 0)),
      remainingHours: hours,
      eta: isDone ? null : from,
    }
  })
}

function stateOf(
  db: Database,
  order: StoredWorkOrder,
  open: Op[],
  reports: StoredWoReport[],
): BoardOrderState {
  // With all good pieces in stock it waits until scrap is made up, or somebody closes it.
  if (order.ops.length && !open.length) return toReceiveQty(db, order) ? 'TO_STOCK' : 'IDLE'
  // A report of today on one of its operations makes an order RUNNING. Without one, a started
  // order is IDLE and one not yet started is WAITING.
  if (reports.some(({ woId }) => woId === order.id)) return 'RUNNING'
  return order.status === 'STARTED' ? 'IDLE' : 'WAITING'
}

/**
 * A due date in the past comes first, so an order is OVERDUE even without an expected date.
 * Finishing on the due date itself still counts as on time.
 */
function riskOf(eta: string | null, due: string | null): ScheduleRisk {
  if (due && due < day()) return 'OVERDUE'
  if (!eta || !due) return 'UNKNOWN'
  return eta > due ? 'AT_RISK' : 'ON_TIME'
}

function showOrder(db: Database, order: StoredWorkOrder, ops: Op[], reports: StoredWoReport[]): Order {
  const { id, woNo, qty, finishedQty, planEnd } = order
  const { materialName: product, materialCode, spec, unit } = materialNames(db, order.materialId)
  const sale = db(orders.sales).find(order.salesOrderId)
  const open = ops.filter(({ state }) => state !== 'DONE')
  const state = stateOf(db, order, open, reports)
  // Operations follow one another, so the last open one carries the order's date. An order that
  // just has to go to stock can be done today.
  const eta = state === 'TO_STOCK' ? day() : (open.at(-1)?.eta ?? null)
  const dueDate = sale?.deliveryDate ?? null
  // Progress is the average over the operations: for 10 pieces with 10, 5 and 0 good ones at three
  // operations, `made` is 5 and the progress 50 percent. An order without operations goes by its
  // finished quantity.
  const made = ops.length ? sumOf(ops, ({ goodQty }) => goodQty) / ops.length : finishedQty
  return {
    id,
    woNo,
    product,
    materialCode,
    spec,
    unit,
    qty,
    finishedQty,
    progress: Math.round((made / qty) * 100),
    customerName: sale?.partnerName ?? null,
    salesOrderNo: sale?.orderNo ?? null,
    dueDate,
    planEnd,
    eta,
    risk: riskOf(eta, dueDate ?? planEnd),
    state,
    ops,
    currentOp: open[0]?.name ?? null,
    currentWorkCenter: open[0]?.workCenterName ?? null,
    doneOps: ops.length - open.length,
    totalOps: ops.length,
    remainingHours: sumOf(open, (op) => op.remainingHours),
  }
}

/**
 * One unknown date makes the whole answer unknown, as the end can't be told without it. An empty
 * list gives null as well.
 */
const latest = (dates: (string | null)[]) => (dates.includes(null) ? null : (dates.toSorted().at(-1) ?? null))

/**
 * The orders come with their dates already booked; this just gathers the open operations that lie
 * at the centre.
 */
function showLine(db: Database, center: WorkCenter, active: Order[], reports: StoredWoReport[]): BoardLine {
  const own = reports.filter(({ workCenterId }) => workCenterId === center.id)
  const jobs = active.flatMap(({ woNo, ops }) =>
    ops.filter((op) => op.workCenterId === center.id && op.state !== 'DONE').map((op) => ({ woNo, ...op })),
  )
  // Capacity is today's alone, whereas the jobs below include work for later days.
  const [capacity, todayHours] = [capacityOn(db, center, day()), sumOf(own, ({ hours }) => hours)]
  // The first match decides the state: a centre with reports is RUNNING even on a day without
  // capacity, and REST wins over waiting jobs. An order with two open operations here counts once
  // in queueOrders but gives two jobs.
  return {
    id: center.id,
    name: center.name,
    state: own.length ? 'RUNNING' : !capacity ? 'REST' : jobs.length ? 'IDLE' : 'FREE',
    todayGood: sumOf(own, ({ goodQty }) => goodQty),
    todayHours,
    capacity,
    utilization: capacity ? Math.round((todayHours / capacity) * 100) : null,
    queueOrders: new Set(jobs.map(({ woNo }) => woNo)).size,
    remainingHours: sumOf(jobs, (job) => job.remainingHours),
    clearDate: latest(jobs.map(({ eta }) => eta)),
    jobs: jobs
      .map(({ woNo, seq, name: opName, todayGood, eta }) => ({
        woNo,
        seq,
        opName,
        running: todayGood > 0,
        todayGood,
        eta,
      }))
      .toSorted((a, b) => Number(b.running) - Number(a.running)),
  }
}

/**
 * Without a centre the board covers the whole shop floor. With one, it shows the orders that have
 * an operation there, finished or not.
 */
export function boardOf(db: Database, workCenterId?: number): Board {
  const today = day()
  const isChosen = (id: number) => !workCenterId || id === workCenterId
  const passes = ({ ops }: { ops: { workCenterId: number }[] }) =>
    !workCenterId || ops.some((op) => isChosen(op.workCenterId))
  const allReports = db(woReports).rows.filter(({ reportDate }) => reportDate === today)
  // The queue is fed with the reports of all centres, even if one is chosen, since an order's
  // dates depend on the centres before it.
  const book = queues(db, allReports)
  // Sorting must come before the mapping, which books capacity order by order. The '9' puts orders
  // without a planned start behind dates such as 2025-01-31. The centre filter comes last, so that
  // hidden orders still take their hours and the dates match those of the full board.
  const active = db(workOrders)
    .rows.filter(isInProgress)
    .toSorted((a, b) => (a.planStart ?? '9').localeCompare(b.planStart ?? '9'))
    .map((order) => showOrder(db, order, opsOf(db, asPlanned(db, order), allReports, book), allReports))
    .filter(passes)
  const reports = allReports.filter((report) => isChosen(report.workCenterId))
  const lines = db(workCenters)
    .rows.filter(({ id, status }) => status === 1 && isChosen(id))
    .map((center) => showLine(db, center, active, reports))
  // States and risks share no value, so one lookup can serve both.
  const count = (wanted: BoardOrderState | ScheduleRisk) =>
    active.filter(({ state, risk }) => state === wanted || risk === wanted).length
  const [todayGood, todayScrap] = [
    sumOf(reports, (each) => each.goodQty),
    sumOf(reports, (each) => each.scrapQty),
  ]
  // The yield has one decimal: 2 good pieces and 1 scrapped give 66.7. Orders without operations
  // are left out of allDoneDate, because their missing date could turn the whole answer into null.
  return {
    kpi: {
      activeOrders: active.length,
      runningOrders: count('RUNNING'),
      waitingOrders: count('WAITING'),
      idleOrders: count('IDLE'),
      toStockOrders: count('TO_STOCK'),
      atRiskOrders: count('AT_RISK'),
      overdueOrders: count('OVERDUE'),
      completedToday: db(workOrders).rows.filter(
        (order) => order.finishTime?.startsWith(today) && passes(order),
      ).length,
      runningLines: lines.filter(({ state }) => state === 'RUNNING').length,
      lines: lines.length,
      todayGood,
      todayScrap,
      todayYield: reports.length ? Math.round((todayGood / (todayGood + todayScrap)) * 1000) / 10 : null,
      todayHours: sumOf(reports, ({ hours }) => hours),
      allDoneDate: latest(active.filter(({ totalOps }) => totalOps).map(({ eta }) => eta)),
      remainingHours: sumOf(active, (order) => order.remainingHours),
    },
    lines,
    orders: active,
  }
}

export default defineModule({
  name: 'mes',
  menus: {
    '/mes': [
      productionGroup({
        id: 6203,
        name: ['车间看板', 'Shop-Floor Board'],
        path: 'board',
        component: 'mes/board/index',
        icon: 'DashboardOutlined',
        perms: 'mes:board:list',
        roles: ['planner', 'workshop', 'gm'],
      }),
    ],
  },
  routes({ db, get }) {
    // A missing or non-numeric centre becomes NaN and then undefined, which means all centres.
    get<Board>('/mes/board', ({ query }) => boardOf(db, Number(query.workCenterId) || undefined), {
      perm: 'mes:board:list',
    })
  },
})
