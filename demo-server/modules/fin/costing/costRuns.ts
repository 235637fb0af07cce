/*
 * Runs the monthly cost accounting, books its voucher and serves the figures that follow from it.
 * A run stores no amounts, just its period, its voucher, who made it and the newest row ids it has
 * seen. The lists and totals are worked out again from that cutoff on each request, so entries
 * made after the run stay out of them until it is repeated. The variance report rests on the
 * released standard version instead and can be read without a run. Month-end checks are told when
 * a run is missing or out of date.
 */
import type {
  ComponentVarianceRow,
  CostRun,
  CostRunResult,
  CostVarianceReport,
} from '../../../../src/api/fin/cost.ts'
import type { CostRunKind } from '../../../../src/enums.ts'
import { madeBy, type Actor, type Made } from '../../../access.ts'
import { NotFound, Refusal, type Text } from '../../../answers.ts'
import { costsToBook, makeCostVoucher, overheadOf } from '../../../books/costs.ts'
import { checkPeriodOpen } from '../../../books/periods.ts'
import { detachVoucher, voucherOf, type Vouchered } from '../../../books/vouchers.ts'
import { firstDayOf, isDate, period as thisPeriod } from '../../../clock.ts'
import { booksBegin } from '../../../history.ts'
import { defineModule, type Call } from '../../../module.ts'
import { round2, sumOf } from '../../../money.ts'
import { toPage } from '../../../resource.ts'
import { defineTable, type Database, type Row } from '../../../state.ts'
import { workOrders } from '../../mes/workOrderBook.ts'
import { materials, matches } from '../../wms/catalogue.ts'
import { check, lastDayOf, monthChecked } from '../monthEnd.ts'
import { costingMenu } from './menu.ts'
import { cutoffNow, materialCosts, workOrderCosts, type Cutoff } from './periodCosts.ts'
import { versionFor } from './standardBook.ts'
import { componentVariances, orderVariances, totalVariance } from './variances.ts'

/** The id is the period. */
type StoredRun = Row & Cutoff & Vouchered & Made & { kind: CostRunKind }

export const costRuns = defineTable<StoredRun>()

const [reading, running] = [{ perm: 'fin:cost:list' }, { perm: 'fin:cost:run' }]

const periodIn = ({ params }: Call) => Number(params.period)

export default defineModule({
  name: 'fin',
  menus: costingMenu({
    id: 7221,
    name: ['成本核算', 'Cost Accounting'],
    path: 'cost',
    icon: 'CalculatorOutlined',
    perms: reading.perm,
    buttons: { [running.perm]: ['核算和撤销', 'Run and undo'] },
  }),

  listeners: [
    monthChecked.listen(({ db }, { period, checks }) => {
      // False means there is nothing to report: the period has a run and no costs are waiting to
      // be booked.
      const finding: Text | false = db(costRuns).find(period)
        ? costsToBook(db, period).length > 0 && [
            '核算后又有成本发生，请重新核算',
            'Costs have come in since; run it again',
          ]
        : ['本期尚未核算成本', 'The period has not been costed']
      checks.push(check('WARN', ['成本核算', 'Cost accounting'], finding))
    }),
  ],

  history({ db, on, monthly }) {
    const thisMonth = thisPeriod()
    on(db(booksBegin).date, 'open', 'accountant', (by) => {
      // The month before the books begin gets an OPENING run without a voucher, so the list starts
      // with the balances carried in.
      const period = thisPeriod(-1)
      db(costRuns).insert({ id: period, kind: 'OPENING', ...cutoffNow(db, period), ...madeBy(by) })
    })
    // This month's run is left to whoever tries the page.
    monthly(31, 'book', 'accountant', (by) => thisPeriod() < thisMonth && run(by, thisPeriod()))
  },

  routes({ db, get, post, del }) {
    // A period that has not been run gives an empty list rather than an error.
    const ofRun = <T>(call: Call, rowsOf: (db: Database, cutoff: Cutoff) => T[]) => {
      const found = db(costRuns).find(periodIn(call))
      return found ? rowsOf(db, found) : []
    }
    get(
      '/fin/cost',
      ({ query }) => {
        const { records, total } = toPage(
          db(costRuns).rows.toSorted((a, b) => b.id - a.id),
          query,
        )
        // Figures are worked out for the records of the requested page only, because show goes
        // through the movements and work orders again for each run.
        return { records: records.map((each) => show(db, each)), total }
      },
      reading,
    )
    get(
      '/fin/cost/:period/materials',
      (call) => {
        const rows = ofRun(call, materialCosts)
        // Filtering comes before paging, so that the total counts the matching materials.
        return toPage(
          rows.filter(({ id }) => matches(db(materials).get(id), call.query.keyword)),
          call.query,
        )
      },
      reading,
    )
    get('/fin/cost/:period/work-orders', (call) => toPage(ofRun(call, workOrderCosts), call.query), reading)
    get<CostVarianceReport>('/fin/cost/:period/variance', (call) => report(db, periodIn(call)), reading)
    get<ComponentVarianceRow[]>(
      '/fin/cost/:period/variance/:id',
      (call) => {
        // Component variances compare with a standard, so without a version in force there is
        // nothing to show.
        const version = versionFor(db, periodIn(call))
        if (!version) throw new NotFound()
        return componentVariances(db, version, db(workOrders).get(call.id))
      },
      reading,
    )
    post<CostRunResult>(
      '/fin/cost/:period/run',
      (call) => {
        // The stored run is itself a Cutoff, so the rows counted here are the ones the page will
        // show later.
        const rows = materialCosts(db, run(call, periodIn(call)))
        // Materials that came out at zero are named in the answer so the user can look into them;
        // they do not stop the run.
        const free = rows.filter((row) => !row.unitCost)
        return {
          materialCount: rows.length,
          zeroCostMaterials: free.map((row) => `${row.materialCode} ${row.materialName}`),
        }
      },
      running,
    )
    del(
      '/fin/cost/:period',
      (call) => {
        const found = db(costRuns).get(periodIn(call))
        // The period is checked before anything is touched, and the voucher is detached while the
        // run that refers to it still exists.
        checkPeriodOpen(db, firstDayOf(found.period))
        detachVoucher(call, found)
        db(costRuns).remove([found.id])
      },
      running,
    )
  },
})

/** A rerun replaces a draft voucher, and adds the difference to one that has gone further. */
function run(by: Actor, period: number): StoredRun {
  const { db } = by
  // The date check also catches a path that is not a number. The current month is accepted
  // although it has not ended.
  if (!isDate(firstDayOf(period)) || period > thisPeriod()) {
    throw new Refusal('该期间尚未开始', 'The period has not begun')
  }
  checkPeriodOpen(db, firstDayOf(period))
  const before = db(costRuns).find(period)
  // Must come before the new voucher is made, so that the costs of the draft are free to be booked
  // again.
  if (before && voucherOf(db, before).voucherStatus === 'DRAFT') detachVoucher(by, before)
  // When there is nothing to book, no voucher is made and the run keeps the voucherId it has at
  // this point.
  const voucherId = makeCostVoucher(by, lastDayOf(period))?.id ?? before?.voucherId
  const values = { kind: 'RUN' as const, voucherId, ...cutoffNow(db, period), ...madeBy(by) }
  // Updating the row in place keeps one run per period, as the id is the period. An OPENING run
  // becomes a RUN this way.
  return before ? Object.assign(before, values) : db(costRuns).insert({ id: period, ...values })
}

function show(db: Database, stored: StoredRun): CostRun {
  const { period, kind, createByName, createTime } = stored
  // Shared by three of the totals below, since working through the orders is costly.
  const orders = workOrderCosts(db, stored)
  return {
    period,
    kind,
    createByName,
    createTime,
    ...voucherOf(db, stored),
    finishedCost: sumOf(orders, ({ finishedAmount }) => finishedAmount),
    salesCost: sumOf(materialCosts(db, stored), ({ salesAmount }) => salesAmount),
    wipCost: sumOf(orders, ({ wipClose }) => wipClose),
    overheadVariance: round2(overheadOf(db, period) - sumOf(orders, ({ overheadCost }) => overheadCost)),
  }
}

/**
 * Without a version in force the report is empty but still valid, with null for the version.
 * Whether the period has been run is passed along as a flag and does not change the figures.
 */
function report(db: Database, period: number): CostVarianceReport {
  const version = versionFor(db, period)
  const orders = version ? orderVariances(db, version, period) : []
  return {
    versionId: version?.id ?? null,
    versionName: version?.name ?? null,
    costRun: Boolean(db(costRuns).find(period)),
    total: totalVariance(orders),
    orders,
  }
}
