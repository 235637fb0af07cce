/*
 * Checks the planning and project helpers: week ranges, tree order, index tags, actual cost and
 * the texts of status changes.
 */
import { expect, test } from 'vitest'
import { flattenTree, leafNodes, weekRange } from './planning'
import { performanceIndexTag, projectActualCost, projectStatusTransitions } from './project'

// The last date is 16:00 UTC on Sunday 1 March, which is already Monday 2 March at UTC+8, so the
// week must follow that zone and not UTC.
test.each(['2026-03-02', '2026-03-04', '2026-03-08', Date.UTC(2026, 2, 1, 16)])(
  'the week of %s runs from Monday to Sunday',
  (date) => {
    expect(weekRange(date)).toEqual(['2026-03-02', '2026-03-08'])
  },
)

test('a tree is listed depth first', () => {
  interface Task {
    id: number
    children?: Task[]
  }
  const tree: Task[] = [
    {
      id: 1,
      children: [
        { id: 2, children: [{ id: 3 }] },
        { id: 4, children: [] },
      ],
    },
  ]
  expect(flattenTree(tree).map(({ id, level }) => `${id}@${level}`)).toEqual(['1@0', '2@1', '3@2', '4@1'])
  expect(leafNodes(tree).map(({ id }) => id)).toEqual([3, 4])
})

test('figures may be missing or come as text', () => {
  expect([1, '0.95', 0, null].map(performanceIndexTag)).toEqual([
    { text: '1.00', color: 'green' },
    { text: '0.95', color: 'red' },
    { text: '0.00', color: 'red' },
    { text: '-' },
  ])
  expect(projectActualCost({ expenseCost: '120.5' })).toBe(120.5)
})

test('every status action has its label and its tip', () => {
  const texts = Object.values(projectStatusTransitions)
    .flat()
    .flatMap(({ label, tip }) => [label, tip])
  // A text that still starts with pm. is an untranslated key; comparing with an empty list shows
  // which ones when the test fails.
  expect(texts.filter((text) => text.startsWith('pm.'))).toEqual([])
})
