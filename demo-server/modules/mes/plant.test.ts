/*
 * Checks how repairs and tool use carry over into machine status, stop records, OEE figures and
 * tool wear. The first test moves the clock across midnight between two calls, so its steps depend
 * on their order. The second mixes HTTP calls with direct calls to the work order book on the same
 * rows.
 */
import { expect, test } from 'vitest'
import type { OeeDetail } from '../../../src/api/mes/oee.ts'
import { actor } from '../../access.ts'
import { day, setClock } from '../../clock.ts'
import { startServer } from '../../testing.ts'
import { equipment, molds, stops } from './plant.ts'
import { closeWorkOrder, reportWork, workOrders } from './workOrderBook.ts'

test('a repair over midnight is a stop on both days, which nobody can change', async () => {
  const { server, call, signIn } = await startServer({ now: '2026-03-04 23:00:00' })
  await signIn('dengjun')
  const order = { equipmentId: 7, type: 'REPAIR', content: '不起振', planDate: '2026-03-04' }
  const { data: id } = await call('POST /mes/maintenance', order)
  // A repair that hasn't been started can't be finished.
  expect((await call(`POST /mes/maintenance/${id}/finish`, { result: '好了' })).code).toBe(400)
  await call(`POST /mes/maintenance/${id}/start`, {})
  expect(server.db(equipment).get(7).status).toBe('REPAIR')

  setClock('2026-03-05 02:00:00')
  await call(`POST /mes/maintenance/${id}/finish`, { result: '更换换能器' })
  // Machine 7 is seeded as IDLE, but the end of a repair leaves it RUNNING.
  expect(server.db(equipment).get(7).status).toBe('RUNNING')
  // The stop runs from 23:00 to 02:00. The second day gets only the 2 hours after midnight, which
  // are all its planned hours so far, hence availability 0.
  const { data } = await call<OeeDetail>('GET /mes/oee/7?beginDate=2026-03-05&endDate=2026-03-05')
  expect(data).toMatchObject({
    downtime: { BREAKDOWN: 2 },
    total: { plannedHours: 2, availability: 0, oee: null },
  })

  expect((await call(`DELETE /mes/equipment-stop/${server.db(stops).rows.at(-1)!.id}`)).code).toBe(400)
  // Overlaps the repair between 01:00 and 02:00.
  const stop = {
    equipmentId: 7,
    reason: 'OTHER',
    startTime: '2026-03-05T01:00:00',
    endTime: '2026-03-05T03:00:00',
  }
  expect((await call('POST /mes/equipment-stop', stop)).msg).toBe('该设备在这段时间已有停机记录')
})

test('reports wear a tool, a stale form takes no shots back, and the end of the order returns it', async () => {
  const { server, call, signIn } = await startServer()
  const { db } = server
  await signIn('admin')
  const order = db(workOrders).rows.find(({ status }) => status === 'STARTED')!
  const form = {
    code: 'T1',
    name: '载具',
    moldType: 'FIXTURE',
    cavities: 4,
    designLife: null,
    warnRatio: 90,
    usedCount: 10,
    productIds: [],
  }
  const { data: id } = await call<number>('POST /mes/mold', form)
  const op = order.ops.find(({ goodQty }) => goodQty)!
  const report = {
    opId: op.id,
    reportDate: day(),
    goodQty: 0,
    scrapQty: 9,
    hours: 1,
    remark: '',
    operatorId: null,
    equipmentId: null,
    moldId: id,
  }
  // A direct call throws its refusal instead of answering code 400, so it is wrapped in a function
  // for expect.
  expect(() => reportWork(actor(db, 'admin'), order, report)).toThrow('没有领用到该工单')

  await call(`POST /mes/mold/${id}/issue`, { woId: order.id })
  // Scrap wears the tool as well: 9 pieces at 4 cavities are 2.25 shots, rounded up to 3.
  expect(reportWork(actor(db, 'admin'), order, report)).toMatchObject({ moldCode: 'T1', shots: 3 })
  // The form still says usedCount 10, from before the report. The stored 10 + 3 = 13 has to
  // survive it, and so does the issue to the order.
  await call(`PUT /mes/mold/${id}`, form)
  expect(db(molds).get(id)).toMatchObject({ usedCount: 13, status: 'IN_USE' })

  closeWorkOrder(actor(db, 'admin'), order)
  expect(db(molds).get(id)).toMatchObject({ status: 'AVAILABLE', woNo: null })
})
