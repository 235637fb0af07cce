/*
 * Drives production planning, material requirements runs and sales order changes through a running
 * demo server. Planner steps go through HTTP calls, while sales steps call the order book directly
 * and rows are read from the same database. Each test starts its own server and signs in before
 * its first call. Expected dates are offsets from the server's clock, and expected quantities can
 * be worked out from the inputs.
 */
import { expect, it } from 'vitest'
import type { PageResult } from '../../../src/api/client.ts'
import type { MrpResult, ProductionPlan } from '../../../src/api/mes/plan.ts'
import { actor } from '../../access.ts'
import { day } from '../../clock.ts'
import { messages } from '../../messages.ts'
import { startServer } from '../../testing.ts'
import { approveOrder, closeOrder, placeOrder, reviseOrder } from '../scm/orderBook.ts'
import { materialByCode } from '../scm/pricing.ts'
import { blankMaterial, materials } from '../wms/catalogue.ts'
import { productionPlans } from './productionPlans.ts'

// TOP needs 2 INNER and 1 PART, and each INNER needs 3 PART with 5 % loss. For 10 TOP that makes
// 20 INNER and 10 + 20 × 3 × 1.05 = 73 PART, in one line at the deepest level where PART occurs.
it('nets a part that two levels need once, suggests nothing twice, and refuses a bill that holds itself', async () => {
  const { server, call, signIn } = await startServer()
  await signIn('planner')
  const [top, inner, part] = ['TOP', 'INNER', 'PART'].map(
    (code) =>
      server.db(materials).insert({ ...blankMaterial(), code, name: code, refCost: 1, supplierId: 1 }).id,
  )
  // Both bills take 2 lead days, so each level is due two days before the one above it: day 20, 18
  // and 16.
  const addBom = (materialId: unknown, items: object[]) =>
    call('POST /mes/bom', { materialId, version: 'V1', leadDays: 2, isDefault: 1, items, ops: [] })
  await addBom(inner, [{ materialId: part, qty: 3, lossRate: 5 }])
  await addBom(top, [
    { materialId: part, qty: 1, lossRate: 0 },
    { materialId: inner, qty: 2, lossRate: 0 },
  ])
  // PART is already inside TOP, directly and through INNER, so a bill that puts TOP into PART
  // would close a circle.
  expect((await addBom(part, [{ materialId: top, qty: 1, lossRate: 0 }])).msg).toContain('包含该产品')

  const plan = await call<number>('POST /mes/plan', { materialId: top, qty: 10, dueDate: day(20) })
  // The plan is confirmed before any run uses it.
  await call(`POST /mes/plan/confirm/${plan.data}`)
  async function run() {
    const { data: id } = await call('POST /mes/mrp/run', {
      planIds: [plan.data],
      includeSales: false,
      forecastMonths: 0,
    })
    return (await call<MrpResult[]>(`GET /mes/mrp/${id}/results`)).data
  }
  const release = (lines: MrpResult[]) =>
    call<string[]>('POST /mes/mrp/release', { resultIds: lines.map(({ id }) => id) })

  // Awaited one after the other, so the second run is surely the newer and the lines of the first
  // are out of date.
  const [expired, lines] = [await run(), await run()]
  expect(lines.map((line) => [line.levelNo, line.materialCode, line.netQty, line.requiredDate])).toEqual([
    [0, 'TOP', 10, day(20)],
    [1, 'INNER', 20, day(18)],
    [2, 'PART', 73, day(16)],
  ])
  expect((await release(expired)).msg).toContain('已失效')
  // Releases TOP alone. The next run must then suggest 0 for it, yet still the full 20 and 73 for
  // the parts nobody has ordered.
  expect((await release(lines.slice(0, 1))).data).toHaveLength(1)
  const rest = await run()
  expect(rest.map((line) => [line.materialCode, line.suggestQty])).toEqual([
    ['TOP', 0],
    ['INNER', 20],
    ['PART', 73],
  ])
  expect((await release(rest.slice(1))).data).toHaveLength(2)
  // With all three released, a single line is left: TOP, whose 10 pieces are now scheduled.
  expect(await run()).toMatchObject([{ scheduledQty: 10, status: 'NONE' }])
})

it('releases a product for two plans as a work order for each', async () => {
  const { server, call, signIn } = await startServer()
  await signIn('planner')
  const { id: materialId } = server.db(materials).rows.find(({ code }) => code === 'SEN-C02')!
  // The results keep the order of the input, so planIds[0] is the plan for 9020 due in 20 days and
  // planIds[1] the one for 9010 due in 10 days.
  const planIds = await Promise.all(
    [20, 10].map(async (days) => {
      const { data } = await call<number>('POST /mes/plan', {
        materialId,
        qty: 9000 + days,
        dueDate: day(days),
      })
      await call(`POST /mes/plan/confirm/${data}`)
      return data
    }),
  )
  const { data: run } = await call('POST /mes/mrp/run', { planIds, includeSales: false, forecastMonths: 0 })
  const { data: lines } = await call<MrpResult[]>(`GET /mes/mrp/${run}/results`)
  // The run also explodes the bill, so the line of the product itself is picked out. It covers
  // both plans together.
  const line = lines.find(({ materialCode }) => materialCode === 'SEN-C02')!
  expect((await call<string[]>('POST /mes/mrp/release', { resultIds: [line.id] })).data).toHaveLength(2)
  const { records } = (await call<PageResult<ProductionPlan>>(`GET /mes/plan?current=1&size=100`)).data
  // The plan due first gets its whole 9010, and the later one takes what remains of the suggested
  // quantity.
  expect(planIds.map((id) => records.find((plan) => plan.id === id)!.woQty)).toEqual([
    line.suggestQty - 9010,
    9010,
  ])
})

it('makes no more for a sales order than is still ordered, and tells whoever planned it', async () => {
  const { server, call, signIn } = await startServer()
  const { db } = server
  const by = actor(db, 'sales')
  const { id: materialId } = materialByCode(db, 'GTW-300')
  const items = [{ materialId, qty: 9020, price: 100 }]
  const sale = placeOrder(by, 'sales', { partnerId: 2, items, promotions: 'none' })
  approveOrder(by, 'sales', sale)
  await signIn('planner')
  await call(`POST /mes/plan/from-sales/${sale.id}`)
  // New rows go to the end, so the last one is the plan just made. It is the live row, and later
  // changes to the order show in it.
  const plan = db(productionPlans).rows.at(-1)!
  // Copied as a number, because plan.qty itself goes down below.
  const planned = plan.qty
  await call(`POST /mes/plan/confirm/${plan.id}`)
  // Leaves 8 pieces without a work order, which keeps the plan in the toWo list until the sales
  // order shrinks by as much.
  await call(`POST /mes/plan/${plan.id}/to-wo`, { qty: planned - 8, warehouseId: null })
  const toWorkOrder = async () =>
    (await call<PageResult<ProductionPlan>>('GET /mes/plan?toWo=true&size=100')).data.records.some(
      ({ id }) => id === plan.id,
    )
  const change = (qty: number) => {
    const [line] = sale.items
    const changed = { action: 'MODIFY', orderItemId: line!.id, materialId, qty, price: 100 } as const
    reviseOrder(by, 'sales', sale, { lines: [changed] } as never)
  }
  const notices = () => db(messages).rows.filter(({ title }) => title.includes(plan.planNo))

  // Saving the order with an unchanged quantity must neither touch the plan nor send a message.
  change(9020)
  expect([plan.qty, await toWorkOrder(), notices()]).toEqual([planned, true, []])
  // Down by 8 to 9012, exactly what the work order covers, so nothing is left to order and the
  // message needn't mention work orders.
  change(9012)
  expect([plan.qty, await toWorkOrder()]).toEqual([planned - 8, false])
  expect(notices()).toMatchObject([{ userId: plan.createBy, content: expect.not.stringContaining('工单') }])
  // Now the work order has 12 more than the plan's 9000. One message is expected for the plan,
  // with the warning in it.
  change(9000)
  expect(notices()).toMatchObject([{ content: expect.stringContaining(`工单已安排 ${planned - 8}`) }])
  closeOrder(by, 'sales', sale)
  expect(plan.status).toBe('CLOSED')
})

it('takes a cut of the order from its newest plan alone, as far as that goes', async () => {
  const { server, call, signIn } = await startServer()
  const { db } = server
  const by = actor(db, 'sales')
  const { id: materialId } = materialByCode(db, 'GTW-300')
  const items = [{ materialId, qty: 9000, price: 100 }]
  const sale = placeOrder(by, 'sales', { partnerId: 2, items, promotions: 'none' })
  approveOrder(by, 'sales', sale)
  await signIn('planner')
  await call(`POST /mes/plan/from-sales/${sale.id}`)
  const first = db(productionPlans).rows.at(-1)!
  // Entering 8600 for the first plan records that 400 of the 9000 come from elsewhere, and those
  // 400 become the second plan.
  await call(`PUT /mes/plan/${first.id}`, { ...first, qty: first.qty - 400 })
  await call(`POST /mes/plan/from-sales/${sale.id}`)
  const second = db(productionPlans).rows.at(-1)!
  const [kept, split] = [first.qty, second.qty]
  expect(split).toBe(400)
  const [line] = sale.items
  // The order loses 200. The second plan falls from 400 to 200 and the first keeps its 8600,
  // together the 8800 still ordered.
  const changed = { action: 'MODIFY', orderItemId: line!.id, materialId, qty: 8800, price: 100 } as const
  reviseOrder(by, 'sales', sale, { lines: [changed] } as never)
  expect([first.qty, second.qty]).toEqual([kept, split - 200])
})
