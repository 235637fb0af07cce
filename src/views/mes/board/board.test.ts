/*
 * Covers the board's refresh rhythm, its handling of late and failed answers, and the helpers that
 * filter orders and write texts. The tests of useBoard replace the client's get, so that requests
 * can be counted and answered in a chosen order.
 */
import { flushPromises } from '@vue/test-utils'
import { afterEach, expect, it, vi } from 'vitest'
import { apiClient, markHandled } from '@/api/client'
import type { BoardOrder } from '@/api/mes/board'
import { deferred, mountComposable } from '@/composables/testing'
import { formatEta, formatOpSummary } from '@/utils/mes/board'
import { filterOrders } from './orderFilter'
import { useBoard } from './useBoard'

afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

it('refreshes every half minute, but not while hidden, switched off or left', async () => {
  vi.useFakeTimers()
  const get = vi.spyOn(apiClient, 'get').mockResolvedValue({})
  const hidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(false)
  const { result, wrapper } = mountComposable(useBoard)
  // Returns the total of requests so far, so the first 1 below is the initial load alone and a
  // skipped tick repeats the number before it.
  async function requestsAfterTick(change: () => unknown) {
    change()
    // Lets the watchers run first, so that the timer is already paused or resumed when the clock
    // moves on.
    await vi.advanceTimersByTimeAsync(0)
    await vi.advanceTimersByTimeAsync(30_000)
    return get.mock.calls.length
  }
  expect(await requestsAfterTick(() => hidden.mockReturnValue(true))).toBe(1)
  expect(await requestsAfterTick(() => hidden.mockReturnValue(false))).toBe(2)
  expect(await requestsAfterTick(() => (result.autoRefresh.value = false))).toBe(2)
  expect(await requestsAfterTick(() => (result.autoRefresh.value = true))).toBe(3)
  expect(await requestsAfterTick(() => wrapper.unmount())).toBe(3)
})

it("drops the previous line's late answer, and keeps the last one through a failure", async () => {
  const slow = deferred<object>()
  vi.spyOn(apiClient, 'get')
    .mockReturnValueOnce(slow.promise)
    .mockResolvedValueOnce({ kpi: { lines: 1 } })
    .mockImplementation(() => markHandled(new Error('offline')))
  const { lineId, last, isStale, reload } = mountComposable(useBoard).result
  lineId.value = 3
  await flushPromises()
  slow.resolve({ kpi: { lines: 5 } })
  await flushPromises()
  await reload()
  expect([last.value?.board.kpi?.lines, isStale.value]).toEqual([1, true])
})

it('shows the orders that pass both the filter and the keyword', () => {
  const orders = [
    { woNo: 'WO1', risk: 'OVERDUE', customerName: 'Nordlicht' },
    { woNo: 'WO2', risk: 'AT_RISK', customerName: null },
    { woNo: 'WO3', risk: 'ON_TIME', customerName: 'Nordlicht' },
  ] as BoardOrder[]
  // The keyword matches despite its blanks and capitals. WO3 has the right customer but no risk,
  // and WO2 has the risk but no customer name.
  expect(filterOrders(orders, 'RISK', ' NORD ')).toEqual([orders[0]])
})

it("counts days by the company's calendar", () => {
  // At this moment the company's calendar already shows 10 March, so the 14th is 4 days away. The
  // 9th has gone by and reads as today too.
  vi.useFakeTimers({ now: Date.parse('2026-03-09T17:00:00Z') })
  expect([null, '2026-03-09', '2026-03-10', '2026-03-11', '2026-03-14'].map(formatEta)).toEqual([
    '无法预计',
    '今天',
    '今天',
    '明天',
    '4 天后',
  ])
})

it('leaves out of a summary what an operation does not have', () => {
  const op = { seq: 10, name: '装配', goodQty: 4, scrapQty: 0, todayGood: 4, eta: '2026-03-14' }
  expect(formatOpSummary({ ...op, state: 'DOING' }, 9)).toBe(
    '10 装配 · 进行中 · 完成 4/9 · 今日 4 · 预计 03-14',
  )
  // The operation still has an eta, but a finished one doesn't show it, and a todayGood of 0 drops
  // that part.
  expect(formatOpSummary({ ...op, state: 'DONE', todayGood: 0 }, 4)).toBe('10 装配 · 已完成 · 完成 4/4')
})
