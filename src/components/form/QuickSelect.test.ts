/*
 * Checks both states of the select: the light picture it starts as, and the kit's real select that
 * takes its place on a click, focus or input. Whether the kit's component exists in the wrapper
 * tells the two apart.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { Select } from 'antdv-next'
import { expect, test, vi } from 'vitest'
import QuickSelect from './QuickSelect'

const options = [
  { value: 1, label: '个' },
  { value: 2, label: '箱' },
]

const mountSelect = (attrs: object = {}) =>
  mount(QuickSelect, { attrs: { options, showSearch: true, ...attrs }, attachTo: document.body })

test('shows the chosen option before anybody needs the list', () => {
  // The label comes from the options, then from the value itself, and otherwise the bare value is
  // shown: 9 has no option and stays 9.
  const texts = [
    { value: 2 },
    { value: { value: 9, label: '托盘' } },
    { value: 9 },
    { placeholder: '选填' },
  ].map((attrs) => {
    const wrapper = mountSelect(attrs)
    expect(wrapper.findComponent(Select).exists()).toBe(false)
    return wrapper.text()
  })
  expect(texts).toEqual(['箱', '托盘', '9', '选填'])
})

test('a click opens the list, and what is picked reaches the page', async () => {
  const update = vi.fn()
  const wrapper = mountSelect({ value: 1, 'onUpdate:value': update })
  await wrapper.get('.ant-select').trigger('click')
  await flushPromises()
  document.querySelectorAll<HTMLElement>('.ant-select-item-option')[1]!.click()
  expect(update.mock.calls[0]![0]).toBe(2)
})

test('the keyboard arrives in the real select, and no character gets lost', async () => {
  const search = vi.fn()
  const wrapper = mountSelect({ onSearch: search })
  const input = wrapper.get('input')
  input.element.focus()
  input.element.value = 'X1'
  // The text lands in the picture's input, which is about to be replaced; it must be carried over
  // and sent again as an input event.
  input.element.dispatchEvent(new Event('input'))
  await flushPromises()
  expect(search).toHaveBeenCalledWith('X1')
  expect(document.activeElement).toBe(wrapper.findComponent(Select).get('input').element)
})

test('a disabled one stays a picture', async () => {
  const wrapper = mountSelect({ disabled: true })
  await wrapper.get('.ant-select').trigger('click')
  expect(wrapper.findComponent(Select).exists()).toBe(false)
})
