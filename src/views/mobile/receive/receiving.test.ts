import { expect, test } from 'vitest'
import type { Order } from '@/api/scm/order'
import type { ScanResult } from '@/composables/wms/scan'
import { applyScan, changeWarehouse, toReceivingLines, type Receiving } from './receiving'

const item = (ratio = 1) => ({ type: 'material', material: { id: 1 }, ratio }) as ScanResult
const twoLines = (serialEnabled: number): Receiving => ({
  warehouseId: 1,
  location: { id: 7, code: 'A-01', name: '' },
  lines: toReceivingLines({
    items: [1, 20].map((qty, id) => ({ id, materialId: 1, qty, serialEnabled })),
  } as Order),
})

test('a box fills order lines one after the other, and another warehouse takes their locations away', () => {
  const receiving = twoLines(0)
  expect([item(12), item(), item(12)].map((scan) => applyScan(receiving, scan).ok)).toEqual([
    true,
    true,
    false,
  ])
  expect(receiving.lines).toMatchObject([
    { qty: 1, locationId: 7 },
    { qty: 12, locationId: 7 },
  ])
  changeWarehouse(receiving, 2)
  expect(receiving.lines).toMatchObject([
    { qty: 1, locationId: null },
    { qty: 12, locationId: null },
  ])
})

const shelf = (id: number) => ({ type: 'location', location: { id, code: `A-0${id}` } }) as ScanResult
const scanned = (limits: number[], ...scans: ScanResult[]) => {
  const items = limits.map((qty, id) => ({ id, materialId: 1, qty, serialEnabled: 0 }))
  const receiving: Receiving = { warehouseId: 1, lines: toReceivingLines({ items } as Order) }
  const answers = scans.map((scan) => applyScan(receiving, scan).ok)
  return [answers.at(-1), ...receiving.lines.map(({ qty, locationId }) => [qty, locationId])]
}

test.each([
  ['scanned after it', [30, 70], [item(50), shelf(7)], [true, [30, 7], [20, 7]]],
  ['scanned after single ones', [1, 70], [item(), item(), shelf(7)], [true, [1, 7], [1, 7]]],
  [
    'other than that of the first line',
    [30, 70],
    [shelf(7), item(20), shelf(8), item(50)],
    [true, [20, 7], [50, 8]],
  ],
  ['that has no line left', [30, 40], [shelf(7), item(20), shelf(8), item(50)], [false, [20, 7], [0, 8]]],
  ['changed before anything was put there', [5], [shelf(7), item(6), shelf(8), item(5)], [true, [5, 8]]],
])('a pack lies as a whole on a shelf %s', (_, limits, scans, expected) => {
  expect(scanned(limits, ...scans)).toEqual(expected)
})

test('a serial of the first line is refused on the second', () => {
  const receiving = twoLines(1)
  const serial: ScanResult = { type: 'unknown', code: 'S1' }
  expect([item(), serial, item(), serial].map((scan) => applyScan(receiving, scan).ok)).toEqual([
    true,
    true,
    true,
    false,
  ])
})
