import { expect, test } from 'vitest'
import type { Order } from '@/api/scm/order'
import type { ScanResult } from '@/composables/wms/scan'
import { failing, goods, serial, sheetOf, shelf } from '../testing'
import * as receiving from './receiving'

const A = shelf(7)
const B = shelf(8)

/** Each line has so much of its material open. */
function open(lines: [materialId: number, limit: number][], warehouseId: number | null = 1) {
  const items = lines.map(([materialId, qty], id) => {
    return { id, materialId, materialCode: `M${materialId}`, qty, serialEnabled: Number(materialId === 2) }
  })
  const start = receiving.startReceiving({ items } as unknown as Order, { warehouseId })
  const sheet = sheetOf(start, { ...receiving, apply: receiving.applyScan })
  const places = () => sheet.lines().map(({ qty, locationId }) => [qty, locationId])
  return { ...sheet, places }
}

test.each<[string, [number, number][], (ScanResult | null)[], boolean, [number, number | null][]]>([
  [
    'scanned after it',
    [
      [1, 30],
      [1, 70],
    ],
    [goods(1, 50), A],
    true,
    [
      [30, 7],
      [20, 7],
    ],
  ],
  [
    'scanned after single ones',
    [
      [1, 1],
      [1, 70],
    ],
    [goods(1), goods(1), A],
    true,
    [
      [1, 7],
      [1, 7],
    ],
  ],
  [
    'other than that of the first line',
    [
      [1, 30],
      [1, 70],
    ],
    [A, goods(1, 20), B, goods(1, 50)],
    true,
    [
      [20, 7],
      [50, 8],
    ],
  ],
  [
    'that has no line left',
    [
      [1, 30],
      [1, 40],
    ],
    [A, goods(1, 20), B, goods(1, 50)],
    false,
    [
      [20, 7],
      [0, null],
    ],
  ],
  ['changed before anything was put there', [[1, 5]], [A, goods(1, 6), B, goods(1, 5)], true, [[5, 8]]],
  [
    'of its own, each after its goods',
    [
      [1, 5],
      [3, 5],
    ],
    [goods(1), A, goods(3), B],
    true,
    [
      [1, 7],
      [1, 8],
    ],
  ],
  [
    'of its own, each before its goods',
    [
      [1, 5],
      [3, 5],
    ],
    [A, goods(1), B, goods(3)],
    true,
    [
      [1, 7],
      [1, 8],
    ],
  ],
  [
    'together with others',
    [
      [1, 5],
      [3, 5],
    ],
    [goods(1), goods(3), A],
    true,
    [
      [1, 7],
      [1, 7],
    ],
  ],
  ['other than the one on which the first pieces lie', [[1, 5]], [goods(1), A, goods(1), B], false, [[2, 7]]],
  [
    'that is scanned before its serial numbers',
    [[2, 5]],
    [goods(2), A, serial('S1'), serial('S2')],
    true,
    [[2, 7]],
  ],
  [
    'when others have failed, which is not theirs',
    [[1, 50]],
    [goods(1, 50), failing, A],
    false,
    [[50, null]],
  ],
  ['when others are unknown', [[1, 50]], [goods(1, 50), serial('X'), A], false, [[50, null]]],
  [
    'when others are too many',
    [
      [1, 50],
      [3, 1],
    ],
    [goods(1, 50), goods(3, 2), A],
    false,
    [
      [50, null],
      [0, null],
    ],
  ],
])('goods lie as a whole on a shelf %s', async (_, lines, scans, isOk, expected) => {
  const { scan, places } = open(lines)
  expect((await scan(...scans)).at(-1)).toBe(isOk)
  expect(places()).toEqual(expected)
})

test('goods that wait for their shelf get it once the others are scanned again, or they are tapped', async () => {
  const { scan, tap, lines, places } = open([
    [1, 9],
    [3, 9],
  ])
  expect(await scan(goods(1), failing, A, goods(3), A)).toEqual([true, false, false, true, true])
  expect(places()).toEqual([
    [1, 7],
    [1, 7],
  ])
  const other = open([
    [1, 9],
    [3, 9],
  ])
  await other.scan(goods(1), failing)
  other.tap(other.lines()[0]!)
  expect(await other.scan(A)).toEqual([true])
  // What was typed without a shelf has none, unless its card is tapped.
  lines()[0]!.qty = 5
  tap(lines()[0]!)
  expect(places()[0]).toEqual([5, 7])
})

test('serial numbers go only to what was scanned right before them', async () => {
  const { scan, lines } = open([
    [2, 9],
    [1, 9],
  ])
  const scans = [
    goods(2),
    serial('S1'),
    serial('S1'),
    serial('S2'),
    failing,
    serial('S3'),
    goods(2),
    serial('S3'),
  ]
  expect(await scan(...scans)).toEqual([true, true, false, true, false, false, true, true])
  expect(lines()[0]).toMatchObject({ qty: 3, serials: ['S1', 'S2', 'S3'] })
  lines()[0]!.serials = ['S1', 'S3']
  expect(lines()[0]).toMatchObject({ qty: 2, serials: ['S1', 'S3'] })
})

test('without a warehouse, what may be a shelf is no serial number', async () => {
  const { scan, act, tips, places } = open([[2, 9]], null)
  expect(await scan(goods(2), serial('A7'))).toEqual([true, false])
  expect(tips.at(-1)!.text).toBe('请先选择仓库')
  act((next) => receiving.chooseWarehouse(next, 1))
  expect(await scan(A, serial('S1'))).toEqual([true, true])
  expect(places()).toEqual([[1, 7]])
})

test('another warehouse has other shelves, and the first one gets its own back', async () => {
  const { scan, act, places, work } = open([
    [1, 9],
    [3, 9],
  ])
  await scan(A, goods(1))
  act((next) => receiving.chooseWarehouse(next, 2))
  expect([places(), work.value.location]).toEqual([
    [
      [1, null],
      [0, null],
    ],
    undefined,
  ])
  await scan(B, goods(3))
  act((next) => receiving.chooseWarehouse(next, 1))
  expect([places(), work.value.location?.id]).toEqual([
    [
      [1, 7],
      [1, null],
    ],
    7,
  ])
})

test('a suggested location gives way to a shelf, and a chosen one stays until the next is scanned', async () => {
  const { scan, lines, places } = open([
    [1, 9],
    [3, 9],
  ])
  await scan(goods(1))
  lines()[0]!.suggestedId = 5
  expect(receiving.placeOf(lines()[0]!)).toBe(5)
  await scan(A, B)
  lines()[1]!.locationId = 6
  await scan(goods(3), goods(3))
  expect(places()).toEqual([
    [1, 7],
    [2, 6],
  ])
  expect(await scan(B, goods(3))).toEqual([true, false])
})
