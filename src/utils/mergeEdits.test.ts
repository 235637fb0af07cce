import { expect, test } from 'vitest'
import { mergeEdits } from './mergeEdits'

const line = (key: string, id: number | undefined, qty: number) => ({ key, id, qty })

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
])('%s', (_case, before, own, now, value, theirs, both) => {
  expect(mergeEdits<object>({ before, own, now })).toEqual({ value, theirs, both })
})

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
    'one line changed by both',
    [line('a', 1, 1)],
    [line('a', 1, 2)],
    [line('x', 1, 3)],
    [line('x', 1, 2)],
    true,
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
  const now = [line('x', 11, 1), line('y', 12, 4)]
  const first = mergeEdits({
    before: { lines: [line('a', 1, 1), line('b', 2, 1)] },
    own: { lines: [line('a', 1, 5), line('b', 2, 1)] },
    now: { lines: now },
  })
  const second = mergeEdits({ before: { lines: now }, own: first.value, now: { lines: [line('z', 21, 1)] } })
  expect(second.value.lines.map(({ qty }) => qty)).toEqual([5])
})

test('amounts that stand at their places are no ticks', () => {
  const year = Array<number>(12).fill(1000)
  const merged = mergeEdits({
    before: { months: year },
    own: { months: year.with(2, 2000) },
    now: { months: year.with(5, 500) },
  })
  expect(merged.both).toEqual(['months'])
})
