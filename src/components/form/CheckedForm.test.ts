import { mount } from '@vue/test-utils'
import { FormItem, Input, type FormInstance } from 'antdv-next'
import { expect, test, vi } from 'vitest'
import { defineComponent, h, reactive, shallowRef } from 'vue'
import CheckedForm from './CheckedForm'

const message = (input: Element) =>
  document.getElementById(input.getAttribute('aria-describedby') ?? '')?.textContent

test('a failed check leads to the first fault, whose message belongs to its field', async () => {
  const model = reactive({ code: 'A', name: '', phone: '' })
  const form = shallowRef<FormInstance | null>(null)
  const item = (name: keyof typeof model) =>
    h(
      FormItem,
      { name, label: name === 'phone' ? undefined : name, rules: [{ required: true, message: `${name}?` }] },
      () => h(Input, { value: model[name], 'onUpdate:value': (text: string) => (model[name] = text) }),
    )
  const page = defineComponent(
    () => () =>
      h(CheckedForm, { ref: form as never, model }, () => [item('code'), item('name'), item('phone')]),
  )
  const [, name, phone] = mount(page, { attachTo: document.body }).findAll('input')
  const scroll = vi.spyOn(Element.prototype, 'scrollIntoView').mockReturnValue()
  const faults = () =>
    [name!, phone!].map(({ element }) => [element.getAttribute('aria-invalid'), message(element)])
  // In a table's cell, the column's title takes the label's place.
  for (const input of [name!, phone!])
    await vi.waitFor(() => expect(input.attributes()).toMatchObject({ 'aria-required': 'true' }))

  await expect(form.value!.validate()).rejects.toMatchObject({ errorFields: [{}, {}] })
  await vi.waitFor(() => expect(document.activeElement).toBe(name!.element))
  expect(scroll.mock.contexts).toEqual([name!.element.closest('.ant-form-item')])
  const missing = ['true', 'phone?']
  expect(faults()).toEqual([['true', 'name?'], missing])

  await name!.setValue('甲')
  await vi.waitFor(() => expect(faults()).toEqual([[null, undefined], missing]))
  scroll.mockRestore()
})
