import { mount } from '@vue/test-utils'
import { Select, Switch } from 'antdv-next'
import { expect, test } from 'vitest'
import { reactive } from 'vue'
import type { CustomFieldDef, CustomFieldValues } from '@/api/system/customField'
import type { CustomFieldType } from '@/enums'
import CustomFieldsForm from './CustomFieldsForm.vue'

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
  for (const [typed, kept] of [
    ['12.5', '12.5'],
    ['', ''],
  ] as const) {
    await number.setValue(typed)
    expect(written.NUMBER).toBe(kept)
  }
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
  expect(form.findComponent(Select).props('options')).toEqual([
    { label: 'A', value: 'A' },
    { label: 'B', value: 'B' },
  ])
  expect(mountForm([]).form.text()).toBe('')
})
