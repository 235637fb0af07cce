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
