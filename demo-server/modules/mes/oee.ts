// A machine is planned for the hours reported on it and those it lost to unplanned stops. The rest of its day had no
// production plan, which is a planned stop.
import type { EquipmentStop } from '../../../src/api/mes/equipmentStop.ts'
import type { OeeDetail, OeeRange, OeeRatios, OeeRow } from '../../../src/api/mes/oee.ts'
import { madeBy } from '../../access.ts'
import { Refusal } from '../../answers.ts'
import { addDays, day, isDate } from '../../clock.ts'
import { defineModule, type Call } from '../../module.ts'
import { round2 } from '../../money.ts'
import type { Database } from '../../state.ts'
import { plantGroup } from './menuGroups.ts'
import {
  equipment,
  hoursBetween,
  stops,
  workCenters,
  type StoredEquipment,
  type StoredStop,
} from './plant.ts'
import { woReports } from './workOrderBook.ts'

/**
 * Stops for these reasons are not a loss. They still take hours out of the day, but do not lower
 * the availability.
 */
const PLANNED_REASONS = ['MAINTAIN', 'NO_ORDER']
/**
 * Counts both the first and the last day of the range.
 */
const MOST_DAYS = 366

const sum = <T>(rows: T[], amount: (row: T) => number) => rows.reduce((total, row) => total + amount(row), 0)
/**
 * Null means that there is nothing to measure, which is different from a ratio of 0.
 */
const ratio = (part: number, whole: number) => (whole > 0 ? part / whole : null)

/**
 * Lists each date of the range, both ends included. A missing or malformed date, a reversed range
 * or one that is too long is refused, so callers can rely on at least one date.
 */
function datesOf({ beginDate, endDate }: Partial<OeeRange>): string[] {
  if (
    !isDate(beginDate) ||
    !isDate(endDate) ||
    endDate < beginDate ||
    endDate >= addDays(beginDate, MOST_DAYS)
  ) {
    throw new Refusal(`请选择不超过 ${MOST_DAYS} 天的日期范围`, `Choose a range of at most ${MOST_DAYS} days`)
  }
  // From the 1st to the 3rd there are 48 hours between the midnights, so 48 / 24 + 1 = 3 dates.
  return Array.from(
    { length: hoursBetween(`${beginDate} 00:00:00`, `${endDate} 00:00:00`) / 24 + 1 },
    (_, index) => addDays(beginDate, index),
  )
}

/**
 * Cuts a stop to the days from `first` to `last`, both included. One from 22:00 on the 1st to
 * 03:00 on the 2nd gives 2 hours to the 1st and 3 to the 2nd. Times are compared as text, so all
 * of them need the same format with a space between date and time.
 */
function hoursWithin({ startTime, endTime }: StoredStop, first: string, last: string): number {
  const [from, until] = [`${first} 00:00:00`, `${last} 24:00:00`]
  if (endTime <= from || startTime >= until) return 0
  return hoursBetween(startTime > from ? startTime : from, endTime < until ? endTime : until)
}

/**
 * Gives one record per date, also for dates without any report. Stops for every reason shorten the
 * free hours, but only those outside `PLANNED_REASONS` count as downtime.
 */
function daysOf(db: Database, equipmentId: number, dates: string[]) {
  const ownStops = db(stops).rows.filter((stop) => stop.equipmentId === equipmentId)
  const losses = ownStops.filter(({ reason }) => !PLANNED_REASONS.includes(reason))
  const ownReports = db(woReports).rows.filter((report) => report.equipmentId === equipmentId)
  return dates.map((date) => {
    const reports = ownReports.filter(({ reportDate }) => reportDate === date)
    const reported = sum(reports, ({ hours }) => Number(hours))
    const free = Math.max(0, 24 - sum(ownStops, (stop) => hoursWithin(stop, date, date)))
    // Several people at one machine report more hours than its day has.
    const share = reported > free ? free / reported : 1
    // Ideal hours shrink by the same share as run hours, which leaves the performance unchanged.
    // With 30 hours reported and 6 of stops, 18 are free and the share is 0.6; 25 ideal hours
    // become 15, and 15 / 18 equals 25 / 30. Quantities are not scaled, as the pieces were really
    // made.
    return {
      date,
      runHours: reported * share,
      idealHours: sum(reports, ({ goodQty, scrapQty, stdHours }) => (goodQty + scrapQty) * stdHours) * share,
      downtimeHours: sum(losses, (stop) => hoursWithin(stop, date, date)),
      goodQty: sum(reports, ({ goodQty }) => goodQty),
      scrapQty: sum(reports, ({ scrapQty }) => scrapQty),
    }
  })
}

type Day = ReturnType<typeof daysOf>[number]

/**
 * With 18 run hours, 6 lost, 15 ideal and 95 good pieces of 100, the factors are 0.75, 0.833 and
 * 0.95, and the OEE is about 0.594. If one factor is unknown, so is the OEE.
 */
function ratiosOf({ runHours, idealHours, downtimeHours, goodQty, scrapQty }: Omit<Day, 'date'>): OeeRatios {
  const availability = ratio(runHours, runHours + downtimeHours)
  const performance = ratio(idealHours, runHours)
  const quality = ratio(goodQty, goodQty + scrapQty)
  const isKnown = availability !== null && performance !== null && quality !== null
  return { availability, performance, quality, oee: isKnown ? availability * performance * quality : null }
}

/**
 * Takes the ratios from the summed amounts, not from an average of the daily ratios, so busy days
 * weigh more.
 */
function totalOf(db: Database, machine: StoredEquipment, days: Day[]): OeeRow {
  // Rounded before the ratios are formed, so these match the amounts shown beside them.
  const total = (field: Exclude<keyof Day, 'date'>) => round2(sum(days, (each) => each[field]))
  const amounts = {
    runHours: total('runHours'),
    idealHours: total('idealHours'),
    downtimeHours: total('downtimeHours'),
    goodQty: total('goodQty'),
    scrapQty: total('scrapQty'),
  }
  // Whatever is left of the calendar is a planned stop: 7 days have 168 hours, and with 60
  // planned, 108 remain.
  const plannedHours = round2(amounts.runHours + amounts.downtimeHours)
  return {
    equipmentId: machine.id,
    equipmentCode: machine.code,
    equipmentName: machine.name,
    workCenterName: db(workCenters).find(machine.workCenterId)?.name,
    calendarHours: days.length * 24,
    plannedStopHours: round2(days.length * 24 - plannedHours),
    plannedHours,
    ...amounts,
    ...ratiosOf(amounts),
  }
}

function detailOf({ db, id, query }: Call): OeeDetail {
  const dates = datesOf(query)
  const days = daysOf(db, id, dates)
  const downtime: OeeDetail['downtime'] = {}
  // Lists the hours of all reasons, the planned ones too, so their sum can exceed the total's
  // `downtimeHours`.
  for (const stop of db(stops).rows.filter(({ equipmentId }) => equipmentId === id)) {
    const hours = hoursWithin(stop, dates[0]!, dates.at(-1)!)
    if (hours) downtime[stop.reason] = round2((downtime[stop.reason] ?? 0) + hours)
  }
  return {
    total: totalOf(db, db(equipment).get(id), days),
    downtime,
    days: days.map((each) => ({ date: each.date, ...ratiosOf(each) })),
  }
}

/**
 * Used for changes and for removal. A new stop has no earlier version and passes.
 */
function expectManual(stop?: StoredStop): void {
  if (stop?.maintenanceId)
    throw new Refusal(
      '维修保养单生成的停机记录不能修改',
      'A stop recorded from a maintenance order cannot be changed',
    )
}

function checkStop(db: Database, values: Partial<StoredStop>, old?: StoredStop): void {
  expectManual(old)
  const { id } = db(equipment).get(values.equipmentId ?? 0)
  // The `T` of a form's date and time becomes a space, and the result is written back to be
  // stored. The text comparisons here and in `hoursWithin` depend on that format.
  const startTime = (values.startTime = String(values.startTime).replace('T', ' '))
  const endTime = (values.endTime = String(values.endTime).replace('T', ' '))
  if (!(hoursBetween(startTime, endTime) > 0))
    throw new Refusal('结束时间必须晚于开始时间', 'The end must be after the start')
  // Stops that only touch are allowed, such as one ending at 13:30 and the next starting then. The
  // stop being edited is skipped, or it would clash with itself. Overlaps would take the same
  // hours off a day twice in `daysOf`.
  const overlaps = (other: StoredStop) =>
    other !== old && other.equipmentId === id && other.startTime < endTime && startTime < other.endTime
  if (db(stops).rows.some(overlaps))
    throw new Refusal('该设备在这段时间已有停机记录', 'The equipment already has a stop in that time')
}

const USUAL_STOPS = [
  ['CHANGEOVER', '换线调机'],
  ['CHANGEOVER', '更换程序和治具'],
  ['MATERIAL', '等待仓库发料'],
  ['BREAKDOWN', '传感器误报，复位后恢复'],
] as const

export default defineModule({
  name: 'mes',
  menus: {
    '/mes': [
      plantGroup({
        id: 6304,
        name: ['设备效率', 'OEE & Stops'],
        path: 'oee',
        component: 'mes/oee/index',
        icon: 'DashboardOutlined',
        perms: 'mes:oee:list',
        roles: ['workshop', 'planner'],
        buttons: { 'mes:equipment:stop': ['登记停机', 'Record stops'] },
      }),
    ],
  },

  history({ db, on, between, pick }) {
    for (let offset = -45; offset < 0; offset += 1) {
      on(offset, 'close', 'dengjun', (by) => {
        // A set, because a machine may have several reports that day; reports without a machine
        // add nothing.
        const working = new Set(
          db(woReports).rows.flatMap((report) => (report.reportDate === day() && report.equipmentId) || []),
        )
        for (const equipmentId of working) {
          if (between(0, 1)) continue
          const [reason, remark] = pick(USUAL_STOPS)
          // The factor starts at 2, so the minutes run from 10 to 40 and have two digits, as the
          // text format needs.
          const [startTime, endTime] = [`${day()} 13:00:00`, `${day()} 13:${between(2, 8) * 5}:00`]
          db(stops).insert({ equipmentId, startTime, endTime, reason, remark, ...madeBy(by) })
        }
      })
    }
  },

  routes({ db, get, resource }) {
    const reading = { perm: 'mes:oee:list' }
    get<OeeRow[]>(
      '/mes/oee',
      ({ query }) => {
        const dates = datesOf(query)
        // Scrapped machines are left out of the list, while the detail route still answers for
        // them.
        return db(equipment)
          .rows.filter(({ status }) => status !== 'SCRAPPED')
          .filter(({ workCenterId }) => !query.workCenterId || workCenterId === Number(query.workCenterId))
          .map((machine) => totalOf(db, machine, daysOf(db, machine.id, dates)))
      },
      reading,
    )
    get<OeeDetail>('/mes/oee/:id', detailOf, reading)

    resource('/mes/equipment-stop', stops, {
      perms: { read: reading.perm, write: 'mes:equipment:stop' },
      labels: { reason: ['停机原因', 'Reason'] },
      required: ['reason'],
      date: 'startTime',
      // The latest start comes first; in this format, text order is time order.
      sort: (a, b) => b.startTime.localeCompare(a.startTime),
      show(stop): EquipmentStop {
        const { code, name } = db(equipment).get(stop.equipmentId)
        return {
          ...stop,
          equipmentCode: code,
          equipmentName: name,
          hours: round2(hoursBetween(stop.startTime, stop.endTime)),
        }
      },
      check: (values, old) => checkStop(db, values, old),
      removing: expectManual,
    })
  },
})
