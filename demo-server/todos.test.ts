// To-dos reach whoever can take the next step, and end with the last piece of it.
import { expect, it } from 'vitest'
import type { TradeDoc } from '../src/api/scm/trade.ts'
import type { ReorderSuggestion } from '../src/api/scm/planning.ts'
import { actor, users } from './access.ts'
import { accountByCode } from './books/accounts.ts'
import { billsOf, raiseBill } from './books/bills.ts'
import { incoming, outgoing } from './books/opening.ts'
import { holds } from './books/stockTables.ts'
import { day } from './clock.ts'
import { messages } from './messages.ts'
import type { DashboardTodo } from './module.ts'
import { productionPlans } from './modules/mes/productionPlans.ts'
import { workOrders } from './modules/mes/workOrderBook.ts'
import { ncrs } from './modules/qms/tables.ts'
import { announceDelivery } from './modules/scm/deliveryBook.ts'
import { approveOrder, closeOrder, placeOrder, type StoredOrder } from './modules/scm/orderBook.ts'
import { materialByCode } from './modules/scm/pricing.ts'
import { postTradeDoc } from './modules/scm/tradeBook.ts'
import { carryOut } from './modules/scm/tradeSeeds.ts'
import { blankMaterial, materials } from './modules/wms/catalogue.ts'
import { warehouseIds } from './modules/wms/places.ts'
import { approveFully } from './modules/workflow/start.ts'
import { startServer } from './testing.ts'

/**
 * Gives each case a server of its own, so what one changes can't shift another's counts. Work is
 * done in two ways: `step` sends a request as whoever is signed in, while `order` calls the order
 * book directly as `by`.
 */
async function startWork() {
  const { server, call, signIn } = await startServer()
  const { db } = server
  // A to-do that isn't listed counts as 0, as does an answer without data. So 0 may mean that
  // nothing is left to do or that this user isn't asked.
  const count = async (title: string) =>
    (await call<DashboardTodo[] | null>('GET /dashboard/todos')).data?.find((todo) => todo.title === title)
      ?.count ?? 0
  // Stays the salesperson, whoever signs in later; `signIn` only changes who speaks in `step` and
  // `count`.
  const by = actor(db, 'sales')
  /** A step that the page's server takes. */
  async function step<Answer = number>(line: string, body?: object): Promise<Answer> {
    const answer = await call<Answer>(line, body)
    // Stops at the step that was refused and names its request, instead of failing later at a
    // count that is hard to explain.
    expect(answer, line).toMatchObject({ code: 200 })
    return answer.data
  }
  // The order is approved as well as placed. The row is returned because later steps need its id
  // and those of its items.
  function order(kind: 'sales' | 'purchase', code: string, qty: number): StoredOrder {
    const items = [{ materialId: materialByCode(db, code).id, qty, price: 100 }]
    const placed = placeOrder(by, kind, { partnerId: 2, items, promotions: 'none' })
    approveOrder(by, kind, placed)
    return placed
  }
  return { db, by, step, count, signIn, order }
}

type Work = Awaited<ReturnType<typeof startWork>>

/** After each step, how many more there are than at first. */
type Steps = (work: Work) => AsyncGenerator<number>

/**
 * A function, so that the date is read when a document is made and not when the tests are loaded,
 * before a server has started.
 */
const onHand = () => ({ warehouseId: warehouseIds.finished, bizDate: day() })

/** Of 20 pieces that were sold one is scrapped, and made by the plan that had it before. */
function makeWithLoss(
  ...more: [sold: number, planned: number, released: number, lost: number, remade: number]
): Steps {
  // The five numbers are the counts expected at the five `yield`s. The same story serves two
  // to-dos: with 1, 0, 0, 0, 0 the order waits for a plan only at first; with 0, 0, 0, 1, 0 the
  // plan waits for a work order only after the loss.
  const [sold, planned, released, lost, remade] = more
  return async function* ({ db, by, step }) {
    // A material of its own has no stock or plans from the seeds, so all 20 pieces sold are
    // missing.
    const { id: materialId } = db(materials).insert({
      ...blankMaterial(),
      code: 'NEW',
      name: '新品',
      refCost: 1,
    })
    const parts = [{ materialId: materialByCode(db, 'MCU-001').id, qty: 1, lossRate: 0 }]
    const ops = [{ seq: 10, name: '装配', workCenterId: 1, stdHours: 1, pieceRate: null, firstArticle: 0 }]
    await step('POST /mes/bom', { materialId, version: 'V1', leadDays: 2, isDefault: 1, items: parts, ops })
    const items = [{ materialId, qty: 20, price: 100 }]
    const sale = placeOrder(by, 'sales', { partnerId: 2, items, promotions: 'none' })
    approveOrder(by, 'sales', sale)
    yield sold
    await step(`POST /mes/plan/from-sales/${sale.id}`)
    // The plan just made is the last row, as tables append what is inserted.
    const { id: planId } = db(productionPlans).rows.at(-1)!
    yield planned
    await step(`POST /mes/plan/confirm/${planId}`)
    // Called twice for the same plan: for all 20 pieces, and later for the one that was lost.
    const order = (qty: number) =>
      step(`POST /mes/plan/${planId}/to-wo`, { qty, warehouseId: warehouseIds.finished })
    await order(20)
    const work = db(workOrders).rows.at(-1)!
    await step(`POST /mes/wo/${work.id}/release`)
    yield released
    const report = { opId: work.ops[0]!.id, reportDate: day(), hours: 1 }
    // 19 good and 1 scrapped account for all 20 pieces of the work order, yet the sale is one
    // short. That piece goes back to the plan, not to the list of unplanned orders.
    await step(`POST /mes/wo/${work.id}/report`, { ...report, goodQty: 19, scrapQty: 1 })
    yield lost
    await order(1)
    yield remade
  }
}

/** A credit note lowers what is late, but nobody has to pay it. */
const settleLate = (kind: 'AR' | 'AP', settlement: string): Steps =>
  async function* ({ db, step }) {
    // Due ten days ago, so both bills are late as soon as they are raised.
    const terms = { kind, partnerId: 1, sourceType: 'MANUAL', billDate: day(-40), dueDate: day(-10) } as const
    const by = actor(db, 'accountant')
    raiseBill(by, { ...terms, amount: -30 })
    yield 0
    const { id: billId } = raiseBill(by, { ...terms, amount: 100 })
    yield 1
    // The to-do counts bills, not money: after 40 of 100 the bill is still late and counts as 1,
    // and the other 60 bring it to 0.
    for (const [amount, left] of [
      [40, 1],
      [60, 0],
    ] as const) {
      await step(`POST /fin/settlement/${settlement}`, {
        partnerId: 1,
        settleDate: day(),
        accountId: accountByCode(db, '100201').id,
        method: 'TRANSFER',
        totalAmount: amount,
        items: [{ billId, amount }],
      })
      yield left
    }
  }

/**
 * `person` carries the case through; `others`, parted by spaces, are the further users who must
 * see the to-do. The administrator is added by the test itself. A step yields the difference from
 * the count at the very start, not from the step before.
 */
const CASES: [title: string, person: string, others: string, steps: Steps][] = [
  [
    '待请购的物料',
    'buyer',
    'luyuan xuwei',
    async function* ({ step }) {
      // Picks a bought material with more than 2 suggested, so that asking for 1 leaves it short
      // and the count stays. Asking for the whole suggestion then takes it off the list, hence -1.
      const request = async (qty?: number) => {
        const [row] = (await step<ReorderSuggestion[]>('GET /scm/reorder')).filter(
          ({ supplyType, suggestQty }) => supplyType !== 'MAKE' && suggestQty > 2,
        )
        const items = [{ materialId: row!.materialId, qty: qty ?? row!.suggestQty }]
        await step('POST /scm/reorder/requisition', { items })
      }
      await request(1)
      yield 0
      await request()
      yield -1
    },
  ],
  [
    '待采购的订单物料',
    'buyer',
    'luyuan xuwei',
    async function* ({ db, by, step, order }) {
      const { id: materialId } = db(materials).insert({ ...blankMaterial(), code: 'NEW', name: '定制件' })
      order('sales', 'NEW', 20)
      yield 1
      // Of 20 sold, requests for 5 and then 15 cover everything. Closing the second uncovers 15
      // again, a purchase order for 15 fills the gap, and closing that order opens it once more.
      const request = (qty: number) => step('POST /scm/reorder/requisition', { items: [{ materialId, qty }] })
      await request(5)
      yield 1
      const id = await request(15)
      yield 0
      await step(`POST /scm/requisition/${id}/close`)
      yield 1
      const bought = order('purchase', 'NEW', 15)
      yield 0
      closeOrder(by, 'purchase', bought)
      yield 1
    },
  ],
  [
    '待收货的采购订单',
    'warehouse',
    'luyuan xuwei buyer fangmin',
    async function* ({ db, step, order }) {
      const { id: orderId, items } = order('purchase', 'MCU-003', 10)
      yield 1
      // Two receipts of 5 for an order of 10: the first leaves it waiting, the second ends it.
      for (const left of [1, 0]) {
        const goods = incoming(db, items[0]!.materialId, 5, { warehouseId: warehouseIds.raw })
        const lines = [{ ...goods, orderItemId: items[0]!.id }]
        await step('POST /scm/purchaseIn', {
          orderId,
          warehouseId: warehouseIds.raw,
          bizDate: day(),
          items: lines,
        })
        yield left
      }
    },
  ],
  [
    '待检验的来料',
    'tangli',
    'caiwen',
    async function* ({ db, step }) {
      // Takes a lot that the seeds left on hold, so the count starts above zero and can fall by
      // one. Recording the inspection changes nothing; only its confirmation ends the to-do.
      const { materialId, batchNo, qty, sourceNo } = db(holds).rows.find(
        ({ status }) => status === 'PENDING',
      )!
      const lot = { type: 'IQC', sourceNo, materialId, batchNo, inspectQty: qty, inspectDate: day() }
      const id = await step('POST /mes/inspection', { ...lot, sampleQty: 1, defectQty: 0, result: 'PASS' })
      yield 0
      await step(`POST /mes/inspection/${id}/confirm`)
      yield -1
    },
  ],
  [
    '待拣货的发货通知',
    'fangmin',
    'luyuan warehouse',
    async function* ({ by, step, order }) {
      const { id: orderId, items } = order('sales', 'VAC-020', 10)
      const [{ id: orderItemId, materialId }] = items as [StoredOrder['items'][0]]
      const [goods] = outgoing(by, materialId, 10, warehouseIds.finished)
      // Two notices of 4 and 6 pieces share one order line of 10, which makes two to-dos.
      for (const qty of [4, 6]) {
        const lines = [{ orderItemId, qty, remark: null }]
        announceDelivery(by, { orderId, ...onHand(), shipDate: null, remark: null, items: lines })
      }
      yield 2
      // Who has the order in hand needs no notice, but must not leave one behind.
      for (const [qty, left] of [
        [3, 2],
        [1, 1],
        [3, 1],
        [3, 0],
      ] as const) {
        // The line's own warehouse counts.
        const lines = [{ ...goods, orderItemId, qty, warehouseId: warehouseIds.finished }]
        await step('POST /scm/salesOut', {
          ...onHand(),
          warehouseId: warehouseIds.raw,
          orderId,
          items: lines,
        })
        // The deliveries name no notice and are expected to fill the older one first: 3 leave it 1
        // short, 1 more ends it, and 3 and 3 use up the notice of 6.
        yield left
      }
    },
  ],
  ['缺货待计划的销售订单', 'planner', 'zhengkai', makeWithLoss(1, 0, 0, 0, 0)],
  ['待转工单的生产计划', 'planner', 'zhengkai', makeWithLoss(0, 0, 0, 1, 0)],
  [
    '30 天内到期的应付票据',
    'shixin',
    'accountant yuhong',
    async function* ({ db, step }) {
      const bill = { kind: 'AP', partnerId: 1, sourceType: 'MANUAL', amount: 100 } as const
      const items = [{ billId: raiseBill(actor(db, 'accountant'), bill).id, amount: 100 }]
      const note = { noteNo: 'N', noteType: 'BANK', partnerId: 1, amount: 100, issueDate: day(), items }
      // Due on the 30th day from today, the last one that still counts. Paying the note ends the
      // to-do, and undoing the payment brings it back.
      const id = await step('POST /fin/note/issue', { ...note, actionDate: day(), dueDate: day(30) })
      yield 1
      const payment = { actionDate: day(), accountId: accountByCode(db, '100201').id }
      await step(`POST /fin/note/${id}/pay`, payment)
      yield 0
      await step(`POST /fin/note/${id}/undo`)
      yield 1
    },
  ],
  ['逾期的应收单', 'accountant', 'luyuan yuhong', settleLate('AR', 'receipt')],
  ['逾期的应付单', 'shixin', 'luyuan accountant yuhong', settleLate('AP', 'payment')],
  [
    '待生成凭证的客户退款',
    'shixin',
    'luyuan yuhong accountant',
    async function* ({ db, by, step, order }) {
      const sale = order('sales', 'VAC-020', 2)
      // The lines of the delivery become those of the return, without their `gift` field.
      const items = carryOut(by, 'sales', sale).items.map(({ gift: _gift, ...item }) => item)
      const back = postTradeDoc(by, 'salesReturn', {
        ...onHand(),
        orderId: sale.id,
        replenish: 0,
        remark: null,
        items,
      })
      const [bill] = billsOf(db, back.docNo)
      const money = {
        settleDate: day(),
        accountId: accountByCode(db, '100201').id,
        method: 'TRANSFER',
        exchangeRate: null,
      }
      // The sign is turned because the bill of a return is negative: one of -200 is refunded with
      // 200.
      const terms = { ...money, billId: bill!.id, amount: -bill!.amountFc, remark: '', requestKey: 'r1' }
      const id = await step('POST /fin/settlement/receipt/refund', terms)
      yield 1
      await step(`POST /fin/settlement/receipt/refund/voucher/${id}`)
      yield 0
    },
  ],
]

it.each(CASES)('%s: %s and %s can end it', async (title, person, others, steps) => {
  const work = await startWork()
  const { db, count, signIn } = work
  await signIn(person)
  // The seeds may have left some work of this kind, so only differences from this count are
  // checked.
  const before = await count(title)
  const asked = new Set<string>()
  // The generator goes on only when the loop asks for more, so each count is taken exactly between
  // two steps.
  for await (const more of steps(work)) {
    expect(await count(title)).toBe(before + more)
    // The other users are asked just once, at the first step that leaves something to do; at a
    // count of zero nobody would see it. A case must therefore reach a count above zero at least
    // once, or `asked` stays empty and the last check fails.
    if (asked.size || !(before + more)) continue
    for (const { username } of db(users).rows) {
      await signIn(username)
      if (await count(title)) asked.add(username)
    }
    // The next step is sent with the token of whoever signed in last, so the person has to come
    // back first.
    await signIn(person)
  }
  // Both sides are sorted, since users are asked in the order of their table. Somebody who sees
  // the to-do without being named fails the test just as somebody missing does.
  expect([...asked].toSorted()).toEqual(['admin', person, ...others.split(' ')].toSorted())
})

it.each([
  ['on hold', 'MOT-002'],
  ['never held', 'BRK-001'],
])(
  'who is asked to return failed goods, %s, stands before their receipt until they are gone',
  async (_, code) => {
    const { db, by, step, signIn, order } = await startWork()
    const receipt = carryOut(by, 'purchase', order('purchase', code, 5))
    const { materialId, batchNo } = receipt.items[0]!
    await signIn('tangli')
    // The whole receipt of 5 is inspected and found defective, so all of it has to go back.
    const lot = {
      type: 'IQC',
      sourceNo: receipt.docNo,
      materialId,
      batchNo,
      inspectQty: 5,
      inspectDate: day(),
    }
    const id = await step('POST /mes/inspection', { ...lot, sampleQty: 5, defectQty: 5, result: 'FAIL' })
    await step(`POST /mes/inspection/${id}/confirm`)
    // Confirming the failed inspection has added this record as the last of its table.
    const ncr = db(ncrs).rows.at(-1)!
    await step(`POST /qms/ncr/${ncr.id}/review`, { disposition: 'RETURN', responsibility: 'SUPPLIER' })
    approveFully(db, ncr)

    // Looks the messages up afresh at each call. They are told apart by the receipt's number in
    // their title, and one that has been read no longer counts.
    const asked = () =>
      db(messages).rows.filter(({ title, readFlag }) => title.includes(receipt.docNo) && !readFlag)
    expect(asked().map(({ userId }) => db(users).get(userId).username)).toEqual(['xuwei', 'buyer'])
    // The link is only a path, which `URL` can't parse without a base; the host given here plays
    // no part in the checks.
    const { pathname, searchParams } = new URL(asked()[0]!.link!, 'http://localhost')
    expect(pathname).toBe('/scm/purchase-return')
    await signIn('buyer')
    // Follows the link as its page would: the receipt it names supplies the order, the warehouse
    // and the lines to return.
    const { orderId, warehouseId, items } = await step<TradeDoc>(
      `GET /scm/purchaseIn/${searchParams.get('sourceDocId')}`,
    )
    // The second number counts messages, not pieces: with 2 of 5 returned both people are still
    // asked, and the other 3 settle it for both.
    for (const [qty, left] of [
      [2, 2],
      [3, 0],
    ]) {
      const lines = [{ ...items[0], qty }]
      await step('POST /scm/purchaseReturn', {
        orderId,
        warehouseId,
        bizDate: day(),
        replenish: 0,
        items: lines,
      })
      expect(asked()).toHaveLength(left!)
    }
  },
)
