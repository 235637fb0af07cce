/*
 * Checks who may see or act on orders, quotations, trade documents and prices, by calling the
 * server's routes as different users and comparing the answer codes. Each test starts its own
 * server, changes rows straight in its tables, then signs in; later calls are answered for that
 * user. The first test repeats the same calls before and after a customer changes owner, the
 * second sets the price routes of two accounts against each other, and the third reads an order
 * whose customer has no owner.
 */
import { expect, it } from 'vitest'
import type { PastPrice } from '../../../src/api/scm/priceList.ts'
import type { PriceReference } from '../../../src/api/scm/pricing.ts'
import { actor } from '../../access.ts'
import { day } from '../../clock.ts'
import { startServer } from '../../testing.ts'
import { isUnderWay, orders, placeOrder } from './orderBook.ts'
import { customers } from './partners.ts'
import { materialByCode } from './pricing.ts'
import { draftQuotation } from './quotationBook.ts'
import { tradeDocs } from './tradeBook.ts'

it("shows a customer's orders and quotations to its new owner, who delivers, and hides both from other groups", async () => {
  const { server, call, signIn } = await startServer()
  const { db } = server
  const [seller, other] = [actor(db, 'sales').user.id, actor(db, 'wuqian').user.id]
  // The document's order must name `sales` as its salesman, so that before the handover nothing in
  // the order itself ties it to wuqian.
  const doc = db(tradeDocs).rows.find(
    ({ kind, orderId }) => kind === 'salesOut' && db(orders.sales).get(orderId).salesmanId === seller,
  )!
  const { partnerId } = doc
  const order = placeOrder(actor(db, 'sales'), 'sales', {
    partnerId,
    items: [{ materialId: materialByCode(db, 'THA-100').id, qty: 1 }],
  })
  // Set on the row directly, without going through approval; the delivery posted below needs an
  // order that is under way.
  order.status = 'APPROVED'
  expect(isUnderWay(order)).toBe(true)
  const lines = [{ orderItemId: order.items[0]!.id, qty: 1 }]
  const goods = { orderId: order.id, warehouseId: 1, bizDate: day(), items: lines }
  const quotation = draftQuotation(actor(db, 'sales'), {
    customerId: partnerId,
    items: [{ materialId: doc.items[0]!.materialId, qty: 1 }],
  })
  // The awaits inside the array run one after another, so the codes stand in the order of the
  // calls and the delivery is posted before the shipment.
  const answers = async () => [
    (await call(`GET /scm/quotation/${quotation.id}`)).code,
    (await call(`GET /scm/sales/order/${order.id}`)).code,
    (await call(`GET /scm/salesOut/${doc.id}`)).code,
    (await call('POST /scm/delivery', goods)).code,
    (await call('POST /scm/salesOut', { ...goods, items: [] })).code,
    (await call('POST /scm/shipment', { tradeDocId: doc.id, carrier: 'SELF' })).code,
  ]

  quotation.status = 'APPROVED'
  const toldPrices = async () => {
    const path = `/scm/pricing/reference?kind=SALES&materialId=${doc.items[0]!.materialId}`
    const { sales = [], quotations = [] } = (await call<PriceReference>(`GET ${path}`)).data
    // Counts just this test's two documents, so prices from seeded documents cannot change the
    // expected number.
    return [...sales, ...quotations].filter(({ docNo }) => [doc.docNo, quotation.quoteNo].includes(docNo))
      .length
  }

  const pastPrices = async () => {
    const query = `kind=sales&partnerId=${partnerId}&materialId=${order.items[0]!.materialId}`
    return (await call<PastPrice[]>(`GET /scm/price-list/history?${query}`)).data.length
  }

  await signIn('wuqian')
  expect([await toldPrices(), await pastPrices()]).toEqual([0, 0])
  expect(await answers()).toEqual([404, 404, 404, 404, 404, 400])
  db(customers).get(partnerId).ownerId = other
  // Only the customer's owner has changed. The delivery without items turns from 404 into 400:
  // sight is checked before content, so an outsider learns nothing about the order from the error.
  expect(await answers()).toEqual([200, 200, 200, 200, 400, 200])
  expect(await toldPrices()).toBe(2)
  expect(await pastPrices()).toBeGreaterThan(0)
})

it('tells the prices of each side to those who deal with it', async () => {
  const { call, signIn } = await startServer()
  const answers = async (username: string, paths: string[]) => {
    await signIn(username)
    return Promise.all(paths.map(async (path) => (await call(`GET /scm/${path}`)).code))
  }
  const question = 'partnerId=1&materialId=1&materialIds=1'
  const sales = [
    'customer-price/export',
    'customer/1/prices',
    `price-list/history?kind=sales&${question}`,
    `pricing/default?kind=SALES&${question}`,
  ]
  const purchase = [
    'supplier-price/supplier/1',
    'supplier-price/1/tiers',
    `price-list/history?kind=purchase&${question}`,
    `pricing/default?kind=PURCHASE&${question}`,
  ]
  // Promise.all keeps the order of the paths, so the first four codes belong to sales and the last
  // four to purchase. A path added to either list needs these lengths changed too.
  const [allowed, refused] = [Array(4).fill(200), Array(4).fill(403)]
  expect(await answers('sales', [...sales, ...purchase])).toEqual([...allowed, ...refused])
  expect(await answers('buyer', [...sales, ...purchase])).toEqual([...refused, ...allowed])
})

it('shows what a dealer without an owner has ordered to every salesperson', async () => {
  const { server, call, signIn } = await startServer()
  const { db } = server
  const dealer = actor(db, 'dealer')
  const partnerId = dealer.user.customerId!
  db(customers).get(partnerId).ownerId = null
  const items = [{ materialId: materialByCode(db, 'THA-100').id, qty: 1 }]
  const { id } = placeOrder(dealer, 'sales', { partnerId, items, source: 'DEALER' })
  for (const username of ['sales', 'wuqian']) {
    await signIn(username)
    // The username is the message on failure and tells which pass of the loop went wrong.
    expect((await call(`GET /scm/sales/order/${id}`)).code, username).toBe(200)
  }
})
