/*
 * Feeds codes to the picking rules through a sheet from the testing helpers and compares two
 * things: whether each scan counted, and what the lines then hold as picked. A short list of slots
 * stands for a whole delivery notice with a single item, so the cases differ in location, quantity
 * and batch alone.
 */
import { expect, test } from 'vitest'
import type { DeliveryNotice } from '@/api/scm/delivery'
import { failing, goods, serial, sheetOf, shelf } from '../testing'
import * as picking from './picking'

interface Slot {
  at: number
  qty: number
  batchNo?: string
}

/**
 * A slot at 0 has no location, because the rules treat 0 like a missing id.
 */
const notice = (...slots: Slot[]) =>
  ({
    warehouseId: 1,
    items: [{ id: 5, materialId: 1, materialCode: 'M1' }],
    picks: slots.map(({ at, ...slot }, id) => {
      return { id, deliveryItemId: 5, locationId: at, locationCode: `A${at}`, ...slot }
    }),
  }) as unknown as DeliveryNotice

function open(...slots: Slot[]) {
  const sheet = sheetOf(picking.startPicking(notice(...slots)), picking.pickingRules)
  // The lines are read anew on each call, since followPicks replaces the array.
  return { ...sheet, picked: () => sheet.lines().map((line) => line.picked) }
}

test('a box counts as its pieces, and is refused where the location gives fewer', async () => {
  const { scan, picked } = open({ at: 7, qty: 20 }, { at: 8, qty: 12 })
  const box = goods(1, 12)
  // The first box is refused because no shelf was scanned yet. At 7 one box leaves room for 8, so
  // the second is refused whole and a single piece makes 13.
  const scans = [box, shelf(7), box, box, goods(1), shelf(8), box, goods(1)]
  expect(await scan(...scans)).toEqual([false, true, true, false, true, true, true, false])
  expect(picked()).toEqual([13, 12])
})

test('a carton fills several lines of its location, but only those of one batch', async () => {
  const [one, other] = ['A', 'B']
  const { scan, picked } = open(
    { at: 0, qty: 30, batchNo: one },
    { at: 0, qty: 40, batchNo: other },
    { at: 0, qty: 70, batchNo: one },
  )
  const counts = []
  // The first carton of 50 goes as 30 and 20 to batch A. The second fills the 50 left there, and
  // the third finds just 40 of batch B.
  for (let carton = 0; carton < 3; carton++) counts.push([...(await scan(goods(1, 50))), ...picked()])
  expect(counts).toEqual([
    [true, 30, 0, 20],
    [true, 30, 0, 70],
    [false, 30, 0, 70],
  ])
})

test('picks stay when the office mends a shortage, and what is no longer wanted is to be put back', async () => {
  const { scan, lines, change } = open({ at: 1, qty: 4 }, { at: 2, qty: 3 }, { at: 4, qty: 1 })
  await scan(shelf(1), goods(1), shelf(2), goods(1), goods(1))
  lines()[0]!.picked = 2
  change((next) => picking.followPicks(next, notice({ at: 1, qty: 4 }, { at: 3, qty: 6 })))
  expect(lines().map(({ qty, picked }) => [qty, picked])).toEqual([
    [4, 2],
    [6, 0],
    [0, 2],
  ])
})

test('after a code that may have been another shelf, nothing is picked until somebody is somewhere', async () => {
  const { scan, tap, lines, picked } = open({ at: 7, qty: 9 }, { at: 8, qty: 9 })
  const scans = [shelf(7), goods(1), serial('X'), goods(1), shelf(8), goods(1), failing, goods(1)]
  expect(await scan(...scans)).toEqual([true, true, false, false, true, true, false, false])
  tap(lines()[0]!)
  expect(await scan(goods(1))).toEqual([true])
  expect(picked()).toEqual([2, 1])
})
