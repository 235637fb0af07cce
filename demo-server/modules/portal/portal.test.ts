/*
 * Drives the supplier and dealer portals through a test server and checks what each partner can
 * reach and what it is told. The first three tests sign in as one partner, note its records, then
 * sign in as a rival and expect those records to be out of reach. The others start from startNews,
 * act on orders, tenders or statements and read the unread messages of named users. Calls act as
 * whoever signed in last, so the order of signIn and call matters throughout.
 */
import { expect, it } from 'vitest'
import type { PageResult } from '../../../src/api/client.ts'
import type { PortalTender } from '../../../src/api/portal/portal.ts'
import type { DealerCatalogItem, DealerOrder } from '../../../src/api/scm/dealer.ts'
import { actor } from '../../access.ts'
import { auditBooks } from '../../books/audit.ts'
import { day } from '../../clock.ts'
import { messages } from '../../messages.ts'
import { startServer } from '../../testing.ts'
import { supplierStatements, type StoredStatement } from '../fin/supplierStatements.ts'
import {
  approveOrder,
  closeOrder,
  editOrder,
  orders,
  placeOrder,
  removeOrder,
  reviseOrder,
  unapproveOrder,
} from '../scm/orderBook.ts'
import { materialByCode } from '../scm/pricing.ts'
import { tenders, type StoredTender } from '../scm/sourcing/tenderBook.ts'

type Page = PageResult<{ id: number }>

it("one supplier reaches none of another's records, actions and files", async () => {
  const { server, call, request, signIn } = await startServer()
  const ids = async (path: string) =>
    (await call<Page>(`GET ${path}?size=500`)).data.records.map(({ id }) => id)
  // Uploads a small file by default; a name or text can be given to test the limits on file type
  // and size.
  const attach = (bizType: string, bizId: number, name = 'invoice.pdf', text = 'scan') => {
    const form = new FormData()
    form.append('bizType', bizType)
    form.append('bizId', String(bizId))
    form.append('file', new File([text], name))
    return call<{ id: number }>('POST /system/attachment', form)
  }

  await signIn('supplier')
  const lists = ['order', 'asn', 'statement', 'claim'].map((name) => `/portal/${name}`)
  const own = await Promise.all(lists.map(ids))
  // Takes the first order, delivery notice and statement of the supplier. The rival tries these
  // ids below, so the demo data needs at least one of each.
  const [order, asn, statement] = own.map(([id]) => id!)
  const file = (await attach('fin_statement', statement!)).data.id
  expect((await request(`GET /system/attachment/${file}/download`)).body).toBe('scan')
  // The order is the supplier's own, yet it can't attach files to it; owning a record isn't enough
  // where the type of record doesn't allow uploads.
  expect((await attach('scm_purchase', order!)).code).toBe(403)
  expect((await attach('fin_statement', statement!, 'invoice\u202efdp.exe')).code).toBe(400)
  // 21 << 20 is 22,020,096 characters of one byte each, that is 21 MiB, which is over the limit.
  expect((await attach('fin_statement', statement!, 'film.mp4', 'x'.repeat(21 << 20))).code).toBe(413)

  await signIn('supplier2')
  for (const [at, path] of lists.entries()) {
    // The rival may have records of its own, so the test looks for overlap instead of expecting
    // empty lists.
    expect((await ids(path)).filter((id) => own[at]!.includes(id))).toEqual([])
  }
  // One body serves all the writing routes. orderId matters for POST /portal/asn, whose path has
  // no id to name the foreign order.
  const body = { orderId: order, accept: false, agree: false, remark: 'no' }
  for (const line of [
    `GET /portal/order/${order}`,
    `GET /portal/order/${order}/open-lines`,
    `POST /portal/order/${order}/confirm`,
    'POST /portal/asn',
    `GET /portal/asn/${asn}`,
    `POST /portal/asn/${asn}/cancel`,
    `GET /portal/statement/${statement}`,
    `POST /portal/statement/${statement}/confirm`,
    `PUT /portal/statement/${statement}/invoice`,
    `GET /system/attachment?bizType=fin_statement&bizId=${statement}`,
    `GET /system/attachment/${file}/download`,
    `DELETE /system/attachment/${file}`,
    `GET /system/change-log?bizType=scm_purchase&bizId=${order}`,
    'GET /dealer/catalog',
  ]) {
    // Lines that begin with P are POST and PUT and get the body; GET and DELETE go without. The
    // line is part of the compared value so that a failure shows which route let the rival in.
    const { code } = await call(line, line.startsWith('P') ? body : undefined)
    expect([line, code === 403 || code === 404]).toEqual([line, true])
  }
  expect((await attach('fin_statement', statement!)).code).toBe(403)

  await signIn('supplier')
  // Set in the database directly. A statement back in draft disappears from its own supplier too,
  // from the list as well as by id.
  server.db(supplierStatements).get(statement!).status = 'DRAFT'
  expect(await ids('/portal/statement')).not.toContain(statement)
  expect((await call(`GET /portal/statement/${statement}`)).code).toBe(404)
})

it("a bidder sees no rival's bid or award, and can't bid in its name", async () => {
  const { call, signIn } = await startServer()
  // Fetches each tender in full, because the list rows don't show everything that might give a
  // rival away.
  const tendersNow = async () => {
    const { records } = (await call<Page>('GET /portal/tender')).data
    return Promise.all(
      records.map(async ({ id }) => (await call<PortalTender>(`GET /portal/tender/${id}`)).data),
    )
  }
  await signIn('supplier2')
  const rivals = await tendersNow()
  // An awarded tender tells supplier2 that it is over but leaves the winner's id null.
  expect(rivals.find(({ status }) => status === 'AWARDED')).toMatchObject({ awardSupplierId: null })

  await signIn('supplier')
  const { id, items, bids } = (await tendersNow()).find(({ status }) => status === 'BIDDING')!
  // Starting without bids makes sure that the bid found later is the one sent here.
  expect(bids).toEqual([])
  const prices = items.map((line) => ({ tenderItemId: line.id, price: 0, taxRate: 13 }))
  // The body names another supplier, 10. Finding the bid in the signed-in supplier's own view
  // proves that the account decides who bids, and a price of 0 comes back as a real price.
  await call(`POST /portal/tender/${id}/bid`, { supplierId: 10, items: prices })
  expect((await call<PortalTender>(`GET /portal/tender/${id}`)).data.bids).toMatchObject([{ items: prices }])

  await signIn('supplier2')
  // The whole view is compared with the one taken before the bid, so even a changed count or
  // status would show.
  expect(await tendersNow()).toEqual(rivals)
})

it("a dealer can't name its price or partner, and reaches no other dealer", async () => {
  const { server, call, signIn } = await startServer()
  await signIn('dealer')
  // A product with tiers is needed, since only there does the price depend on the quantity.
  const item = (await call<DealerCatalogItem[]>('GET /dealer/catalog')).data.find(
    ({ tiers }) => tiers.length,
  )!
  // Ordering exactly the quantity at which the last tier starts makes its price the one to expect.
  const { minQty: qty, price } = item.tiers.at(-1)!
  // The line claims a price of 1 and to be a gift, and the order below names another partner and a
  // discount of 99. None of these may survive.
  const items = [{ materialId: item.materialId, qty, price: 1, gift: true }]
  const id = (await call<number>('POST /dealer/order', { partnerId: 1, wholeDiscount: 99, items })).data
  const { data: order } = await call<DealerOrder>(`GET /dealer/order/${id}`)
  // A promotion can lower the line's price and then keeps the earlier one in origPrice, so that
  // one is compared with the catalogue when it is there.
  expect([order.wholeDiscount, order.items[0]!.origPrice ?? order.items[0]!.price]).toEqual([null, price])
  const report = (await call<Page>('GET /dealer/report')).data.records[0]!.id

  await signIn('dealer2')
  for (const line of [
    `GET /dealer/order/${id}`,
    `DELETE /dealer/order/${id}`,
    `GET /dealer/report/${report}`,
  ]) {
    // The answer is 404 and not 403, so dealer2 can't tell another dealer's order from one that
    // doesn't exist.
    expect([line, (await call(line)).code]).toEqual([line, 404])
  }
  expect((await call<Page>('GET /dealer/order')).data.records).not.toContainEqual(
    expect.objectContaining({ id }),
  )
  // A dealer is a partner too, but the supplier portal isn't open to it.
  expect((await call('GET /portal/order')).code).toBe(403)
  expect(auditBooks(server.db)).toEqual([])
})

/**
 * Adds to the test server a reader for unread messages and the id of the material that the orders
 * use. It works on the same database as the routes, so tests can mix direct calls and requests.
 */
async function startNews() {
  const { server, call, signIn } = await startServer()
  const { db } = server
  /** What the person hasn't read yet about something. */
  const news = (username: string, matter: string) =>
    db(messages).rows.flatMap(({ userId, title, link, readFlag }) =>
      userId === actor(db, username).user.id && !readFlag && title.includes(matter) ? [[title, link]] : [],
    )
  const materialId = materialByCode(db, 'THA-100').id
  return { db, call, signIn, news, materialId }
}

it.each([
  ['sales', 'dealer', 'dealer2', '/dealer/order'],
  ['purchase', 'supplier', 'supplier2', '/portal/order'],
] as const)('a %s order tells its partner what the company does with it', async (kind, own, other, page) => {
  const { db, news, materialId } = await startNews()
  const [by, { user }] = [actor(db, 'admin'), actor(db, own)]
  const items = [{ materialId, qty: 10, price: 300 }]
  // The actor is either a dealer or a supplier, so whichever id is set becomes the partner of the
  // order.
  const input = { partnerId: (user.customerId ?? user.supplierId)!, items }
  const order = placeOrder(by, kind, input)
  const newest = () => news(own, order.orderNo)
  editOrder(by, kind, order, input)
  // The order is a draft by the company, which neither kind of partner can see, so placing and
  // editing it stay silent.
  expect(newest()).toEqual([])

  const link = `${page}?id=${order.id}`
  approveOrder(by, kind, order)
  expect(newest()).toEqual([[`订单 ${order.orderNo} 已审核`, link]])
  unapproveOrder(by, kind, order)
  // The link has lost its id because the order is hidden again. The list has one entry although
  // approval was reported before: news about an order takes the place of unread news about the
  // same order.
  expect(newest()).toEqual([[`订单 ${order.orderNo} 已撤销审核`, page]])
  approveOrder(by, kind, order)
  const [line] = order.items
  // Cuts the first line from 10 to 4. The order is approved by now, so unlike the edit of the
  // draft above this change is reported.
  const cut = { ...line!, action: 'MODIFY' as const, orderItemId: line!.id, qty: 4 }
  reviseOrder(by, kind, order, { lines: [cut], wholeDiscount: null })
  expect(newest()).toEqual([[`订单 ${order.orderNo} 已修改`, link]])
  closeOrder(by, kind, order)
  expect(newest()).toEqual([[expect.stringContaining('已关闭'), link]])
  // Checked at the end, so it covers every event before it.
  expect(news(other, order.orderNo)).toEqual([])
})

it('tells a dealer that its own order was deleted, but not what it did itself', async () => {
  const { db, call, signIn, news, materialId } = await startNews()
  await signIn('dealer')
  const place = async () =>
    db(orders.sales).get(
      (await call<number>('POST /dealer/order', { items: [{ materialId, qty: 100 }] })).data,
    )
  // Both orders come from the dealer through its portal, so both are visible to it as drafts. What
  // differs is who removes them.
  const [withdrawn, deleted] = [await place(), await place()]
  // Withdrawn by the dealer itself, which the listener leaves out.
  await call(`DELETE /dealer/order/${withdrawn.id}`)
  // Removed by the company's sales user. The order is gone by the time the message is written, so
  // the link leads to the list.
  removeOrder(actor(db, 'sales'), 'sales', deleted)
  expect(news('dealer', withdrawn.orderNo)).toEqual([])
  expect(news('dealer', deleted.orderNo)).toEqual([[`订单 ${deleted.orderNo} 已删除`, '/dealer/order']])
})

it.each([
  [day(5), 0],
  [day(6), 1],
])('goods that were wanted in five days and are promised for %s are %d reminder', async (promised, count) => {
  const { db, call, signIn, news, materialId } = await startNews()
  // The line asks for day 5 and the order as a whole for day 9. A promise for day 6 brings a
  // reminder, so it is the line's date that counts; a promise for day 5 itself is in time.
  const items = [{ materialId, qty: 10, price: 300, deliveryDate: day(5) }]
  const buyer = actor(db, 'buyer')
  const order = placeOrder(buyer, 'purchase', { partnerId: 1, items, deliveryDate: day(9) })
  approveOrder(buyer, 'purchase', order)
  await signIn('supplier')
  await call(`POST /portal/order/${order.id}/confirm`, { accept: true, promisedDate: promised })
  expect(news('buyer', order.orderNo)).toHaveLength(count)
  // Approval had put a message behind the supplier's bell. Confirming the order settles it, and
  // the reminder goes to the buyer alone.
  expect(news('supplier', order.orderNo)).toEqual([])
})

it('tells invited suppliers of a tender, and bidders how it ended, but nothing of a draft', async () => {
  const { db, call, signIn, news, materialId } = await startNews()
  await signIn('buyer')
  const supplierIds = ['supplier', 'supplier2'].map((name) => actor(db, name).user.supplierId!)
  const draft = async () => {
    const items = [{ materialId, qty: 10, requiredDate: day(9) }]
    const terms = { title: '传感器', deadline: `${day(3)} 17:00:00`, supplierIds, items }
    const { data: id } = await call<number>('POST /scm/tender', terms)
    return db(tenders).get(id)
  }
  // Collects the unread messages of supplier and then supplier2, so the expected texts have to
  // come in that order. Without expected texts it checks that neither has any.
  const told = ({ id, tenderNo }: StoredTender, ...expected: string[]) =>
    expect(['supplier', 'supplier2'].flatMap((name) => news(name, tenderNo))).toEqual(
      expected.map((what) => [`招标 ${tenderNo} ${what}`, `/portal/tender?id=${id}`]),
    )
  // One tender runs to its award, one is cancelled after publishing and one is cancelled as a
  // draft.
  const [tender, dropped, unpublished] = [await draft(), await draft(), await draft()]
  told(tender)
  for (const { id } of [tender, dropped]) await call(`POST /scm/tender/${id}/publish`)
  told(tender, '邀请投标', '邀请投标')
  for (const { id } of [dropped, unpublished]) await call(`POST /scm/tender/${id}/cancel`)
  // Each supplier has one message left, so the cancellation has replaced the unread invitation.
  told(dropped, '已取消', '已取消')
  // Nobody was invited to this one, so nobody hears that it was cancelled.
  told(unpublished)

  for (const supplierId of supplierIds) {
    const items = tender.items.map(({ id }) => ({ tenderItemId: id, price: 5 }))
    // The buyer enters both bids, so here the supplierId in the body does count, unlike on the
    // portal route.
    await call(`POST /scm/tender/${tender.id}/bid`, { supplierId, items })
  }
  await signIn('admin')
  await call(`POST /scm/tender/${tender.id}/open`)
  // Once the bids are opened the invitation has nothing left to ask for and is no longer unread.
  told(tender)
  await call(`POST /scm/tender/${tender.id}/award`, { supplierId: supplierIds[1], target: 'NONE' })
  // supplierIds[1] belongs to supplier2, so the first message is the loser's and the second the
  // winner's.
  told(tender, '未中标', '已中标')
})

it('tells a supplier of a statement whenever it is sent, until it is answered', async () => {
  const { db, call, signIn, news } = await startNews()
  const statement = db(supplierStatements).rows.find(({ supplierId }) => supplierId === 1)!
  const { id, statementNo } = statement
  const told = () => news('supplier', statementNo)
  // A statement can be sent for the first time or again after a dispute. Setting the status
  // directly gives both starting points on the same row, and the second round shows that an
  // answered statement is announced anew.
  for (const status of ['DRAFT', 'DISPUTED'] as const) {
    statement.status = status
    await signIn('accountant')
    await call(`POST /fin/statement/${id}/send`)
    expect(told()).toEqual([[expect.stringContaining('请确认'), `/portal/statement?id=${id}`]])
    await signIn('supplier')
    await call(`POST /portal/statement/${id}/confirm`, { agree: false, remark: '少一张单' })
    // The answer settles the message at once, without the supplier having to open it.
    expect(told()).toEqual([])
  }
  expect(news('supplier2', statementNo)).toEqual([])
})

it('tells whoever drew up a statement what the supplier answers', async () => {
  const { db, call, signIn, news } = await startNews()
  // Takes a statement that the demo data holds as sent, so nobody has to send it first and no
  // message about it comes from the test itself.
  const isSent = ({ status, supplierId }: StoredStatement) => status === 'SENT' && supplierId === 1
  const { id, statementNo } = db(supplierStatements).rows.find(isSent)!
  const told = (what: string) =>
    expect(news('accountant', statementNo)).toEqual([
      [expect.stringContaining(what), `/fin/statement?id=${id}`],
    ])
  await signIn('supplier')
  await call(`POST /portal/statement/${id}/confirm`, { agree: false, remark: '少一张单' })
  told('异议')
  // Puts the statement back to SENT so that it can be answered a second time, now with an
  // agreement and an invoice.
  db(supplierStatements).get(id).status = 'SENT'
  const invoice = { invoiceNo: '24312000', invoiceAmount: 100, invoiceDate: day() }
  await call(`POST /portal/statement/${id}/confirm`, { agree: true, ...invoice })
  // told expects exactly one message, so the news of the invoice has replaced the unread
  // objection.
  told('开票')
})
