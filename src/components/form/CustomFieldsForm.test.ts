/*
 * Checks the inputs drawn for configurable fields and the texts they leave in the values object.
 * mountForm passes that object in as reactive and hands it back, since the component writes
 * answers straight into it. The last case puts the fields into a CheckedForm to see how required
 * answers are validated there.
 */
import { mount } from '@vue/test-utils'
import { Select, Switch, type FormInstance } from 'antdv-next'
import { expect, test } from 'vitest'
import { defineComponent, h, reactive, shallowRef } from 'vue'
import type { CustomFieldDef, CustomFieldValues } from '@/api/system/customField'
import type { CustomFieldType } from '@/enums'
import CheckedForm from './CheckedForm'
import CustomFieldsForm from './CustomFieldsForm.vue'

/**
 * The type doubles as key and label, so an answer is found under its type, as in written.NUMBER;
 * more can override that.
 */
const field = (fieldType: CustomFieldType | 'OTHER', more: Partial<CustomFieldDef> = {}) =>
  ({ fieldKey: fieldType, label: fieldType, fieldType, ...more }) as CustomFieldDef

function mountForm(fields: CustomFieldDef[], values: CustomFieldValues = {}, props: object = {}) {
  const written = reactive(values)
  return { written, form: mount(CustomFieldsForm, { props: { fields, values: written, ...props } }) }
}

test('numbers and yes-no answers are kept as texts', async () => {
  const { written, form } = mountForm([field('NUMBER'), field('BOOL')], { NUMBER: '0' })
  const number = form.find('input')
  expect(number.element.value).toBe('0')
  expect(form.find('[role=switch]').attributes('aria-checked')).toBe('false')
  // A cleared number is kept as an empty text, not as null or 0.
  for (const [typed, kept] of [
    ['12.5', '12.5'],
    ['', ''],
  ] as const) {
    await number.setValue(typed)
    expect(written.NUMBER).toBe(kept)
  }
  // BOOL starts without a value, which shows as off; the first click stores 'true', the second
  // 'false'.
  for (const kept of ['true', 'false']) {
    await form.findComponent(Switch).trigger('click')
    expect(written.BOOL).toBe(kept)
  }
})

test('every type has its input, an unknown one only its label', async () => {
  const { form } = mountForm(
    [
      field('TEXT', { required: 1, remark: '帮助' }),
      field('TEXTAREA'),
      field('SELECT', { options: 'A，B' }),
      field('OTHER'),
    ],
    { TEXT: '文' },
    { disabled: true, title: '扩展信息' },
  )
  expect(form.find('h3').text()).toBe('扩展信息')
  expect(form.findAll('label').map((label) => label.text())).toEqual(['TEXT', 'TEXTAREA', 'SELECT', 'OTHER'])
  expect(form.findAll('.ant-form-item-required')).toHaveLength(1)
  expect(form.text()).toContain('帮助')
  expect(form.findAll('input, textarea').every((input) => (input.element as HTMLInputElement).disabled)).toBe(
    true,
  )
  // The options come as one text, here split at a full-width comma.
  expect(form.findComponent(Select).props('options')).toEqual([
    { label: 'A', value: 'A' },
    { label: 'B', value: 'B' },
  ])
  expect(mountForm([]).form.text()).toBe('')
})

test('the form marks a missing answer, but a switch that is off is one', async () => {
  const fields = [field('TEXT', { required: 1 }), field('BOOL', { required: 1 })]
  const model = reactive({ cf: {} })
  const form = shallowRef<FormInstance | null>(null)
  const input = () => h(CustomFieldsForm, { fields, values: model.cf })
  mount(defineComponent(() => () => h(CheckedForm, { ref: form as never, model }, input)))
  // The length of errorFields has to match too, so the untouched BOOL, though required, counts as
  // answered.
  await expect(form.value!.validate()).rejects.toMatchObject({
    errorFields: [{ name: ['cf', 'TEXT'], errors: ['请填写TEXT'] }],
  })
})
