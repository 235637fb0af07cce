import { expect, test, vi } from 'vitest'
import { listStockSerials, type StockRow } from '@/api/wms/stock'
import { failing, goods, serial, sheetOf, shelf } from '../testing'
import * as moves from './moves'

vi.mock('@/api/wms/stock')

function open() {
  const moving: moves.Moving = { lines: [] }
  const rows = [1, 1, 2].map((materialId, id) => {
    const place = { warehouseId: 1, locationId: 7, batchNo: `B${id}` }
    return { ...place, id, materialId, qty: 9, frozenQty: 0, serialEnabled: Number(materialId === 2) }
  })
  moves.showStock(moving, rows as StockRow[])
  return sheetOf(moving, moves.movingRules)
}

test('two batches of one material go to their own shelves, whatever was suggested', async () => {
  const { scan, lines } = open()
  for (const at of [0, 1]) lines()[at]!.suggestedId = 5
  expect(await scan(goods(1), shelf(1), goods(1), shelf(2))).toEqual([true, true, true, true])
  expect(lines().map(moves.targetOf)).toEqual([1, 2, null])
})

test('a tap tells which of two batches is scanned', async () => {
  const { scan, tap, lines } = open()
  tap(lines()[1]!)
  await scan(goods(1), shelf(1))
  expect(lines().map(moves.targetOf)).toEqual([null, 1, null])
})

test('a shelf after goods that did not count moves nothing', async () => {
  vi.mocked(listStockSerials).mockResolvedValue(['S1', 'S2'])
  const { scan, lines } = open()
  const scans = [
    goods(2),
    serial('S1'),
    serial('S1'),
    shelf(7),
    serial('S2'),
    failing,
    shelf(1),
    goods(2),
    shelf(1),
  ]
  expect(await scan(...scans)).toEqual([true, true, false, false, true, false, false, true, true])
  expect(lines()[2]).toMatchObject({ qty: 2, serials: ['S1', 'S2'], toLocationId: 1 })
})

test('serial numbers that follow for another shelf do not take the first ones along', async () => {
  vi.mocked(listStockSerials).mockResolvedValue(['S1', 'S2', 'S3'])
  const { scan, lines, tips } = open()
  const scans = [goods(2), serial('S1'), shelf(1), serial('S2'), shelf(2), serial('S3')]
  expect(await scan(...scans)).toEqual([true, true, true, true, false, false])
  expect(tips.at(-2)!.text).toBe(
    ' 已有其他目标库位，放在 A2 的未计入：请先确认上架，再重新扫描；库位扫错时，请在卡片上更正',
  )
  expect(lines()[2]).toMatchObject({ qty: 1, serials: ['S1'], toLocationId: 1 })
})

test('the first part of a stock stays on its shelf, and a whole one may be corrected', async () => {
  const { scan, lines } = open()
  const line = () => lines()[0]!
  line().qty = 5
  // Its second batch has its shelf.
  lines()[1]!.toLocationId = 9
  await scan(goods(1), shelf(3))
  expect(await scan(goods(1), shelf(4))).toEqual([true, false])
  expect(line()).toMatchObject({ qty: 5, toLocationId: 3 })
  await scan(goods(1))
  expect(moves.lacksTarget(line())).toBe(false)
  line().qty = 4
  expect(moves.lacksTarget(line())).toBe(true)
  expect(await scan(shelf(4))).toEqual([false])
  expect(line()).toMatchObject({ qty: 5, toLocationId: 3 })

  line().qty = 9
  expect(await scan(goods(1), shelf(4))).toEqual([true, true])
  expect(line()).toMatchObject({ qty: 9, toLocationId: 4 })
})

test('a part that was typed for the next shelf leaves the first one as it is, and one that was taken back is free', async () => {
  const { scan, tap, lines } = open()
  const line = () => lines()[0]!
  line().qty = 5
  await scan(goods(1), shelf(3))
  tap(line())
  line().qty = 4
  expect(await scan(shelf(4))).toEqual([false])
  expect(line()).toMatchObject({ qty: 5, toLocationId: 3 })

  tap(line())
  line().qty = 0
  await scan(goods(1))
  line().qty = 4
  expect(await scan(shelf(4))).toEqual([true])
  expect(line()).toMatchObject({ qty: 4, toLocationId: 4 })
})

test('a target that was chosen on the card keeps the quantity that was typed for it', async () => {
  const { scan, tap, lines } = open()
  const line = () => lines()[0]!
  await scan(goods(1), shelf(3))
  line().toLocationId = 5
  line().qty = 4
  tap(line())
  expect(await scan(shelf(6))).toEqual([false])
  expect(line()).toMatchObject({ qty: 4, toLocationId: 5 })
})
