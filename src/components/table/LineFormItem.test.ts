/*
 * Drives a checked form of three quantity lines through two failed submits and one that succeeds.
 * Faults come from two sources, the rules of the form item and the number input itself, and both
 * are read where a screen reader finds them. The steps build on each other, since they share one
 * model and one set of inputs.
 */
import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { defineComponent, h, reactive } from 'vue'
import { testRouter } from '@/composables/testing'
import CheckedForm from '@/components/form/CheckedForm'
import FieldItem from '@/components/form/FieldItem'
import NumberInput from '@/components/form/NumberInput.vue'
import LineItemsTable from './LineItemsTable.vue'

interface Line {
  key: string
  qty: number | null
}

test('a line tells at each field what is wrong with it, until that is mended', async () => {
  const items: Line[] = [
    { key: 'a', qty: 3 },
    { key: 'b', qty: null },
    { key: 'c', qty: null },
  ]
  const model = reactive({ items })
  const finish = vi.fn()
  const rules = [
    { required: true, message: '请填写数量' },
    {
      // The limit itself is allowed: 20 passes and 30 is refused.
      validator: (_: unknown, qty: number) => (qty > 20 ? Promise.reject('超出剩余数量') : Promise.resolve()),
    },
  ]
  const cell = ({ record, index }: { record: Line; index: number }) =>
    h(FieldItem, { name: ['items', index, 'qty'], rules }, () =>
      h(NumberInput, { value: record.qty, 'onUpdate:value': (qty: number | null) => (record.qty = qty) }),
    )
  const columns = [{ title: '数量', key: 'qty', width: 100 }]
  const lines = () => h(LineItemsTable as never, { items: model.items, columns }, { 'cell.qty': cell })
  const page = mount(
    defineComponent(() => () => h(CheckedForm, { model, onFinish: finish }, lines)),
    { attachTo: document.body, global: { plugins: [testRouter()] } },
  )
  const inputs = page.findAll('input')
  // Gives one text for each input: the element named by aria-describedby if the input is marked
  // invalid, else an empty string.
  const faults = () =>
    inputs.map(({ element }) => {
      const reason = document.getElementById(element.getAttribute('aria-describedby') ?? '')
      return element.hasAttribute('aria-invalid') ? reason?.textContent : ''
    })
  const sees = (...expected: string[]) => vi.waitFor(() => expect(faults()).toEqual(expected))

  await page.get('form').trigger('submit')
  await sees('', '请填写数量', '请填写数量')
  // The first line holds 3 and is valid, so the focus goes to the second.
  await vi.waitFor(() => expect(document.activeElement).toBe(inputs[1]!.element))

  await inputs[0]!.setValue('4,5')
  // The comma makes the text no number, and the message comes from the input, as neither rule has
  // such words.
  await inputs[0]!.trigger('keydown', { key: 'Enter' })
  await inputs[1]!.setValue('30')
  await inputs[2]!.setValue('7')
  await sees('不是有效的数字', '超出剩余数量', '')
  await page.get('form').trigger('submit')
  await vi.waitFor(() => expect(document.activeElement).toBe(inputs[0]!.element))
  // Both submits so far had at least one faulty line.
  expect(finish).not.toHaveBeenCalled()

  await inputs[0]!.setValue('4.5')
  await inputs[1]!.setValue('20')
  await sees('', '', '')
  await page.get('form').trigger('submit')
  await vi.waitFor(() => expect(finish).toHaveBeenCalledOnce())
  // The corrected texts have reached the model as numbers.
  expect(model.items.map(({ qty }) => qty)).toEqual([4.5, 20, 7])
})
