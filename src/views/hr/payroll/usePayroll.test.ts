/*
 * Runs the payroll composable in a bare effect scope, without a component, against a mocked API
 * whose answers each test sets. One test lets an older detail request answer last; the others move
 * the clock to pin the default month and the year at which the page opens. A test that fakes the
 * clock gives it back when it is finished.
 */
import { flushPromises } from '@vue/test-utils'
import { expect, onTestFinished, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { getPayroll, listPayrolls, type PayrollRun } from '@/api/hr/payroll'
import { deferred } from '@/composables/testing'
import { defaultPayrollPeriod, usePayroll } from './usePayroll'

vi.mock('@/api/hr/payroll')

const run = (id: number) => ({ id }) as PayrollRun

test('the buttons are never those of another run than the selected one', async () => {
  vi.mocked(listPayrolls).mockResolvedValue({ records: [1, 2, 3].map(run), total: 3 })
  const late = deferred<PayrollRun>()
  vi.mocked(getPayroll).mockImplementation(async (id) => (id === 2 ? late.promise : run(id)))
  const { run: shown, selectedId } = effectScope().run(usePayroll)!
  await flushPromises()
  expect(shown.data.value?.id).toBe(1)

  selectedId.value = 2
  await flushPromises()
  // Run 2 is still pending: the data empties at once rather than leave run 1 under the new
  // selection.
  expect(shown.data.value).toBeUndefined()
  selectedId.value = 3
  await flushPromises()
  // Answers when run 3 is already shown, so a loader that took the last answer to arrive would
  // show 2.
  late.resolve(run(2))
  await flushPromises()
  expect(shown.data.value?.id).toBe(3)
})

// The instants lie on both sides of midnight at UTC+8: the 14th still offers December, the 15th
// January.
test.each([
  ['2026-01-14T15:59:00Z', 202_512],
  ['2026-01-14T16:00:00Z', 202_601],
])('at %s the month offered is %i', (now, period) => {
  vi.useFakeTimers({ now: new Date(now) })
  onTestFinished(() => void vi.useRealTimers())
  expect(defaultPayrollPeriod()).toBe(period)
})

test.each([
  ['without a run yet, the page opens at the year before', [2026], 2026],
  ['of a company without any, it stays at the current one', [], 2027],
  ['with a run, too', [2026, 2027], 2027],
])('in a new year %s', async (_, yearsWithRuns, opened) => {
  // Timers stay real, so that flushPromises can settle.
  vi.useFakeTimers({ now: new Date('2027-01-04T02:00:00Z'), toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  // Each run's id is its year, so the selected id tells which year's list it came from.
  vi.mocked(listPayrolls).mockImplementation(async ({ year }) => {
    const records = yearsWithRuns.includes(year!) ? [run(year!)] : []
    return { records, total: records.length }
  })
  vi.mocked(getPayroll).mockImplementation(async (id) => run(id))

  const { year, selectedId } = effectScope().run(usePayroll)!
  await flushPromises()
  expect([year.value, selectedId.value]).toEqual([
    opened,
    yearsWithRuns.includes(opened) ? opened : undefined,
  ])
})
