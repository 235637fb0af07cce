/*
 * Runs the counting rules through a scan sheet: a stock check is opened, codes are scanned or
 * cards tapped, and the lines are then compared or merged with the latest state of the check. Many
 * tests start on shelf 1 through open. Lines are matched by a key of location, material and batch,
 * such as "1|1|B1". The order of scans matters, as a failed code can change where the following
 * goods count.
 */
import { expect, test } from 'vitest'
import type { StockCheck, StockCheckLine } from '@/api/wms/check'
import { mergeEdits } from '@/utils/mergeEdits'
import { failing, goods, serial, sheetOf, shelf } from '../testing'
import * as counting from './counting'

const { countVersions, followOthers, mergeCounts } = counting

const line = (materialId: number, more: Partial<StockCheckLine> = {}) =>
  ({ id: materialId, materialId, locationId: 1, bookQty: 5, actualQty: null, ...more }) as StockCheckLine

/**
 * The shelf is scanned before the sheet is handed out, so goods scanned next count at location 1.
 */
async function open(...items: StockCheckLine[]) {
  const sheet = sheetOf(counting.startCounting({ items } as StockCheck), counting.countingRules)
  await sheet.scan(shelf(1))
  return sheet
}

test("a save changes only the touched lines of another counter's latest count", async () => {
  const { scan, lines } = await open(line(1, { actualQty: 0.1 }), line(3), line(4), line(5))
  // Material 1 goes from 0.1 to 13.1; material 9 is not on the check and becomes a line of its
  // own.
  await scan(goods(1, 12), goods(1), goods(9, 6))
  // A typed 0 is a count, unlike the null of the untouched material 5.
  lines()[2]!.actualQty = 0
  // Meanwhile another counter has saved 7 for material 3 and added material 8; both survive the
  // merge, as this sheet did not touch them.
  const items = [line(1), line(3, { actualQty: 7 }), line(4), line(5), line(8, { actualQty: 1 })]

  const saved = mergeCounts({ items } as StockCheck, lines()).items
  expect(Object.fromEntries(saved.map((each) => [each.materialId, each.actualQty]))).toEqual({
    1: 13.1,
    3: 7,
    4: 0,
    5: null,
    8: 1,
    9: 6,
  })
})

test.each([true, false])(
  'a tapped card counts, and what follows lies there (shelf scanned: %s)',
  async (isScanned) => {
    const { scan, tap, lines, act } = await open(
      line(1),
      line(3, { locationId: null }),
      line(4, { locationId: null }),
    )
    // Without a scanned shelf the place is cleared, so only the tap can provide one. Object.assign
    // ignores the false that the condition gives otherwise.
    act((next) =>
      Object.assign(next, { onlyHere: false }, !isScanned && { location: undefined, place: undefined }),
    )
    tap(lines()[1]!)
    // Goods 4 is scanned three times in all but comes to 2: the scan straight after the failing
    // code does not count, and the tap restores the place.
    await scan(goods(3), goods(4), failing, goods(4))
    tap(lines()[2]!)
    await scan(goods(4))
    tap(lines()[0]!)
    // The tapped card lies at location 1, so the unlisted material 9 is recorded there too.
    await scan(goods(1), goods(9))
    expect(
      lines().map(({ materialId, locationId, actualQty }) => [materialId, locationId, actualQty]),
    ).toEqual([
      [1, 1, 1],
      [3, null, 1],
      [4, null, 2],
      [9, 1, 1],
    ])
  },
)

test('a count that another counter has saved since stands against this one, until one of them is chosen', async () => {
  const { scan, lines, act } = await open(line(1), line(3), line(4))
  await scan(goods(1), goods(3), goods(9))
  const latest = { items: [line(1, { actualQty: 10 }), line(3), line(4, { actualQty: 7 })] } as StockCheck

  const [first, second, gain] = ['1|1|', '1|3|', '1|9|'] as const
  // A version is the quantity as text and a space. Of the three states, one is from the opening,
  // one from this sheet and one from the latest check. Material 4 is absent, since it was not
  // counted here, although its figure has changed elsewhere.
  expect(countVersions(latest, lines())).toEqual({
    before: { [first]: 'null ', [second]: 'null ', [gain]: 'null ' },
    own: { [first]: '1 ', [second]: '1 ', [gain]: '1 ' },
    now: { [first]: '10 ', [second]: 'null ', [gain]: 'null ' },
  })
  // Takes the other counter's 10 for material 1 and keeps this sheet's own counts for the rest.
  const chosen = { ...countVersions(latest, lines()).own, [first]: '10 ' }
  act((next) => followOthers(latest, next, chosen))
  expect(lines().map(({ actualQty }) => actualQty)).toEqual([10, 1, null, 1])
  const { before, now } = countVersions(latest, lines())
  // Once a choice is made, the latest state is the new starting point, so the same difference is
  // not reported again.
  expect(before).toEqual(now)
  // Counting goes on from the adopted 10.
  await scan(goods(1))
  expect(lines()[0]!.actualQty).toBe(11)
})

test('the batch that is to be counted anew is meant, and the same figure stands against another one', async () => {
  const batches = ['B1', 'B2'].map((batchNo, id) => line(1, { id, batchNo, actualQty: 4 }))
  const { scan, tap, lines, act } = await open(...batches)
  // The tap aims at the second batch, so the recount has to redirect the scan to the first.
  tap(lines()[1]!)
  act((next) => counting.countAnew(next, [{ ...batches[0]!, bookBefore: 5, bookQty: 4 }]))
  await scan(goods(1, 4))
  // Had the 4 gone to the tapped batch, it would stand at 8.
  expect(lines().map(({ actualQty }) => actualQty)).toEqual([4, 4])
  const latest = { items: [{ ...batches[0]!, actualQty: 7 }, batches[1]!] } as StockCheck
  // The recount ended at 4, the figure it started from, yet it still counts as an edit and so
  // conflicts with the other counter's 7.
  expect(mergeEdits(countVersions(latest, lines())).both).toEqual(['1|1|B1'])
})

test('a counted line that the office has taken out is asked about, and goes or comes back as chosen', async () => {
  const latest = { items: [line(1)] } as StockCheck
  const choices = []
  // An empty version stands for a line that no longer exists; "3 " is this sheet's own count.
  for (const choice of ['', '3 ']) {
    const { lines, act, tap, work } = await open(line(1), line(3))
    tap(lines()[1]!)
    lines()[1]!.actualQty = 3
    expect(countVersions(latest, lines()).now).toEqual({ '1|3|': '' })
    act((next) => followOthers(latest, next, { '1|3|': choice }))
    // Whatever stands second after the choice must also be the current line, so no removed line
    // stays current.
    expect(work.value.current).toBe(lines()[1])
    choices.push(mergeCounts(latest, lines()).items.map(({ materialId }) => materialId))
  }
  expect(choices).toEqual([[1], [1, 3]])
})

test('a serial counts on one line only, and a line whose serials are removed is counted 0', async () => {
  const items = [line(1, { serialEnabled: 1, actualQty: 1, serialNos: 'S1' }), line(2, { serialEnabled: 1 })]
  const { scan, lines } = await open(...items)
  const scans = [goods(2), serial('S1'), serial('S2'), serial('S2'), failing, serial('S3')]
  // S1 is refused because it is already on the first line, and the second S2 because it repeats.
  // S3 fails since the failing code before it has ended the choice of goods.
  expect(await scan(...scans)).toEqual([true, false, true, false, false, false])
  // Removing the last serial is a count of 0 and not a return to uncounted.
  lines()[0]!.serials = []
  expect(mergeCounts({ items } as StockCheck, lines()).items).toMatchObject([
    { actualQty: 0, serialNos: null },
    { actualQty: 1, serialNos: 'S2' },
  ])
})

test('goods are no gain when the first shelf has failed', async () => {
  const start = counting.startCounting({ items: [line(1)] } as StockCheck)
  const { scan, lines } = sheetOf(start, counting.countingRules)
  // No shelf is known after the failing code, so the goods are refused until shelf 1 is scanned;
  // the single line below shows that the refused scan left nothing behind.
  expect(await scan(failing, goods(1), shelf(1), goods(1))).toEqual([false, false, true, true])
  expect(lines().map(({ actualQty }) => actualQty)).toEqual([1])
})

test('without shelves, a wrong code leaves the batch that was tapped', async () => {
  const batches = [1, 2].map((id) => line(1, { id, locationId: null, batchNo: `B${id}` }))
  const start = counting.startCounting({ items: batches } as StockCheck)
  const { scan, tap, lines } = sheetOf(start, counting.countingRules)
  tap(lines()[1]!)
  // With no locations on the check, a wrong code can't have meant another shelf. The tapped batch
  // stays chosen, and all three goods scans land on it.
  expect(await scan(goods(1), serial('X'), goods(1), failing, goods(1))).toEqual([
    true,
    false,
    true,
    false,
    true,
  ])
  expect(lines().map(({ actualQty }) => actualQty)).toEqual([null, 3])
})

test('after a code that may have been another shelf, nothing is counted until somebody is somewhere', async () => {
  const { scan, tap, lines } = await open(line(1), line(3, { locationId: 2 }))
  // Goods 3 is refused after the unknown code and accepted once shelf 2 is scanned.
  expect(await scan(goods(1), serial('X'), goods(3), shelf(2), goods(3))).toEqual([
    true,
    false,
    false,
    true,
    true,
  ])
  await scan(failing)
  // Tapping a card gives a place again, just as a shelf scan does, so the last scan brings
  // material 3 to 2.
  tap(lines()[1]!)
  await scan(goods(3))
  expect(lines().map(({ actualQty }) => actualQty)).toEqual([1, 2])
})
