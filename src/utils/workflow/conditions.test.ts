/*
 * Follows condition values both ways between what people write and what is stored.
 */
import { expect, it } from 'vitest'
import type { ConditionField, ConditionRule } from './design'
import { storedValue, writtenValue } from './conditions'

const options: ConditionField['options'] = [
  { label: '报废', value: 'SCRAP' },
  { label: '二级', value: 1 },
  // Labels that can't stand for their value in a list.
  { label: '1', value: 2 },
  { label: '让步，放行', value: 'PASS' },
]

// Commas go only where they group digits by threes: 1,23 stays as typed, and with IN the comma in
// 100,000 separates two values.
it.each<[Partial<ConditionField>, ConditionRule['operator'], string, string]>([
  [{ type: 'SELECT', options }, 'IN', '报废， 二级,别的', 'SCRAP,1,别的'],
  [{ type: 'SELECT', options }, 'EQ', '报废', 'SCRAP'],
  [{ type: 'NUMBER' }, 'GE', ' 1,234,567.5 ', '1234567.5'],
  [{ type: 'NUMBER' }, 'GE', '1,23', '1,23'],
  [{ type: 'NUMBER' }, 'IN', '100,000', '100,000'],
  [{ type: 'INPUT' }, 'EQ', '100,000', '100,000'],
])('%j %s %j is stored as %j', (field, operator, value, stored) => {
  expect(storedValue({ operator, value }, field)).toBe(stored)
})

it('shows options in words that lead back to their values', () => {
  // 2 stays because its label, 1, would be read back as another option's value; PASS has a comma
  // in its label, and GONE matches no option.
  const rule: ConditionRule = { operator: 'IN', value: 'SCRAP,1,2,PASS,GONE' }
  const field: Partial<ConditionField> = { type: 'SELECT', options }
  const value = writtenValue(rule, field)
  expect(value).toBe('报废,二级,2,PASS,GONE')
  expect(storedValue({ ...rule, value }, field)).toBe(rule.value)
})
