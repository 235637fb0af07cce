/*
 * Checks that typing can't push a field past its limit, while a stored text that is already too
 * long may still be shortened.
 */
import { mount } from '@vue/test-utils'
import { expect, it } from 'vitest'
import CountedField from './CountedField.vue'

it.each<[string, string, string, number?]>([
  ['abcdefgh', 'abcdefg', 'abcdefg'],
  ['abcdefgh', 'abcdefghi', 'abcdefgh'],
  ['abc', 'abcdef', 'abcde'],
  ['abcde', 'abXYcde', 'abcde', 4],
  ['😀😀😀', '😀😀😀ab', '😀😀😀ab'],
])('a limit of 5 makes %s, edited to %s, %s', async (stored, typed, expected, caret = typed.length) => {
  const field = mount(CountedField, { props: { label: '', limit: 5, modelValue: stored } })
  const input = field.get('input')
  input.element.value = typed
  // The insertion ends at the caret: in `abXYcde` with caret 4, `XY` goes and the tail stays.
  input.element.setSelectionRange(caret, caret)
  await input.trigger('input')
  expect(field.emitted('update:modelValue')?.at(-1)).toEqual([expected])
  expect(field.get('input').element.value).toBe(expected)
})
