/*
 * Checks which picks usePeopleScope keeps, in what order and for whom, with the real user store
 * and localStorage. start() fills the storage before it mounts, because the composable reads it
 * during set-up.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { useUserStore } from '@/stores/user'
import { mountComposable } from '@/composables/testing'
import { usePeopleScope } from './usePeopleScope'

/**
 * The owner is '1:3', tenant and user, and its colon is encoded as %3A.
 */
const KEY = 'kesto_erp_people_recent:v1:1%3A3:user'
const HOUR = 60 * 60 * 1000

function start(stored?: unknown) {
  localStorage.clear()
  if (stored) localStorage.setItem(KEY, JSON.stringify(stored))
  const user = useUserStore()
  user.user = { id: 3, username: 'sales', tenantId: 1, deptId: 5 }
  return { user, people: mountComposable(() => usePeopleScope()).result }
}

beforeEach(() => {
  // Stops just the Date, so that ages are exact to the millisecond while timers keep running.
  vi.useFakeTimers({ now: new Date('2025-03-01'), toFake: ['Date'] })
  return () => vi.useRealTimers()
})

test('the last picks come first, in requests and in lists', () => {
  // One hour short of the 720 that a pick lasts.
  const { people } = start([{ id: '2', at: Date.now() - 719 * HOUR }])
  people.remember([5, 7, '9'])
  people.scope.value = 'recent'
  expect(people.params.value).toEqual({ ids: '9,7,5,2' })
  const found = [{ id: 2 }, { id: '5' }, { id: 8 }, { id: 9 }]
  // Id 8 was not picked and drops out; 7 was picked but not found.
  expect(people.order(found).map(({ id }) => id)).toEqual([9, '5', 2])

  // Eleven picks, 20 to 30: the first one and all earlier ones fall out.
  people.remember(Array.from({ length: 11 }, (_, index) => index + 20))
  expect(people.recentIds.value).toEqual(['30', '29', '28', '27', '26', '25', '24', '23', '22', '21'])
  expect(JSON.parse(localStorage.getItem(KEY)!)).toHaveLength(10)
})

test('old, foreign and damaged picks are passed over', () => {
  const now = Date.now()
  const { people } = start([
    { id: '4', at: now },
    { id: '4', at: now - HOUR },
    { id: '5', at: now - 721 * HOUR },
    { id: '6', at: now + HOUR },
    { id: '07', at: now },
    { id: ['8'], at: now },
    { id: '9' },
    null,
  ])
  // None of these is a usable id, 2 ** 60 being beyond the safe integers.
  people.remember([0, -1, 2 ** 60, '012'])
  expect(people.recentIds.value).toEqual(['4'])
})

test('the picks and the scope belong to the user who is signed in', async () => {
  const { people, user } = start()
  const pickedBy = people.owner.value
  people.remember(8)
  people.scope.value = 'department'
  expect(people.params.value).toEqual({ sameDepartment: true, deptId: 5, includeChildren: false })

  user.user = { id: 4, username: 'other' }
  await nextTick()
  expect([people.scope.value, people.recentIds.value]).toEqual(['all', []])
  // Picked under the owner '1:3', so it isn't noted for user 4.
  people.remember(9, pickedBy)
  expect(people.recentIds.value).toEqual([])
  people.scope.value = 'department'
  expect(people.empty.value).toBe(true)

  user.user = { id: 3, username: 'sales', tenantId: 1 }
  expect(people.recentIds.value).toEqual(['8'])
  localStorage.setItem(KEY, JSON.stringify([{ id: '6', at: Date.now() }]))
  // A window gets no storage event for its own writing, so the test sends one.
  dispatchEvent(new StorageEvent('storage', { key: KEY }))
  expect(people.recentIds.value).toEqual(['6'])
})
