/*
 * Runs the purchasing flows, from requisition, inquiry and tender to order, shipping notice and
 * portal account, against a demo server that each test starts afresh. Several tests pick their
 * subject from the seeded data by status and fail if the seed no longer holds one. Requests go
 * through `call` as whoever signed in last, and refusals show as a `code` in the answer. Where
 * only the result matters, the tests call the module functions directly with an `actor`, or set a
 * status by hand to skip an approval. The outcome is then read from the answers or straight from
 * the tables.
 */
import { expect, it } from 'vitest'
import type { ReorderSuggestion } from '../../../../src/api/scm/planning.ts'
import type { PortalAccount } from '../../../../src/api/scm/portalAccount.ts'
import type { Requisition } from '../../../../src/api/scm/requisition.ts'
import type { Tender } from '../../../../src/api/scm/tender.ts'
import { actor, type Actor } from '../../../access.ts'
import { auditBooks } from '../../../books/audit.ts'
import { day, setClock } from '../../../clock.ts'
import { startServer } from '../../../testing.ts'
import { orderSupplies } from '../../mes/supply.ts'
import { blankMaterial, materials } from '../../wms/catalogue.ts'
import { warehouseIds } from '../../wms/places.ts'
import { approveFully } from '../../workflow/start.ts'
import { orders, placeOrder, submitOrder } from '../orderBook.ts'
import { supplierPrices } from '../prices.ts'
import { materialByCode } from '../pricing.ts'
import { purchaseContracts } from '../purchaseContracts.ts'
import { tradeDocs } from '../tradeBook.ts'
import type { Demand } from './documents.ts'
import { awardInquiry, saveQuote, startInquiry } from './inquiries.ts'
import { draftRequisition, orderRequisition, requisitions } from './requisitions.ts'
import { sendNotice, shippingNotices, unannouncedQty } from './shippingNotices.ts'
import { awardTender, draftTender, openBids, placeBid, tenders } from './tenderBook.ts'

it('keeps bids sealed until they are opened, which waits for the deadline or the last bid', async () => {
  const { server, call, signIn } = await startServer()
  await signIn('buyer')
  const tender = server.db(tenders).rows.find(({ status }) => status === 'BIDDING')!
  const path = `/scm/tender/${tender.id}`
  // The price has four decimals, as many as `placeBid` keeps. The comparison after the opening
  // therefore finds it unchanged, where a price rounded to cents would fail.
  const bid = { supplierId: 1, items: tender.items.map(({ id }) => ({ tenderItemId: id, price: 77.7731 })) }
  // With its first line cut off, the bid leaves a material without a price and is refused as a
  // whole.
  expect(await call(`POST ${path}/bid`, { ...bid, items: bid.items.slice(1) })).toMatchObject({ code: 400 })
  // The lines are complete this time, so it is the supplier, who wasn't invited, that gets
  // refused.
  expect(await call(`POST ${path}/bid`, { ...bid, supplierId: 2 })).toMatchObject({ code: 400 })
  await call(`POST ${path}/bid`, bid)

  const sealed = JSON.stringify([await call(`GET ${path}`), await call('GET /scm/tender')])
  // A sealed bid has no lines, so the key `price` mustn't occur anywhere. `totalAmount` may be
  // present as null, hence the digit in the pattern.
  expect(sealed).not.toMatch(/"price"|"totalAmount":\d/)
  // Too early: the deadline lies ahead and not every invited supplier has bid.
  expect(await call(`POST ${path}/open`)).toMatchObject({ code: 400 })

  // Ten days on, the deadline has passed, which is enough to open without the missing bids.
  setClock(day(10))
  // The deadline binds the supplier's own user. The same call by a buyer would be accepted until
  // the opening.
  expect(() => placeBid(actor(server.db, 'supplier'), tender, bid)).toThrow('投标已截止')
  await call(`POST ${path}/open`)
  // The seeded tender already has one bid, so the one placed above is the second.
  expect((await call<Tender>(`GET ${path}`)).data.bids[1]).toMatchObject(bid)
  await call(`POST ${path}/award`, { supplierId: 1, target: 'ORDER', warehouseId: warehouseIds.raw })
  // The order must come to the same total as the bid, although the two are computed in different
  // places.
  expect(server.db(orders.purchase).rows.at(-1)).toMatchObject({
    orderNo: tender.orderNo,
    partnerId: 1,
    totalAmount: tender.bids[1]!.totalAmount,
  })
})

it('orders a requisition by supplier, and again only what a deleted order held', async () => {
  const { server, call, signIn } = await startServer()
  await signIn('buyer')
  const { id } = server.db(requisitions).rows.find(({ status }) => status === 'APPROVED')!
  const convert = () => call<number[]>(`POST /scm/requisition/${id}/to-order`)
  const { data: made } = await convert()
  // The lines name two suppliers, and each gets one order.
  expect(made).toHaveLength(2)
  // Every line is ordered by now, so a repeated request finds nothing left and mustn't order
  // twice.
  expect(await convert()).toMatchObject({ code: 400 })

  await call(`DELETE /scm/purchase/order/${made[1]}`)
  const { data: again } = await convert()
  const { items } = (await call<Requisition>(`GET /scm/requisition/${id}`)).data
  // The first two lines keep the order they had. Only the third, set free by the deletion, points
  // to a new one; a second new order would make the list too long.
  expect(items.map(({ orderId }) => orderId)).toEqual([made[0], made[0], ...again])
})

/**
 * `leadDays` is how many days from today the order is expected when the day it was needed has
 * already passed.
 */
type Made = [source: string, leadDays: number, order: (by: Actor, need: Demand) => void]

const supplierId = 1
/**
 * The four ways to a purchase order. The inquiry and the tender state a lead time of their own, 9
 * and 5 days, while the requisition and planning give none and come out at 7.
 */
const MADE: Made[] = [
  [
    'a requisition',
    7,
    (by, need) => {
      const requisition = draftRequisition(by, { items: [{ ...need, supplierId }] })
      // Set by hand, as the approval is not what is tested here.
      requisition.status = 'APPROVED'
      orderRequisition(by, requisition, null)
    },
  ],
  [
    'an inquiry',
    9,
    (by, need) => {
      const inquiry = startInquiry(by, { items: [need] })
      const itemId = inquiry.items[0]!.id
      const quote = { itemId, price: 1, taxRate: 13, leadDays: 9, remark: null }
      saveQuote(by.db, inquiry, { supplierId, lines: [quote] })
      const selections = { [itemId]: inquiry.quotes[0]!.id }
      awardInquiry(by, inquiry, { selections, updatePrice: false, createOrder: true, warehouseId: null })
    },
  ],
  [
    'a tender',
    5,
    (by, need) => {
      const head = { title: 'T', deadline: `${day(1)} 12:00:00`, remark: null, supplierIds: [supplierId] }
      const tender = draftTender(by, { ...head, items: [need] })
      tender.status = 'BIDDING'
      const items = [{ tenderItemId: tender.items[0]!.id, price: 1 }]
      placeBid(by, tender, { supplierId, deliveryDays: 5, items })
      // The deadline is tomorrow, yet the bids can be opened because the only supplier invited has
      // bid.
      openBids(by.db, tender)
      awardTender(by, tender, { supplierId, target: 'ORDER', warehouseId: warehouseIds.raw })
    },
  ],
  [
    'planning',
    7,
    (by, { requiredDate, ...need }) =>
      orderSupplies(by, [{ ...need, requiredDate: requiredDate!, supplyType: 'BUY', supplierId }], {
        source: 'MRP',
      }),
  ],
]

it.each(MADE)('what %s orders after its day is expected in %d days', async (_, leadDays, order) => {
  const { db } = (await startServer()).server
  const { id: materialId } = db(materials).insert({
    ...blankMaterial(),
    code: 'KNB',
    name: '旋钮',
    refCost: 1,
  })
  // A need three days ago can't be met, so the lead time counts from today. A need in 30 days lies
  // beyond every lead time in the table and keeps its own day.
  const expected = [-3, 30].map((offset) => {
    order(actor(db, 'buyer'), { materialId, qty: 1, requiredDate: day(offset) })
    const { deliveryDate, items } = db(orders.purchase).rows.at(-1)!
    // The date on the line and the one on the order's head must agree.
    expect(items[0]!.deliveryDate).toBe(deliveryDate)
    return deliveryDate
  })
  expect(expected).toEqual([day(leadDays), day(30)])
})

it('orders a requisition by the contract that prices it, and within its limits', async () => {
  const { server, call, signIn } = await startServer()
  const { db } = server
  const contract = db(purchaseContracts).get(1)
  const [covered] = contract.items
  const { id: other } = materialByCode(db, 'PWR-001')
  await signIn('buyer')
  const orderAll = async (qty: number) => {
    // The material outside the contract comes first, so the order must look past its first line to
    // find the contract. Both lines name supplier 1 and end up in one order.
    const items = [other, covered!.materialId].map((materialId) => ({ materialId, qty, supplierId: 1 }))
    const requisition = draftRequisition(actor(db, 'buyer'), { items })
    requisition.status = 'APPROVED'
    return call<number[]>(`POST /scm/requisition/${requisition.id}/to-order`)
  }
  const orderOf = async (qty: number) => db(orders.purchase).get((await orderAll(qty)).data[0]!)
  const order = await orderOf(10)
  expect(order).toMatchObject({ contractId: contract.id, contractNo: contract.contractNo })
  // A line the contract doesn't price may stand in the same order, without a link to a contract
  // line.
  expect(order.items.map(({ contractItemId }) => contractItemId)).toEqual([null, covered!.id])
  expect(await orderOf(1_000_000), 'beyond what was agreed').toMatchObject({ contractId: null })
  // The limit is now an amount, worth 30 pieces at the contract's price. From here it is money
  // that decides, not the agreed quantity.
  contract.amountLimit = contract.items[0]!.price * 30
  covered!.taxRate = 6
  const beside = await orderOf(20)
  expect(beside.contractId, 'the other material alone exceeds the limit').toBeNull()
  // Without the limit the contract applies again. The covered line takes its tax rate of 6, and
  // the other one stays at 13.
  contract.amountLimit = null
  expect((await orderOf(10)).items.map(({ taxRate }) => taxRate)).toEqual([13, 6])
})

// Both cases start with 2.2 from 100 pieces and are awarded at 2.5. A running agreement keeps that
// tier under the new base price; one that ended yesterday is revived without it, so an expired
// price doesn't come back.
it.each([
  ['in force', null, [{ minQty: 100, price: 2.2 }]],
  ['ended', day(-1), []],
])('an award keeps the cheaper tiers of an agreement only while that is %s', async (_, validTo, tiers) => {
  const { db } = (await startServer()).server
  const { id: materialId } = materialByCode(db, 'PWR-001')
  const agreement = db(supplierPrices).rows.find((row) => row.materialId === materialId)!
  Object.assign(agreement, { validTo, tiers: [{ minQty: 100, price: 2.2 }] })
  const buyer = actor(db, 'buyer')
  const inquiry = startInquiry(buyer, { items: [{ materialId, qty: 200 }] })
  const lines = [{ itemId: inquiry.items[0]!.id, price: 2.5, taxRate: 13, leadDays: null, remark: null }]
  saveQuote(db, inquiry, { supplierId: agreement.supplierId, lines })
  const selections = { [lines[0]!.itemId]: inquiry.quotes[0]!.id }
  // Only the price is updated and no order is made, which is why no warehouse is needed.
  awardInquiry(buyer, inquiry, { selections, updatePrice: true, createOrder: false, warehouseId: null })
  expect(agreement).toMatchObject({ price: 2.5, validTo: null, tiers })
})

// 0 is a reorder point, namely to buy once nothing is left, while null means there is none. A test
// for truthiness would treat the two alike.
it.each([
  [0, true],
  [null, false],
])(
  'a material with the reorder point %s that has run out is suggested: %s',
  async (reorderPoint, isSuggested) => {
    const { server, call, signIn } = await startServer()
    await signIn('buyer')
    // A material just inserted has no stock, which puts it exactly at a reorder point of 0.
    const { id } = server
      .db(materials)
      .insert({ ...blankMaterial(), code: 'KNB', name: '旋钮', reorderPoint })
    const { data } = await call<ReorderSuggestion[]>('GET /scm/reorder')
    expect(data.some(({ materialId }) => materialId === id)).toBe(isSuggested)
  },
)

it('suggests a shortage to nobody once it was asked for', async () => {
  const { call, signIn } = await startServer()
  await signIn('buyer')
  const suggestions = async () => (await call<ReorderSuggestion[]>('GET /scm/reorder')).data
  // The cast states that the seed yields at least one suggestion. Asking for the full suggested
  // quantity leaves no shortage to suggest.
  const [{ materialId, suggestQty: qty }] = (await suggestions()) as [ReorderSuggestion]
  await call('POST /scm/reorder/requisition', { items: [{ materialId, qty }] })
  expect((await suggestions()).map((each) => each.materialId)).not.toContain(materialId)
})

it('receives a shipping notice once, and lets the supplier announce what was short', async () => {
  const { server, call, signIn } = await startServer()
  const { db } = server
  await signIn('warehouse')
  const notice = db(shippingNotices).rows.find(({ status }) => status === 'SUBMITTED')!
  const [line] = db(orders.purchase).get(notice.orderId).items
  const more = { orderId: notice.orderId, items: [{ orderItemId: line!.id, qty: 1 }] }
  // The waiting notice already announces all that the line has open, so even one more piece is
  // refused with a limit of 0.
  expect(() => sendNotice(actor(db, 'supplier'), more)).toThrow('不超过 0')

  // The first line comes 5 short and the others not at all, which covers both the reduced and the
  // dropped line.
  const lines = notice.items.map(({ id, qty }, index) => ({ asnItemId: id, qty: index ? 0 : qty - 5 }))
  const receive = () =>
    call(`POST /scm/asn/${notice.id}/receive`, { warehouseId: warehouseIds.raw, bizDate: day(), lines })
  await receive()
  // The notice is closed, so its quantity is no longer subtracted, and the 5 that didn't come are
  // open and free to be announced again.
  expect(unannouncedQty(db, line!)).toBe(5)
  // The second attempt fails on the status, before anything is posted.
  expect(await receive()).toMatchObject({ code: 400 })
  expect(auditBooks(db)).toEqual([])
})

it('numbers the pieces of serial-numbered goods that come by a notice', async () => {
  const { server, call, signIn } = await startServer()
  const { db } = server
  const buyer = actor(db, 'buyer')
  const materialId = db(materials).rows.find(({ code }) => code === 'GTW-300')!.id
  const head = { partnerId: 1, warehouseId: warehouseIds.raw }
  const order = placeOrder(buyer, 'purchase', { ...head, items: [{ materialId, qty: 3, price: 260 }] })
  submitOrder(buyer, 'purchase', order)
  approveFully(db, order)
  const items = [{ orderItemId: order.items[0]!.id, qty: 3 }]
  const { id, asnNo, items: lines } = sendNotice(actor(db, 'supplier'), { orderId: order.id, items })

  await signIn('warehouse')
  const receive = (qty: number) =>
    call(`POST /scm/asn/${id}/receive`, {
      warehouseId: warehouseIds.raw,
      bizDate: day(),
      lines: [{ asnItemId: lines[0]!.id, qty }],
    })
  // The refusal must leave the notice as it was, or the next call couldn't receive it.
  expect(await receive(1.5)).toMatchObject({ code: 400 })
  expect(await receive(2)).toMatchObject({ code: 200 })
  // Two of the three announced pieces came, and only those get numbers.
  expect(db(tradeDocs).rows.at(-1)!.items).toMatchObject([{ serialNos: `${asnNo}-1-0001,${asnNo}-1-0002` }])
  expect(auditBooks(db)).toEqual([])
})

it('opens portal accounts that sign in as their partner, and reaches no other account', async () => {
  const { call, signIn } = await startServer()
  const path = '/scm/supplier/2/portal-accounts'
  await signIn('buyer')
  await call(`POST ${path}`, { username: 'ruiming', password: 'Portal2468', nickname: '梁志成', phone: '' })
  // The default stands in for an empty list, so that a missing account shows as a failed
  // expectation further down and not as an error here.
  const [{ userId } = { userId: 0 }] = (await call<PortalAccount[]>(`GET ${path}`)).data
  // User 1 exists but isn't an account of supplier 2. The path must not serve to change a password
  // outside that supplier.
  expect(await call(`PUT ${path}/1/password`, { password: 'Taken2468' })).toMatchObject({ code: 404 })

  await signIn('ruiming', 'Portal2468')
  expect((await call('GET /auth/info')).data).toMatchObject({ roles: ['supplier'], user: { supplierId: 2 } })
  // The portal user is signed in, so the answer is 403: the buyer's tender list isn't for the
  // supplier role.
  expect(await call('GET /scm/tender')).toMatchObject({ code: 403 })

  await signIn('buyer')
  await call(`PUT ${path}/${userId}/status`, { status: 0 })
  // The password is still right; it is the disabled account that turns the sign-in down.
  expect((await signIn('ruiming', 'Portal2468')).msg).toContain('停用')
})
