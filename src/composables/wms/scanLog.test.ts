/*
 * Checks that codes count in the order they were scanned while look-ups, entries by hand and a
 * save overlap. `open` sets up a log whose rules add one to the first line or push a serial
 * number, and gathers the tips. Assigning to a field of what `first()` returns goes through the
 * card's proxy and so is an entry by hand. A code counts only once its answer has settled, so the
 * tests await `count()`, or hold an answer back with `countLater()`.
 */
import { expect, test, vi } from 'vitest'
import { deferred } from '@/composables/testing'
import type { ScanLine, ScanResult, ScanTip } from './scan'
import { scanLog, type ScanRules, type ScanWork } from './scanLog'

interface Line extends ScanLine {
  qty: number | null
  serials: string[]
}
const line = (key: number) =>
  ({ key, materialId: key, materialCode: `M${key}`, serialEnabled: 1, qty: 0, serials: [] }) as never

/** A sheet that counts its first line up, or adds a serial number, with each code. */
function open(...keys: number[]) {
  const tips: string[] = []
  const start: ScanWork<Line> = { lines: keys.map(line) }
  const material = vi.fn((work: ScanWork<Line>): ScanTip => {
    const [first] = work.lines
    if (!first) return { text: 'none', ok: false }
    work.current = first
    first.qty = (first.qty ?? 0) + 1
    return { text: `${first.qty}`, ok: true }
  })
  const rules: ScanRules<ScanWork<Line>> = {
    material,
    location: () => ({ text: '', ok: true }),
    serial: (_, { serials }, { code }) => ({ text: `${serials.push(code)}`, ok: true }),
  }
  const log = scanLog(start, rules, ({ text }) => tips.push(text))
  const found = { type: 'material', material: { code: 'M' } } as ScanResult
  return {
    ...log,
    material,
    tips,
    first: () => log.work.value.lines[0]!,
    count: () => log.scan('M', Promise.resolve(found)),
    countLater() {
      const answer = deferred<ScanResult>()
      const counted = log.scan('M', answer.promise)
      return () => (answer.resolve(found), counted)
    },
  }
}

test('what a scanner has typed into a field, and taken back, is no entry', async () => {
  const { first, count, countLater } = open(1)
  const answer = countLater()
  // The entry ends at 0, where it began, so the next code drops it and both codes make 2; kept, it
  // would set 0 between them and leave 1.
  for (const typed of [6, 69, NaN, 0]) first().qty = typed
  await Promise.all([count(), answer()])
  expect(first().qty).toBe(2)
  // A hand takes its time.
  const next = countLater()
  first().qty = 5
  // The entry is now some 2000 ms old, past the 1000 allowed to a scanner, so it stays although it
  // ends at its old value: 3, back to 2, then 3.
  const clock = vi.spyOn(performance, 'now').mockReturnValue(performance.now() + 2000)
  first().qty = 2
  await Promise.all([count(), next()])
  clock.mockRestore()
  expect(first().qty).toBe(3)
})

test('a code is refused while a quantity can not be read, and does not count later', async () => {
  const { first, count, tips } = open(1)
  first().qty = NaN
  await count()
  first().qty = 3
  expect([first().qty, tips]).toEqual([3, ['M 未计入：请先更正 M1 标红的数量，再重新扫描']])
  await count()
  expect(first().qty).toBe(4)
})

test('a serial number that is taken away leaves those that are still looked up', async () => {
  const { first, scan, inTurn, count } = open(1)
  await count()
  await scan('S1', Promise.resolve({ type: 'unknown', code: 'S1' }))
  const later = deferred<ScanResult>()
  const scanned = scan('S2', later.promise)
  // Replayed after S2, this removes only S1, which the card held at the time; S2 was not among
  // those and stays.
  first().serials = []
  later.resolve({ type: 'unknown', code: 'S2' })
  await scanned
  expect(first().serials).toEqual(['S2'])
  await inTurn(async () => undefined)
})

test('a save takes what was scanned before it, and what follows counts on the document as it is then', async () => {
  const { first, countLater, count, inTurn, change, waiting } = open(1)
  const [before, after] = [countLater(), deferred<void>()]
  let saved: number | null | undefined
  const save = inTurn(async () => {
    saved = first().qty
    await after.promise
    change((next) => (next.lines = [line(1)]))
  })
  await count()
  expect([saved, waiting.value]).toEqual([undefined, 2])
  await before()
  await count()
  // The first answer lets the save run with 1; codes two and three wait behind it and then count
  // on the new line's 0.
  expect([saved, first().qty, waiting.value]).toEqual([1, 1, 2])
  after.resolve()
  await save
  expect([first().qty, waiting.value]).toEqual([2, 0])
})

test('only the lines that have changed are new ones', async () => {
  const { work, count } = open(1, 2)
  const before = work.value.lines
  await count()
  // Every replay copies the lines, yet a card whose content is equal is used again.
  expect(work.value.lines.map((each, index) => each === before[index])).toEqual([false, true])
})

test('a shelf that is read twice gets the same answer, and only a second look is one of its own', async () => {
  const tips: string[] = []
  const location = vi.fn(() => ({ text: `${location.mock.calls.length}`, ok: false, isQuestion: true }))
  const { scan, act } = scanLog<ScanWork>({ lines: [] }, { location } as never, ({ text }) => tips.push(text))
  const clock = vi.spyOn(performance, 'now')
  const read = (now: number) => {
    clock.mockReturnValue(now)
    return scan('A', Promise.resolve({ type: 'location', location: { id: 1, code: 'A', name: '' } }))
  }
  // Each repeated answer restarts the 1000 ms: 900 and 1800 come 900 after the last one, while
  // 2800 comes 1000 after it and asks the rule again.
  for (const now of [0, 900, 1800, 2800]) await read(now)
  expect(tips).toEqual(['1', '1', '1', '2'])
  location.mockReturnValue({ text: 'there', ok: true, isQuestion: false })
  act(() => undefined)
  // 4700 is 900 after the read before it, 9000 is 4300 after. The warning doesn't renew the read
  // time, so 9100 is still measured from 4700.
  for (const now of [2900, 3800, 4700, 9000, 9100]) await read(now)
  const nothing = 'A：上次扫描它之后没有扫到物料，请核对是否漏扫'
  expect(tips.slice(4)).toEqual(['there', 'there', 'there', nothing, nothing])
  // Whoever works there may look as often as they like.
  act((next) => (next.location = { id: 1, code: 'A' }))
  for (const now of [10_000, 19_000]) await read(now)
  expect(tips.slice(9)).toEqual(['there', 'there'])
  expect(location).toHaveBeenCalledTimes(4)
})

test('a code counts once, however many follow', async () => {
  const { count, material } = open(1)
  for (let scan = 0; scan < 5; scan++) await count()
  // Replays start from what has already counted, so no code meets the rule twice.
  expect(material).toHaveBeenCalledTimes(5)
})
