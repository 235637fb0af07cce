/*
 * Runs `usePolling` on fake timers and counts the runs of its task while the page is shown,
 * hidden, deactivated or unmounted. Time moves only through `pass`, so each count belongs to an
 * exact moment.
 */
import { mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { defineComponent, h, KeepAlive, ref } from 'vue'
import { deferred, mountComposable } from './testing'
import { usePolling } from './usePolling'

/**
 * The async variant lets promises settle between timers; the next pause starts in a `then`.
 */
const pass = vi.advanceTimersByTimeAsync

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

test('never has two runs under way, goes on after a failure and ends with its page', async () => {
  let run = deferred<void>()
  const task = vi.fn(() => (run = deferred()).promise)
  const { result, wrapper } = mountComposable(() => usePolling(task, 1000, { immediate: true }))
  await pass(5000)
  // Joins the run that is still open, so the count stays at one.
  void result.refresh()
  expect(task).toHaveBeenCalledTimes(1)
  run.reject({ handled: true })
  await pass(1000)
  expect(task).toHaveBeenCalledTimes(2)
  wrapper.unmount()
  // The run ends after its scope, so `isAwake` is false and no further pause begins.
  run.resolve()
  await pass(5000)
  expect(task).toHaveBeenCalledTimes(2)
})

test.each(['hidden', 'deactivated'])('rests while %s and catches up', async (how) => {
  const task = vi.fn()
  const isActive = ref(true)
  const page = defineComponent(() => {
    usePolling(task, 1000)
    return () => null
  })
  mount(() => h(KeepAlive, () => (isActive.value ? h(page) : null)))
  function show(isShown: boolean) {
    if (how === 'deactivated') isActive.value = isShown
    else vi.spyOn(document, 'visibilityState', 'get').mockReturnValue(isShown ? 'visible' : 'hidden')
    // The visibility is read anew when this event comes.
    document.dispatchEvent(new Event('visibilitychange'))
  }
  await pass(1500)
  show(false)
  await pass(5000)
  // One run at 1000 ms; the pause that would end at 2000 was stopped at 1500.
  expect(task).toHaveBeenCalledTimes(1)
  show(true)
  await pass(0)
  expect(task).toHaveBeenCalledTimes(2)
})

test('goes on while hidden for as long as it is asked to', async () => {
  const task = vi.fn()
  const isUrgent = ref(true)
  vi.spyOn(document, 'visibilityState', 'get').mockReturnValue('hidden')
  mountComposable(() => usePolling(task, 1000, { evenHidden: () => isUrgent.value }))
  await pass(2500)
  isUrgent.value = false
  await pass(5000)
  // Runs at 1000 and 2000 ms; the third pause is stopped at 2500.
  expect(task).toHaveBeenCalledTimes(2)
})
