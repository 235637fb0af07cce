/*
 * Plays work orders through the calls of a freshly started demo server, from creation over issues
 * and reports to receipts and close, and checks the stored rows, the refusals and the stock books.
 * A shared helper sets up a small released order and hands out shortcuts for the usual calls;
 * tests that need another product or user start their own server. The calls change the stored
 * rows, so a test keeps hold of its order and reads it again after each step. The sequence
 * matters: finished goods can be received only after the last operation is reported. Several tests
 * end with auditBooks, which has to find nothing.
 */
import { expect, it } from 'vitest'
import type { PageResult } from '../../../src/api/client.ts'
import type { Board } from '../../../src/api/mes/board.ts'
import type { ProductionPlan } from '../../../src/api/mes/plan.ts'
import type { WoCloseCost, WoDoc, WorkOrder, WorkOrderRow } from '../../../src/api/mes/wo.ts'
import { leftToReport } from '../../../src/utils/mes/wo.ts'
import { actor } from '../../access.ts'
import { auditBooks } from '../../books/audit.ts'
import { incoming, outgoing } from '../../books/opening.ts'
import { moveStock } from '../../books/stock.ts'
import { quantityOf, stockValues } from '../../books/stockTables.ts'
import { day } from '../../clock.ts'
import { messages } from '../../messages.ts'
import { startServer } from '../../testing.ts'
import { approveOrder, openQty, placeOrder } from '../scm/orderBook.ts'
import { carryOut } from '../scm/tradeSeeds.ts'
import { materials } from '../wms/catalogue.ts'
import { warehouseIds } from '../wms/places.ts'
import { approveFully } from '../workflow/start.ts'
import { boardOf } from './board.ts'
import { boms } from './bomBook.ts'
import { ecns } from './ecns.ts'
import { issueSupplement, supplements } from './supplements.ts'
import { onOrderQty } from './supply.ts'
import { closingCost, costsOf, lacksMaterials, totalCost, workOrders } from './workOrderBook.ts'
import { issueExtraMaterials } from './workOrderDocs.ts'

/** A released order for ten housings, which have two parts and one operation. */
async function released() {
  const { server, call, signIn } = await startServer()
  const { db } = server
  await signIn('admin')
  const materialId = db(materials).rows.find(({ code }) => code === 'ASM-DIM-402')!.id
  const { data: id } = await call<number>('POST /mes/wo', { materialId, qty: 10 })
  await call(`POST /mes/wo/${id}/release`)
  const order = db(workOrders).get(id)
  const post = (kind: string, items: object[], warehouseId: number) =>
    call(`POST /mes/wo/${id}/${kind}`, { warehouseId, bizDate: day(), items })
  return {
    db,
    call,
    signIn,
    id,
    order,
    // part is the index of the material line, 0 or 1, not a material id.
    issue: (part: number, qty: number) =>
      post(
        'issue',
        outgoing(actor(db, 'warehouse'), order.materials[part]!.materialId, qty),
        warehouseIds.raw,
      ),
    report: (goodQty: number, scrapQty = 0) =>
      call(`POST /mes/wo/${id}/report`, {
        opId: order.ops[0]!.id,
        reportDate: day(),
        goodQty,
        scrapQty,
        hours: 1,
      }),
    // The default warehouse suits finished goods. Scrap sent there is refused, which a test below
    // relies on.
    receive: (kind: string, qty: number, warehouseId: number = warehouseIds.workshop, costPrice?: number) =>
      post(kind, [{ materialId, qty, costPrice }], warehouseId),
  }
}

it('needs of a part what many products take, however little one does', async () => {
  const { server, call, signIn } = await startServer()
  const { db } = server
  await signIn('admin')
  const bom = db(boms).rows.find(({ materialId }) => db(materials).get(materialId).code === 'ASM-DIM-402')!
  // A loss of 2 percent makes 0.000035 into 0.0000357, and 10,000 pieces need 0.357. Rounded to
  // four places, the need of one piece would vanish.
  Object.assign(bom.items[0]!, { qty: 0.000035, lossRate: 2 })
  const { data: id } = await call<number>('POST /mes/wo', { materialId: bom.materialId, qty: 10_000 })
  expect(db(workOrders).get(id).materials[0]).toMatchObject({ unitQty: 0.0000357, requiredQty: 0.357 })
})

it('holds issues and receipts to their limits, and takes all the cost into stock with the last piece', async () => {
  const { db, order, issue, report, receive } = await released()
  const before = quantityOf(db, order.materialId)
  // The refusal comes before issueMaterials touches the status, so the order stays RELEASED.
  expect((await issue(0, 11)).msg).toContain('最多还能领 10')
  expect(order.status).toBe('RELEASED')
  await issue(0, 10)
  await issue(1, order.materials[1]!.requiredQty)
  expect((await receive('finish', 1)).msg).toContain('末道工序')
  expect((await report(11)).msg).toContain('不能超过')
  // The scrapped piece doesn't count towards the 10 good ones, but it sets the limit for scrap
  // receipts to 1.
  await report(10, 1)
  expect((await receive('scrap', 1)).msg).toContain('不良品仓')
  expect((await receive('scrap', 2, warehouseIds.defective)).msg).toContain('只有 1')
  // The first 4 go in at the planned cost and the order stays open; the last 6 take whatever is
  // left, so that received and collected agree to the cent.
  await receive('finish', 4)
  expect(order.status).toBe('STARTED')
  await receive('finish', 6)

  expect(order.status).toBe('COMPLETED')
  expect(quantityOf(db, order.materialId)).toBe(before + 10)
  const { collected, received } = costsOf(db, order)
  expect(totalCost(received)).toBe(totalCost(collected))
  expect(auditBooks(db)).toEqual([])
})

it('receives a part of the goods at what its parts cost, also when none of them are left', async () => {
  const { db, order, issue, report, receive } = await released()
  for (const [index, { requiredQty }] of order.materials.entries()) await issue(index, requiredQty)
  const { collected } = costsOf(db, order)
  // With the reference cost gone and the stock value emptied, a price can only come from what the
  // order itself was issued.
  for (const { materialId } of order.materials) {
    db(materials).get(materialId).refCost = null
    Object.assign(db(stockValues).get(materialId), { qty: 0, amount: 0 })
  }
  await report(10)
  await receive('finish', 7)
  // 7 of 10 pieces should carry 0.7 of the material cost; one decimal place leaves room for
  // rounding.
  expect(costsOf(db, order).received.materialCost).toBeCloseTo(0.7 * collected.materialCost, 1)
})

it('issues whole parts where the need has a fraction, and takes back only the batches that it gave', async () => {
  const { db, call, id, order, issue } = await released()
  const [part] = order.materials
  const material = db(materials).get(part!.materialId)
  // 10 pieces at 1.05 need 10.5, which rounds up to 11 whole parts, so 12 are refused.
  Object.assign(part!, { unitQty: 1.05, requiredQty: 10.5 })
  expect((await issue(0, 12)).msg).toContain('最多还能领 11')
  material.batchEnabled = 1
  const lot = incoming(db, material.id, 11, { batchNo: 'LOT-A', warehouseId: warehouseIds.raw })
  moveStock(actor(db, 'warehouse'), { bizType: 'IN', docBizType: 'OTHER', docNo: 'T1' }, [lot])
  const post = (kind: string, qty: number, batchNo: string) =>
    call(`POST /mes/wo/${id}/${kind}`, {
      warehouseId: warehouseIds.raw,
      bizDate: day(),
      items: [{ materialId: material.id, locationId: lot.locationId, qty, batchNo }],
    })
  expect(await post('issue', 11, 'LOT-A')).toMatchObject({ code: 200 })
  // The refusal names the batch that was issued, not the one that was offered.
  expect((await post('return', 1, 'LOT-B')).msg).toContain('LOT-A')
  expect(await post('return', 1, 'LOT-A')).toMatchObject({ code: 200 })
  expect(part!.issuedQty).toBe(10)
})

it('makes a scrapped piece up once its material was issued again, and none for a lost part', async () => {
  const { db, call, id, order, issue, report, receive } = await released()
  await issue(0, 9)
  await issue(1, order.materials[1]!.requiredQty)
  await report(9, 1)
  await receive('finish', 9)
  // 9 are good already, and 2 more would make 11 of 10.
  expect((await report(2)).msg).toContain('不能超过')
  const items = order.materials.map(({ materialId, unitQty }) => ({ materialId, qty: unitQty }))
  const onOrder = onOrderQty(db, order.materialId)
  const schedule = () => call(`POST /mes/capacity/schedule/${id}`)
  // LOSS has to go first: it replaces a part without a piece to make, so nothing more is on order
  // and there is nothing to schedule. SCRAP then brings one piece back to be made, and that would
  // spoil the zero expected for LOSS.
  for (const [reason, toCome, state, scheduled] of [
    ['LOSS', 0, 'IDLE', 400],
    ['SCRAP', 1, 'RUNNING', 200],
  ] as const) {
    const { data } = await call<number>('POST /mes/supplement', { woId: id, reason, items })
    const request = db(supplements).get(data)
    approveFully(db, request)
    for (const { materialId, qty } of items) {
      const picks = outgoing(actor(db, 'warehouse'), materialId, qty, warehouseIds.raw)
      issueSupplement(actor(db, 'warehouse'), request, {
        warehouseId: warehouseIds.raw,
        bizDate: day(),
        items: picks,
      } as never)
    }
    expect([onOrderQty(db, order.materialId), lacksMaterials(order)]).toEqual([onOrder + toCome, false])
    expect(boardOf(db).orders!.find((each) => each.id === id)!.state).toBe(state)
    expect(await schedule()).toMatchObject({ code: scheduled })
  }
  await report(1)
  await receive('finish', 1)
  expect(order.status).toBe('COMPLETED')
  expect(auditBooks(db)).toEqual([])
})

it('makes up scrap from what a cut has left over, and takes only that back', async () => {
  const { db, call, id, order, issue, report, receive } = await released()
  const [part] = order.materials
  await issue(0, 10)
  await issue(1, order.materials[1]!.requiredQty)
  await report(3, 1)
  await call(`PUT /mes/wo/${id}/qty`, { qty: 6 })
  // 6 are wanted and 3 are good. The 10 parts issued before the cut cover the scrapped piece, so
  // all 3 may still be made.
  expect(leftToReport(order, order.ops[0]!)).toBe(3)
  const giveBack = (qty: number) => {
    const items = [{ materialId: part!.materialId, qty }]
    return call(`POST /mes/wo/${id}/return`, { warehouseId: warehouseIds.raw, bizDate: day(), items })
  }
  part!.supplementQty = 1
  await giveBack(3)
  // 10 issued, less 6 required and 1 extra, is a surplus of 3. The return takes just that, and 7
  // remain for 6 good pieces and 1 scrapped.
  expect(part).toMatchObject({ issuedQty: 7, supplementQty: 1 })
  await report(3)
  await receive('finish', 6)
  expect(order.status).toBe('COMPLETED')
  expect(auditBooks(db)).toEqual([])
})

it('issues in exchange for wrong parts as many as went back, also of those that make up for scrap', async () => {
  const { db, call, id, order, issue, report } = await released()
  const [part] = order.materials
  await issue(0, 5)
  await report(2, 2)
  const warehouseId = warehouseIds.raw
  const parts = (qty: number) => ({
    warehouseId,
    bizDate: day(),
    items: outgoing(actor(db, 'warehouse'), part!.materialId, qty, warehouseId),
  })
  // Called directly, without a request: issuedQty goes to 7 and supplementQty to 2.
  issueExtraMaterials(actor(db, 'warehouse'), order, parts(2))
  expect(leftToReport(order, order.ops[0]!)).toBe(8)
  await call(`POST /mes/wo/${id}/return`, parts(3))
  // 7 less 3 leaves 4, and the supplement stays at 2 because 2 pieces were scrapped. That leaves
  // room for 10 + 2 - 4 = 8 in the next issue.
  expect(part).toMatchObject({ issuedQty: 4, supplementQty: 2 })
  await issue(0, 8)
  expect(part!.issuedQty).toBe(12)
})

it('takes back only the pieces that it gave', async () => {
  const { db, call, id, order } = await released()
  const { materialId } = order.materials[0]!
  db(materials).get(materialId).serialEnabled = 1
  const lot = incoming(db, materialId, 2, { warehouseId: warehouseIds.raw, serials: ['S-1', 'S-2'] })
  moveStock(actor(db, 'warehouse'), { bizType: 'IN', docBizType: 'OTHER', docNo: 'T1' }, [lot])
  const post = (kind: string, serialNos: string) =>
    call(`POST /mes/wo/${id}/${kind}`, {
      warehouseId: warehouseIds.raw,
      bizDate: day(),
      items: [{ ...lot, qty: 1, serialNos }],
    })
  expect(await post('issue', 'S-1')).toMatchObject({ code: 200 })
  // S-l ends in a letter, not in the digit 1: a number that never came in. S-2 did come in but is
  // still in stock, so the order can't return it either.
  expect((await post('return', 'S-l')).msg).toContain('S-l')
  expect((await post('return', 'S-2')).msg).toContain('S-2')
  expect(await post('return', 'S-1')).toMatchObject({ code: 200 })
})

it('names the running orders that an engineering change leaves as they are, and tells whoever made them', async () => {
  const { server, call, signIn } = await startServer()
  const { db } = server
  const ecn = db(ecns).rows.find(({ status }) => status === 'APPROVED')!
  // One user makes the order and another puts the change into effect, so the notice shows whom it
  // goes to: the maker, not the one who acts.
  await signIn('dengjun')
  const { data: id } = await call<number>('POST /mes/wo', { materialId: ecn.materialId, qty: 5 })
  await signIn('planner')
  await call(`POST /mes/wo/${id}/release`)
  await call(`POST /mes/ecn/${ecn.id}/effect`)
  const { woNo, bomId } = db(workOrders).get(id)
  // The running order keeps the parts list it was made with, and the note on the change lists its
  // number.
  expect([bomId, ecn.resultNote]).toEqual([ecn.fromBomId, expect.stringContaining(woNo)])
  const notice = db(messages).rows.at(-1)!
  expect(notice).toMatchObject({
    userId: actor(db, 'dengjun').user.id,
    link: `/mes/wo?id=${id}`,
    readFlag: 0,
  })
  // Closing the order settles the notice, which turns to read without being opened.
  await call(`POST /mes/wo/${id}/close`)
  expect(notice.readFlag).toBe(1)
})

it('takes scrap into stock out of what the order has cost, and for no more', async () => {
  const { db, order, issue, report, receive } = await released()
  await issue(0, 1)
  await report(0, 2)
  // 0.5 is a price the order can pay; the next one is far above what is left and gets cut to the
  // rest.
  await receive('scrap', 1, warehouseIds.defective, 0.5)
  await receive('scrap', 1, warehouseIds.defective, 1_000_000)
  const { collected, received } = costsOf(db, order)
  // Guards the case itself: without more than 0.5 collected, the second receipt would have nothing
  // to take.
  expect(totalCost(collected)).toBeGreaterThan(0.5)
  // Compares the cost elements one by one, not just their total.
  expect(received).toEqual(collected)
  expect(auditBooks(db)).toEqual([])
})

it('makes nineteen of twenty when one is scrapped on the way, ships them and takes two back', async () => {
  const { server, call, signIn } = await startServer()
  const { db } = server
  await signIn('admin')
  const by = actor(db, 'warehouse')
  const materialId = db(materials).rows.find(({ code }) => code === 'THA-100')!.id
  const onOrder = onOrderQty(db, materialId)
  const { data: planId } = await call<number>('POST /mes/plan', { materialId, qty: 20, dueDate: day(20) })
  await call(`POST /mes/plan/confirm/${planId}`)
  await call(`POST /mes/plan/${planId}/to-wo`, { qty: 20, warehouseId: warehouseIds.finished })
  const order = db(workOrders).rows.at(-1)!
  const path = `/mes/wo/${order.id}`
  await call(`POST ${path}/release`)
  const inWorkOrders = async () =>
    (await call<PageResult<ProductionPlan>>('GET /mes/plan?current=1&size=100')).data.records.find(
      ({ id }) => id === planId,
    )!.woQty
  const isToSupply = async () =>
    (await call<PageResult<WorkOrderRow>>('GET /mes/wo?toIssue=true&current=1&size=100')).data.records.some(
      ({ id }) => id === order.id,
    )
  const post = (kind: string, qty: number, warehouseId: number, id = order.id) =>
    call(`POST /mes/wo/${id}/${kind}`, { warehouseId, bizDate: day(), items: [{ materialId, qty }] })

  for (const { materialId: part, requiredQty } of order.materials) {
    // The order stays on the list of those to supply until its last part is issued.
    expect(await isToSupply()).toBe(true)
    const items = outgoing(by, part, requiredQty, warehouseIds.raw)
    await call(`POST ${path}/issue`, { warehouseId: warehouseIds.raw, bizDate: day(), items })
  }
  expect(await isToSupply()).toBe(false)

  const report = (at: number, goodQty: number, scrapQty = 0) => {
    const work = { opId: order.ops[at]!.id, reportDate: day(), goodQty, scrapQty, hours: 1 }
    return call(`POST ${path}/report`, work)
  }
  await report(0, 19, 1)
  // Only 19 good pieces came out of the first operation, so the second can't report 20.
  expect((await report(1, 20)).msg).toContain('不能超过')
  for (let at = 1; at < order.ops.length; at += 1) await report(at, 19)
  expect((await post('finish', 20, warehouseIds.finished)).msg).toContain('只有 19')
  const before = quantityOf(db, materialId)
  await post('finish', 19, warehouseIds.finished)
  expect(quantityOf(db, materialId)).toBe(before + 19)
  // 19 of 20 are in, yet the last receipt took all the cost, which leaves nothing for a close to
  // expense.
  expect(closingCost(db, order)).toMatchObject({ toExpense: 0 })
  // Nothing more is expected from the order, though it is one short of its 20.
  expect(onOrderQty(db, materialId)).toBe(onOrder)
  // The plan counts the 19 that are good, which leaves room for one more; the rework order below
  // brings it to 20.
  expect(await inWorkOrders()).toBe(19)

  await post('scrap', 1, warehouseIds.defective)
  await call(`POST /mes/wo/rework?sourceWoId=${order.id}`, { materialId, qty: 1 })
  expect(await inWorkOrders()).toBe(20)

  const items = [{ materialId, qty: 19, price: 200 }]
  const sale = placeOrder(by, 'sales', { partnerId: 2, promotions: 'none', items })
  approveOrder(by, 'sales', sale)
  const shipped = carryOut(by, 'sales', sale)
  const back = { ...shipped.items[0], qty: 2 }
  const terms = { orderId: sale.id, warehouseId: warehouseIds.finished, bizDate: day(), replenish: 1 }
  await call('POST /scm/salesReturn', { ...terms, items: [back] })
  // 19 went in and 19 out, so the 2 that come back make before + 2. The sales line is open again
  // for the same 2, as the return asks to replenish them.
  expect([quantityOf(db, materialId), openQty(sale.items[0]!)]).toEqual([before + 2, 2])
  expect(auditBooks(db)).toEqual([])
})

it('splits off and changes only what has not been made', async () => {
  const { db, call, id, order, report } = await released()
  await report(6)
  // 6 of 10 are made, so 4 can be split off, and the quantity can't go below 6.
  expect((await call(`POST /mes/wo/${id}/split`, { qty: 5 })).code).toBe(400)
  expect((await call(`PUT /mes/wo/${id}/qty`, { qty: 5 })).code).toBe(400)
  const { data: partId } = await call<number>(`POST /mes/wo/${id}/split`, { qty: 4 })
  const part = db(workOrders).get(partId)
  // Quantities and material needs are divided 6 to 4, while the good pieces stay with the first
  // order.
  expect(
    [order, part].map(({ status, qty, materials: lines, ops }) => [
      status,
      qty,
      lines[0]!.requiredQty,
      ops[0]!.goodQty,
    ]),
  ).toEqual([
    ['STARTED', 6, 6, 6],
    ['RELEASED', 4, 4, 0],
  ])
})

it('tells no cost to those without the right, and withdraws open supplements at the close', async () => {
  const { db, call, signIn, id, order, issue } = await released()
  await issue(0, 10)
  // This user lacks the right to see costs but may close the order.
  await signIn('dengjun')
  const items = [{ materialId: order.materials[0]!.materialId, qty: 1 }]
  const { data: requestId } = await call<number>('POST /mes/supplement', { woId: id, reason: 'LOSS', items })
  const preview = await call<WoCloseCost>(`GET /mes/wo/${id}/close-cost`)
  expect(preview.data).toMatchObject({ costVisible: false, total: null })
  await call(`POST /mes/wo/${id}/close`)
  // The stored order has the cost; the answers to this user have null in its place.
  expect(order.closeCost).toBeGreaterThan(0)
  expect((await call<WorkOrder>(`GET /mes/wo/${id}`)).data.closeCost).toBeNull()
  expect(
    (await call<{ records: WoDoc[] }>(`GET /mes/wo/docs?woId=${id}`)).data.records[0]!.materialCost,
  ).toBeNull()
  expect(db(supplements).get(requestId).status).toBe('CANCELED')
})

it("counts the board from today's reports", async () => {
  const { call, id, report } = await released()
  const board = async () => (await call<Board>('GET /mes/board')).data
  // Only the difference is tested, since reports of the seeded orders may be on today's board as
  // well.
  const before = await board()
  await report(4, 1)
  const after = await board()
  // The scrapped piece is left out: 4, not 5.
  expect(after.kpi!.todayGood! - before.kpi!.todayGood!).toBe(4)
  expect([before, after].map(({ orders }) => orders!.find((order) => order.id === id)!.state)).toEqual([
    'WAITING',
    'RUNNING',
  ])
})
