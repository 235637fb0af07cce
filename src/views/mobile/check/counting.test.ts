import { expect, test } from 'vitest'
import type { StockCheck, StockCheckLine } from '@/api/wms/check'
import { tapLine, type ScanResult } from '@/composables/wms/scan'
import {
  applyScan,
  countVersions,
  followOthers,
  mergeCounts,
  toCountLine,
  type Counting,
  type CountLine,
} from './counting'

const line = (materialId: number, more: Partial<StockCheckLine> = {}) =>
  ({ id: materialId, materialId, locationId: 1, bookQty: 5, actualQty: null, ...more }) as StockCheckLine
const item = (id: number, ratio = 1) => ({ type: 'material', material: { id }, ratio }) as ScanResult
const start = (...lines: StockCheckLine[]): Counting => ({
  lines: lines.map(toCountLine),
  onlyHere: true,
  location: { id: 1, code: 'A-01' },
})

test("a save changes only the touched lines of another counter's latest count", () => {
  const counting = start(line(1, { actualQty: 0.1 }), line(2), line(3), line(4))
  for (const scan of [item(1, 12), item(1), item(9, 6)]) applyScan(counting, scan)
  counting.lines[2]!.actualQty = 0
  const items = [line(1), line(2, { actualQty: 7 }), line(3), line(4), line(8, { actualQty: 1 })]

  const saved = mergeCounts({ items } as StockCheck, counting.lines).items
  expect(Object.fromEntries(saved.map((each) => [each.materialId, each.actualQty]))).toEqual({
    1: 13.1,
    2: 7,
    3: 0,
    4: null,
    8: 1,
    9: 6,
  })
})

test('a tapped card counts, and what is scanned after it lies at its place', () => {
  const counts = [true, false].map((isScanned) => {
    const counting = start(line(1), line(2, { locationId: null }), line(3, { locationId: null }))
    if (!isScanned) counting.location = undefined
    counting.onlyHere = false
    const [shelf, loose] = counting.lines as [CountLine, CountLine]
    tapLine(counting, loose)
    for (const scan of [item(2), item(3)]) applyScan(counting, scan)
    tapLine(counting, shelf)
    for (const scan of [item(1), item(9)]) applyScan(counting, scan)
    return counting.lines.map(({ materialId, locationId, actualQty }) => [materialId, locationId, actualQty])
  })
  const expected = [
    [1, 1, 1],
    [2, null, 1],
    [3, null, 1],
    [9, 1, 1],
  ]
  expect(counts).toEqual([expected, expected])
})

test('a count that another counter has saved since stands against this one, until one of them is chosen', () => {
  const counting = start(line(1), line(2), line(3))
  for (const scan of [item(1), item(2), item(9)]) applyScan(counting, scan)
  const latest = { items: [line(1, { actualQty: 10 }), line(2), line(3, { actualQty: 7 })] } as StockCheck

  const [first, second, gain] = ['1|1|', '1|2|', '1|9|'] as const
  expect(countVersions(latest, counting.lines)).toEqual({
    before: { [first]: 'null ', [second]: 'null ', [gain]: 'null ' },
    own: { [first]: '1 ', [second]: '1 ', [gain]: '1 ' },
    now: { [first]: '10 ', [second]: 'null ', [gain]: 'null ' },
  })
  followOthers(latest, counting, { ...countVersions(latest, counting.lines).own, [first]: '10 ' })
  expect(counting.lines.map(({ actualQty }) => actualQty)).toEqual([10, 1, null, 1])
  const { before, now } = countVersions(latest, counting.lines)
  expect(before).toEqual(now)
})

test('a counted line that the office has taken out is asked about, and goes or comes back as chosen', () => {
  const latest = { items: [line(1)] } as StockCheck
  const choices = ['', '3 '].map((choice) => {
    const counting = start(line(1), line(2))
    counting.current = counting.lines[1]!
    counting.current.actualQty = 3
    expect(countVersions(latest, counting.lines).now).toEqual({ '1|2|': '' })
    followOthers(latest, counting, { '1|2|': choice })
    expect(counting.current).toBe(counting.lines[1])
    return mergeCounts(latest, counting.lines).items.map(({ materialId }) => materialId)
  })
  expect(choices).toEqual([[1], [1, 2]])
})

test('a serial counts on one line only, and a line whose serials are removed is counted 0', () => {
  const items = [line(1, { serialEnabled: 1, actualQty: 1, serialNos: 'S1' }), line(2, { serialEnabled: 1 })]
  const counting = start(...items)
  applyScan(counting, item(2))
  expect(['S1', 'S2', 'S2'].map((code) => applyScan(counting, { type: 'unknown', code }).ok)).toEqual([
    false,
    true,
    false,
  ])
  counting.lines[0]!.serials = []
  expect(mergeCounts({ items } as StockCheck, counting.lines).items).toMatchObject([
    { actualQty: 0, serialNos: null },
    { actualQty: 1, serialNos: 'S2' },
  ])
})
