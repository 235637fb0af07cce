// The hours that work centres offer, and those that open work orders need of them.
import type {
  CapacityCalendarEntry,
  CapacityCalendarPayload,
  CapacityLoadRow,
} from '../../../src/api/mes/capacity.ts'
import type { WorkCenter } from '../../../src/api/mes/workCenter.ts'
import { Refusal } from '../../answers.ts'
import { addDays, day, isDate } from '../../clock.ts'
import { defineModule, type Call } from '../../module.ts'
import { round2, spread, sumOf } from '../../money.ts'
import { defineState, defineTable, type Database } from '../../state.ts'
import { ordersByStart } from './kitting.ts'
import { planningGroup } from './menuGroups.ts'
import { workCenters } from './plant.ts'
import { asPlanned, notBeforeToday } from './supply.ts'
import { remainingHours, type StoredWoOp, type StoredWorkOrder } from './workOrderBook.ts'

/**
 * Stands in place of a work centre's id in calendar entries that hold for the whole factory.
 */
const FACTORY = 0
/**
 * The longest period that the load table shows at once.
 */
const MOST_DAYS = 92
/** How far ahead free hours are looked for. */
const HORIZON = 730

/**
 * In loadOf the number also serves as a day's weight when hours are shared out.
 */
type DayHours = [date: string, hours: number]

/**
 * Monday is 1 and Sunday 7, as getUTCDay gives 0 for Sunday. A plain date is read as UTC midnight,
 * so the UTC weekday is right in every time zone.
 */
const weekdayOf = (date: string) => new Date(date).getUTCDay() || 7

/**
 * 13 minus the weekday leads to next week's Saturday: on a Wednesday that is 10 days ahead.
 */
const calendar = defineTable<CapacityCalendarEntry>(() => {
  const saturday = day(13 - weekdayOf(day()))
  return [
    { workCenterId: 1, calDate: saturday, hours: 8, remark: '加班' },
    { workCenterId: FACTORY, calDate: addDays(saturday, -1), hours: 4, remark: '下午停电检修' },
  ]
})

/** By operation: the days on which scheduling has found room for it. */
const scheduled = defineState(() => new Map<number, DayHours[]>())

/**
 * An entry for the centre wins over one for the factory, and either wins over the weekly pattern.
 * The hours are per resource: 8 hours with 2 resources make 16.
 */
export function capacityOn(db: Database, center: WorkCenter, date: string): number {
  const setting = (id: number) =>
    db(calendar).rows.find((row) => row.workCenterId === id && row.calDate === date)
  const usual = center.workDays.includes(String(weekdayOf(date))) ? center.dailyHours : 0
  // `??` lets an entry of 0 hours count as a closed day instead of falling back to the usual
  // hours.
  return round2(((setting(center.id) ?? setting(FACTORY))?.hours ?? usual) * center.resources)
}

/**
 * Both ends are included, and a period that ends before it starts gives an empty list. The cap on
 * the length keeps a far end date from running on for long.
 */
function datesOf(from: string, to: string): string[] {
  const dates = []
  for (let date = from; date <= to && dates.length < HORIZON; date = addDays(date, 1)) dates.push(date)
  return dates
}

/**
 * Looks at 15 days, the first included. If none of them has capacity, the first day is taken all
 * the same, so the work still shows up somewhere.
 */
const firstWorkingDay = (db: Database, center: WorkCenter, from: string): string =>
  datesOf(from, addDays(from, 14)).find((date) => capacityOn(db, center, date)) ?? from

/** What is left of an operation lies on its scheduled days, else on the working days planned for it or its order. */
function loadOf(db: Database, order: StoredWorkOrder, op: StoredWoOp): DayHours[] {
  // Work that should have begun earlier is counted from today on, as past days can't take it any
  // more.
  const start = notBeforeToday(op.planStart ?? order.planStart ?? day())
  const center = db(workCenters).get(op.workCenterId)
  // Days found by scheduling come first. Otherwise each day of the planned period weighs as much
  // as its capacity, so closed days get nothing.
  const planned =
    db(scheduled).get(op.id) ??
    datesOf(start, op.planEnd ?? order.planEnd ?? start).map((date): DayHours => [
      date,
      capacityOn(db, center, date),
    ])
  // Drops past days and days without hours. If nothing is left, as when the plan ended yesterday,
  // the whole rest goes on the next working day.
  const ahead = planned.filter(([date, hours]) => date >= start && hours)
  const days: DayHours[] = ahead.length ? ahead : [[firstWorkingDay(db, center, start), 1]]
  // The hours still to do are shared out by weight, so the load shrinks as work is reported, even
  // on days that were scheduled earlier.
  const shares = spread(
    remainingHours(order, op),
    days.map(([, weight]) => weight),
  )
  return days.map(([date], index) => [date, shares[index]!])
}

/**
 * Finished operations are dropped, and an order without open ones vanishes from the list; the
 * count that schedule answers relies on that.
 */
const workLeft = (db: Database, orders: StoredWorkOrder[]) =>
  orders
    .map((order) => asPlanned(db, order))
    .flatMap((order) => order.ops.filter((op) => remainingHours(order, op)).map((op) => ({ order, op })))

/** The hours that these orders take, by work centre and day. */
function bookingsOf(db: Database, orders: StoredWorkOrder[]) {
  // Keyed by centre and day. A day without bookings reads as 0 through `on`.
  const booked = new Map<string, number>()
  const on = (centerId: number, date: string) => booked.get(`${centerId} ${date}`) ?? 0
  function add(centerId: number, days: DayHours[]): void {
    for (const [date, hours] of days) booked.set(`${centerId} ${date}`, round2(on(centerId, date) + hours))
  }
  for (const { order, op } of workLeft(db, orders)) add(op.workCenterId, loadOf(db, order, op))
  return { on, add }
}

/** Forward from each order's start: an operation takes the hours still free and begins when the one before ends. */
function schedule(db: Database, orders: StoredWorkOrder[]): number {
  // The orders being scheduled are left out, so their old days don't stand in the way of their new
  // ones. They are told apart by identity, so callers must pass rows that come from ordersByStart.
  const booked = bookingsOf(
    db,
    ordersByStart(db).filter((order) => !orders.includes(order)),
  )
  // Orders that come first in the list get first pick of the free hours.
  for (const order of orders) {
    let start = notBeforeToday(order.planStart ?? day())
    for (const { order: planned, op } of workLeft(db, [order])) {
      const center = db(workCenters).get(op.workCenterId)
      const days: DayHours[] = []
      // An operation of 10 hours on a centre with 8 a day, 3 of them booked on the first, takes 5
      // hours on that day and 5 on the next. The operation after it starts from that second day.
      for (let left = remainingHours(planned, op), offset = 0; left > 0; offset++) {
        // Without this end a centre that has no capacity would keep the loop running forever.
        if (offset > HORIZON)
          throw new Refusal(`${center.name} 的产能不足以排产`, `${center.name} lacks the capacity`)
        const date = addDays(start, offset)
        const hours = round2(Math.min(left, capacityOn(db, center, date) - booked.on(center.id, date)))
        // Closed, full and overbooked days are passed over, so an operation may have gaps between
        // its days.
        if (hours <= 0) continue
        days.push([date, hours])
        left = round2(left - hours)
      }
      // Booked before the next operation is placed, which may need the same centre on the same
      // day.
      booked.add(center.id, days)
      db(scheduled).set(op.id, days)
      // There is at least one day here: workLeft passes on operations with hours left, and the
      // loop ends only when they have all found room.
      op.planStart = days[0]![0]
      op.planEnd = start = days.at(-1)![0]
    }
  }
  // Counts orders, not operations. 0 tells the caller that there was nothing to schedule.
  return new Set(workLeft(db, orders).map(({ order }) => order)).size
}

function loadRows({ db, query: { from, to, workCenterId } }: Call): CapacityLoadRow[] {
  // Invalid dates give an empty list and are refused together with periods that are too long.
  // datesOf stops at 730 days, well above the 92 allowed, so its cap can't hide a long period.
  const dates = isDate(from) && isDate(to) ? datesOf(from, to) : []
  if (!dates.length || dates.length > MOST_DAYS)
    throw new Refusal(`请选择 1 至 ${MOST_DAYS} 天`, `Choose 1 to ${MOST_DAYS} days`)
  const orders = ordersByStart(db)
  const booked = bookingsOf(db, orders)
  // An operation is listed if one of its loaded days lies in the period. The hours shown with it
  // are all that it has left, not just the part in the period.
  const work = workLeft(db, orders).filter(({ order, op }) =>
    loadOf(db, order, op).some(([date]) => dates.includes(date)),
  )
  // A centre asked for by id is shown even if it is disabled; without one, the enabled centres are
  // listed.
  return db(workCenters)
    .rows.filter(({ id, status }) => (workCenterId ? id === Number(workCenterId) : status === 1))
    .map((center) => {
      const { id, code, name } = center
      const days = dates.map((date) => ({
        date,
        load: booked.on(id, date),
        capacity: capacityOn(db, center, date),
      }))
      const ops = work
        .filter(({ op }) => op.workCenterId === id)
        .map(({ order, op }) => ({
          opId: op.id,
          woId: order.id,
          woNo: order.woNo,
          woStatus: order.status,
          seq: op.seq,
          opName: op.name,
          planStart: op.planStart,
          planEnd: op.planEnd,
          hours: remainingHours(order, op),
        }))
      const [load, capacity] = [sumOf(days, (each) => each.load), sumOf(days, (each) => each.capacity)]
      return { workCenterId: id, code, name, load, capacity, days, ops }
    })
}

export default defineModule({
  name: 'mes',
  menus: {
    '/mes': [
      planningGroup({
        id: 6014,
        name: ['产能负荷', 'Capacity'],
        path: 'capacity',
        component: 'mes/capacity/index',
        icon: 'CalendarOutlined',
        perms: 'mes:capacity:list',
        roles: ['planner', 'workshop'],
        buttons: { 'mes:capacity:edit': ['排产与日历', 'Schedule and keep the calendar'] },
      }),
    ],
  },

  routes({ db, get, post, resource }) {
    const editing = { perm: 'mes:capacity:edit' }
    get<CapacityLoadRow[]>('/mes/capacity/load', loadRows, { perm: 'mes:capacity:list' })
    // Places all orders anew, beginning with an empty book, since none of them is left to hold
    // hours.
    post<number>('/mes/capacity/schedule-all', () => schedule(db, ordersByStart(db)), editing)
    post(
      '/mes/capacity/schedule/:id',
      ({ id }) => {
        // The other orders keep their hours, and this one fits in around them.
        if (
          schedule(
            db,
            ordersByStart(db).filter((order) => order.id === id),
          )
        )
          return
        throw new Refusal('该工单没有需要排产的工序', 'This work order has no operation left to schedule')
      },
      { perm: ['mes:capacity:edit', 'mes:wo:edit'] },
    )
    resource('/mes/capacity/calendar', calendar, {
      only: ['list', 'remove'],
      perms: { read: 'mes:capacity:list', write: 'mes:capacity:edit' },
      paged: false,
      date: 'calDate',
      sort: (a, b) => a.calDate.localeCompare(b.calDate),
    })
    post<void, CapacityCalendarPayload>(
      '/mes/capacity/calendar',
      ({ body: { workCenterId, calDate, hours, remark } }) => {
        // The factory has no row among the work centres, so looking it up would find nothing.
        if (workCenterId !== FACTORY) db(workCenters).get(workCenterId)
        // The range is tested as a negation, so missing hours are refused too. 0 is allowed and
        // closes the day.
        if (!isDate(calDate) || !(hours >= 0 && hours <= 24))
          throw new Refusal('工时须在 0 至 24 之间', 'The hours must be from 0 to 24')
        // Replaces the entry for the same centre and date, so capacityOn finds one at most.
        const old = db(calendar).rows.find(
          (row) => row.workCenterId === workCenterId && row.calDate === calDate,
        )
        if (old) Object.assign(old, { hours, remark })
        else db(calendar).insert({ workCenterId, calDate, hours, remark })
      },
      editing,
    )
  },
})
