/*
 * Computes the figures of the factory and progress screens from work reports, machines, stoppages
 * and the work order board. Both screens take an optional work centre, pass it to the board and
 * narrow the reports with the same helper, so the board's figures and those counted here cover the
 * same place. Reports are then cut down by date and added up by outputOf, which also totals the
 * hourly shares that byHour makes from a single report.
 */
import type { FactoryScreenData, ProgressScreenData } from '../../../../src/api/bi/screen.ts'
import { day, now } from '../../../clock.ts'
import { round2, sumOf } from '../../../money.ts'
import type { Database } from '../../../state.ts'
import { boardOf } from '../../mes/board.ts'
import { equipment, stops, workCenters, type StoredStop } from '../../mes/plant.ts'
import { woDocs, woReports, workOrders, type StoredWoReport } from '../../mes/workOrderBook.ts'
import { groups, isThisMonth, labelOf, lastFortnight, LATEST, percent } from './sums.ts'

/**
 * From first to last on the progress screen, which sorts by position in this list. A risk that
 * isn't listed would get -1 and come before OVERDUE.
 */
const MOST_URGENT_FIRST = ['OVERDUE', 'AT_RISK', 'UNKNOWN', 'ON_TIME']

export function outputOf(reports: readonly Pick<StoredWoReport, 'goodQty' | 'scrapQty'>[]) {
  return { good: sumOf(reports, ({ goodQty }) => goodQty), scrap: sumOf(reports, ({ scrapQty }) => scrapQty) }
}

export const yieldOf = ({ good, scrap }: ReturnType<typeof outputOf>) => percent(good, good + scrap)

/**
 * Without a centre everything passes, including items that belong to none; with one, those items
 * drop out.
 */
const at = <Item extends { workCenterId?: number | null }>(items: readonly Item[], centerId?: number) =>
  items.filter(({ workCenterId }) => !centerId || workCenterId === centerId)

const on = (reports: StoredWoReport[], date: string) =>
  reports.filter(({ reportDate }) => reportDate === date)

/**
 * A stop that hasn't ended counts up to now. Both times are read as UTC, so the server's time zone
 * and clock changes don't affect the difference: 08:00 to 09:30 is 1.5 hours.
 */
const hoursOf = ({ startTime, endTime }: StoredStop) =>
  (Date.parse(`${endTime ?? now()}Z`) - Date.parse(`${startTime}Z`)) / 3_600_000

export function factoryScreen(db: Database, centerId?: number): FactoryScreenData {
  const board = boardOf(db, centerId)
  const reports = at(db(woReports).rows, centerId)
  const today = on(reports, day())
  const month = outputOf(reports.filter(({ reportDate }) => isThisMonth(reportDate)))
  // Scrapped machines are left out before counting, as they would otherwise pull down the running
  // rate.
  const machines = at(db(equipment).rows, centerId).filter(({ status }) => status !== 'SCRAPPED')
  const running = machines.filter(({ status }) => status === 'RUNNING').length
  // An order without a planned end sorts as '9', after any date of this millennium, so undated
  // orders come last.
  const orders = (board.orders ?? []).toSorted((a, b) => (a.planEnd ?? '9').localeCompare(b.planEnd ?? '9'))
  const received = db(woDocs).rows.filter(({ kind, bizDate }) => kind === 'FINISH' && bizDate === day())
  // A stop belongs to the month it started in, so one that began last month isn't counted even if
  // it still goes on.
  const downtime = db(stops).rows.filter(
    ({ equipmentId, startTime }) => isThisMonth(startTime) && machines.some(({ id }) => id === equipmentId),
  )
  return {
    workCenter: db(workCenters).find(centerId)?.name ?? '',
    kpi: {
      todayGood: board.kpi?.todayGood,
      todayScrap: board.kpi?.todayScrap,
      todayYield: board.kpi?.todayYield,
      todayHours: board.kpi?.todayHours,
      monthGood: month.good,
      monthYield: yieldOf(month),
      // Receipts belong to an order, not to one of its work centres.
      todayFinishedIn: centerId ? null : sumOf(received, ({ totalQty }) => totalQty),
      activeOrders: orders.length,
      completedOrders: board.kpi?.completedToday,
      overdueOrders: orders.filter(({ planEnd }) => planEnd && planEnd < day()).length,
      runningRate: percent(running, machines.length),
      runningEquipments: running,
      equipments: machines.length,
    },
    trend: lastFortnight().map((date) => ({ day: date, ...outputOf(on(reports, date)) })),
    workOrders: orders.map(({ woNo, product, currentOp, qty, finishedQty, planEnd }) => ({
      woNo,
      product,
      currentOp,
      qty,
      doneQty: finishedQty,
      planEnd,
    })),
    equipments: machines.map(({ id, code, name, status }) => ({
      code,
      name,
      status,
      statusLabel: labelOf(db, 'mes_equipment_status', status),
      good: outputOf(today.filter(({ equipmentId }) => equipmentId === id)).good,
    })),
    workCenters: board.lines?.map(({ id, name, todayHours }) => {
      // Capacity is the daily hours of one place times the number of places: 8 hours with 3 places
      // give 24, to be set against the hours reported today.
      const { dailyHours, resources } = db(workCenters).get(id)
      return { name, hours: todayHours, capacity: dailyHours * resources, ...outputOf(at(today, id)) }
    }),
    reports: reports
      .slice(-LATEST)
      .reverse()
      .map((report) => ({
        time: report.createTime,
        woNo: db(workOrders).find(report.woId)?.woNo,
        op: report.opName,
        operator: report.operatorName,
        equipment: report.equipmentName,
        ...outputOf([report]),
      })),
    stopReasons: groups(downtime, ({ reason }) => reason)
      .map(([value, own]) => ({
        value,
        label: labelOf(db, 'mes_stop_reason', value),
        hours: round2(sumOf(own, hoursOf)),
      }))
      .sort((a, b) => b.hours - a.hours),
  }
}

/** A report's output was made in the hours before it, by all the places of its work centre. */
function byHour(db: Database, { createTime, hours, workCenterId, goodQty, scrapQty }: StoredWoReport) {
  const last = Number(createTime.slice(11, 13))
  // Reported hours are shared among the places, so 6 hours at 2 places cover 3 clock hours. A
  // report without hours still gets one. The cap stops the spread at midnight: a report made
  // between 01:00 and 02:00 covers at most hours 1 and 0.
  const length = Math.min(last + 1, Math.ceil(hours / db(workCenters).get(workCenterId).resources) || 1)
  // The latest hour takes what rounding down leaves over, so the parts add up to the reported
  // quantity: 10 over 3 hours becomes 4, 3 and 3. The hourly chart thus agrees with the day's
  // output.
  const part = (qty: number, index: number) => {
    const each = Math.floor(qty / length)
    return index ? each : qty - each * (length - 1)
  }
  return Array.from({ length }, (_, index) => ({
    hour: last - index,
    goodQty: part(goodQty, index),
    scrapQty: part(scrapQty, index),
  }))
}

export function progressScreen(db: Database, centerId?: number): ProgressScreenData {
  const { kpi, lines, orders } = boardOf(db, centerId)
  const today = on(at(db(woReports).rows, centerId), day())
  // Gives a line's last report of the day the shape of a job, marked as running, so that it can
  // stand after the open jobs from the board.
  const finishedJob = ({ woId, opName }: StoredWoReport) => ({
    running: true,
    woNo: db(workOrders).get(woId).woNo,
    opName,
  })
  return {
    workCenter: db(workCenters).find(centerId)?.name ?? '',
    kpi,
    // The board lists open operations only; a line that has just finished one has still been running.
    lines: lines?.map((line) => ({
      ...line,
      jobs: [...line.jobs, ...at(today, line.id).slice(-1).map(finishedJob)],
    })),
    orders: orders?.toSorted((a, b) => MOST_URGENT_FIRST.indexOf(a.risk) - MOST_URGENT_FIRST.indexOf(b.risk)),
    hourly: groups(
      today.flatMap((report) => byHour(db, report)),
      ({ hour }) => hour,
    ).map(([hour, parts]) => ({ hour, ...outputOf(parts) })),
  }
}
