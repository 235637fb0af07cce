/*
 * Tests the screen runner and the share page against a simulated clock: rotation, pausing, reuse
 * of data, and recovery from failures. The runner is mounted in a small host component with a fake
 * fetcher, the share page with a mocked HTTP call. The tests step through time in seconds, and
 * each wait continues from the one before it.
 */
import { mount } from '@vue/test-utils'
import axios from 'axios'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { mountComposable } from '@/composables/testing'
import SharePage from './share.vue'
import { useRunner } from './useRunner'

// Only the route is replaced, to give the page a share token; the rest of the router module stays
// real.
vi.mock('vue-router', async (original) => ({
  ...(await original<object>()),
  useRoute: () => ({ params: { token: 'abc' } }),
}))

beforeEach(() => {
  // The start time is fixed because the failure message below contains the time of the data.
  vi.useFakeTimers({ now: new Date('2024-05-03T08:15:00+08:00') })
})
afterEach(() => {
  // Real timers and unspied functions come back after each test, so a replaced axios.get can't
  // leak into the next one.
  vi.useRealTimers()
  vi.restoreAllMocks()
})

/**
 * The async form also lets promises settle between timers, so fetches started by a timer finish
 * within the wait.
 */
const wait = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000)

/**
 * The fetcher answers with the requested key, so a test can see whose data is shown. Leaving out
 * the interval leaves the choice to the runner.
 */
function run(keys: string[], interval?: number) {
  const fetcher = vi.fn(async (key: string) => ({ workCenter: key }))
  const settings = { screens: keys.map((key) => ({ key })), interval, fetcher }
  const { result, wrapper } = mountComposable(() => useRunner(settings))
  return { ...result, fetcher, wrapper }
}

it('rotates no faster than every ten seconds, reuses fresh data and stops when it goes', async () => {
  const { key, fetcher, wrapper } = run(['A', 'B'], 5)
  await wait(9)
  expect(key.value).toBe('A')
  // Now 25 seconds in: at 10 it moved to B and at 20 back to A. With the requested 5 seconds it
  // would be on B.
  await wait(16)
  expect(key.value).toBe('A')
  // A is fetched once although it was shown twice, because its data was still fresh on return.
  expect(fetcher.mock.calls.flat()).toEqual(['A', 'B'])
  wrapper.unmount()
  await wait(100)
  expect(fetcher).toHaveBeenCalledTimes(2)
})

it('keeps its beat through a pause, and gives a chosen screen a whole interval', async () => {
  const { key, playing, choose } = run(['A', 'B'])
  playing.value = false
  await wait(100)
  playing.value = true
  // The beat falls every 60 seconds from the start, and the one at 60 passed during the pause. The
  // next is at 120, so at 119 it is still A and by 150 it is B.
  await wait(19)
  expect(key.value).toBe('A')
  await wait(31)
  expect(key.value).toBe('B')
  // Chooses the screen already shown, which still restarts the interval: the old beat would have
  // changed it 30 seconds later, now it takes 60.
  choose(1)
  await wait(59)
  expect(key.value).toBe('B')
  await wait(1)
  expect(key.value).toBe('A')
})

it('keeps the last data with their time through a failure, and recovers', async () => {
  const { answer, error, fetcher } = run(['A'])
  // The first fetch has already run during mounting, so the rejection hits the refresh at 30
  // seconds and the one at 60 succeeds again.
  fetcher.mockRejectedValueOnce(new Error('断网'))
  await wait(30)
  expect([answer.value?.data, error.value]).toEqual([{ workCenter: 'A' }, '断网，显示的是 08:15 的数据'])
  await wait(30)
  expect(error.value).toBe('')
})

it('tries a failed link again every half minute, one request at a time', async () => {
  // The request itself succeeds and the failure is in the body's code, so the page has to look
  // there to show the message.
  const get = vi.spyOn(axios, 'get').mockResolvedValue({ data: { code: 400, msg: '已停用' } })
  const page = mount(SharePage)
  await wait(29)
  expect(page.text()).toContain('已停用1 秒后重试')
  await wait(1)
  expect(page.text()).toContain('30 秒后重试')
  // This request never settles. The countdown then stays at 0 and no further call is made, which
  // leaves three: at the start, at 30 and at 60 seconds.
  get.mockReturnValue(new Promise(() => {}))
  await wait(100)
  expect(page.text()).toContain('已停用0 秒后重试')
  expect(get).toHaveBeenCalledTimes(3)
})
