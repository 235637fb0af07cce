/*
 * Tests sales contracts from the collection plan to signing, mostly on a started server with its
 * demo data. The steps under test go through the routes, while what leads up to them is built
 * directly with the functions of the books. Several tests set a contract to ACTIVE by hand to
 * leave out approval and signing, since orders are accepted just by a contract in force. The
 * amounts are small or chosen so that a rounding error would show.
 */
import QRCode from 'qrcode'
import { expect, it } from 'vitest'
import type { SalesContract, SalesContractLine } from '../../../src/api/crm/contract.ts'
import type { PublicContractView } from '../../../src/api/scm/contractSigning.ts'
import type { TradeDoc } from '../../../src/api/scm/trade.ts'
import { actor } from '../../access.ts'
import { billsOf, settleBills } from '../../books/bills.ts'
import { day } from '../../clock.ts'
import { startServer } from '../../testing.ts'
import { carryOut } from '../scm/tradeSeeds.ts'
import { warehouseIds } from '../wms/places.ts'
import { approveOrder, orders, placeOrder } from '../scm/orderBook.ts'
import { materialByCode } from '../scm/pricing.ts'
import { draftQuotation, submitQuotation } from '../scm/quotationBook.ts'
import { inviteToSign } from '../scm/signing/signing.ts'
import { approveFully } from '../workflow/start.ts'
import { allocateToPlans } from './collections.ts'
import { draftSalesContract, salesContracts } from './contractBook.ts'
import { changeStage, openOpportunity } from './opportunityBook.ts'

it('pays the earliest installment first', () => {
  // Given out of order on purpose: the answers come by date, so the first status belongs to
  // yesterday's installment. The sum 0.1 + 0.1 + 0.1 is slightly above 0.3 in floating point, so
  // unrounded sums would leave the last one open.
  const plans = [30, -1, 10].map((days) => ({ planDate: day(days), amount: 0.1, remark: null }))
  const statuses = (collected: number, due = 0.3) =>
    allocateToPlans(plans, collected, due).map((plan) => plan.collectStatus)
  // Half of the first installment is paid, but its day has passed, so it is OVERDUE rather than
  // PARTIAL.
  expect(statuses(0.05)).toEqual(['OVERDUE', 'PENDING', 'PENDING'])
  // 0.1 settles yesterday's installment, and the other 0.05 goes to the one due in ten days.
  expect(statuses(0.15)).toEqual(['RECEIVED', 'PARTIAL', 'PENDING'])
  expect(statuses(0.3)).toEqual(['RECEIVED', 'RECEIVED', 'RECEIVED'])
  // Just 0.15 is still due in all, so once that is collected nothing remains open, even in
  // installments that got less than their amount.
  expect(statuses(0.15, 0.15)).toEqual(['RECEIVED', 'RECEIVED', 'RECEIVED'])
})

it('expects no money for what came back and was refunded, until it is ordered anew', async () => {
  const { server, call, signIn } = await startServer()
  const { db } = server
  await signIn('admin')
  const by = actor(db, 'sales')
  const materialId = materialByCode(db, 'SEN-T01').id
  // Both days are past, so an installment that lacks money shows as OVERDUE. Together they make up
  // the contract's 10 at 100.
  const plans = [-9, -1].map((days) => ({ planDate: day(days), amount: 500, remark: null }))
  const contract = draftSalesContract(by, {
    name: '供货合同',
    customerId: 2,
    items: [{ materialId, qtyLimit: 10, price: 100, taxRate: 13 }],
    plans,
  })
  contract.status = 'ACTIVE'
  const terms = { partnerId: 2, salesContractId: contract.id, warehouseId: warehouseIds.finished }
  function orderGoods(qty: number) {
    const items = [{ materialId, salesContractItemId: contract.items[0]!.id, qty, price: 100, taxRate: 13 }]
    const order = placeOrder(by, 'sales', { ...terms, items })
    approveOrder(by, 'sales', order)
    return order
  }
  // Settles the first bill of the document in full, which is 1,000 for the shipment and 200 for
  // the return.
  const settle = (type: 'RECEIPT' | 'REFUND', docNo: string) => {
    const [bill] = billsOf(db, docNo)
    const settler = { type, docNo: `${type}-1`, kind: 'AR', partnerId: 2 } as const
    settleBills(by, settler, [{ billId: bill!.id, amount: bill!.amountFc }])
  }
  const statuses = async () =>
    (await call<SalesContract>(`GET /crm/contract/${contract.id}`)).data.plans!.map(
      ({ receivedAmount, collectStatus }) => [receivedAmount, collectStatus],
    )

  const order = orderGoods(10)
  expect(await statuses()).toEqual([
    [0, 'OVERDUE'],
    [0, 'OVERDUE'],
  ])
  const shipped = carryOut(by, 'sales', order)
  settle('RECEIPT', shipped.docNo)
  const back = { orderId: order.id, warehouseId: warehouseIds.finished, bizDate: day(), replenish: 0 }
  const { data: returned } = await call<TradeDoc>('POST /scm/salesReturn', {
    ...back,
    items: [{ ...shipped.items[0], qty: 2 }],
  })
  settle('REFUND', returned.docNo)
  // 1,000 received less 200 refunded leaves 800: 500 for the first installment and 300 for the
  // second. What is due fell by the same 200, so 300 is enough to settle the second.
  expect(await statuses()).toEqual([
    [500, 'RECEIVED'],
    [300, 'RECEIVED'],
  ])
  // Ordering the 2 again brings the amount due back to 1,000. The second installment then lacks
  // 200 of its 500.
  orderGoods(2)
  expect(await statuses()).toEqual([
    [500, 'RECEIVED'],
    [300, 'OVERDUE'],
  ])
})

it("keeps an order's amounts in the contract made of it, and frees the order when that is deleted", async () => {
  const { server, call, signIn } = await startServer()
  await signIn('sales')
  const by = actor(server.db, 'sales')
  const items = [{ materialId: materialByCode(server.db, 'THB-200').id, qty: 3, price: 200 }]
  // 3 at 200 less the discount of 10 make the 590 expected below.
  const order = placeOrder(by, 'sales', { partnerId: 2, wholeDiscount: 10, items, promotions: 'none' })
  approveOrder(by, 'sales', order)

  const { data: id } = await call<number>(`POST /crm/contract/from-order/${order.id}`)
  // The order has its contract now, so expectFreeOrder refuses a second one.
  expect((await call(`POST /crm/contract/from-order/${order.id}`)).code).toBe(400)
  const read = async () => (await call<SalesContract>(`GET /crm/contract/${id}`)).data
  const made = await read()
  // Sends the whole contract back with a price of 1. Its goods are bound to the order, so the name
  // changes but the amount does not, and the 3 pieces stay fully ordered.
  await call(`PUT /crm/contract/${id}`, { ...made, name: 'Edited', items: [{ ...made.items[0], price: 1 }] })
  expect(await read()).toMatchObject({
    name: 'Edited',
    amount: 590,
    items: [{ amount: 590, remainingQty: 0 }],
  })

  await call(`DELETE /crm/contract/${id}`)
  // The line must lose its link too, or it would point at a contract line that is gone.
  expect(order).toMatchObject({ salesContractId: null, items: [{ salesContractItemId: null }] })
})

it('orders a discounted contract for what was signed', async () => {
  const { server, signIn } = await startServer()
  await signIn('sales')
  const by = actor(server.db, 'sales')
  const goods = { materialId: materialByCode(server.db, 'THB-200').id, taxRate: 13 }
  const terms = { name: '供货合同', customerId: 2, wholeDiscount: 25 }
  const contract = draftSalesContract(by, { ...terms, items: [{ ...goods, qtyLimit: 15_000, price: 411 }] })
  contract.status = 'ACTIVE'
  // The order uses the price as the contract shows it, rounded to four decimals.
  const [{ id: salesContractItemId, price }] = contract.items as [SalesContractLine]
  const items = [{ ...goods, salesContractItemId, qty: 15_000, price }]
  const order = placeOrder(by, 'sales', { partnerId: 2, salesContractId: contract.id, items })
  // 410.9983 times 15,000 is 6,164,974.5. The total is still the signed 15,000 × 411 − 25 =
  // 6,164,975, because the order line takes its amount from the contract line.
  expect([price, order.totalAmount]).toEqual([410.9983, 6_164_975])
})

it('keeps sales contracts from buyers, and ends the signing link of a closed one', async () => {
  const { server, call, signIn } = await startServer()
  // The demo history leaves such a contract: the one that was submitted and approved three days
  // ago.
  const contract = server.db(salesContracts).rows.find(({ status }) => status === 'COMPANY_SIGN')!
  const token = inviteToSign(server.db, contract, 'sales').split('#token=')[1]

  await signIn('buyer')
  expect((await call(`POST /scm/contract-signing/sales/${contract.id}/revoke`)).code).toBe(403)
  // Opening the paper depends on the token and not on who is signed in, so it works for the buyer
  // who was refused above.
  expect((await call('POST /contract-sign/open', { token })).code).toBe(200)
  await signIn('sales')
  await call(`POST /crm/contract/${contract.id}/close`, {})
  expect((await call('POST /contract-sign/open', { token })).msg).toBe('签署链接已撤回')
})

it('gives the order of its quotation or opportunity to a contract in force, at the signed price', async () => {
  const { server, call, signIn } = await startServer()
  const { db } = server
  await signIn('sales')
  const by = actor(db, 'sales')
  const goods = { materialId: materialByCode(db, 'THB-200').id, taxRate: 13 }
  const quoted = [{ ...goods, qty: 10, price: 300 }]
  // Differs from the contract in price, quantity and discount, so that the total tells whose terms
  // the order took.
  const quotation = draftQuotation(by, { customerId: 2, items: quoted, wholeDiscount: 100 })
  if (submitQuotation(by, quotation)) approveFully(db, quotation)
  const opportunity = openOpportunity(by, { name: '换装', customerId: 2, items: quoted })
  changeStage(by, opportunity, 'WON')

  for (const [source, path] of [
    [{ quotationId: quotation.id }, `/scm/quotation/${quotation.id}/to-order`],
    [{ opportunityId: opportunity.id }, `/crm/opportunity/${opportunity.id}/order`],
  ] as const) {
    const items = [{ ...goods, qtyLimit: 15, price: 280 }]
    const contract = draftSalesContract(by, { name: '供货合同', customerId: 2, items, ...source })
    contract.status = 'ACTIVE'
    const { data: orderId } = await call<number>(`POST ${path}`, {})
    const order = db(orders.sales).get(orderId)
    // 10 at the signed 280. At the quoted 300 it would be 3,000, or 2,900 after the quotation's
    // discount.
    expect(order).toMatchObject({ salesContractNo: contract.contractNo, totalAmount: 2800 })
    const { data } = await call<SalesContract>(`GET /crm/contract/${contract.id}`)
    // 15 signed less the 10 ordered.
    expect(data.items[0]!.remainingQty).toBe(5)
  }
})

it.each([
  ['a draft, which takes the signed prices', false, 4000],
  ['an approved order, which keeps its own', true, 4250],
])('a contract takes over what was ordered before it was signed: %s', async (_, isApproved, total) => {
  const { server, call, signIn } = await startServer()
  const { db } = server
  await signIn('sales')
  const by = actor(db, 'sales')
  const goods = { materialId: materialByCode(db, 'THB-200').id, taxRate: 13 }
  // Two lines of one material, so that pairing by material alone would not be enough.
  const quoted = [
    { ...goods, qty: 10, price: 300 },
    { ...goods, qty: 5, price: 250 },
  ]
  const { id: opportunityId } = openOpportunity(by, { name: '换装', customerId: 2, items: quoted })
  const quotation = draftQuotation(by, { customerId: 2, opportunityId, items: quoted })
  if (submitQuotation(by, quotation)) approveFully(db, quotation)
  const { data: orderId } = await call<number>(`POST /scm/quotation/${quotation.id}/to-order`, {})
  const order = db(orders.sales).get(orderId)
  if (isApproved) approveOrder(by, 'sales', order)

  const items = [
    { ...goods, qtyLimit: 10, price: 280 },
    { ...goods, qtyLimit: 5, price: 240 },
  ]
  // It begins tomorrow, after the order was placed, so it can hold for the order just because that
  // came from the same opportunity.
  const terms = { name: '供货合同', customerId: 2, startDate: day(1), opportunityId, items }
  const contract = draftSalesContract(by, terms)
  const token = inviteToSign(db, contract, 'sales').split('#token=')[1]
  const { data: paper } = await call<PublicContractView>('POST /contract-sign/open', { token })
  // The signature has to be an image, and a QR code is an easy way to get one.
  const signature = await QRCode.toDataURL('any picture')
  const signed = {
    token,
    signerName: '王磊',
    signature,
    accepted: true,
    snapshotDigest: paper.snapshotDigest,
  }
  expect(await call('POST /contract-sign/sign', signed)).toMatchObject({ code: 200 })

  // The draft comes to 10 × 280 + 5 × 240 = 4,000 and the approved order stays at 10 × 300 + 5 ×
  // 250 = 4,250.
  expect(order).toMatchObject({ salesContractNo: contract.contractNo, totalAmount: total })
  const { data } = await call<SalesContract>(`GET /crm/contract/${contract.id}`)
  // Each order line used up its own contract line. Were both tied to the first, this would read -5
  // and 5.
  expect(data.items.map(({ remainingQty }) => remainingQty)).toEqual([0, 0])
})
