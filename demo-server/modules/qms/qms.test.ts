/*
 * Tests the quality module from pure calculations up to whole business flows. The first two tests
 * check sampling and control limits against known numbers without a server. The others each start
 * their own server, sign in, and mix HTTP calls with direct calls to the books, so they can set up
 * stock or orders and then look at the stored rows. Within such a test the steps build on each
 * other and their order matters.
 */
import { expect, test } from 'vitest'
import type { SpcItemOption, SpcResult } from '../../../src/api/qms/analysis.ts'
import { actor } from '../../access.ts'
import { auditBooks } from '../../books/audit.ts'
import { bills, makeBillVoucher } from '../../books/bills.ts'
import { incoming } from '../../books/opening.ts'
import { moveStock } from '../../books/stock.ts'
import { holds } from '../../books/stockTables.ts'
import { day } from '../../clock.ts'
import type { DashboardTodo } from '../../module.ts'
import { startServer } from '../../testing.ts'
import { draftWorkOrder, releaseWorkOrder, reportWork, workOrders } from '../mes/workOrderBook.ts'
import { materialByCode } from '../scm/pricing.ts'
import { warehouseIds } from '../wms/places.ts'
import { approveFully } from '../workflow/start.ts'
import { passInspection } from './gates.ts'
import { sampleFor } from './sampling.ts'
import { analyseProcess } from './spc.ts'
import { claims, ncrs } from './tables.ts'

// The columns are lot, level, AQL, code letter, sample size and acceptance number. A lot of 100
// gets letter F, but its place in the table leads to another plan, so the sample is 13 and not the
// 20 that F stands for. The lot of 10 shows the cap: the table asks for 315 pieces, more than
// there are.
test.each([
  [500, 'II', 1, 'H', 50, 1],
  [501, 'II', 2.5, 'J', 80, 5],
  [100, 'II', 1, 'F', 13, 0],
  [200, 'II', 1, 'G', 50, 1],
  [10, 'S1', 0.04, 'A', 10, 0],
  [600_000, 'III', 6.5, 'R', 200, 21],
] as const)(
  'a lot of %i at level %s and AQL %d',
  (lot, inspectionLevel, aql, sampleCode, sampleQty, acceptQty) => {
    const plan = { samplingMode: 'AQL', aql, inspectionLevel, fixedQty: null, acceptQty: null } as const
    expect(sampleFor(plan, lot)).toEqual({ sampleCode, sampleQty, acceptQty, rejectQty: acceptQty + 1 })
  },
)

// Each range is 2 and the means are 10, 11 and 9, so sigma is 2 / 1.128 = 1.773. Then cp is 16 /
// (6 × 1.773) = 1.5, and cpk is 6 / (3 × 1.773) = 1.13, taken from the nearer lower limit.
test('control limits follow from the mean range', () => {
  const subgroups = [
    [9, 11],
    [10, 12],
    [8, 10],
  ].map((values) => ({ inspNo: '', date: '', values }))
  const result = analyseProcess(subgroups, { lowerLimit: 4, upperLimit: 20 }, (zh) => zh)
  expect(result).toMatchObject({
    chart: 'XBAR_R',
    meanCenter: 10,
    spreadLcl: 0,
    cp: 1.5,
    cpk: 1.13,
    signals: [],
  })
  // The factors 1.88 and 3.267 are the usual ones for subgroups of two. The code derives them from
  // D2 and D3, hence the comparison to two decimals.
  expect(result.meanUcl).toBeCloseTo(10 + 1.88 * 2, 2)
  expect(result.spreadUcl).toBeCloseTo(3.267 * 2, 2)
})

test('inspections and dispositions decide about held goods', async () => {
  const { server, call, signIn } = await startServer()
  const { db } = server
  await signIn('tangli')
  const materialId = materialByCode(db, 'MOT-002').id
  let receipts = 0
  // Each call receives 20 pieces under a new number, inspects them and confirms the result. The
  // last rows are then the ones just made, except that a PASS raises no report and its ncr is not
  // looked at.
  async function inspected(result: string) {
    const docNo = `TEST${(receipts += 1)}`
    const receipt = { bizType: 'IN', docBizType: 'PURCHASE', docNo, partnerId: 6 } as const
    moveStock(actor(db, 'warehouse'), receipt, [incoming(db, materialId, 20)])
    const lot = { type: 'IQC', sourceNo: docNo, materialId, inspectQty: 20, inspectDate: day() }
    const { data } = await call('POST /mes/inspection', { ...lot, sampleQty: 5, defectQty: 1, result })
    await call(`POST /mes/inspection/${data}/confirm`)
    return { hold: db(holds).rows.at(-1)!, ncr: db(ncrs).rows.at(-1)! }
  }

  expect((await inspected('PASS')).hold.status).toBe('RELEASED')
  // The status each hold should have once the disposition is approved. SCRAP gives RELEASED
  // because the hold is released to the scrap document. REWORK is absent, since it needs a work
  // order; the next test covers it.
  const outcomes = { RETURN: 'REJECTED', SORT: 'PENDING', CONCESSION: 'RELEASED', SCRAP: 'RELEASED' }
  for (const [disposition, status] of Object.entries(outcomes)) {
    const { hold, ncr } = await inspected('FAIL')
    await call(`POST /qms/ncr/${ncr.id}/review`, { disposition, responsibility: 'SUPPLIER' })
    // While the approval runs, the goods must stay as the inspection left them.
    expect([ncr.status, ncr.qty, hold.status]).toEqual(['APPROVING', 20, 'REJECTED'])
    approveFully(db, ncr)
    expect([ncr.status, hold.status]).toEqual(['DONE', status])
  }
  const { hold, ncr } = await inspected('FAIL')
  await call(`POST /qms/ncr/${ncr.id}/cancel`)
  expect(hold.status).toBe('PENDING')
  // An empty list means the audit found nothing wrong in the books after all these movements.
  expect(auditBooks(db)).toEqual([])
})

test('an operation waits for its first article, and rework makes an order', async () => {
  const { server, call, signIn } = await startServer()
  const { db } = server
  const by = actor(db, 'dengjun')
  // Takes the material of an existing order whose first operation needs a first article, so the
  // new order should need one too.
  const { materialId } = db(workOrders).rows.find(({ ops }) => ops[0]?.firstArticle)!
  const order = draftWorkOrder(by, { materialId, qty: 10 })
  releaseWorkOrder(by, order)
  const opId = order.ops[0]!.id
  // Kept as a function so that the same report can be tried before and after the inspection.
  const report = () => reportWork(by, order, { opId, reportDate: day(), goodQty: 1, hours: 1 } as never)
  expect(report).toThrow('首件检验')
  // The copy keeps the order's number but has another material; passing it must fail both for an
  // operation and for a finished quantity.
  const other = { ...order, materialId: materialByCode(db, 'MOT-002').id }
  for (const of of [{ opId }, { qty: 10 }])
    expect(() => passInspection(db, other, of), 'of another article').toThrow(order.woNo)
  passInspection(db, order, { opId })
  expect(report).not.toThrow()

  await signIn('tangli')
  // Made by hand and tied to the order by its number, which gives the report the woId that REWORK
  // requires.
  const finding = { source: 'PRODUCTION', materialId, qty: 3, woNo: order.woNo, description: '虚焊' }
  const ncr = db(ncrs).get((await call<number>('POST /qms/ncr', finding)).data)
  const review = {
    disposition: 'REWORK',
    responsibility: 'PRODUCTION',
    reworkWarehouseId: warehouseIds.finished,
  }
  await call(`POST /qms/ncr/${ncr.id}/review`, review)
  approveFully(db, ncr)
  // The rework order is the newest row and covers the 3 faulty pieces, not the 10 of the original
  // order.
  expect(db(workOrders).rows.at(-1)).toMatchObject({
    woNo: ncr.reworkWoNo,
    woType: 'REWORK',
    qty: 3,
    status: 'DRAFT',
  })
})

test('the inspector is asked for first articles and finished goods until they have passed', async () => {
  const { server, call, signIn } = await startServer()
  const { db } = server
  const by = actor(db, 'dengjun')
  const order = draftWorkOrder(by, { materialId: materialByCode(db, 'GTW-300').id, qty: 10 })
  const [first] = order.ops
  // Set by hand so that the test does not depend on the material's routing.
  first!.firstArticle = 1
  await signIn('tangli')
  // Reduces the to-do list to entries naming this order, each as its count and the operation in
  // its link. A null operation marks the entry for finished goods. The link is relative, so
  // parsing it needs a base.
  const asked = async () =>
    (await call<DashboardTodo[]>('GET /dashboard/todos')).data.flatMap(({ title, count, link }) =>
      title.includes(order.woNo)
        ? [[count, new URL(link, 'http://localhost').searchParams.get('woOpId')]]
        : [],
    )
  releaseWorkOrder(by, order)
  // A released order asks for nothing until it has started.
  expect(await asked()).toEqual([])
  order.status = 'STARTED'
  expect(await asked()).toEqual([[1, String(first!.id)]])
  for (const op of order.ops) {
    // The first article has to pass before work is reported, or reportWork would refuse.
    if (op.firstArticle) passInspection(db, order, { opId: op.id })
    reportWork(by, order, { opId: op.id, reportDate: day(), goodQty: 9, hours: 1 } as never)
  }
  // Nine good pieces went through every operation, so nine await the final inspection; passing 4
  // leaves 5, and passing those 5 clears the entry.
  expect(await asked()).toEqual([[9, null]])
  passInspection(db, order, { qty: 4 })
  expect(await asked()).toEqual([[5, null]])
  passInspection(db, order, { qty: 5 })
  expect(await asked()).toEqual([])
})

test('a claim can be cancelled until its payable has a voucher', async () => {
  const { server, call, signIn } = await startServer()
  const { db } = server
  await signIn('tangli')
  // Both cases run the same steps and differ in the voucher alone.
  for (const vouchered of [false, true]) {
    const { data } = await call<number>('POST /qms/claim', {
      supplierId: 3,
      claimDate: day(),
      amount: 99.5,
      reason: '超差',
    })
    await call(`POST /qms/claim/${data}/confirm`)
    const bill = db(bills).get(db(claims).get(data).billId!)
    // The claim lowers what is owed to the supplier, so its payable is negative.
    expect(bill).toMatchObject({ kind: 'AP', partnerId: 3, amount: -99.5 })
    if (vouchered) makeBillVoucher(actor(db, 'accountant'), bill.id)
    await call(`POST /qms/claim/${data}/cancel`)
    // Without a voucher the cancellation removes the bill; with one the bill must still be there.
    // The outcome is read from the stored rows, not from the call's answer.
    expect(Boolean(db(bills).find(bill.id))).toBe(vouchered)
  }
  expect(auditBooks(db)).toEqual([])
})

test('the past has charts of all three kinds, and the first process drifts', async () => {
  const { call, signIn } = await startServer()
  await signIn('tangli')
  const { data: items } = await call<SpcItemOption[]>('GET /qms/analysis/spc-items')
  const answers = await Promise.all(
    items.map((item) => call<SpcResult>(`GET /qms/analysis/spc?planItemId=${item.planItemId}`)),
  )
  // The existing data must include items with single values, small subgroups and subgroups of more
  // than ten.
  expect(new Set(answers.map(({ data }) => data.chart))).toEqual(new Set(['I_MR', 'XBAR_R', 'XBAR_S']))
  // The pattern expects the control limit signal before the one about a run, the order in which
  // analyseProcess adds them.
  expect(answers[0]!.data.signals!.join()).toMatch(/超出控制限.*同一侧/)
})
