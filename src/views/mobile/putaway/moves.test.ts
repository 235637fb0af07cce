/*
 * Checks which goods a scanned shelf takes, and which part of a stock stays where it was put when
 * a second shelf follows. Every case starts from the same three stocks and plays scans, taps and
 * typed quantities in the order in which they would happen. That order is the point of the tests:
 * the same quantity means something else before a tap, after it, or after the goods were scanned
 * again.
 */
import { expect, test, vi } from 'vitest'
import { listStockSerials, type StockRow } from '@/api/wms/stock'
import { failing, goods, serial, sheetOf, shelf } from '../testing'
import * as moves from './moves'

// The module is mocked without a factory, so a test that scans serial numbers must first say which
// ones are in stock.
vi.mock('@/api/wms/stock')

function open() {
  const moving: moves.Moving = { lines: [] }
  // Two batches of material 1 and one stock of material 2, which has serial numbers. All lie at
  // location 7, so a scan of shelf 7 names their source. The first two lines start with 9, the
  // third with 0.
  const rows = [1, 1, 2].map((materialId, id) => {
    const place = { warehouseId: 1, locationId: 7, batchNo: `B${id}` }
    return { ...place, id, materialId, qty: 9, frozenQty: 0, serialEnabled: Number(materialId === 2) }
  })
  moves.showStock(moving, rows as StockRow[])
  return sheetOf(moving, moves.movingRules)
}

test('two batches of one material go to their own shelves, whatever was suggested', async () => {
  const { scan, lines } = open()
  // A suggestion does not count as a shelf that was named: the second scan of the goods must still
  // find the other batch open, and each scanned shelf replaces the suggested 5.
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
  // The repeated S1 and the failing code each keep the next shelf from counting. Once the goods
  // are scanned again, shelf 1 takes both serial numbers.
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

test.each([
  ['for', 9],
  ['and have just come for', 1],
])('serial numbers that follow %s another shelf do not take the first ones along', async (_, available) => {
  vi.mocked(listStockSerials).mockResolvedValue(['S1', 'S2', 'S3'])
  const { scan, change, lines, tips } = open()
  // With 1 available, the one serial number kept already looks like the whole stock. As two are
  // entered by then, the rest would be -1, and stayOf must fall back on what was kept.
  change((next) => (next.lines[2]!.available = available))
  const scans = [goods(2), serial('S1'), shelf(1), serial('S2'), shelf(2), serial('S3')]
  expect(await scan(...scans)).toEqual([true, true, true, true, false, false])
  // The last tip belongs to S3, which no longer has goods to go to, so the one before it tells
  // about shelf 2.
  expect(tips.at(-2)!.text).toBe(
    '：其他目标库位已计 1，放在 A2 的未计入。请先确认上架，再重新扫描；数量或库位不对时，请在卡片上更正',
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
  // The 4 was typed after the goods were scanned again, while 5 are kept for shelf 3. The line
  // therefore waits for a target, and the refusal of shelf 4 brings back the 5.
  line().qty = 4
  expect(moves.lacksTarget(line())).toBe(true)
  expect(await scan(shelf(4))).toEqual([false])
  expect(line()).toMatchObject({ qty: 5, toLocationId: 3 })

  // Now the whole stock is entered, so nothing would stay at shelf 3, and the new shelf replaces
  // it.
  line().qty = 9
  expect(await scan(goods(1), shelf(4))).toEqual([true, true])
  expect(line()).toMatchObject({ qty: 9, toLocationId: 4 })
})

/** What a quantity's field gives to its line. */
const typed: Record<string, number | null> = { 4: 4, 5: 5, empty: null, red: NaN }

test.each([
  ['typed before it was scanned', '5 A3 tap A4'],
  ['typed once it was full', 'A3 tap 5 A4'],
  ['typed then, however often the next one is scanned', 'A3 tap 5 A4 goods A4 tap A4'],
  ['left by what is typed for the next one', 'A3 goods 4 A4'],
  ['typed before that of the next one', '5 A3 tap 4 A4'],
  ['typed before that of the next one, whose goods were scanned, too', 'A3 tap 5 goods 4 A4'],
  ['typed before that of the next one, which follows a code that did not count', 'A3 tap 5 tap 4 X A4'],
  ['typed in place of one that its field could not take', 'A3 tap red tap 5 goods 4 A4'],
  ['typed into a field that was emptied', 'A3 tap empty tap 5 A4'],
])('a shelf keeps the part that was %s', async (_, steps) => {
  const { scan, tap, lines } = open()
  // Its second batch has its shelf.
  lines()[1]!.toLocationId = 9
  await scan(goods(1))
  let isOk: boolean | undefined
  // For "A3 goods 4 A4", all 9 seem to be on shelf 3 when the goods are scanned again. The 4 is
  // then meant for shelf 4, so 9 - 4 = 5 stay and A4 is refused.
  for (const step of steps.split(' ')) {
    if (step === 'tap') tap(lines()[0]!)
    else if (step in typed) lines()[0]!.qty = typed[step]!
    else [isOk] = await scan(step === 'goods' ? goods(1) : step === 'X' ? failing : shelf(Number(step[1])))
  }
  expect(isOk).toBe(false)
  expect(lines()[0]).toMatchObject({ qty: 5, toLocationId: 3 })
})

test('what was taken back from a shelf by hand stays so', async () => {
  vi.mocked(listStockSerials).mockResolvedValue(['S1', 'S2'])
  const { scan, tap, lines } = open()
  await scan(goods(1), shelf(3))
  // The second tap notes 0 as the part on the shelf. This must count as a value and not as
  // missing, or the 4 typed next would be held at shelf 3.
  for (const qty of [0, 4]) {
    tap(lines()[0]!)
    lines()[0]!.qty = qty
  }
  expect(await scan(shelf(4))).toEqual([true])
  expect(lines()[0]).toMatchObject({ qty: 4, toLocationId: 4 })

  await scan(goods(2), serial('S1'), serial('S2'), shelf(3))
  tap(lines()[2]!)
  // Goods with serial numbers have no noted part: what remains in the list is what stays on the
  // shelf.
  lines()[2]!.serials = ['S1']
  expect(await scan(shelf(4))).toEqual([false])
  expect(lines()[2]).toMatchObject({ qty: 1, serials: ['S1'], toLocationId: 3 })
})

test('a target that was chosen on the card keeps the quantity that was typed for it', async () => {
  const { scan, tap, lines } = open()
  const line = () => lines()[0]!
  await scan(goods(1), shelf(3))
  // Choosing a target by hand starts over, so the 4 belongs to location 5 and a further shelf must
  // not take it along.
  line().toLocationId = 5
  line().qty = 4
  tap(line())
  expect(await scan(shelf(6))).toEqual([false])
  expect(line()).toMatchObject({ qty: 4, toLocationId: 5 })
})
