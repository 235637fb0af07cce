/*
 * Checks which branch a request takes, by way of chooseBranch on small flows built with the design
 * helpers. Each flow has one conditional branch and a default one, so the name that comes back
 * tells whether the rules held.
 */
import { expect, it } from 'vitest'
import type { ConditionOperator } from '../../../src/enums.ts'
import type { Fields } from '../../module.ts'
import { chooseBranch } from './conditions.ts'
import { choose, flow, otherwise, rule, when } from './design.ts'

const way = (rules: Parameters<typeof when>[1], values: Fields) =>
  chooseBranch(flow(choose('判断', when('特殊', rules), otherwise())).next!, values)?.name

// Columns are the field's value, the operator, the wanted text and whether the rule holds. An
// empty value meets only NE, while 0 counts as a value; a blank wanted text or an unknown operator
// fails.
it.each<[unknown, ConditionOperator, string, boolean]>([
  [1000, 'EQ', '1000.00', true],
  ['900', 'GE', '1000', false],
  [1000, 'GE', '1000', true],
  ['2026-03-02', 'GT', '2026-03-01', true],
  ['2026-03-02', 'LT', '2026-03-02', false],
  ['公章', 'IN', '合同专用章， 公章', true],
  ['公', 'IN', '公章,合同专用章', false],
  ['寄往广州的样品', 'CONTAINS', '广州', true],
  ['公章', 'NE', '公章', false],
  [undefined, 'NE', '公章', true],
  ['', 'LT', '5', false],
  [0, 'LT', '5', true],
  [5, 'LE', ' ', false],
  ['x', 'eval' as ConditionOperator, 'x', false],
])('%j %s %j: %s', (value, operator, wanted, holds) => {
  expect(way([rule('field', operator, wanted)], { field: value })).toBe(holds ? '特殊' : '其他情况')
})

it('takes a way when one of its groups holds as a whole', () => {
  const rules = [rule('days', 'GT', 3), [rule('city', 'EQ', '香港'), rule('budget', 'GE', 3000)]]
  expect(way(rules, { days: 4 })).toBe('特殊')
  expect(way(rules, { days: 1, city: '香港', budget: 2999 })).toBe('其他情况')
  expect(way(rules, { days: 1, city: '香港', budget: 3000 })).toBe('特殊')
  // Fields are looked up as data, never along the prototype.
  expect(way([rule('constructor', 'NE', 'x')], {})).toBe('特殊')
  // A lookup along the prototype would find the Object function, whose text contains "Object".
  expect(way([rule('constructor', 'CONTAINS', 'Object')], {})).toBe('其他情况')
})
