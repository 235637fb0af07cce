/*
 * Plays whole scanning sessions against the receiving rules and compares where the goods end up. A
 * session is a string of short codes: `answerTo` turns each into a look-up result, `open` builds
 * an order from a string and starts a sheet on it, and the sheet passes results, taps and typed
 * values to the rules. State builds up within one sheet, so the order of codes, and of later scans
 * in the same test, decides the outcome. Goods scanned before any shelf wait for the next one; a
 * shelf scanned first takes what follows.
 */
import { expect, test } from 'vitest'
import type { Order } from '@/api/scm/order'
import type { ScanResult } from '@/composables/wms/scan'
import { failing, failingAt, goods, serial, sheetOf, shelf } from '../testing'
import * as receiving from './receiving'

const off = { type: 'location', location: { id: 9, code: 'A9', name: '', status: 0 } } as ScanResult
const known: Record<string, ScanResult | null> = { A: shelf(7), B: shelf(8), off, failing }

/** `M1*50` is a carton of 50 pieces of material 1; what nobody knows may be a serial number; `!M1` can't be looked up. */
function answerTo(code: string): ScanResult | ReturnType<typeof failingAt> | null {
  // A failed look-up of shelf A is reported as `A7`, the code that shelf has in the tips, because
  // the location rule compares a missed shelf with the code scanned next.
  if (code.startsWith('!')) return failingAt(code === '!A' ? 'A7' : code.slice(1))
  // Tested with `in`, as an entry may be null and must then be returned as it is, not taken for a
  // serial number.
  if (code in known) return known[code]!
  // `M1*50` gives id 1 and ratio 50, `M1` gives ratio 1. Without a match the empty array leaves
  // `id` undefined, and the code becomes a serial number.
  const [, id, ratio = 1] = /^M(\d)(?:\*(\d+))?$/.exec(code) ?? []
  return id ? goods(Number(id), Number(ratio)) : serial(code)
}

/** Each line, such as `1x30`, has so much of its material open. */
function open(lines: string, warehouseId: number | null = 1) {
  // The index serves as the order line's id, so keys start at 0: in `1x5 3x5` the line of material
  // 3 has key 1.
  const items = lines.split(' ').map((line, id) => {
    const [materialId, qty] = line.split('x').map(Number)
    // Material 2 is the one with serial numbers; its quantity grows by the codes after it, not by
    // scanning `M2`.
    return { id, materialId, materialCode: `M${materialId}`, qty, serialEnabled: Number(materialId === 2) }
  })
  const start = receiving.startReceiving({ items } as unknown as Order, { warehouseId })
  const sheet = sheetOf(start, receiving.receivingRules)
  return {
    ...sheet,
    scan: (codes: string) => sheet.scan(...codes.split(' ').map(answerTo)),
    /** How much lies where. */
    places: () =>
      sheet
        .lines()
        .map(({ qty, locationId }) => `${qty}@${locationId}`)
        .join(' '),
  }
}

// Each row holds the end of the title, the open lines, the codes, whether the last code was
// accepted, and the resulting places. In the first, 50 pieces fill the line of 30 and leave 20 for
// the next, then `A` puts both on shelf 7.
test.each([
  ['scanned after it', '1x30 1x70', 'M1*50 A', true, '30@7 20@7'],
  ['scanned after single ones', '1x1 1x70', 'M1 M1 A', true, '1@7 1@7'],
  ['other than that of the first line', '1x30 1x70', 'A M1*20 B M1*50', true, '20@7 50@8'],
  ['that has no line left', '1x30 1x40', 'A M1*20 B M1*50', false, '20@7 0@null'],
  ['changed before anything was put there', '1x5', 'A M1*6 B M1*5', true, '5@8'],
  ['of its own, each after its goods', '1x5 3x5', 'M1 A M3 B', true, '1@7 1@8'],
  ['of its own, scanned twice', '1x5 3x5', 'M1 A A M3 B', true, '1@7 1@8'],
  ['of its own, each before its goods', '1x5 3x5', 'A M1 B M3', true, '1@7 1@8'],
  ['together with others', '1x5 3x5', 'M1 M3 A', true, '1@7 1@7'],
  ['other than the one on which the first pieces lie', '1x5', 'M1 A M1 B', false, '1@7'],
  ['after others were refused theirs', '1x5 3x5', 'M1 A M1 B M3 B', true, '1@7 1@8'],
  ['that is refused to others among them', '1x5 3x5', 'M1 A M1 M3 B B', false, '1@7 1@8'],
  ['before which others were not read', '1x5 3x5 4x5', 'M1 A B M4 A', true, '1@7 0@null 1@7'],
  ['that is scanned before their serial numbers', '2x5 3x5', 'M2 A S1 S2 M3 B', true, '2@7 1@8'],
  ['other than that of the first serial numbers', '2x5', 'M2 S1 A S2 B', false, '1@7'],
  [
    'other than that of those after which no serial number came',
    '2x5 3x5',
    'M2 M3 A M2 S1 B',
    true,
    '1@8 1@7',
  ],
  ['when others have failed, which is not theirs', '1x50', 'M1*50 failing A', false, '50@null'],
  ['when others are unknown', '1x50', 'M1*50 X A', false, '50@null'],
  ['when others are too many', '1x50 3x1', 'M1*50 M3*2 A', false, '50@null 0@null'],
  ['but not on the one before a shelf that is off', '1x5 3x5', 'A M1 off M3', false, '1@7 0@null'],
  ['but not on the one before an unknown code', '1x5 3x5', 'A M1 X M3', false, '1@7 0@null'],
  [
    'that was scanned again, as its look-up had failed',
    '1x5 3x5 4x5',
    '!A A M1 M3 B M4',
    true,
    '1@7 1@7 1@8',
  ],
  ['that was scanned again after its goods', '1x5 3x5', 'M1 !A A M3 B', true, '1@7 1@8'],
  ['other than the next, when theirs has failed', '1x5 3x5', '!A M1 M3 B', false, '1@null 1@null'],
  ['other than the next, when theirs was unknown', '1x5 3x5', 'M1 X M3 B', false, '1@null 1@null'],
  [
    'that was scanned again before its goods, as it had failed twice',
    '1x5 3x5 4x5',
    '!A !A A M1 M3 B M4',
    true,
    '1@7 1@7 1@8',
  ],
  ['once it is scanned again after such a code', '1x5 3x5', 'A M1 failing M3 A M3', true, '1@7 1@7'],
])('goods lie as a whole on a shelf %s', async (_, lines, codes, isOk, expected) => {
  const { scan, places } = open(lines)
  // Earlier codes may be refused; a row judges just the last one.
  expect((await scan(codes)).at(-1)).toBe(isOk)
  expect(places()).toBe(expected)
})

test('after goods that did not count, a shelf asks which goods are there', async () => {
  const { scan, lines, tips, places } = open('1x50 3x9')
  // The failed `!M3` makes the first `A` ask instead of placing the 25 pieces. The second `A` is
  // the confirmation, and takes along the M3 scanned in between.
  expect(await scan('M1*25 !M3 A M3 A')).toEqual([true, false, false, true, true])
  expect(places()).toBe('25@7 1@7')
  expect(await scan('M1*25 X M3 A')).toEqual([true, false, true, false])
  expect(tips.at(-1)!.text).toBe('A7：M1、M3 都在这里吗？是则再扫一次库位，否则在卡片上选库位')
  // Some of them lie elsewhere.
  lines()[1]!.locationId = 8
  // Naming location 8 by hand ends the wait of M3, so the confirming scan moves M1 alone.
  expect(await scan('A')).toEqual([true])
  expect(places()).toBe('50@7 2@8')
  // All have their shelf, so the next goods have nothing to do with what was missed.
  expect(await scan('X B M3 B')).toEqual([false, false, true, true])
})

test('goods that have a shelf lack one for what was scanned since', async () => {
  const { scan, lines } = open('1x9 2x9')
  await scan('M1 M2 S1 A')
  expect(lines().some(receiving.lacksLocation)).toBe(false)
  await scan('M1 S2')
  // The second M1 waits for a shelf although its line already has one. `S2` is refused after it,
  // so the serial line stays whole.
  expect(lines().map(receiving.lacksLocation)).toEqual([true, false])
})

test('a card that is corrected while its goods wait does not part them from the others', async () => {
  const { scan, tap, lines, places } = open('1x9 3x9')
  await scan('M1 M3')
  tap(lines()[0]!)
  lines()[0]!.qty = 4
  await scan('A')
  expect(places()).toBe('4@7 1@7')
})

test('what was taken back by hand has no shelf yet', async () => {
  const { scan, lines, places } = open('1x9 3x9')
  await scan('M1')
  // Zero ends the wait. Otherwise `A` would claim this line too, and M1 could not go to shelf 8
  // later.
  lines()[0]!.qty = 0
  await scan('M3 A M1 B')
  expect(places()).toBe('1@8 1@7')
})

test('what is counted by hand beside goods that wait lies with them', async () => {
  const { scan, tap, lines, places } = open('1x50 3x9 4x9')
  await scan('M3')
  tap(lines()[0]!)
  // No shelf is set, so a typed quantity starts to wait just as a scanned one does.
  lines()[0]!.qty = 50
  await scan('A M4 B')
  expect(places()).toBe('50@7 1@7 1@8')
})

test('a total typed while a piece waits for the next shelf does not take it to the first', async () => {
  const { scan, tap, lines, places } = open('3x9 1x9')
  await scan('M3 A M3')
  tap(lines()[0]!)
  lines()[0]!.qty = 5
  // `B` takes M1 but is refused for M3, whose first piece lies on shelf 7. That line falls back to
  // the 1 piece it had when `A` was scanned, and the typed 5 is dropped.
  expect(await scan('M1 B')).toEqual([true, false])
  expect(places()).toBe('1@7 1@8')
  // What lies there may be corrected.
  lines()[0]!.qty = 4
  expect(lines().some(receiving.lacksLocation)).toBe(false)
})

test.each([
  ['A M1 B', true],
  ['A M1 B M1 A', true],
  ['A M1 B B M3', false],
  ['A M1 X A', false],
  ['A M1 B M1', false],
  ['A M2 S1 B S2', false],
  ['A M2 S1 B M2', false],
  // What is not received tells nothing about the labels before it.
  ['A M1 B M9', true],
  ['A M1 B M3*10', true],
  ['A M1 B M2', true],
  ['M1 A', undefined],
])('after %s, nothing was put on the last shelf: %s', async (codes, isUnused) => {
  const { scan, work } = open('1x9 2x9 3x9')
  await scan(codes)
  // A refused piece counts as use if it was refused for lying elsewhere, as in `A M1 B M1`, since
  // it is at the last shelf too. A serial material counts from its first serial number. After `M1
  // A` no shelf stays current, hence undefined.
  expect(work.value.location?.isUnused).toBe(isUnused)
})

test('what is typed or placed by hand uses a shelf, and a batch does not', async () => {
  const { scan, lines, work } = open('1x9 3x9')
  await scan('A M1 B A')
  lines()[0]!.batchNo = 'L1'
  expect(work.value.location?.isUnused).toBe(true)
  // The typed quantity takes the current shelf as its location, which is what marks the shelf as
  // used.
  lines()[1]!.qty = 2
  expect(work.value.location?.isUnused).toBe(false)
})

test('a tap tells which of two batches is scanned', async () => {
  const { scan, tap, lines, places } = open('1x9 1x9')
  await scan('M1')
  tap(lines()[1]!)
  // The tapped line is sorted before the other of the same material, so both pieces go there
  // although the first still has room.
  await scan('M1 M1')
  expect(places()).toBe('1@null 2@null')
})

test('serial numbers go only to what was scanned right before them', async () => {
  const { scan, lines } = open('2x9 1x9')
  // The second `S1` is a duplicate. The failed code breaks the link to M2, so `S3` is refused
  // until M2 is scanned again.
  expect(await scan('M2 S1 S1 S2 failing S3 M2 S3')).toEqual([
    true,
    true,
    false,
    true,
    false,
    false,
    true,
    true,
  ])
  expect(lines()[0]).toMatchObject({ qty: 3, serials: ['S1', 'S2', 'S3'] })
  // Editing the list by hand sets the quantity to its length, here 2.
  lines()[0]!.serials = ['S1', 'S3']
  expect(lines()[0]).toMatchObject({ qty: 2, serials: ['S1', 'S3'] })
})

test('without a warehouse, what may be a shelf is no serial number', async () => {
  const { scan, act, tips, places } = open('2x9', null)
  expect(await scan('M2 A7')).toEqual([true, false])
  expect(tips.at(-1)!.text).toBe('请先选择仓库')
  act((next) => receiving.chooseWarehouse(next, 1))
  // M2 is still the current line, as no shelf was set when the warehouse changed. It has no piece
  // yet, but `A` counts it among the waiting goods, and `S1` then lands on shelf 7.
  expect(await scan('A S1')).toEqual([true, true])
  expect(places()).toBe('1@7')
})

test('another warehouse has other shelves, and the first one gets its own back', async () => {
  const { scan, act, places, work } = open('1x9 3x9')
  await scan('A M1')
  act((next) => receiving.chooseWarehouse(next, 2))
  // Leaving warehouse 1 stores its shelf and places under its id before clearing them, and the
  // quantities stay.
  expect([places(), work.value.location]).toEqual(['1@null 0@null', undefined])
  await scan('B M3')
  expect(places()).toBe('1@null 1@8')
  act((next) => receiving.chooseWarehouse(next, 1))
  // M3 was placed in warehouse 2 only, so it returns without a location.
  expect([places(), work.value.location?.id]).toEqual(['1@7 1@null', 7])
})

test('goods still wait for their shelf when the warehouse turns out to be another', async () => {
  const { scan, act, places } = open('1x9 3x9')
  await scan('M1 M3')
  // The change resets locations but not the mark that goods are waiting, so the next shelf still
  // takes both.
  act((next) => receiving.chooseWarehouse(next, 2))
  expect(await scan('A')).toEqual([true])
  expect(places()).toBe('1@7 1@7')
})

test('a suggested location gives way to a shelf, and a chosen one stays until the next is scanned', async () => {
  const { scan, lines, places } = open('1x9 3x9')
  lines()[0]!.suggestedId = 5
  expect(receiving.placeOf(lines()[0]!)).toBe(5)
  await scan('A M1 B')
  // A location chosen by hand holds for the pieces that follow, even with B as the current shelf.
  // Scanning `B` again ends that, and the next M3 is refused because its line lies at 6.
  lines()[1]!.locationId = 6
  await scan('M3 M3')
  expect(places()).toBe('1@7 2@6')
  expect(await scan('B M3')).toEqual([true, false])
})

test('what turns out to be booked is taken off a total that was typed since, and the rest keeps its shelf', async () => {
  const { scan, lines, change, places, work } = open('1x9 2x9 3x9')
  await scan('M1*5 M2 S1 A')
  const booked = lines().filter(({ qty }) => qty)
  await scan('M2 S2 M3')
  lines()[0]!.qty = 8
  // M1 had 5 booked of the 8 now typed, so 3 remain on shelf 7. M2 keeps just `S2`, which came
  // after the shelf, and so loses its location and waits again.
  change((next) => receiving.takeBooked(next, booked))
  expect(places()).toBe('3@7 1@null 1@null')
  // Open quantities shrink by what was booked: 9 - 5 = 4 and 9 - 1 = 8, while M3 keeps 9.
  expect(work.value.lines.map(({ limit, serials }) => [limit, serials])).toEqual([
    [4, []],
    [8, ['S2']],
    [9, []],
  ])
})

test('goods keep waiting for their shelf when a colleague has received the others', async () => {
  const { scan, change, places } = open('1x5 3x5')
  await scan('M1 M3')
  const items = [{ id: 1, materialId: 3, qty: 5 }]
  // The new order has only the line with id 1. M1 is kept behind it with a limit of 0, still
  // waiting, so `A` places both.
  change((next) => receiving.followOrder(next, { items } as never))
  await scan('A')
  expect(places()).toBe('1@7 1@7')
})
