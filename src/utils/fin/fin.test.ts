/*
 * Pins down the month of a date, auxiliary items, capital numerals and the spreading of amounts
 * over bills. Bills are reduced to an id, an open amount and two dates, and a result to id:amount
 * pairs in map order, so the order of allocation is checked too.
 */
import { describe, expect, test } from 'vitest'
import { allocateToBills, settleAllBills } from './allocation'
import { auxNames, parseAuxItems } from './auxItems'
import { amountInCapitals } from './capitals'
import { formatPeriod, periodToMonth, toPeriod } from './period'

test('a period is the month at UTC+08:00', () => {
  // 16:30 UTC on 31 October is already 00:30 on 1 November at UTC+08:00, hence 202611.
  expect([
    toPeriod('2026-10-31T23:30:00'),
    toPeriod(Date.UTC(2026, 9, 31, 16, 30)),
    toPeriod('2026-03'),
  ]).toEqual([202610, 202611, 202603])
  expect([periodToMonth(202603), periodToMonth(0)]).toEqual(['2026-03', undefined])
  expect([formatPeriod(202603), formatPeriod(null)]).toEqual(['2026 年 3 月', '-'])
})

test('auxiliary items are read from the account and named in their fixed order', () => {
  expect([parseAuxItems({ auxItems: 'DEPT,PROJECT' }), parseAuxItems({ auxItems: '' })]).toEqual([
    ['DEPT', 'PROJECT'],
    [],
  ])
  expect(auxNames({ projectName: 'Alpha', customerName: '', deptName: 'Sales' })).toBe('Sales / Alpha')
})

// -0.001 rounds to zero cents and so loses its sign; 12.345 rounds up to 1235 cents.
test.each([
  [-0.001, '零元整'],
  ['x', '零元整'],
  [20.3, '贰拾元叁角'],
  [0.05, '伍分'],
  [1010.01, '壹仟零壹拾元零壹分'],
  [100010, '壹拾万零壹拾元整'],
  [1000000, '壹佰万元整'],
  [100000001, '壹亿零壹元整'],
  [1234567.89, '壹佰贰拾叁万肆仟伍佰陆拾柒元捌角玖分'],
  [12.345, '壹拾贰元叁角伍分'],
  [-3.2, '负叁元贰角'],
])('%s in capitals is %s', (value, text) => {
  expect(amountInCapitals(value)).toBe(text)
})

describe('bills', () => {
  const bill = (id: number, open: number, billDate?: string, dueDate?: string) => ({
    id,
    open,
    billDate,
    dueDate,
  })
  const openOf = ({ open }: { open: number }) => open
  const listed = (amounts: Map<number, number>) => [...amounts].map((pair) => pair.join(':')).join(' ')

  // In the first row the red bill raises 100 to 130, which covers 80 and then 50. In the second, a
  // missing due date sorts first, so 7 goes as 5 to bill 2 and 2 to bill 3.
  test.each([
    [
      'red ones first, then by age',
      [bill(2, 50, '2026-02-01'), bill(1, 80, '2026-01-05'), bill(3, -30, '2026-01-20')],
      100,
      '3:-30 1:80 2:50',
      0,
    ],
    [
      'then by due date and id',
      [bill(1, 5, '2026-01-01', '2026-03-01'), bill(3, 5, '2026-01-01'), bill(2, 5, '2026-01-01')],
      7,
      '2:5 3:2',
      0,
    ],
    ['no money', [bill(1, 50), bill(2, -30)], null, '2:-30 1:30', 0],
    ['only red ones', [bill(1, -30)], 20, '', 20],
    ['too much, to the cent', [bill(1, 0.1), bill(2, 0.2)], 1, '1:0.1 2:0.2', 0.7],
  ])('take an amount: %s', (_, bills, amount, taken, left) => {
    const result = allocateToBills(bills, amount, openOf)
    expect([listed(result.amounts), result.left]).toEqual([taken, left])
  })

  test('are settled in full, red ones only as far as the others go', () => {
    // The 50 absorbs 30 of the first red bill and 20 of the next, so bill 4 gets no entry.
    expect(listed(settleAllBills([bill(1, 50), bill(2, -30), bill(3, -30), bill(4, -5)], openOf))).toBe(
      '2:-30 3:-20 1:50',
    )
  })
})
