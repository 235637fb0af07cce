import { expect, it } from 'vitest'
import type { PageResult } from '../../../src/api/client.ts'
import type { MrpResult, ProductionPlan } from '../../../src/api/mes/plan.ts'
import { day } from '../../clock.ts'
import { startServer } from '../../testing.ts'
import { blankMaterial, materials } from '../wms/catalogue.ts'

it('nets a part that two levels need once, suggests nothing twice, and refuses a bill that holds itself', async () => {
  const { server, call, signIn } = await startServer()
  await signIn('planner')
  const [top, inner, part] = ['TOP', 'INNER', 'PART'].map(
    (code) =>
      server.db(materials).insert({ ...blankMaterial(), code, name: code, refCost: 1, supplierId: 1 }).id,
  )
  const addBom = (materialId: unknown, items: object[]) =>
    call('POST /mes/bom', { materialId, version: 'V1', leadDays: 2, isDefault: 1, items, ops: [] })
  await addBom(inner, [{ materialId: part, qty: 3, lossRate: 5 }])
  await addBom(top, [
    { materialId: part, qty: 1, lossRate: 0 },
    { materialId: inner, qty: 2, lossRate: 0 },
  ])
  expect((await addBom(part, [{ materialId: top, qty: 1, lossRate: 0 }])).msg).toContain('包含该产品')

  const plan = await call<number>('POST /mes/plan', { materialId: top, qty: 10, dueDate: day(20) })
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

  const [expired, lines] = [await run(), await run()]
  expect(lines.map((line) => [line.levelNo, line.materialCode, line.netQty, line.requiredDate])).toEqual([
    [0, 'TOP', 10, day(20)],
    [1, 'INNER', 20, day(18)],
    [2, 'PART', 73, day(16)],
  ])
  expect((await release(expired)).msg).toContain('已失效')
  expect((await release(lines)).data).toHaveLength(3)
  expect(await run()).toMatchObject([{ scheduledQty: 10, status: 'NONE' }])
})

it('releases a product for two plans as a work order for each', async () => {
  const { server, call, signIn } = await startServer()
  await signIn('planner')
  const { id: materialId } = server.db(materials).rows.find(({ code }) => code === 'SEN-C02')!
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
  const line = lines.find(({ materialCode }) => materialCode === 'SEN-C02')!
  expect((await call<string[]>('POST /mes/mrp/release', { resultIds: [line.id] })).data).toHaveLength(2)
  const { records } = (await call<PageResult<ProductionPlan>>(`GET /mes/plan?current=1&size=100`)).data
  expect(planIds.map((id) => records.find((plan) => plan.id === id)!.woQty)).toEqual([
    line.suggestQty - 9010,
    9010,
  ])
})
