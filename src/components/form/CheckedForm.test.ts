/*
 * Mounts CheckedForm around real form items to check where faults get marked, where the focus
 * goes, when a submit is passed on and which field a label belongs to. Typing goes through the
 * inputs' events, which the form takes as the user being in that field; writing to the model is a
 * change by the program. The wrappers are attached to the document because focus and lookups by id
 * need it.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { FormItem, Input, type FormInstance } from 'antdv-next'
import { expect, test, vi } from 'vitest'
import { defineComponent, h, reactive, shallowRef } from 'vue'
import RecheckOn from '@/components/common/RecheckOn'
import { deferred } from '@/composables/testing'
import { useInputScope, type InputScope } from '@/composables/inputScope'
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
  // contexts holds the element of each scroll call, so this also proves that nothing but the first
  // faulty item was scrolled to.
  expect(scroll.mock.contexts).toEqual([name!.element.closest('.ant-form-item')])
  const missing = ['true', 'phone?']
  expect(faults()).toEqual([['true', 'name?'], missing])

  await name!.setValue('甲')
  await vi.waitFor(() => expect(faults()).toEqual([[null, undefined], missing]))
  scroll.mockRestore()
})

test('only what the user has changed turns red, and what is red is looked at again', async () => {
  const filled = (warehouse: string) => reactive({ kind: '采购入库', warehouse, slots: '' })
  const model = shallowRef(filled('总仓'))
  const item = (name: 'kind' | 'warehouse' | 'slots') => {
    const fill = (text: string) => (model.value[name] = text)
    return h(FormItem, { name, rules: [{ required: true, message: `${name}?` }] }, () => [
      h(Input, { value: model.value[name], 'onUpdate:value': fill }),
      name === 'slots' && h(RecheckOn, { value: model.value.warehouse }),
    ])
  }
  const page = mount(
    defineComponent(
      () => () =>
        h(CheckedForm, { model: model.value }, () => [item('kind'), item('warehouse'), item('slots')]),
    ),
    { attachTo: document.body },
  )
  const [kind, warehouse] = page.findAll('input')
  const faults = async () => {
    // That no mark appears can't be polled for, so this gives the checks a fixed time to finish.
    await new Promise((checked) => setTimeout(checked, 50))
    // Ids end in the field's name after the last underscore; the slots input yields an empty
    // string.
    return page.findAll('.ant-form-item-has-error input').map(({ element }) => element.id.replace(/.*_/, ''))
  }

  // Nobody has been in a field yet, so the emptied warehouse stays unmarked.
  model.value.warehouse = ''
  expect(await faults()).toEqual([])
  await kind!.setValue('寄售入库')
  model.value.warehouse = '寄售仓'
  model.value.warehouse = ''
  expect(await faults()).toEqual([])

  await warehouse!.setValue('总仓')
  await warehouse!.setValue('')
  // Now the user did the emptying. The slots item is marked as well, because the RecheckOn in it
  // has seen the warehouse change.
  expect(await faults()).toEqual(['warehouse', ''])
  // The key press moves the user on to kind; warehouse is looked at again all the same, since it
  // is marked already.
  await kind!.trigger('keydown')
  model.value.warehouse = '总仓'
  expect(await faults()).toEqual([''])

  // A new model object makes the form forget where the user was, so the empty warehouse isn't
  // marked, while the mark on slots remains.
  model.value = filled('')
  expect(await faults()).toEqual([''])
})

test('a form is checked and sent when the last answer has filled it', async () => {
  const model = reactive({ supplier: '' })
  const send = vi.fn()
  const rules = [{ required: true, message: 'supplier?' }]
  let inputs!: InputScope
  const page = mount(
    defineComponent(() => {
      // Has to run in the page's setup: the form builds its own scope on this one, and so waits
      // for lookups started outside it.
      inputs = useInputScope()
      return () =>
        h(CheckedForm, { model, onFinish: () => send(model.supplier) }, () =>
          h(FormItem, { name: 'supplier', rules }, () => h(Input, { value: model.supplier })),
        )
    }),
    { attachTo: document.body },
  )
  const answer = deferred<void>()
  void inputs.fills(answer.promise.then(() => (model.supplier = '杭州云栖')))
  await page.get('form').trigger('submit')
  await flushPromises()
  // Submitted while the answer is pending, the form neither sends nor shows 'supplier?'; it
  // submits by itself once the lookup has filled supplier.
  expect([send.mock.calls.length, page.text()]).toEqual([0, ''])
  answer.resolve()
  await vi.waitFor(() => expect(send.mock.calls).toEqual([['杭州云栖']]))
})

test('a label leads to the field of its own form, though another form has one of that name', () => {
  const field = () => h(FormItem, { name: 'warehouse', label: '仓库' }, () => h(Input))
  const page = mount(() => [h(CheckedForm, field), h(CheckedForm, field)], { attachTo: document.body })
  // A label's control is the first element in the document with the id it names, so with equal ids
  // both labels would lead to the first form.
  expect(page.findAll('label').map(({ element }) => element.control)).toEqual(
    page.findAll('input').map(({ element }) => element),
  )
})
