/*
 * Checks which tasks can be chosen as parent or predecessor, and who may edit progress.
 */
import { expect, it } from 'vitest'
import type { ProjectTask } from '@/api/pm/task'
import { flattenTree } from '@/utils/pm/planning'
import { mayEditProgress, parentChoices, predecessorChoices } from './taskChoices'

/**
 * Each task is assigned to user 7, so in the cases below user 8 may edit only by the right to
 * plan.
 */
const task = (id: number, ...children: ProjectTask[]) =>
  ({ id, name: '', assigneeId: 7, children }) as ProjectTask

it('offers no descendant as parent, but as predecessor', () => {
  // Task 3 lies below 2, so it would close a circle as parent of 2 but may well precede it.
  const tasks = [task(1, task(2, task(3)), task(4))]
  expect(flattenTree(parentChoices(tasks, 2)).map(({ value }) => value)).toEqual([1, 4])
  expect(predecessorChoices(tasks, 2).map(({ value }) => value)).toEqual([1, 3, 4])
})

it.each([
  ['ACTIVE', task(1), { id: 7, plans: false }, true],
  ['ACTIVE', task(1), { id: 8, plans: false }, false],
  ['ACTIVE', task(1), { id: 8, plans: true }, true],
  ['ACTIVE', task(1, task(2)), { id: 7, plans: true }, false],
  ['SUSPENDED', task(1), { id: 7, plans: true }, false],
] as const)('decides who edits progress (%#)', (status, edited, user, allowed) =>
  expect(mayEditProgress({ status }, edited, user)).toBe(allowed),
)
