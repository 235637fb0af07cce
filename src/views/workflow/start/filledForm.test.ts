/*
 * Checks how entered values move to a changed form: by key first, then by label, and only into a
 * field of the same type.
 */
import { expect, it } from 'vitest'
import type { ProcessFormField } from '@/utils/workflow/design'
import { refill } from './filledForm'

const field = (name: string, label: string, type: ProcessFormField['type'], options?: string[]) => ({
  field: name,
  label,
  type,
  options,
  required: false,
  placeholder: '',
})
const amount = field('amount', '金额', 'NUMBER')

// In the third row both new fields are labelled 金额. `amount` takes the 5 by its key, which uses
// the source up, so `tax` gets nothing. In the fourth, key and label match but a number can't go
// into a date, so 金额 5 is left over.
it.each([
  ['by its key', [field('amount', '总金额', 'NUMBER')], { amount: 5 }, []],
  ['by its label', [field('total', '金额', 'NUMBER')], { total: 5 }, []],
  ['only once', [amount, field('tax', '金额', 'NUMBER')], { amount: 5, tax: undefined }, []],
  ['to none of another kind', [field('amount', '金额', 'DATE')], { amount: undefined }, ['金额 5']],
  ['to no field at all', [], {}, ['金额 5']],
])('what was entered goes to its field %s', (_how, now, values, lost) => {
  const filled = refill({ values: { amount: 5 }, left: [] }, [amount], now)
  expect(filled.values).toEqual(values)
  expect(filled.left.map(({ label, value }) => `${label} ${value}`)).toEqual(lost)
})

it('takes only a choice that is still offered', () => {
  const before = [field('seal', '印章', 'SELECT', ['公章', '合同章'])]
  const now = [field('seal', '印章', 'SELECT', ['公章'])]
  // 合同章 is no longer among the options, so the field comes back undefined although key and type
  // match.
  const choose = (seal: string) => refill({ values: { seal }, left: [] }, before, now).values.seal
  expect([choose('公章'), choose('合同章')]).toEqual(['公章', undefined])
})
