/*
 * Tests the parts sent to a subcontractor for a purchase order of assembled boards. A helper
 * places and approves the order and issues controllers to it; the tests then receive boards, send
 * parts back or change the order, and compare how many controllers are still out. Two of them
 * finish with an audit of the books that must find nothing.
 */
import { expect, it } from 'vitest'
import type { OutsourceMaterial } from '../../../src/api/scm/outsource.ts'
import { actor } from '../../access.ts'
import { auditBooks } from '../../books/audit.ts'
import { outgoing } from '../../books/opening.ts'
import { day } from '../../clock.ts'
import { startServer } from '../../testing.ts'
import { boms, defaultBomOf, makeDefault } from '../mes/bomBook.ts'
import { warehouseIds } from '../wms/places.ts'
import { approveOrder, placeOrder } from './orderBook.ts'
import { materialByCode } from './pricing.ts'
import { carryOut } from './tradeSeeds.ts'

/** An order for two lots of boards of which each takes one controller, with so many controllers sent. */
async function ordered(sent: number) {
  // The requests run as admin, while the order and its receipts are booked in the name of the
  // warehouse user.
  const { server, call, signIn } = await startServer()
  const { db } = server
  await signIn('admin')
  const by = actor(db, 'warehouse')
  // The same board is ordered on two lines, so the issued controllers have to be divided between
  // equal claims. The resistors are on the order as a line that takes no controllers.
  const board = { materialId: materialByCode(db, 'PCBA-THA-110').id, qty: 50, price: 6.5 }
  const order = placeOrder(by, 'purchase', {
    partnerId: 3,
    warehouseId: warehouseIds.workshop,
    items: [board, board, { materialId: materialByCode(db, 'RES-001').id, qty: 1000, price: 0.01 }],
  })
  approveOrder(by, 'purchase', order)
  const { id: materialId } = materialByCode(db, 'MCU-001')
  // Picks the stock to send from the raw material warehouse; the same rows later serve as the
  // template for returns.
  const picks = outgoing(by, materialId, sent, warehouseIds.raw)
  const move = (kind: 'issue' | 'return', items: object[]) =>
    call(`POST /mes/outsource/${order.id}/${kind}`, {
      warehouseId: warehouseIds.raw,
      bizDate: day(),
      items,
    })
  await move('issue', picks)
  return {
    db,
    call,
    by,
    order,
    // Returns from the first pick alone, with its quantity replaced.
    takeBack: (qty: number) => move('return', [{ ...picks[0], qty }]),
    // Gives one figure for each row of controllers: issued, less returned, less used up. The
    // length of the list therefore matters as well as the numbers.
    async controllers() {
      const { data } = await call<OutsourceMaterial[]>(`GET /mes/outsource/${order.id}/materials`)
      const own = data.filter((row) => row.materialId === materialId)
      return own.map(({ issuedQty, returnedQty, consumedQty }) => issuedQty - returnedQty - consumedQty)
    },
  }
}

it('gives back only what is there once one of two lots has been received', async () => {
  const { db, by, order, takeBack, controllers } = await ordered(60)
  expect(await controllers()).toEqual([30, 30])
  carryOut(by, 'purchase', { ...order, items: [order.items[0]!] }, 1)
  // The received lot of 50 boards used 50 controllers: the 30 of its own line and 20 of the
  // other's. That leaves 10 to give back, not 30.
  expect(await controllers()).toEqual([0, 10])
  expect((await takeBack(11)).msg).toContain('只结存 10')
  expect(await takeBack(4)).toMatchObject({ code: 200 })
  expect(await controllers()).toEqual([0, 6])
  expect(auditBooks(db)).toEqual([])
})

it('takes nothing back that was used up, though the articles are made of other parts by now', async () => {
  const { db, by, order, takeBack, controllers } = await ordered(100)
  carryOut(by, 'purchase', { ...order, items: [order.items[0]!] }, 1)
  // The id is taken off so that the copy goes in as a new parts list, not as the old one.
  const { id: _, ...bom } = defaultBomOf(db, order.items[0]!.materialId)!
  const other = materialByCode(db, 'MCU-002').id
  const items = bom.items.map((item, at) => (at ? item : { ...item, materialId: other }))
  // Guards the setup: if the first part were not the controller, swapping it would prove nothing.
  expect(bom.items[0]!.materialId).toBe(materialByCode(db, 'MCU-001').id)
  makeDefault(db, db(boms).insert({ ...bom, version: 'V9', items }))
  // The new parts list names another controller, yet the 50 used for the first lot still count as
  // used. Reckoned by the new list, they would seem to be available again.
  expect(await controllers()).toEqual([0, 50])
  expect((await takeBack(51)).msg).toContain('只结存 50')
  carryOut(by, 'purchase', order, 1)
  // The second lot uses up the controllers that were sent, although the default list no longer
  // contains them.
  expect(await controllers()).toEqual([0, 0])
  expect(auditBooks(db)).toEqual([])
})

it('keeps track of parts whose lines were deleted, and leaves no draft with parts out', async () => {
  const { call, order, takeBack, controllers } = await ordered(50)
  const path = `/scm/purchase/order/${order.id}`
  // Removes both board lines and leaves the resistors, so the order goes on without a line that
  // needs controllers.
  const lines = order.items.slice(0, 2).map(({ id }) => ({ action: 'REMOVE', orderItemId: id }))
  expect(await call(`POST ${path}/change`, { reason: '取消', lines })).toMatchObject({ code: 200 })
  // The 50 now appear as a single row, no longer divided between two lines.
  expect(await controllers()).toEqual([50])
  // Going back to draft is refused while parts are out, and allowed once the 50 have been
  // returned.
  expect((await call(`POST ${path}/unapprove`)).msg).toContain('请先委外退料')
  await takeBack(50)
  expect(await controllers()).toEqual([0])
  expect(await call(`POST ${path}/unapprove`)).toMatchObject({ code: 200 })
})
