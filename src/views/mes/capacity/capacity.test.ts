/*
 * Checks the load levels with their percentages, the length of a day range, and which calendar
 * entry holds for a work centre.
 */
import { expect, it } from 'vitest'
import { translate } from '@/utils/i18n'
import { daysOf, levelOf, settingOn, utilisationOf } from './capacity'

// 8.01 on 8 hours is over although its text rounds to 100%, and 10.71 on 12.6 is exactly 85% and
// must stay normal. A null text stands for the message about missing capacity.
it.each([
  [8, 8, 'high', '100%'],
  [8.01, 8, 'over', '100%'],
  [6.8, 8, 'normal', '85%'],
  [10.71, 12.6, 'normal', '85%'],
  [14.5, 100, 'normal', '15%'],
  [0, 8, 'idle', '0%'],
  [3, 0, 'over', null],
  [0, 0, 'off', '-'],
])('a load of %d on %d hours is %s', (load, capacity, level, text) => {
  const use = { load, capacity }
  expect([levelOf(use), utilisationOf(use)]).toEqual([level, text ?? translate('mes.capacity.noCapacity')])
})

it('counts both ends of a range and stops one day past the limit', () => {
  // 1 January to 2 April is 31 + 28 + 31 + 2 = 92 days, the longest range allowed; the four-year
  // range is cut at 93.
  const lengths = ['2026-01-01', '2026-04-02', '2030-01-01'].map((to) => daysOf('2026-01-01', to).length)
  expect(lengths).toEqual([1, 92, 93])
})

it("gives a work centre the factory's day unless it has its own", () => {
  const [factory, own] = [0, 2].map((id) => ({
    id,
    workCenterId: id,
    calDate: '2026-05-01',
    hours: id,
    remark: null,
  }))
  expect(settingOn([factory!, own!], '2026-05-01', 2)).toEqual({ own, effective: own })
  expect(settingOn([factory!, own!], '2026-05-01', 3)).toEqual({ own: undefined, effective: factory })
})
