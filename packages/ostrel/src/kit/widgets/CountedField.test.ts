import { mount } from '@vue/test-utils'
import { expect, it } from 'vitest'
import CountedField from './CountedField.vue'

it.each([
  ['abcdefgh', 'abcdefg', 'abcdefg'],
  ['abcdefgh', 'abcdefghi', 'abcdefgh'],
  ['abc', 'abcdef', 'abcde'],
])('a limit of 5 makes %s, edited to %s, %s', async (stored, typed, expected) => {
  const field = mount(CountedField, { props: { label: '', limit: 5, modelValue: stored } })
  await field.get('input').setValue(typed)
  expect(field.emitted('update:modelValue')?.at(-1)).toEqual([expected])
  expect(field.get('input').element.value).toBe(expected)
})
