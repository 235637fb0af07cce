/*
 * Sends work through the API that changes state and is then refused, and checks that the database
 * ends up as it was before. Both tests build their own database and app, where `send` puts the
 * work to be run behind a single route. The refusal comes from a signal listener, so it strikes
 * only after the rows and the number have been changed.
 */
import createFastify from 'fastify'
import { expect, it, onTestFinished } from 'vitest'
import { actor, signIn, type Actor } from './access.ts'
import { Refusal } from './answers.ts'
import { serveApi } from './api.ts'
import { defineModule, loadedModules, type Call } from './module.ts'
import { approver, flow, role } from './modules/workflow/design.ts'
import { approveFully, startApproval } from './modules/workflow/start.ts'
import { codeRule, nextNo } from './numbers.ts'
import { announce, defineSignal } from './signals.ts'
import { createDatabase, defineTable } from './state.ts'

interface Order {
  id: number
  lines: { qty: number }[]
  note?: string
  flowInstanceId?: number
}

const orders = defineTable<Order>(() => [{ lines: [{ qty: 1 }] }, { lines: [] }])
const changed = defineSignal<Order>()

const shop = defineModule({
  name: 'shop',
  codeRules: { order: codeRule(['订单', 'Order'], 'O', { dateFormat: 'NONE' }) },
  processes: [
    {
      key: 'order',
      name: '订单审批',
      category: 'SALES',
      icon: '',
      document: '订单',
      perm: 'shop',
      variables: [],
      flow: flow(approver('审批', role('gm'))),
    },
  ],
  listeners: [
    changed.listen(() => {
      throw new Refusal('不行', 'No')
    }),
  ],
})

/** `send` makes a request out of any handler and answers its code. */
async function serve() {
  const [db, app] = [createDatabase(), createFastify()]
  let handler: (call: Call) => unknown
  const modules = [
    shop,
    defineModule({ name: 'test', routes: ({ post }) => post('/do', (call) => handler(call)) }),
  ]
  db(loadedModules).push(...modules)
  await app.register(serveApi, { db, modules, reportGap: () => {} })
  onTestFinished(() => app.close())
  const headers = { authorization: `Bearer ${signIn(db, 1)}` }
  async function send(work: typeof handler) {
    // The route looks `handler` up when it is called, so one send has to finish before the next
    // begins.
    handler = work
    return (await app.inject({ method: 'POST', url: '/do', headers })).json<{ code: number }>().code
  }
  return { db, send }
}

/**
 * Makes changes of different kinds: a nested value, an array's length, a new member, a drawn
 * number, a removed row and an added one. The announcement has to stay last, for its listener
 * throws.
 */
function changeAndRefuse(by: Actor, order: Order) {
  order.lines[0]!.qty = 9
  order.lines.push({ qty: 2 })
  order.note = nextNo(by.db, 'order')
  by.db(orders).remove([2])
  by.db(orders).insert({ lines: [] })
  announce(by, changed, order)
}

it.each<[string, (call: Call) => unknown]>([
  ['at once', (call) => changeAndRefuse(call, call.db(orders).get(1))],
  ['after waiting', (call) => Promise.resolve().then(() => changeAndRefuse(call, call.db(orders).get(1)))],
])('takes back all that a request did before it was refused %s', async (_when, work) => {
  const { db, send } = await serve()
  expect(await send(work)).toBe(400)
  // A fresh database shows the expected rows, but its creation times may differ, so only their
  // type is compared.
  expect(db(orders).rows).toStrictEqual(
    createDatabase()(orders).rows.map((row) => ({ ...row, createTime: expect.any(String) })),
  )
  expect([db(orders).find(2)?.id, db(orders).find(3)]).toEqual([2, undefined])
  // The refused work had already drawn O0001 and id 3. Getting both again shows that the counters
  // went back too, not just the rows.
  expect([nextNo(db, 'order'), db(orders).insert({ lines: [] }).id]).toEqual(['O0001', 3])
})

it('takes back what an approval did to a document that it has held since its submission', async () => {
  const { db, send } = await serve()
  const order = db(orders).get(1)
  const userId = actor(db, 'sales').user.id
  const submission = { kind: 'order', record: order, documentNo: 'O1', link: '/order', userId }
  // Changes the object fetched before either request, so the undo has to repair that very object
  // and not a copy.
  const ended = (_end: unknown, by: Actor) => changeAndRefuse(by, order)
  await send(() => startApproval(db, { ...submission, details: [], ended }))
  // Cloned after the submission, so what the submission wrote counts as the state to return to.
  const before = structuredClone(order)
  expect(await send(() => approveFully(db, order))).toBe(400)
  expect(order).toStrictEqual(before)
})
