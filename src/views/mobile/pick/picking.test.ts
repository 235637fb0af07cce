import { expect, test } from 'vitest'
import type { DeliveryNotice } from '@/api/scm/delivery'
import { goods, sheetOf, shelf } from '../testing'
import * as picking from './picking'

interface Slot {
  at: number
  qty: number
  batchNo?: string
}

const startWith = (...slots: Slot[]) =>
  picking.startPicking({
    warehouseId: 1,
    items: [{ id: 5, materialId: 1, materialCode: 'M1' }],
    picks: slots.map(({ at, ...slot }, id) => {
      return { id, deliveryItemId: 5, locationId: at, locationCode: `A${at}`, ...slot }
    }),
  } as unknown as DeliveryNotice)

function open(...slots: Slot[]) {
  const sheet = sheetOf(startWith(...slots), { ...picking, apply: picking.applyScan })
  return { ...sheet, picked: () => sheet.lines().map((line) => line.picked) }
}

test('a box counts as its pieces, and is refused where the location gives fewer', async () => {
  const { scan, picked } = open({ at: 7, qty: 20 }, { at: 8, qty: 12 })
  const box = goods(1, 12)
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
  for (let carton = 0; carton < 3; carton++) counts.push([...(await scan(goods(1, 50))), ...picked()])
  expect(counts).toEqual([
    [true, 30, 0, 20],
    [true, 30, 0, 70],
    [false, 30, 0, 70],
  ])
})

test('picks stay when the office mends a shortage, and what is no longer wanted is told', async () => {
  const { scan, lines, picked, startFrom, tips } = open(
    { at: 1, qty: 4 },
    { at: 2, qty: 3 },
    { at: 4, qty: 1 },
  )
  await scan(shelf(1), goods(1), shelf(2), goods(1), goods(1))
  lines()[0]!.picked = 2
  lines()[2]!.picked = 1
  const told = tips.length
  startFrom(startWith({ at: 1, qty: 4 }, { at: 3, qty: 6 }))
  expect(picked()).toEqual([2, 0])
  expect(tips.slice(told).map(({ text }) => text)).toEqual([
    '先前扫描的 code 不再计入：A2 没有待拣的物料',
    '先前扫描的 code 不再计入：M1：请到库位 A1、A3 拣货',
    '先前扫描的 code 不再计入：M1：请到库位 A1、A3 拣货',
    'M1 已不在单据中，先前填写的内容不再计入',
  ])
})
