/*
 * Tests an editable line table in two settings. The first tests mount it alone, to see how lines
 * are removed, added and reached by keyboard. The later ones put it into a form, where only some
 * of the lines are drawn, and check that validation and totals still cover all of them. Each
 * mounting helper returns the reactive lines, so a test can change the data and watch the table
 * follow.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { Form, type FormInstance } from 'antdv-next'
import { expect, test, vi } from 'vitest'
import { defineComponent, h, nextTick, reactive, ref, type VNode } from 'vue'
import FieldItem from '@/components/form/FieldItem'
import { testRouter } from '@/composables/testing'
import { useLineItems } from '@/composables/useLineItems'
import { modal } from '@/ui'
import LineItemsTable from './LineItemsTable.vue'

interface Line {
  key: string
  name: string
}

const columns = [
  { title: '名称', dataIndex: 'name', key: 'name', width: 300 },
  { title: '操作', key: 'action' },
]

/**
 * Mounts the table alone, with a name and an input in each line; the input is there for the tests
 * on typing and focus.
 */
function mountLines(count: number, props: object = {}) {
  const items = reactive<Line[]>(
    Array.from({ length: count }, (_, at) => ({ key: `k${at}`, name: `行${at}` })),
  )
  const table = mount(LineItemsTable<Line>, {
    props: { items, columns, ...props },
    slots: { 'cell.name': '<i>{{ params.record.name }}</i><input />' },
    global: { plugins: [testRouter()] },
  })
  // The buttons are looked up at each call, since removing a line changes which ones exist.
  return { items, table, buttons: () => table.findAll('.remove-line') }
}

test('lines above the minimum can be removed', async () => {
  const { items, table, buttons } = mountLines(2, { minRows: 1 })
  expect(table.findAll('i').map((cell) => cell.text())).toEqual(['行0', '行1'])
  await buttons()[0]!.trigger('click')
  expect(items.map(({ name }) => name)).toEqual(['行1'])
  // The event carries the removed line itself, which is no longer in the list by then.
  expect(table.emitted('remove')).toEqual([[{ key: 'k0', name: '行0' }]])
  await nextTick()
  // The one line left is the minimum, so its button is still drawn but disabled.
  expect(buttons().map((button) => button.attributes('disabled'))).toEqual([''])
})

test('the button below brings a line that can be typed in at once', async () => {
  const { items, table } = mountLines(25, {
    addText: '添加行',
    onAdd: () => items.push({ key: 'new', name: '' }),
  })
  // An element can take the focus only while it is in the document, and mount leaves it outside.
  document.body.append(table.element)
  await table.get('.ant-table-footer button').trigger('click')
  // The focus arrives some time after the click, once the new line has been drawn.
  await vi.waitFor(() => expect(document.activeElement?.closest('[data-row-key]')).toBeTruthy())
  expect(document.activeElement!.closest<HTMLElement>('tr')!.dataset.rowKey).toBe('new')
})

test('a line with a question goes only when the user agrees', async () => {
  // The mocked dialog never opens or answers; the test agrees by calling onOk itself.
  const confirm = vi.spyOn(modal, 'confirm').mockReturnValue(undefined as never)
  const confirmRemove = (line: Line) => (line.name === '行0' ? '确定删除该行？' : undefined)
  const { items, buttons } = mountLines(2, { confirmRemove })
  await buttons()[0]!.trigger('click')
  // Asking alone removes nothing.
  expect(items).toHaveLength(2)
  const question = confirm.mock.calls[0]![0]!
  expect(question).toMatchObject({ title: '确定删除该行？', okType: 'danger' })
  await question.onOk?.()
  expect(items.map(({ name }) => name)).toEqual(['行1'])
  await nextTick()
  await buttons()[0]!.trigger('click')
  expect(items).toHaveLength(0)
  // The second line has no question of its own and goes at once, so the count stays at one.
  expect(confirm).toHaveBeenCalledOnce()
})

test('what was typed into a line goes only after a question, and the focus then goes to the next line', async () => {
  const confirm = vi.spyOn(modal, 'confirm').mockReturnValue(undefined as never)
  const { items, table, buttons } = mountLines(3)
  document.body.append(table.element)
  // Typing is simulated in line k1 only; the event alone marks it, as its text doesn't change.
  await table.findAll('input')[1]!.trigger('input')
  await buttons()[0]!.trigger('click')
  // Nothing was typed into k0, so it goes without a question and k1 becomes the first line.
  expect(items.map(({ key }) => key)).toEqual(['k1', 'k2'])
  await buttons()[0]!.trigger('click')
  expect(items).toHaveLength(2)
  const question = confirm.mock.calls[0]![0]!
  await question.onOk?.()
  await nextTick()
  // The mocked dialog never closes by itself, so its closing is played here; the focus is expected
  // only after that, on the button of k2.
  question.afterClose?.()
  expect(items.map(({ key }) => key)).toEqual(['k2'])
  expect(document.activeElement).toBe(buttons()[0]!.element)
})

// The remove button must be skipped on the way forward from an input, yet stay reachable backwards
// and from itself.
test('Tab leads past the buttons of a line, Shift and Tab to them', async () => {
  const { table, buttons } = mountLines(1)
  const remove = buttons()[0]!.element as HTMLElement
  const tabIndexAt = async (selector: string, shiftKey: boolean) => {
    let found = 0
    // The tab index is read while the key press is being handled, because that is when the browser
    // would choose the next element.
    table.element.addEventListener('keydown', () => (found = remove.tabIndex), { once: true })
    await table.get(selector).trigger('keydown', { key: 'Tab', shiftKey })
    // Lets timers started by the key press run out before the next one is tried.
    await new Promise((done) => setTimeout(done))
    return found
  }
  expect(await tabIndexAt('input', false)).toBe(-1)
  expect(await tabIndexAt('input', true)).toBe(0)
  expect(await tabIndexAt('.remove-line', false)).toBe(0)
})

/**
 * Mounts the table inside a form whose model holds the lines. The wrap argument decides in which
 * component the form item is created, and props go on to the table.
 */
function mountDocument(count: number, wrap = (item: () => VNode) => item(), props: object = {}) {
  const model = reactive({
    items: Array.from({ length: count }, (_, at): Line => ({ key: `k${at}`, name: `行${at}` })),
  })
  const form = ref<FormInstance>()
  // Records each drawing of a name cell, which shows which lines were redrawn.
  const drawn = vi.fn()
  const { itemName } = useLineItems(() => model.items)
  const rules = [{ required: true, message: '请填写名称' }]
  const cell = ({ record }: { record: Line }) =>
    wrap(() => {
      drawn(record.key, record.name)
      return h(FieldItem, { name: itemName(record, 'name'), rules }, () => h('i', record.name))
    })
  // Counts the lines that have a name, so emptying one lowers the total by one.
  const total = (lines: Line[]) => lines.filter(({ name }) => name).length
  const withTotal = [
    { title: '序号', key: 'no' },
    { ...columns[0], total },
  ]
  const page = mount(
    defineComponent(
      () => () =>
        h(Form, { model, ref: form }, () =>
          h(
            LineItemsTable as never,
            { items: model.items, columns: withTotal, ...props },
            { 'cell.name': cell },
          ),
        ),
    ),
    { global: { plugins: [testRouter()] } },
  )
  // Turns the outcome into a boolean: validate resolves with the form's values, and a rejection
  // becomes false.
  const isValid = () => form.value!.validate().then(Boolean, () => false)
  return { items: model.items, page, drawn, isValid }
}

test('a change draws its own line and the totals, which count the lines that are not drawn', async () => {
  const { items, page, drawn } = mountDocument(200)
  await flushPromises()
  // Far fewer than the 200 lines are in the page, which the rest of this test depends on.
  expect(page.findAll('i').length).toBeLessThan(30)
  // Forgets the first drawing, so that only what the change causes is counted.
  drawn.mockClear()
  items[3]!.name = ''
  await flushPromises()
  // A set, because it matters which lines were drawn and not how often.
  expect(new Set(drawn.mock.calls.map(([key]) => key))).toEqual(new Set(['k3']))
  expect(page.findAll('.total-row td').map((cell) => cell.text())).toEqual(['合计', '199'])
})

/**
 * Draws the form item in its own render, so the table can't find it among the nodes that the cell
 * returns.
 */
const OwnCell = ({ item }: { item: () => VNode }) => item()

test.each([
  ['in the cell itself', undefined, {}],
  ['inside a component', (item: () => VNode) => h(OwnCell, { item }), {}],
  ['on another page', undefined, { pagination: true }],
])('a form item %s is checked although its line is not drawn', async (_, wrap, props) => {
  const { items, page, isValid } = mountDocument(40, wrap, props)
  expect(await isValid()).toBe(true)
  items[25]!.name = ''
  expect(await isValid()).toBe(false)
  // The failed check also brings the faulty line into the page, with its message.
  await vi.waitFor(() => expect(page.get('[data-row-key=k25]').text()).toContain('请填写名称'))
  items[25]!.name = '补上'
  expect(await isValid()).toBe(true)
})

test('a line that has moved is still checked', async () => {
  const { items, isValid } = mountDocument(3)
  items.shift()
  await flushPromises()
  items.push({ key: 'new', name: '新行' })
  await flushPromises()
  // After the shift this is k2, which was mounted at index 2 and must now be checked at index 1.
  items[1]!.name = ''
  expect(await isValid()).toBe(false)
})
