/*
 * Tests the designer for form fields, and the rendered form that checks what a user enters. The
 * designer works on the reactive array it is given, so key order and options are read straight
 * from that array. Cards and buttons are found anew on each call, because moving or deleting a
 * field changes which card has an index.
 */
import { flushPromises, mount, type DOMWrapper } from '@vue/test-utils'
import { expect, it } from 'vitest'
import { reactive } from 'vue'
import type { ProcessFormField } from '@/utils/workflow/design'
import FormDesigner from './FormDesigner.vue'
import FormRender from '@/components/workflow/FormRender.vue'
import { emptyFormValues, newFormField } from '@/components/workflow/processForm'

/**
 * Starts from the defaults of a new field; the given values come last and win.
 */
const field = (key: string, values: Partial<ProcessFormField> = {}): ProcessFormField => ({
  ...newFormField([]),
  field: key,
  label: key,
  ...values,
})

function design(...given: ProcessFormField[]) {
  const fields = reactive(given)
  const wrapper = mount(FormDesigner, { props: { fields }, attachTo: document.body })
  // The name must match in full. Pass a card as the second argument where several cards have a
  // button of that name.
  const press = (name: string, within: Pick<DOMWrapper<Element>, 'findAll'> = wrapper) =>
    within
      .findAll('button')
      .find((button) => (button.attributes('aria-label') ?? button.text()) === name)!
      .trigger('click')
  const card = (index: number) => wrapper.findAll('.field-card')[index]!
  return { fields, wrapper, press, card, keys: () => fields.map((each) => each.field) }
}

// After the first of three is deleted, field2 and field3 remain. Counting the fields would give
// field3 again, so the next number has to follow the highest one: field4.
it('gives every new field a key of its own', async () => {
  const { fields, press, card, keys } = design()
  for (let count = 0; count < 3; count++) await press('添加字段')
  await press('删除', card(0))
  await press('添加字段')
  expect(keys()).toEqual(['field2', 'field3', 'field4'])
  expect(fields.at(-1)!.label).toBe('字段4')
})

// The button must remain the same element while its card moves, or the focus would be lost.
it('moves a field, and the keyboard stays with it', async () => {
  const { press, card, keys } = design(field('a'), field('b'), field('c'))
  const up = card(2).find<HTMLElement>('[aria-label="上移"]')
  up.element.focus()
  await up.trigger('click')
  await flushPromises()
  expect(keys()).toEqual(['a', 'c', 'b'])
  expect(document.activeElement).toBe(up.element)

  await up.trigger('click')
  await flushPromises()
  expect(keys()).toEqual(['c', 'a', 'b'])
  // At the top there is no further way up, so the focus passes to the button for moving down;
  // another press on 上移 changes nothing.
  expect(document.activeElement).toBe(card(0).find('[aria-label="下移"]').element)
  await press('上移', card(0))
  expect(keys()).toEqual(['c', 'a', 'b'])
})

// The input mixes the full-width and the ASCII comma. The repeated 年假 and the empty piece after
// the last comma are dropped.
it('takes options typed with either comma, each once', async () => {
  const { fields, card } = design(field('kind', { type: 'SELECT', options: ['年假'] }))
  await card(0).find('.options input').setValue('事假， 年假 ,病假,')
  expect(fields[0]!.options).toEqual(['年假', '事假', '病假'])
})

// Only the field whose type changes loses its trial value; the other keeps 王强.
it('forgets what was tried out when the field becomes another kind', async () => {
  const { fields, wrapper } = design(field('when'), field('who'))
  const inputs = () => wrapper.findAll<HTMLInputElement>('.preview input')
  await inputs()[0]!.setValue('下周')
  await inputs()[1]!.setValue('王强')
  fields[0]!.type = 'DATE'
  await flushPromises()
  expect(inputs().map(({ element }) => element.value)).toEqual(['', '王强'])
})

// Every plain object inherits a property named constructor, so this key shows that an inherited
// value is not taken for an entry. The wording follows the type: a date is chosen, a text is
// typed.
it('names the required fields that are still empty', async () => {
  const fields = [
    field('day', { label: '日期', type: 'DATE', required: true }),
    field('constructor', { label: '施工方', required: true }),
    field('note'),
  ]
  const wrapper = mount(FormRender, { props: { fields, model: reactive(emptyFormValues()) } })
  await expect(wrapper.vm.validate()).rejects.toBeDefined()
  await flushPromises()
  const errors = wrapper.findAll('.ant-form-item-explain-error').map((error) => error.text())
  expect(errors).toEqual(['请选择日期', '请输入施工方'])
})
