// What becomes of documents when an order, a voucher, a person or a decision behind them is taken back.
import { expect, it } from 'vitest'
import { actor, depts, users, type Actor } from '../access.ts'
import { day, period } from '../clock.ts'
import { settlements } from '../modules/fin/settlementBook.ts'
import { candidates, hireCandidate, recruits } from '../modules/hr/recruitBook.ts'
import { employees } from '../modules/hr/staff.ts'
import { toIssueQty, workOrders } from '../modules/mes/workOrderBook.ts'
import { issueExtraMaterials, returnMaterials } from '../modules/mes/workOrderDocs.ts'
import { reviewNcr } from '../modules/qms/ncrBook.ts'
import { ncrs } from '../modules/qms/tables.ts'
import { closeOrder, placeOrder, submitOrder, type StoredOrder } from '../modules/scm/orderBook.ts'
import { changeOrder, orderChanges } from '../modules/scm/orderChanges.ts'
import { materialByCode } from '../modules/scm/pricing.ts'
import { rebateBalance } from '../modules/scm/rebates.ts'
import { sendNotice } from '../modules/scm/sourcing/shippingNotices.ts'
import { postTradeDoc } from '../modules/scm/tradeBook.ts'
import { confirmCheck, draftCheck } from '../modules/wms/checkBook.ts'
import { stockDocs } from '../modules/wms/docBook.ts'
import { takesPart } from '../modules/workflow/approvers.ts'
import { instances, openTasks } from '../modules/workflow/engine.ts'
import { processes } from '../modules/workflow/models.ts'
import { approveFully } from '../modules/workflow/start.ts'
import { dealerCustomerId } from '../people.ts'
import { startServer } from '../testing.ts'
import { accountByCode } from './accounts.ts'
import { auditBooks } from './audit.ts'
import { raiseBill, bills } from './bills.ts'
import { holdStock } from './holds.ts'
import { incoming, outgoing } from './opening.ts'
import { firstOpenPeriod, lockPeriod } from './periods.ts'
import { moveStock } from './stock.ts'
import { holds, quantityOf } from './stockTables.ts'

/**
 * Derived from startServer itself, so the chains that go through the API follow its signature.
 */
type Call = Awaited<ReturnType<typeof startServer>>['call']

/**
 * Places an order, submits it and runs its approval to the end, so that a chain starts from an
 * approved order. Every step gets the same object, and callers later pass it on to be delivered
 * against or closed. `more` is spread last, so it can add fields such as rebateAmount or replace
 * the defaults.
 */
function placed(by: Actor, kind: 'sales' | 'purchase', qty: number, more = {}): StoredOrder {
  const partnerId = kind === 'sales' ? dealerCustomerId : 1
  const { id: materialId } = materialByCode(by.db, kind === 'sales' ? 'THA-100' : 'MCU-001')
  const order = placeOrder(by, kind, { partnerId, items: [{ materialId, qty, price: 100 }], ...more })
  submitOrder(by, kind, order)
  approveFully(by.db, order)
  return order
}

/**
 * Publishes a process with the flow it already has and an empty form. The chains call it before
 * they make their document, so that the document finds a published process to wait in. An unknown
 * key throws here, when flow is read from undefined.
 */
function publish({ db }: Actor, kind: string): void {
  const process = db(processes).rows.find(({ modelKey }) => modelKey === kind)!
  Object.assign(process, { status: 1, published: { form: [], flow: process.flow } })
}

/** Each answers what it comes to and what it should. */
const CHAINS: Record<string, (by: Actor, call: Call) => Promise<[unknown, unknown]> | [unknown, unknown]> = {
  'a closed order keeps only the rebate of what was supplied'(by) {
    // Only the difference to this balance counts, whatever the dealer has been granted before.
    const before = rebateBalance(by.db, dealerCustomerId)
    const order = placed(by, 'sales', 10, { rebateAmount: 200 })
    const [line] = order.items
    const [pick] = outgoing(by, line!.materialId, 4)
    const delivery = { orderId: order.id, warehouseId: pick!.warehouseId, bizDate: day(), remark: '' }
    const item = { ...pick!, orderItemId: line!.id, qty: 4, serialNos: pick!.serials.slice(0, 4).join() }
    postTradeDoc(by, 'salesOut', { ...delivery, items: [item] } as never)
    postTradeDoc(by, 'salesReturn', { ...delivery, items: [{ ...item, qty: 1 }] } as never)
    closeOrder(by, 'sales', order)
    // Of 10 pieces 4 went out and 1 came back, so 3 count as supplied. The order keeps 200 × 3 /
    // 10 = 60 of its rebate, and the other 140 must be back in the balance.
    return [before - rebateBalance(by.db, dealerCustomerId), 60]
  },
  'an order that is closed ends its notice and its change'(by) {
    publish(by, 'scm_order_change')
    const order = placed(by, 'purchase', 10)
    const [{ id: orderItemId, ...line }] = order.items as [StoredOrder['items'][number]]
    const notice = sendNotice(by, { orderId: order.id, items: [{ orderItemId, qty: 10 }] })
    // The change asks for 20 instead of 10 and nobody decides on it. Closing the order is
    // therefore what has to end both the change and the notice.
    const lines = [{ ...line, action: 'MODIFY' as const, orderItemId, qty: 20 }]
    const { id } = changeOrder(by, 'purchase', order, { reason: '追加', wholeDiscount: null, lines })
    closeOrder(by, 'purchase', order)
    return [
      [notice.status, by.db(orderChanges).get(id).status],
      ['CANCELLED', 'REJECTED'],
    ]
  },
  'goods that were received without their notice end it'(by) {
    const order = placed(by, 'purchase', 10)
    const [{ id: orderItemId, materialId }] = order.items as [StoredOrder['items'][number]]
    const notice = sendNotice(by, { orderId: order.id, items: [{ orderItemId, qty: 10 }] })
    const { warehouseId, batchNo = null } = incoming(by.db, materialId, 10)
    // The receipt names the order line but not the notice, so the posting has to find the notice
    // by itself. It covers all 10 pieces that were announced.
    const items = [{ orderItemId, qty: 10, batchNo }]
    postTradeDoc(by, 'purchaseIn', { orderId: order.id, warehouseId, bizDate: day(), items } as never)
    return [notice.status, 'RECEIVED']
  },
  async 'goods are held again when the draft that was to scrap them is deleted'(by, call) {
    const line = incoming(by.db, materialByCode(by.db, 'MOT-002').id, 5)
    // The goods are booked in first because a hold is placed on the movement that brought them.
    const [movement] = moveStock(by, { bizType: 'IN', docNo: 'T1' }, [line])
    const hold = holdStock(by, movement!)
    // A seeded report is turned into an open one for this material, with the new hold as its only
    // one, so that the review acts on exactly these goods.
    const ncr = Object.assign(by.db(ncrs).rows[0]!, { status: 'OPEN', materialId: line.materialId })
    ncr.holdIds = [hold.id]
    reviewNcr(by, ncr, { disposition: 'SCRAP', responsibility: 'SUPPLIER' } as never)
    approveFully(by.db, ncr)
    // hold is a live row, so its quantity is copied before the delete. It must still be 5: the
    // approval has only made a draft, and goods stay held until that is booked.
    const kept = hold.qty
    // The approval has just made the draft, so it is the last stock document in the table.
    await call(`DELETE /wms/out/${by.db(stockDocs).rows.at(-1)!.id}`)
    return [
      [kept, hold.qty, by.db(holds).get(hold.id).status, ncr.status],
      [5, 5, 'REJECTED', 'OPEN'],
    ]
  },
  'extra material that went back is not asked for again'(by) {
    const order = by.db(workOrders).rows.find(({ status }) => status === 'STARTED')!
    const [line] = order.materials
    // The line changes with every issue and return, so the number is taken before either.
    const before = toIssueQty(line!)
    const { materialId } = line!
    const [pick] = outgoing(by, materialId, 2)
    const { warehouseId, serials, ...slot } = pick!
    // One input serves the issue and the return, so what goes back is exactly what went out. Two
    // extra out and two back must leave the quantity to issue as it was.
    const input = { warehouseId, bizDate: day(), items: [{ ...slot, qty: 2, serialNos: serials.join() }] }
    issueExtraMaterials(by, order, input as never)
    returnMaterials(by, order, input as never)
    return [toIssueQty(line!), before]
  },
  'a count books the differences that were approved'(by) {
    publish(by, 'wms_check')
    const { id: materialId } = materialByCode(by.db, 'CTN-001')
    // qty is split off so that spreading slot into the documents below cannot carry it along.
    const [{ qty: _qty, ...slot }] = outgoing(by, materialId, 30) as [ReturnType<typeof outgoing>[number]]
    // This draft is made only to learn the book quantity of the slot; its count of 0 is never
    // confirmed.
    const { bookQty } = draftCheck(by, {
      ...slot,
      bizDate: day(),
      items: [{ ...slot, actualQty: 0 }],
    } as never).items[0]!
    const items = [{ ...slot, actualQty: bookQty - 3 }]
    const check = draftCheck(by, { ...slot, bizDate: day(), items } as never)
    confirmCheck(by, check)
    // Read after the confirmation, so a booking made that early would show up as a wrong result.
    const before = quantityOf(by.db, materialId)
    moveStock(by, { bizType: 'OUT', docNo: 'T1' }, [{ ...slot, qty: -20 }])
    approveFully(by.db, check)
    // Another 20 leave while the count waits. The approval must book the counted difference of 3
    // on top and not set the stock to the counted number, so 20 + 3 = 23 are gone.
    return [quantityOf(by.db, materialId), before - 23]
  },
  async 'a payment that waits keeps its bill, and has no effect in a closed month'(by, call) {
    const bill = raiseBill(by, { kind: 'AP', partnerId: 1, sourceType: 'MANUAL', amount: 70_000 })
    const payment = { partnerId: 1, settleDate: day(), method: 'BANK', accountId: 0, exchangeRate: null }
    payment.accountId = accountByCode(by.db, '100201').id
    const items = [{ billId: bill.id, amount: 70_000 }]
    await call('POST /fin/settlement/payment', { ...payment, items, totalAmount: 70_000, toAdvance: false })
    const refusal = (await call(`DELETE /fin/bill/ap/${bill.id}`)).msg
    // Months close in order, so the earliest open one is asked for again in each round until the
    // current month is closed as well.
    while (firstOpenPeriod(by.db) <= period()) lockPeriod(by, firstOpenPeriod(by.db))
    const row = by.db(settlements).rows.at(-1)!
    // The statuses compared below show that the failed approval left nothing half done: the
    // payment still waits and the bill is still open.
    expect(() => approveFully(by.db, row)).toThrow('已结账')
    return [
      [refusal, row.status, by.db(bills).get(bill.id).status],
      [expect.stringContaining(row.settleNo), 'APPROVING', 'UNSETTLED'],
    ]
  },
  async 'who was hired by mistake leaves everything as it was, and can come back'(by, call) {
    const { db } = by
    const candidate = db(candidates).rows.find(({ stage }) => stage === 'OFFER')!
    // With a headcount of 1 a single hire closes the recruitment, so undoing the hire has to open
    // it again.
    const recruit = Object.assign(db(recruits).get(candidate.recruitId), { headcount: 1 })
    const input = { empNo: 'E900', entryDate: day(), phone: '13900000000', empType: 'FULL_TIME' }
    const hire = () =>
      hireCandidate(by, candidate, { ...input, positionId: null, regularDate: null, baseSalary: 8000 })
    hire()
    // The statuses are copied at once because both rows go on changing.
    const hired = [candidate.stage, recruit.status]
    await call(`DELETE /hr/employee/${db(employees).rows.at(-1)!.id}`)
    const undone = [candidate.stage, recruit.status]
    hire()
    // Both hires use the same phone number, so a count of 1 means that hiring again did not leave
    // two active accounts.
    const accounts = db(users).rows.filter(({ phone, status }) => phone === input.phone && status === 1)
    return [
      [hired, undone, candidate.stage, accounts.length],
      [['HIRED', 'CLOSED'], ['OFFER', 'OPEN'], 'HIRED', 1],
    ]
  },
  async 'whoever has left is replaced by the successor, else by whom the step finds now'(by, call) {
    const { db } = by
    const idOf = (username: string) => db(users).rows.find((user) => user.username === username)!.id
    // The change is dated yesterday, so it is already due when it is posted. A null handoverUserId
    // means that nobody takes over.
    const leave = (username: string, handoverUserId: number | null) => {
      const { id } = db(employees).rows.find(({ userId }) => userId === idOf(username))!
      const change = { type: 'LEAVE', changeDate: day(-1), reason: '离职', handoverUserId }
      return call(`POST /hr/employee/${id}/change`, change)
    }
    await call('POST /workflow/instance', { modelKey: 'regular_employment', formData: {} })
    const instance = db(instances).rows.at(-1)!
    // A function and not a list, since the open tasks have to be read again after each departure.
    const asked = () => openTasks(db, instance).map(({ userId }) => userId)
    const [first] = asked()
    const username = db(users).get(first!).username
    await leave(username, idOf('planner'))
    const second = asked()
    await leave('planner', null)
    const heads = db(depts).rows.map(({ leaderUserId }) => leaderUserId)
    // The first departure must hand the task to the planner. The planner names no successor, so
    // the step has to find someone now: a department head who still takes part. The single true
    // also says that exactly one person is asked.
    return [
      [second, asked().map((id) => takesPart(db(users).get(id)) && heads.includes(id))],
      [[idOf('planner')], [true]],
    ]
  },
}

// Each chain gets its own server, so it may close months or delete people without disturbing the
// next. The API calls and the direct ones both act as admin. The await takes a plain pair as well
// as a promise of one.
it.each(Object.entries(CHAINS))('%s', async (_name, run) => {
  const { server, call, signIn } = await startServer()
  await signIn('admin')
  const [outcome, wanted] = await run(actor(server.db, 'admin'), call)
  expect(outcome).toEqual(wanted)
  // Whatever a chain has taken back, stock, orders, bills and ledger must still agree with each
  // other.
  expect(auditBooks(server.db)).toEqual([])
})
