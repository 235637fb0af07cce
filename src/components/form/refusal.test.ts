/*
 * Mounts number inputs with real components around them and checks that a text the field can't
 * take holds back sending until it is mended. The first test goes through a form, by validate and
 * by submit; the second has no form and clicks buttons beside the field. Both attach the page to
 * the document body, because they compare document.activeElement and the first also looks up an
 * element by id.
 */
import { mount } from '@vue/test-utils'
import { Button, FormItem, type FormInstance } from 'antdv-next'
import { expect, test, vi } from 'vitest'
import { defineComponent, h, reactive, shallowRef } from 'vue'
import { useAction } from '@/composables/useAction'
import { modal } from '@/ui'
import CheckedForm from './CheckedForm'
import NumberInput from './NumberInput.vue'

type Amount = number | null

/**
 * Writes each update straight back into the reactive model, so the model shows what the field
 * took. With a max of 68, the 500 typed in both tests is out of range, while 45.50 and 50 fit.
 */
function amountOf(model: Record<string, Amount>, name: string) {
  return h(NumberInput, {
    value: model[name]!,
    max: 68,
    'onUpdate:value': (amount: Amount) => (model[name] = amount),
  })
}

test('a form waits for what its fields could not take', async () => {
  const model = reactive<Record<string, Amount>>({ qty: null, price: 52 })
  const form = shallowRef<FormInstance | null>(null)
  const finish = vi.fn()
  const items = () =>
    Object.keys(model).map((name) => h(FormItem, { name, label: name }, () => amountOf(model, name)))
  const page = mount(
    defineComponent(() => () => h(CheckedForm, { ref: form as never, model, onFinish: finish }, items)),
    { attachTo: document.body },
  )
  const [qty, price] = page.findAll('input')
  // Follows the link from the input to its message, so a reason that is shown but not tied to the
  // field by aria-describedby counts as missing.
  const reason = () =>
    document.getElementById(price!.element.getAttribute('aria-describedby') ?? '')?.textContent

  await price!.setValue('45,50')
  await price!.trigger('keydown', { key: 'Enter' })
  await expect(form.value!.validate()).rejects.toThrow()
  await vi.waitFor(() => expect(document.activeElement).toBe(price!.element))
  await page.get('form').trigger('submit')
  await vi.waitFor(() => expect(reason()).toBe('不是有效的数字'))
  // By now Enter, validate and submit have all been tried, and the text still stands as it was
  // typed.
  expect([finish.mock.calls, price!.element.value]).toEqual([[], '45,50'])

  await price!.setValue('45.50')
  await form.value!.validate()
  await page.get('form').trigger('submit')
  await vi.waitFor(() => expect(finish).toHaveBeenCalledOnce())

  await qty!.setValue('500')
  expect(page.findAll('[data-refused]')).toHaveLength(1)
  // The model began with null for qty. The write counts as a change only because the refused 500
  // has replaced that null; otherwise Vue would trigger nothing and the text would stay.
  Object.assign(model, { qty: null })
  await vi.waitFor(() => expect([page.findAll('[data-refused]').length, qty!.element.value]).toEqual([0, '']))
})

test('without a form, no button sends what a field beside it could not take', async () => {
  const model = reactive<Record<string, Amount>>({ qty: 5 })
  const save = vi.fn(() => Promise.resolve())
  const remove = vi.fn(() => Promise.resolve())
  // Confirms at once, so the action with a confirm setting runs on the click alone.
  vi.spyOn(modal, 'confirm').mockImplementation((settings) => settings.onOk?.())
  const page = mount(
    defineComponent(() => {
      const actions = [useAction(save), useAction(remove, { confirm: { title: '？', okType: 'danger' } })]
      return () => [amountOf(model, 'qty'), actions.map((action) => h(Button, { onClick: () => action() }))]
    }),
    { attachTo: document.body },
  )
  const input = page.get('input')
  // The counts are totals since the start of the test: [0, 1] and then [1, 2] means that the
  // second round ran each action once.
  const press = async () => {
    for (const button of page.findAll('button')) await button.trigger('click')
    return [save, remove].map(({ mock }) => mock.calls.length)
  }

  await input.setValue('500')
  expect(await press()).toEqual([0, 1])
  expect(document.activeElement).toBe(input.element)
  await input.setValue('50')
  expect(await press()).toEqual([1, 2])
})
