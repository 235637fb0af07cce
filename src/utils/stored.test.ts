/*
 * Checks how `latest` finds a record again after its list has changed, and when `noteSource`
 * reports ids that occur twice.
 */
import { expect, test, vi } from 'vitest'
import { latest, noteSource } from './stored'

test.each([
  ['id', [{ id: 1 }, { id: 2, name: '新' }]],
  ['code', [{ code: 'CNY' }, { code: 'USD', name: '新' }]],
  [
    'own number',
    [
      { materialCode: 'M1', woId: 1 },
      { materialCode: 'M1', woId: 2, name: '新' },
    ],
  ],
])('a record of a list is known by its %s, wherever it stands now', (_, now) => {
  const [first, second] = now
  // The order is the reverse of the new list, so a search by position would return the wrong
  // record.
  const given = [{ ...second, name: '旧' }, first!]
  noteSource(given, { renew: async () => true, now: () => now })
  expect(latest(given[0]!)).toBe(second)
  expect(latest(given[1]!)).toBe(first)
})

test('a list that mixes the records of two tables is told', () => {
  const error = vi.spyOn(console, 'error').mockReturnValue(undefined)
  const source = { renew: async () => true, now: () => undefined }
  noteSource({ orders: [{ id: 7 }], notices: [{ id: 7 }, { id: 8 }] }, source)
  // Id 7 stands in two separate lists here, which is allowed; twins count only within one array.
  expect(error).not.toHaveBeenCalled()
  noteSource(
    {
      todos: [
        { id: 7, kind: 'order' },
        { id: 7, kind: 'notice' },
      ],
    },
    source,
  )
  expect(error).toHaveBeenCalledOnce()
})
