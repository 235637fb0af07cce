// The data warehouse: copies of the business data, which change only with a sync.
import type { EtlRun, FactSet } from '../../../src/api/bi/etl.ts'
import { depts, userName, type Actor } from '../../access.ts'
import { accounts } from '../../books/accounts.ts'
import { vouchers } from '../../books/vouchers.ts'
import { addDays, addMonths, day, firstDayOf, monthDay, now, periodOf } from '../../clock.ts'
import { sumOf } from '../../money.ts'
import { seesAllData, seenBy } from '../../dataScope.ts'
import { defineState, defineTable, type Database, type Row, type State, type Table } from '../../state.ts'
import { followups, leads, opportunities } from '../crm/tables.ts'
import { groupRows } from '../fin/stockAge.ts'
import { payrollItems, payrolls } from '../hr/payrollBook.ts'
import { deptOn, employees, isEmployedOn, ownEmployees, positions } from '../hr/staff.ts'
import { isInProgress, woReports, workOrders, type StoredWorkOrder } from '../mes/workOrderBook.ts'
import { closesOf } from '../pm/accounting.ts'
import { approvedEntries, countedCosts, projects } from '../pm/projectBook.ts'
import { tradeDocs } from '../scm/tradeBook.ts'
import { materials } from '../wms/catalogue.ts'
import { warehouses } from '../wms/places.ts'
import { stockOn } from './stockOn.ts'
import { tradeLines } from './tradeLines.ts'

/** Its day, a value for each dimension, in `names` the labels of those that are ids, and its numbers. */
export interface Fact {
  date: string
  dims: Record<string, string | number | null | undefined>
  names?: Record<string, string | null | undefined>
  values: Record<string, number>
  /** The record that it tells of, where not everybody sees all of its kind. */
  about?: [State<Table<Row>>, id: number]
}

export const etlRuns = defineTable<EtlRun>()

/** The lists are replaced whole, never changed. */
export const warehouse = defineState((): Record<FactSet, readonly Fact[]> => ({
  sales: [],
  purchase: [],
  inventory: [],
  production: [],
  finance: [],
  hr: [],
  crm: [],
  project: [],
}))

/** Without what their user couldn't open either. */
export function factsSeenBy(by: Actor, set: FactSet): readonly Fact[] {
  const facts = by.db(warehouse)[set]
  if (seesAllData(by)) return facts
  const seen = seenBy(by)
  return facts.filter(({ about }) => !about || seen(about[0]).find(about[1]))
}

export const lastSync = (db: Database): string | null =>
  db(etlRuns).rows.findLast(({ status }) => status === 'SUCCESS')?.endTime ?? null

export const total = (facts: readonly Fact[], field: string): number =>
  sumOf(facts, ({ values }) => values[field] ?? 0)

export function latestSnapshot(facts: readonly Fact[]): Fact[] {
  const last = facts.reduce((latest, { date }) => (date > latest ? date : latest), '')
  return facts.filter(({ date }) => date === last)
}

function aboutMaterial(db: Database, materialId: number, dims: Fact['dims'] = {}, names: Fact['names'] = {}) {
  const { code, name, category, brand } = db(materials).get(materialId)
  return {
    dims: { ...dims, material: materialId, category, brand },
    names: { ...names, material: `${code} ${name}` },
  }
}

const tradeFacts = (db: Database, report: 'sales' | 'purchase'): Fact[] =>
  tradeLines(db, report).map((line) => ({
    date: line.bizDate,
    ...aboutMaterial(
      db,
      line.materialId,
      {
        partner: line.partnerId,
        region: line.region,
        salesman: line.salesmanId,
        warehouse: line.warehouseId,
        document: line.docId,
      },
      { partner: line.partnerName, salesman: line.salesmanName, warehouse: line.warehouseName },
    ),
    values: { qty: line.qty, amount: line.amount, cost: line.cost, profit: line.profit },
    about: [tradeDocs, line.docId],
  }))

const stockFacts = (db: Database, date: string): Fact[] =>
  stockOn(db, date).map(({ materialId, warehouseId, qty, amount }) => ({
    date,
    ...aboutMaterial(
      db,
      materialId,
      { warehouse: warehouseId, snapDate: date },
      { warehouse: db(warehouses).find(warehouseId)?.name },
    ),
    values: { qty, amount },
  }))

const wasLate = (order: StoredWorkOrder): boolean =>
  Boolean(order.planEnd) &&
  order.planEnd! < (isInProgress(order) ? day() : (order.finishTime ?? '').slice(0, 10))

function productionFacts(db: Database): Fact[] {
  const reports = groupRows(db(woReports).rows, ({ woId }) => woId)
  return db(workOrders).rows.flatMap((order) => {
    if (!order.releaseTime) return []
    const own = reports.get(order.id) ?? []
    return {
      date: order.releaseTime.slice(0, 10),
      ...aboutMaterial(db, order.materialId),
      values: {
        orders: 1,
        planQty: order.qty,
        finishedQty: order.finishedQty,
        late: Number(wasLate(order)),
        scrapQty: sumOf(own, ({ scrapQty }) => scrapQty),
        hours: sumOf(own, ({ hours }) => hours),
      },
    }
  })
}

const aboutDept = (db: Database, deptId?: number | null) => ({ dept: db(depts).find(deptId)?.name })

const financeFacts = (db: Database): Fact[] =>
  db(vouchers)
    .rows.filter(({ status, sourceType }) => status === 'POSTED' && sourceType !== 'CLOSE')
    .flatMap(({ period, entries }) =>
      entries.map(({ accountId, deptId, debit, credit }) => {
        const { code, name, category, direction } = db(accounts).get(accountId)
        const isResult = category === 'PROFIT'
        return {
          date: firstDayOf(period),
          dims: { account: code, dept: deptId },
          names: { account: `${code} ${name}`, ...aboutDept(db, deptId) },
          values: {
            debit,
            credit,
            revenue: isResult && direction === 'CREDIT' ? credit - debit : 0,
            expense: isResult && direction === 'DEBIT' ? debit - credit : 0,
            netProfit: isResult ? credit - debit : 0,
          },
        }
      }),
    )

function hrFacts(db: Database): Fact[] {
  const counted = db(payrollItems).rows.filter(({ payrollId }) => db(payrolls).get(payrollId).confirmTime)
  const pay = new Map(counted.map((item) => [`${item.period} ${item.employeeId}`, item]))
  return Array.from({ length: 24 }, (_, index) => monthDay(index - 23, 1)).flatMap((date) => {
    const last = addDays(addMonths(date, 1), -1)
    const isWithin = (moment: string | null) => Number(Boolean(moment && moment >= date && moment <= last))
    return ownEmployees(db).flatMap((employee) => {
      const {
        grossPay = 0,
        socialCompany = 0,
        housingCompany = 0,
      } = pay.get(`${periodOf(date)} ${employee.id}`) ?? {}
      const values = {
        headcount: Number(isEmployedOn(employee, last)),
        hires: isWithin(employee.entryDate),
        leavers: isWithin(employee.leaveDate),
        payroll: grossPay,
        laborCost: grossPay + socialCompany + housingCompany,
      }
      if (!Object.values(values).some(Boolean)) return []
      const dept = deptOn(db, employee, last)
      const dims = { dept, positionType: db(positions).find(employee.positionId)?.category }
      return { date, dims, names: aboutDept(db, dept), values, about: [employees, employee.id] }
    })
  })
}

function crmFacts(db: Database): Fact[] {
  const factOf =
    (about: Fact['about'], owner: number | null | undefined) =>
    (time: string, values: Fact['values']): Fact => ({
      date: `${time.slice(0, 7)}-01`,
      dims: { owner },
      names: { owner: owner ? userName(db, owner) : null },
      values,
      about,
    })
  return [
    ...db(leads).rows.map(({ id, createTime, ownerId }) =>
      factOf([leads, id], ownerId)(createTime, { leads: 1 }),
    ),
    ...db(followups).rows.map(({ id, followTime, createBy }) =>
      factOf([followups, id], createBy)(followTime ?? now(), { followups: 1 }),
    ),
    ...db(opportunities).rows.flatMap(({ id, createTime, closeDate, ownerId, stage, amount }) => {
      const fact = factOf([opportunities, id], ownerId)
      const closed = closeDate ?? createTime
      return [
        fact(createTime, { opportunities: 1 }),
        ...(stage === 'WON' ? [fact(closed, { won: 1, wonAmount: amount ?? 0 })] : []),
        ...(stage === 'LOST' ? [fact(closed, { lost: 1 })] : []),
      ]
    }),
  ]
}

const projectFacts = (db: Database): Fact[] =>
  db(projects).rows.flatMap(({ id, code, name }) => {
    const fact = (date: string, values: Fact['values']): Fact => ({
      date: `${date.slice(0, 7)}-01`,
      dims: { project: id },
      names: { project: `${code} ${name}` },
      values,
    })
    return [
      ...approvedEntries(db, id).map(({ workDate, hours, cost }) =>
        fact(workDate, { hours, laborCost: cost ?? 0 }),
      ),
      ...countedCosts(db, id).map(({ costDate, amount }) => fact(costDate, { expense: amount })),
      ...closesOf(db, id).map(({ period, revenue, cost }) => fact(firstDayOf(period), { revenue, cost })),
    ]
  })

/** Facts of a month that agree in all dimensions become one. */
const summarised = (facts: Fact[]): Fact[] =>
  [...groupRows(facts, ({ date, dims }) => `${date} ${Object.values(dims).join()}`).values()].map((same) => {
    const fields = new Set(same.flatMap(({ values }) => Object.keys(values)))
    return {
      ...same[0]!,
      values: Object.fromEntries([...fields].map((field) => [field, total(same, field)])),
    }
  })

/** Rebuilds the facts, and adds the day's stock to the earlier snapshots. */
export function sync(by: Actor, triggerType: EtlRun['triggerType'], snapshotDays = [day()]): EtlRun {
  const { db, user } = by
  const startTime = now()
  const snapshots = snapshotDays.flatMap((date) => stockFacts(db, date))
  const facts = {
    sales: tradeFacts(db, 'sales'),
    purchase: tradeFacts(db, 'purchase'),
    inventory: [...db(warehouse).inventory.filter(({ date }) => !snapshotDays.includes(date)), ...snapshots],
    production: productionFacts(db),
    finance: summarised(financeFacts(db)),
    hr: hrFacts(db),
    crm: crmFacts(db),
    project: summarised(projectFacts(db)),
  }
  for (const [set, rows] of Object.entries(facts)) db(warehouse)[set as FactSet] = Object.freeze(rows)
  return db(etlRuns).insert({
    startTime,
    endTime: now(),
    triggerType,
    status: 'SUCCESS',
    message: null,
    rowCounts: Object.entries(facts)
      .map(([set, rows]) => `${set}=${rows.length}`)
      .join(),
    createByName: triggerType === 'MANUAL' ? user.nickname : null,
  })
}
