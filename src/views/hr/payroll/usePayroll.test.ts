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
  const { head, selectedId } = effectScope().run(usePayroll)!
  await flushPromises()
  expect(head.value?.id).toBe(1)

  selectedId.value = 2
  await flushPromises()
  expect(head.value).toBeUndefined()
  selectedId.value = 3
  await flushPromises()
  late.resolve(run(2))
  await flushPromises()
  expect(head.value?.id).toBe(3)
})

test.each([
  ['2026-01-14T15:59:00Z', 202_512],
  ['2026-01-14T16:00:00Z', 202_601],
])('at %s the month offered is %i', (now, period) => {
  vi.useFakeTimers({ now: new Date(now) })
  onTestFinished(() => void vi.useRealTimers())
  expect(defaultPayrollPeriod()).toBe(period)
})
