/*
 * Types a quantity and leaves the field: 1.5 passes for kg, but becomes NaN where serialEnabled is
 * 1.
 */
import { mount } from '@vue/test-utils'
import { expect, it } from 'vitest'
import QtyInput from './QtyInput.vue'

it.each([
  [{ unit: 'kg', serialEnabled: 0 }, '1.5', 1.5],
  [{ unit: '台', serialEnabled: 1 }, '1.5', Number.NaN],
  [{ unit: '台', serialEnabled: 1 }, '12', Number.NaN],
])('takes of %o only what there can be: %s', async (line, typed, qty) => {
  // The limit of 10 comes as an attribute, and 12 must fail on it.
  const field = mount(QtyInput, { props: { line }, attrs: { max: 10 } })
  const input = field.get('input')
  await input.setValue(typed)
  await input.trigger('blur')
  expect(field.emitted('update:value')!.at(-1)).toEqual([qty])
})
