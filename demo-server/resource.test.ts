/*
 * Runs a small shop module with 25 generated orders through the API and checks listing, saving,
 * deleting and sign-in. Each test gets a server and database of its own, so changes don't carry
 * over and the next id is 26 at first. Requests go through Fastify's `inject`, without a network,
 * and carry the token of user 1.
 */
import createFastify from 'fastify'
import { beforeEach, expect, it } from 'vitest'
import { signIn, users } from './access.ts'
import { Refusal } from './answers.ts'
import { serveApi } from './api.ts'
import { changeLog } from './changeLog.ts'
import { defineModule } from './module.ts'
import { createDatabase, defineTable, type Row } from './state.ts'

interface Order extends Row {
  orderNo: string
  customerId: number
  status: string
  orderDate: string
  amount: number
}

/**
 * Order n has id n: odd ids are drafts, even ones done, and the customers go round as 1, 2, 3.
 */
const orders = defineTable<Order>(() =>
  Array.from({ length: 25 }, (_, index) => ({
    orderNo: `SO${String(index + 1).padStart(3, '0')}`,
    customerId: (index % 3) + 1,
    status: index % 2 ? 'DONE' : 'DRAFT',
    orderDate: `2026-01-${String(index + 1).padStart(2, '0')}`,
    amount: index * 10,
  })),
)

const shop = defineModule({
  name: 'shop',
  routes({ resource }) {
    resource('/order', orders, {
      labels: { orderNo: ['订单号', 'Order number'], amount: ['金额', 'Amount'] },
      required: ['orderNo'],
      unique: ['orderNo'],
      date: 'orderDate',
      log: 'shop_order',
      // The blank fills index 0, as customer ids start at 1.
      show: (order) => ({ ...order, customerName: ['', '云栖', '安居', '南粤'][order.customerId]! }),
      option: ({ id, orderNo }) => ({ id, orderNo }),
      removing(order) {
        if (order.status === 'DONE') throw new Refusal('已完成的订单不能删除', 'Done orders stay')
      },
      actions: {
        finish: (order) => {
          order.status = 'DONE'
        },
      },
    })
  },
})

async function start() {
  const db = createDatabase()
  const app = createFastify()
  const gaps: string[] = []
  await app.register(serveApi, { prefix: '/api', db, modules: [shop], reportGap: (text) => gaps.push(text) })
  const authorization = `Bearer ${signIn(db, 1)}`
  const call = async (
    method: 'GET' | 'POST' | 'PUT' | 'DELETE',
    path: string,
    payload?: object,
    language = 'zh-CN',
  ) =>
    (
      await app.inject({
        method,
        url: `/api/order${path}`,
        payload,
        headers: { authorization, 'accept-language': language },
      })
    ).json() as { code: number; msg: string; data: { records: Order[]; total: number } & Order }
  return { db, call, gaps }
}

let shopServer: Awaited<ReturnType<typeof start>>
beforeEach(async () => {
  shopServer = await start()
})

// Without a sort the highest id comes first, so page 3 of 10 starts at SO005. Every word of a
// keyword has to be found: of customer 2's orders, only SO011, SO014 and SO017 hold 01.
it.each([
  ['', 25, 'SO025'],
  ['?current=3&size=10', 25, 'SO005'],
  ['?keyword=so01', 10, 'SO019'],
  ['?keyword=so 01 安居', 3, 'SO017'],
  ['?customerName=安居', 8, 'SO023'],
  ['?status=DRAFT&customerId=1', 5, 'SO025'],
  ['?beginDate=2026-01-10&endDate=2026-01-12', 3, 'SO012'],
  ['?status=', 25, 'SO025'],
])('lists %s', async (query, total, first) => {
  const { data } = await shopServer.call('GET', encodeURI(query))
  expect([data.total, data.records[0]!.orderNo]).toEqual([total, first])
  // A query key that nothing filters by would be reported here.
  expect(shopServer.gaps).toEqual([])
})

it('creates, changes and deletes, and says why not in the language of the caller', async () => {
  const { call, db } = shopServer
  expect(await call('POST', '', { orderNo: ' ' })).toMatchObject({ code: 400, msg: '请填写订单号' })
  expect(await call('POST', '', { orderNo: 'SO001' }, 'en-US')).toMatchObject({
    code: 400,
    msg: 'Order number already exists',
  })
  // The id of the body is ignored; the row gets the next free one.
  expect(await call('POST', '', { orderNo: 'SO100', amount: 5, id: 3, status: 'DRAFT' })).toMatchObject({
    data: 26,
  })
  expect(await call('PUT', '/26', { amount: 7 })).toMatchObject({ code: 200 })
  expect((await call('GET', '/26')).data).toMatchObject({
    orderNo: 'SO100',
    amount: 7,
    createByName: '沈嘉禾',
  })
  // The list has to match in length too, so creating the order wrote no entry.
  expect(db(changeLog).rows).toMatchObject([{ bizId: 26, fieldLabel: '金额', oldValue: '5', newValue: '7' }])

  expect(await call('POST', '/26/finish')).toMatchObject({ code: 200 })
  expect(await call('DELETE', '/26')).toMatchObject({ code: 400, msg: '已完成的订单不能删除' })
  // One refused row stops the whole call, so order 1 is still there afterwards.
  expect(await call('DELETE', '/1,26')).toMatchObject({ code: 400, msg: 'SO100：已完成的订单不能删除' })
  expect(await call('GET', '/1')).toMatchObject({ code: 200 })
  expect(await call('DELETE', '/1,3')).toMatchObject({ code: 200 })
  expect(await call('GET', '/1')).toMatchObject({ code: 404 })
})

it('asks for a sign-in', async () => {
  // The token stays the same, but its user is gone.
  shopServer.db(users).remove([1])
  expect(await shopServer.call('GET', '')).toMatchObject({ code: 401 })
})
