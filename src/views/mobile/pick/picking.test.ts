import { expect, test } from 'vitest'
import type { DeliveryNotice } from '@/api/scm/delivery'
import type { ScanResult, ScanTip } from '@/composables/wms/scan'
import { applyScan, followPicks, toPickLines, type Picking } from './picking'

const item = (ratio = 1) => ({ type: 'material', material: { id: 1 }, ratio }) as ScanResult
const place = (id: number) => ({ type: 'location', location: { id } }) as ScanResult

test('a box counts as its pieces, and is refused where the location gives fewer', async () => {
  const notice = {
    items: [{ id: 5, materialId: 1 }],
    picks: [20, 12].map((qty, id) => ({
      id,
      deliveryItemId: 5,
      locationId: 7 + id,
      locationCode: `A${id}`,
      qty,
    })),
  } as DeliveryNotice
  const picking: Picking = { warehouseId: 1, lines: toPickLines(notice) }
  const scans = [item(12), place(7), item(12), item(12), item(), place(8), item(12), item()]
  const tips = await Promise.all(scans.map((scan) => applyScan(picking, scan)))
  expect(tips.map(({ ok }) => ok)).toEqual([false, true, true, false, true, true, true, false])
  expect(picking.lines.map(({ picked }) => picked)).toEqual([13, 12])
})

test('a carton fills several lines of its location, but only those of one batch', () => {
  const slots = [30, 'A', 40, 'B', 70, 'A'] as const
  const notice = {
    items: [{ id: 5, materialId: 1 }],
    picks: [0, 2, 4].map((at) => ({ id: at, deliveryItemId: 5, qty: slots[at], batchNo: slots[at + 1] })),
  } as DeliveryNotice
  const picking: Picking = { warehouseId: 1, lines: toPickLines(notice) }
  const scan = () => {
    const { ok } = applyScan(picking, item(50)) as ScanTip
    return [ok, ...picking.lines.map(({ picked }) => picked)]
  }
  expect([scan(), scan(), scan()]).toEqual([
    [true, 30, 0, 20],
    [true, 30, 0, 70],
    [false, 30, 0, 70],
  ])
})

test('picks stay when the office mends a shortage, and surplus goods are to be put back', () => {
  const notice = (...slots: [locationId: number, qty: number][]) => ({
    items: [{ id: 5, materialId: 1 }],
    picks: slots.map(([locationId, qty]) => ({
      id: locationId,
      deliveryItemId: 5,
      locationId,
      locationCode: `A${locationId}`,
      qty,
    })),
  })
  const before = notice([1, 4], [2, 3]) as DeliveryNotice
  const picking: Picking = { warehouseId: 1, lines: toPickLines(before) }
  for (const line of picking.lines) line.picked = 2
  expect(followPicks(picking, before)).toBe(false)
  expect(followPicks(picking, notice([1, 4], [3, 6]) as DeliveryNotice)).toBe(true)
  expect(picking.lines.map(({ locationId, qty, picked }) => [locationId, qty, picked])).toEqual([
    [1, 4, 2],
    [3, 6, 0],
    [2, 0, 2],
  ])
  expect(followPicks(picking, notice([1, 4], [3, 6]) as DeliveryNotice)).toBe(false)
})
