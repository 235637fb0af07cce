/*
 * Checks the three-way merge of a form: what the user began with, what the user made of it and
 * what is stored meanwhile. Tables of small cases come first, for single fields, ticks and lines,
 * followed by cases where ids or places mislead the pairing of lines. A randomized test then plays
 * two people's edits against each other and derives the expected result from their recorded deeds,
 * without the merge's own logic. Most checks look at both the merged value and `both`, the list of
 * contested fields.
 */
import { expect, test } from 'vitest'
import { isSameStored, mergeEdits } from './mergeEdits'

/**
 * Such a line has no subject field, so it can be paired only by its id or key, its content or its
 * place.
 */
const line = (key: string, id: number | undefined, qty: number) => ({ key, id, qty })

// After the title come `before`, `own`, `now`, the merged value, `theirs` and `both`. `theirs`
// names fields whose merged value differs from the user's own, not all that a colleague has
// touched. For the ticks 1 2 3, the user's 2 3 4 and the stored 1 2 5, each side first loses what
// the other took away, leaving 2 4 and 2 5; then 4 goes in after 2, which gives 2 4 5.
test.each([
  [
    'nobody else has changed anything',
    { a: 1, b: 1 },
    { a: 2, b: 1 },
    { a: 1, b: 1 },
    { a: 2, b: 1 },
    [],
    [],
  ],
  [
    'each has changed another field',
    { a: 1, b: 1 },
    { a: 2, b: 1 },
    { a: 1, b: 5 },
    { a: 2, b: 5 },
    ['b'],
    [],
  ],
  ['both have changed one field', { a: 1 }, { a: 2 }, { a: 3 }, { a: 2 }, [], ['a']],
  ['both say the same', { a: 1 }, { a: 2 }, { a: 2 }, { a: 2 }, [], []],
  ['a text that somebody else has emptied', { a: null }, { a: '甲' }, { a: '' }, { a: '甲' }, [], []],
  [
    'blank and null are one',
    { a: null, b: 1 },
    { a: undefined, b: 1 },
    { b: 2 },
    { a: undefined, b: 2 },
    ['b'],
    [],
  ],
  [
    'parts of a setting',
    { s: { x: 1, y: 1 } },
    { s: { x: 2, y: 1 } },
    { s: { x: 1, y: 3 } },
    { s: { x: 2, y: 3 } },
    ['s'],
    [],
  ],
  [
    'ticks set and taken away by both',
    { ids: [1, 2, 3] },
    { ids: [2, 3, 4] },
    { ids: [1, 2, 5] },
    { ids: [2, 4, 5] },
    ['ids'],
    [],
  ],
  ['ticks where there were none', { ids: null }, { ids: [1] }, { ids: [2] }, { ids: [1, 2] }, ['ids'], []],
  [
    'first ticks, and a colleague’s change of something else',
    { ids: null, b: 1 },
    { ids: [1], b: 1 },
    { ids: null, b: 2 },
    { ids: [1], b: 2 },
    ['b'],
    [],
  ],
  [
    'a tick in a list that a colleague has put into another order',
    { ids: [1, 2] },
    { ids: [1, 2, 3] },
    { ids: [2, 1] },
    { ids: [2, 3, 1] },
    ['ids'],
    [],
  ],
  [
    'the alternatives of a condition, which are no ticks',
    { any: [] },
    { any: [[{ over: 5000 }]] },
    { any: [[{ over: 9000 }]] },
    { any: [[{ over: 5000 }]] },
    [],
    ['any'],
  ],
])('%s', (_case, before, own, now, value, theirs, both) => {
  // `toEqual` takes an undefined field for a missing one, which the case of blank and null relies
  // on.
  const { base: _, ...merged } = mergeEdits<object>({ before, own, now })
  expect(merged).toEqual({ value, theirs, both })
})

// Stored lines have keys x, y, z where the form has a, b, c, as keys may be new at each reading.
// The merged line takes id and key from the stored one, so that the next merge finds it again.
// Only a line that is stored no more keeps the form's names, as in the last case.
test.each([
  [
    'the own change of one line and a colleague’s of another',
    [line('a', 1, 1), line('b', 2, 1)],
    [line('a', 1, 9), line('b', 2, 1)],
    [line('x', 1, 1), line('y', 2, 7)],
    [line('x', 1, 9), line('y', 2, 7)],
    false,
  ],
  [
    'new ids for unchanged lines',
    [line('a', 1, 1)],
    [line('a', 1, 2)],
    [line('x', 8, 1)],
    [line('x', 8, 2)],
    false,
  ],
  [
    'lines that each has added or removed',
    [line('a', 1, 1), line('b', 2, 1), line('c', 3, 1)],
    [line('b', 2, 1), line('c', 3, 1), line('d', undefined, 4)],
    [line('x', 1, 1), line('y', 2, 1), line('z', 5, 5)],
    [line('y', 2, 1), line('d', undefined, 4), line('z', 5, 5)],
    false,
  ],
  [
    'a new line that stands in both',
    [line('a', 1, 1)],
    [line('a', 1, 1), line('b', undefined, 4)],
    [line('x', 1, 1), line('y', 2, 4)],
    [line('x', 1, 1), line('y', 2, 4)],
    false,
  ],
  [
    'one line changed by both',
    [line('a', 1, 1)],
    [line('a', 1, 2)],
    [line('x', 1, 3)],
    [line('x', 1, 2)],
    true,
  ],
  [
    'lines that were stored anew as they were',
    [{ ...line('a', 1, 1), createTime: '9:00' }],
    [{ ...line('a', 1, 2), createTime: '9:00' }],
    [{ ...line('x', 8, 1), createTime: '9:30' }],
    [{ ...line('x', 8, 2), createTime: '9:00' }],
    false,
  ],
  ['a line removed here and changed there', [line('a', 1, 1)], [], [line('x', 1, 3)], [], true],
  [
    'a line changed here and removed there',
    [line('a', 1, 1)],
    [line('a', 1, 2)],
    [],
    [line('a', 1, 2)],
    true,
  ],
])('%s', (_case, before, own, now, value, isContested) => {
  const merged = mergeEdits({ before: { lines: before }, own: { lines: own }, now: { lines: now } })
  expect([merged.value.lines, merged.both.length > 0]).toEqual([value, isContested])
})

test.each([
  ['beside what was typed', {}, {}, { stock: 20 }, false],
  ['when a colleague has typed as well, too', {}, { price: 8 }, { stock: 20 }, true],
  ['but for a line that is about something else by now', { materialId: 2 }, {}, {}, false],
])('what a line only shows is as it is stored, %s', (_case, typed, colleague, shown, isContested) => {
  type Sent = Record<'materialId' | 'qty' | 'price', number>
  // Only these three fields count as an edit. Stock is left out, so its change from 0 to 20
  // contests nothing and is simply taken over, unless the line has another material by now, to
  // which that stock doesn't belong.
  const sent = (one: object) => (({ materialId, qty, price }: Sent) => [materialId, qty, price])(one as Sent)
  const before = { id: 1, materialId: 1, qty: 1, price: 5, stock: 0 }
  const own = { ...before, qty: 7, ...typed }
  const now = { ...before, ...colleague, stock: 20 }
  const merged = mergeEdits(
    { before: { lines: [before] }, own: { lines: [own] }, now: { lines: [now] } },
    false,
    (_field, one, other) => isSameStored(sent(one), sent(other)),
  )
  expect([merged.value.lines, merged.both.length > 0]).toEqual([[{ ...own, ...shown }], isContested])
})

// Without id, key or subject, content decides first and place last. With the twins, the second
// line equals its counterpart at the same place and is paired before the search through the whole
// list. Otherwise the first a1 would claim it, and the changed a9 would pass for a new line.
test.each([
  [
    'a line without a name that one removes and another one removes',
    [
      ['a', 1],
      ['b', 1],
      ['c', 1],
    ],
    [
      ['b', 1],
      ['c', 1],
    ],
    [
      ['a', 1],
      ['b', 1],
    ],
    'b1',
    false,
  ],
  [
    'a line changed by both, whose twin is left alone',
    [
      ['a', 1],
      ['a', 1],
    ],
    [
      ['a', 9],
      ['a', 1],
    ],
    [
      ['a', 7],
      ['a', 1],
    ],
    'a9 a1',
    true,
  ],
] as const)('%s', (_case, before, own, now, expected, isContested) => {
  const lines = (list: readonly (readonly [string, number])[]) => ({
    lines: list.map(([mat, qty]) => ({ mat, qty })),
  })
  const merged = mergeEdits({ before: lines(before), own: lines(own), now: lines(now) })
  const text = merged.value.lines.map(({ mat, qty }) => `${mat}${qty}`).join(' ')
  expect([text, merged.both.length > 0]).toEqual([expected, isContested])
})

test('a line that somebody removes after a first merge stays removed', () => {
  // Stored line y already has quantity 4, which the first merge takes over because the user left
  // that line alone.
  const now = [line('x', 11, 1), line('y', 12, 4)]
  const first = mergeEdits({
    before: { lines: [line('a', 1, 1), line('b', 2, 1)] },
    own: { lines: [line('a', 1, 5), line('b', 2, 1)] },
    now: { lines: now },
  })
  // The second merge measures by what was stored at the first one. So the 4 is no edit of the
  // user's, and the line's removal stands; the 5 is one and moves on to line z.
  const second = mergeEdits({ before: { lines: now }, own: first.value, now: { lines: [line('z', 21, 1)] } })
  expect(second.value.lines.map(({ qty }) => qty)).toEqual([5])
})

// Equal amounts keep the list from being treated as ticks, so it is merged as one value, and two
// changes in different months are still a conflict.
test('amounts that stand at their places are no ticks', () => {
  const year = Array<number>(12).fill(1000)
  const merged = mergeEdits({
    before: { months: year },
    own: { months: year.with(2, 2000) },
    now: { months: year.with(5, 500) },
  })
  expect(merged.both).toEqual(['months'])
})

test('of two new orders of the same lines, the user chooses one', () => {
  const lines = (ids: string) => ({ lines: [...ids].map((id) => ({ id })) })
  const versions = { before: lines('abc'), own: lines('cab'), now: lines('bac') }
  // Neither side has changed a line, but both have moved some, so the order alone is contested.
  // The user's order wins unless theirs is asked for.
  expect(mergeEdits(versions)).toMatchObject({ value: versions.own, both: ['lines'] })
  expect(mergeEdits(versions, true).value).toEqual(versions.now)
})

test('a rate stays with its tier when a colleague has put in another one, and the server numbers them', () => {
  const tiers = (...given: [minAmount: number, rate: number][]) => ({
    tiers: given.map(([minAmount, rate], at) => ({
      id: at + 1,
      key: `item-${at + 1}`,
      minAmount,
      rate,
    })),
  })
  // The tier from 100 has number 2 in the form and number 3 in storage. By number, the user's rate
  // of 3 would land on the new tier from 50; content pairs the lines instead, and the result
  // carries number 3.
  const merged = mergeEdits({
    before: tiers([0, 1], [100, 2]),
    own: tiers([0, 1], [100, 3]),
    now: tiers([0, 1], [50, 1.5], [100, 2]),
  })
  expect(merged).toMatchObject({ value: tiers([0, 1], [50, 1.5], [100, 3]), both: [] })
})

test('a count of one batch is no count of another one that a colleague has removed', () => {
  const counts = (...lines: [batchNo: string, qty: number][]) => ({
    lines: lines.map(([batchNo, qty], at) => ({ id: at + 1, materialId: 7, batchNo, qty })),
  })
  // Batch b has moved up to number 1. Material and batch are compared before material alone, or
  // else batch a, of the same material 7, would claim the only stored line. Both have changed b's
  // count, so it is contested and the user's 5 stays.
  const versions = {
    before: counts(['a', 1], ['b', 1]),
    own: counts(['a', 1], ['b', 5]),
    now: counts(['b', 3]),
  }
  expect(mergeEdits(versions)).toMatchObject({ value: counts(['b', 5]), both: ['lines'] })
})

test.each([
  [
    'a price',
    { price: 6 },
    { materialId: 8, label: 'M8' },
    { materialId: 7, label: 'M7', price: 6 },
    ['lines'],
  ],
  ['what is never sent', { listPrice: 9 }, { qty: 2500 }, { materialId: 7, label: 'M7', qty: 2500 }, []],
])('who has only changed %s in a line keeps it whole', (_case, own, theirs, expected, both) => {
  const line = { id: 71, materialId: 7, label: 'M7', qty: 1000, price: 5 }
  const form = (changes: object) => ({ lines: [{ ...line, ...changes }] })
  // Blanking label and list price leaves them out of the comparison. A new list price alone is
  // thus no edit, and the colleague's quantity of 2500 is taken without a conflict. A new price is
  // one, and then the user's line stays whole: label M8 must not end up beside material 7.
  const sent = (each: object) => ({ ...each, label: undefined, listPrice: undefined })
  const isSameLine = (_field: string, one: object, other: object) => isSameStored(sent(one), sent(other))
  const merged = mergeEdits({ before: form({}), own: form(own), now: form(theirs) }, false, isSameLine)
  expect(merged).toMatchObject({ value: { lines: [expected] }, both })
})

interface Part {
  id?: number
  key?: string
  materialId?: string
  name?: string
  qty: number
}
type Deeds = Record<'changed' | 'removed', Set<string>> & { hasMoved: boolean }

test.each([
  ['the same', 'materialId'],
  ['new', 'materialId'],
  ['no', 'materialId'],
  ['their places’', 'materialId'],
  ['their places’', 'name'],
] as const)(
  'whatever two people do to lines with %s names, which are told apart by their %s',
  (names, subject) => {
    // A fixed seed gives the same rounds at each run, so a failure can be repeated. The results
    // run from 0 to `below` - 1, and 0 gives 0.
    let seed = 1
    const random = (below: number) => Math.floor(((seed = (seed * 48271) % 2147483647) / 2147483647) * below)
    // Ids and changed quantities draw on one counter, so two edits never arrive at the same
    // quantity by chance.
    let count = 0
    const part = (): Part => ({ id: ++count, key: `item-${count}`, [subject]: `M${count}`, qty: 1 })
    const subjectOf = (line: Part) => line[subject]!
    // With new names, the fresh part supplies only id and key, since the line's own subject and
    // quantity are spread over it.
    const sentAs = ({ id, key, ...line }: Part, isNew: boolean): Part => {
      if (names === 'no') return line
      return isNew ? { ...part(), ...line } : { id, key, ...line }
    }
    /** Many a server numbers the lines at each save. */
    const numbered = (lines: Part[], stored = lines): Part[] =>
      lines.map((line) => {
        // The number is the line's place in `stored`. The user's lines are numbered by `before`,
        // as the form had loaded them; one that was added since has no id yet and a key of its
        // own.
        if (names !== 'their places’') return line
        const at = stored.findIndex((each) => subjectOf(each) === subjectOf(line))
        return at < 0
          ? { ...line, id: undefined, key: `row-${line.id}` }
          : { ...line, id: at + 1, key: `item-${at + 1}` }
      })
    const texts = (lines: Part[]) => lines.map((line) => `${subjectOf(line)} ${line.qty}`)

    function edit(before: Part[]): { lines: Part[]; deeds: Deeds } {
      // Quantities are changed in place, so without copies one person's edit would reach `before`
      // and the other person's lines.
      const lines = before.map((line) => ({ ...line }))
      const deeds: Deeds = { changed: new Set(), removed: new Set(), hasMoved: false }
      for (let left = random(3); left > 0; left--) {
        const at = random(lines.length)
        const line = lines[at]
        // 0 inserts, 1 changes the quantity, 2 removes and 3 moves the line to the end. An empty
        // list has no line to act on, so there it is always an insertion.
        const deed = random(4)
        if (deed === 0 || !line) lines.splice(at, 0, part())
        else if (deed === 1) {
          line.qty = ++count
          deeds.changed.add(subjectOf(line))
        } else {
          lines.splice(at, 1)
          if (deed === 2) deeds.removed.add(subjectOf(line))
          else lines.push(line)
          deeds.hasMoved ||= deed === 3
        }
      }
      return { lines, deeds }
    }

    for (let round = 0; round < 1500; round++) {
      const before = Array.from({ length: random(5) }, part)
      const [own, others] = [edit(before), edit(before)]
      const now = { lines: numbered(others.lines.map((line) => sentAs(line, names === 'new'))) }
      const versions = {
        before: { lines: numbered(before.map((line) => sentAs(line, false))) },
        own: {
          lines: numbered(
            own.lines.map((line) => sentAs(line, false)),
            before,
          ),
        },
        now,
      }
      // A conflict needs the same original line changed or removed by both; if both have removed
      // it, they agree.
      const isContested = before.some((line) => {
        const id = subjectOf(line)
        const [mine, theirs] = [own.deeds, others.deeds]
        const [isGone, isGoneThere] = [mine.removed.has(id), theirs.removed.has(id)]
        if (isGone && isGoneThere) return false
        return (isGone || mine.changed.has(id)) && (isGoneThere || theirs.changed.has(id))
      })
      const first = mergeEdits(versions)
      // This holds in one direction only, since two different orders also contest the field.
      if (isContested) expect(first.both, JSON.stringify(versions)).toEqual(['lines'])
      for (const name of ['id', 'key'] as const) {
        const known = first.value.lines.flatMap((line) => line[name] ?? [])
        expect(new Set(known).size, `two lines of one ${name}: ${JSON.stringify(first)}`).toBe(known.length)
      }
      // The page may be read again before the user saves.
      const second = mergeEdits({ before: first.base, own: first.value, now })
      const both = JSON.stringify({ ...versions, first, second })
      expect(texts(second.value.lines), both).toEqual(texts(first.value.lines))
      if (isContested) expect(second.both, both).toEqual(['lines'])

      for (const isTheirs of [false, true]) {
        const { value } = mergeEdits(versions, isTheirs)
        const story = JSON.stringify({ isTheirs, ...versions, value })
        const winners = isTheirs ? [others, own] : [own, others]
        const subjects = [...before, ...own.lines, ...others.lines].map(subjectOf)
        // The preferred person's change or removal decides first, then the other's; an untouched
        // or added line comes from whoever has it. If one sets M1 to 5 and the other removes it,
        // the result is M1 with 5 or no M1, depending on `isTheirs`. Order is left out here by
        // sorting.
        const expected = [...new Set(subjects)].flatMap((id) => {
          const byChange = winners.find(({ deeds }) => deeds.changed.has(id) || deeds.removed.has(id))
          const version =
            byChange ?? winners.find(({ lines }) => lines.some((line) => subjectOf(line) === id))
          return version!.lines.filter((line) => subjectOf(line) === id)
        })
        expect(texts(value.lines).toSorted(), story).toEqual(texts(expected).toSorted())
        // Once the user has moved a line, the user's order may win, so the stored order is no
        // longer required.
        if (own.deeds.hasMoved) continue
        const known = texts(value.lines).filter((text) => texts(now.lines).includes(text))
        const order = texts(now.lines).filter((text) => known.includes(text))
        expect(known, `the order of others is gone: ${story}`).toEqual(order)
      }
    }
  },
)

test.each([
  ['a step that a colleague has put in between stays there', 'a b c', 'a B c d', 'a x b c y', 'a x B c d y'],
  ['a colleague’s order stays', 'a b c', 'a b C', 'c a b', 'C a b'],
  ['the own order stays', 'a b c', 'c a b', 'a b x c', 'c a b x'],
  ['a first line that a colleague has removed', 'a b', 'n a b', 'b', 'n b'],
])('%s', (_case, before, own, now, expected) => {
  // A capital marks a changed line, as the id stays in lower case: B is the new version of b. An
  // added line goes in after the one it followed, so d comes after c and before y; n, which
  // followed none, goes to the front.
  const steps = (text: string) => ({
    steps: text.split(' ').map((name) => ({ id: name.toLowerCase(), name })),
  })
  const merged = mergeEdits({ before: steps(before), own: steps(own), now: steps(now) })
  expect([merged.value, merged.both]).toEqual([steps(expected), []])
})

// Keys are otherwise ignored, as row 1 and row 7 show. Only the same set of keys in another order
// counts as a change.
test('the order of lines that only their keys tell apart is a change', () => {
  expect(isSameStored([{ key: 'name' }, { key: 'code' }], [{ key: 'code' }, { key: 'name' }])).toBe(false)
  expect(isSameStored([{ key: 'row 1', qty: 2 }], [{ key: 'row 7', qty: 2 }])).toBe(true)
})
