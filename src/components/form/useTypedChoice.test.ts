/*
 * Checks what becomes of a text typed into five selects when the user presses keys or leaves the
 * field. One deferred answer stands between typing and the matches, so a test decides whether a
 * key comes before or after them; a mocked clock decides how long the highlighted entry has been
 * in view. The big table runs each row through the five selects and compares what the field ends
 * up showing. Further tests cover whole names alone, an empty field, several records in one
 * select, and a form that has to wait for a typed code.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { FormItem, type FormInstance } from 'antdv-next'
import { beforeEach, expect, test, vi } from 'vitest'
import { computed, defineComponent, h, reactive, ref, type Component, type VNode } from 'vue'
import { getMaterialByBarcode, listMaterialOptions, type MaterialOption } from '@/api/wms/material'
import MaterialSelect from '@/components/wms/MaterialSelect.vue'
import { useInputScope, type InputScope } from '@/composables/inputScope'
import { deferred } from '@/composables/testing'
import CheckedForm from './CheckedForm'
import ListSelect from './ListSelect'
import RecordSelect from './RecordSelect.vue'
import SearchSelect from './SearchSelect.vue'
import TreeListSelect from './TreeListSelect'
import { calledBy } from './typedText'

vi.mock('@/api/wms/material', () => ({ getMaterialByBarcode: vi.fn(), listMaterialOptions: vi.fn() }))

/**
 * The rows are made to collide. A-10 and 100201 stand before A-1 and 1002, so taking the first
 * match would give the wrong record; C1 and C2 share 杭州; C-1 is off while C-10, which begins with
 * it, is on.
 */
const records = [
  { id: 1, code: 'A-10', name: '一排' },
  { id: 2, code: 'A-1', name: '一排东' },
  { id: 3, code: '100201', name: '工行' },
  { id: 4, code: '1002', name: '银行存款' },
  { id: 5, code: 'C1', name: '杭州云栖' },
  { id: 6, code: 'C2', name: '杭州东方' },
  { id: 7, code: 'B-20', name: '二排' },
  { id: 8, code: 'C-1', name: '三排', status: 0 },
  { id: 9, code: 'C-10', name: '三排东' },
]
type Row = (typeof records)[number]
const labelOf = ({ code, name }: Row) => `${code} ${name}`
/**
 * This lowers the case and nothing more, so the full-width １００２ finds 1002 only when the select
 * has narrowed it beforehand.
 */
const matching = (text: string) =>
  records.filter((record) => labelOf(record).toLowerCase().includes(text.toLowerCase()))

let answer = deferred<void>()
/**
 * The variable is read at each call, so a test has to put a new deferred there before it mounts,
 * or the matches come at once.
 */
const find = async (text: string) => {
  await answer.promise
  return matching(text)
}

const selects: Record<string, () => [Component, object]> = {
  // All options are there from the start; what is held back is the end of loading, which stands
  // for the list not being known yet.
  RecordSelect() {
    const isThere = ref(false)
    void answer.promise.then(() => (isThere.value = true))
    const loader = { loading: computed(() => !isThere.value), failed: ref(false), reload: vi.fn() }
    const options = records.map((record) => ({ ...record, value: record.id, label: labelOf(record) }))
    return [RecordSelect, { loader, options }]
  },
  SearchSelect: () => [SearchSelect as Component, { find, optionLabel: labelOf }],
  MaterialSelect: () => [MaterialSelect, {}],
  ListSelect: () => ownOptions(ListSelect, { options: nodes }),
  TreeListSelect: () =>
    ownOptions(TreeListSelect, { treeData: [{ value: 0, label: '全部', children: nodes }] }),
}

/**
 * These have no code of their own, so it must be read from the beginning of the label. A space
 * sorts before a digit, which puts 1002 ahead of 100201.
 */
const nodes = records
  .map((record) => ({ value: record.id, label: labelOf(record), status: record.status }))
  .toSorted((one, other) => (one.label < other.label ? -1 : 1))

/** A select of the kit with a search, as pages use it. */
function ownOptions(select: unknown, options: object): [Component, object] {
  const isThere = ref(false)
  void answer.promise.then(() => (isThere.value = true))
  // Built anew at each render, so that loading ends in the select once the answer is there.
  const settings = () => ({
    ...options,
    showSearch: true,
    treeDefaultExpandAll: true,
    loading: !isThere.value,
  })
  return [(props: object) => h(select as Component, { ...props, ...settings() }), {}]
}

let now = 1

beforeEach(() => {
  answer = deferred()
  vi.mocked(getMaterialByBarcode).mockResolvedValue(null)
  vi.mocked(listMaterialOptions).mockImplementation(
    async (text = '') => (await find(text)) as unknown as MaterialOption[],
  )
  vi.spyOn(performance, 'now').mockImplementation(() => now)
  // Just the timeouts are faked: flushPromises keeps its own scheduling, and performance.now stays
  // with the spy above.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  // Vitest runs a function returned from here after the test.
  return () => vi.useRealTimers()
})

/** Types into a select that holds B-20, presses the keys and answers what the field shows then. */
async function use(select: string, text: string, keys: string, list: string, held?: null): Promise<string> {
  // Without the last argument the field holds record 7, which is B-20; null leaves it empty.
  const value = ref<unknown>(held === undefined ? 7 : held)
  const [component, props] = selects[select]!()
  const choose = (id: unknown) => (value.value = id)
  const page = mount(
    defineComponent(() => () => [
      h(component, { ...props, value: value.value, label: 'B-20 二排', 'onUpdate:value': choose }),
      h('button'),
    ]),
    { attachTo: document.body },
  )
  const next = page.get<HTMLElement>('body > div > button, button:last-child').element
  page.get('input').element.focus()
  await flushPromises()
  await page.get('input').setValue(text)
  // With an awaited list the keys come first and the answer follows after them. Otherwise it is
  // there beforehand, and the 300 ms let a search start that waits for further keys.
  if (list !== 'awaited') {
    answer.resolve()
    vi.advanceTimersByTime(300)
    await flushPromises()
  }
  // Tab takes a highlighted entry after more than 300 ms in view, so a second is plenty.
  if (list === 'read') now += 1000
  for (const name of keys.split(' ')) {
    const [key, ctrlKey] = [name.replace('Ctrl+', ''), name.startsWith('Ctrl+')]
    const which = { Tab: 9, Enter: 13, Escape: 27, ArrowDown: 40 }[key]
    if (which) await page.get('input').trigger('keydown', { key, which, keyCode: which, ctrlKey })
    // A dispatched Tab doesn't move the focus, so that is done by hand; "leave" moves it with no
    // key at all.
    if (key === 'Tab' || key === 'leave') next.focus()
  }
  answer.resolve()
  await flushPromises()
  const field = page.get('.ant-select')
  if (field.attributes('data-refused') === '')
    return `${page.get('input').element.value}: ${page.get('[data-reason]').attributes('data-reason')}`
  // A text that remains without being refused is answered as it stands, such as 杭州 when Enter has
  // merely opened the list. An empty field answers with the code of the record held.
  return page.get('input').element.value || String(records.find(({ id }) => id === value.value)?.code)
}

/**
 * What the user reads for manyMatches, noMatch, switchedOff and notChosen, in this order.
 */
const several = '有多条匹配，请选择一条'
const none = '没有匹配的记录'
const off = '已停用，不能选择'
const notChosen = '请从列表中选择'

// Each row has the text, the keys, the states of the list to try and the outcome they share. 10020
// matches 100201 alone, yet a digit follows it there, so it counts as a cut number and is refused
// until the list was read.
test.each([
  // A code is that record, though others begin with it.
  ['a-1', 'Tab', 'awaited known read', 'A-1'],
  ['１００２', 'Enter', 'awaited known read', '1002'],
  ['1002', 'Ctrl+Enter', 'awaited known read', '1002'],
  ['A-1', 'leave', 'awaited known read', 'A-1'],
  // Unless the user goes to another one.
  ['1002', 'ArrowDown Enter', 'known read', '100201'],
  ['1002', 'ArrowDown Tab', 'known read', '100201'],
  // A name that only one has.
  ['云栖', 'Tab', 'awaited known read', 'C1'],
  ['杭州云栖', 'leave', 'awaited known read', 'C1'],
  // Who typed a part of it and left by pointer has only looked.
  ['云栖', 'leave', 'awaited known read', 'B-20'],
  ['杭州', 'leave', 'awaited known read', 'B-20'],
  // A name that several have: who has seen the list takes the first.
  ['杭州', 'Enter', 'known read', 'C1'],
  ['杭州', 'Enter', 'awaited', '杭州'],
  ['杭州', 'Tab', 'read', 'C1'],
  ['杭州', 'Tab', 'awaited known', `杭州: ${several}`],
  // Half a number is another number, as long as nobody has seen what it would become.
  ['C', 'Tab', 'awaited', `C: ${several}`],
  ['10020', 'Tab', 'awaited known', `10020: ${several}`],
  ['10020', 'Enter', 'awaited known', '10020'],
  ['10020', 'Enter', 'read', '100201'],
  // What is off isn't the beginning of another code.
  ['C-1', 'Tab', 'awaited known read', `C-1: ${off}`],
  ['C-1', 'Enter', 'awaited known read', `C-1: ${off}`],
  ['C-1', 'leave', 'awaited known read', `C-1: ${off}`],
  // What nobody is called stays, and Escape gives it up.
  ['A-2', 'Tab', 'awaited known read', `A-2: ${none}`],
  ['A-2', 'Enter', 'awaited known read', `A-2: ${none}`],
  ['A-2', 'Enter Escape', 'awaited known read', 'B-20'],
  ['A-1', 'Escape leave', 'awaited known read', 'B-20'],
])('"%s" and %s, the list being %s: %s', async (text, keys, lists, expected) => {
  const outcomes: Record<string, string> = {}
  for (const select of Object.keys(selects))
    for (const list of lists.split(' ')) {
      // The run before has resolved its answer, so each needs a fresh one.
      answer = deferred()
      // The key names select and state, so a failure shows which combination differs.
      outcomes[`${select}, ${list}`] = await use(select, text, keys, list)
    }
  expect(outcomes).toEqual(Object.fromEntries(Object.keys(outcomes).map((each) => [each, expected])))
})

test.each([
  ['中国', undefined],
  ['销售部', undefined],
  ['张三', 2],
  ['上海三木（中国）有限公司', 1],
  ['M8', undefined],
  ['螺丝', 3],
])('by "%s" alone, whoever goes on means record %s', (text, expected) => {
  const options = [
    { value: 1, label: '上海三木（中国）有限公司' },
    { value: 2, label: '张三（销售部）' },
    { value: 3, label: 'S-1 螺丝（M8）' },
  ]
  const called = calledBy(text, options)
  // A doubt is a string, so whichever it is counts as no record.
  expect(typeof called === 'object' ? called.value : undefined).toBe(expected)
})

// The same 云栖 is given up where B-20 is held. Here there is nothing to fall back on, so it stays
// and asks for a choice.
test.each([
  ['云栖', `云栖: ${notChosen}`],
  ['杭州云栖', 'C1'],
])('"%s", left in an empty field by pointer, is not lost: %s', async (text, expected) => {
  expect(await use('SearchSelect', text, 'leave', 'known', null)).toBe(expected)
})

// Leaving by pointer adds nothing: a part of a name goes, a whole code stays in the field. Tab
// adds C1 as 5, while B-20, chosen already, is neither doubled nor removed.
test.each([
  ['云栖', 'leave', [7], ''],
  ['C1', 'leave', [7], 'C1'],
  ['C1', 'Tab', [7, 5], ''],
  ['B-20', 'Tab', [7], ''],
])('"%s" and %s among several records: %s', async (text, key, expected, left) => {
  const ids = ref([7])
  const choose = (next: number[]) => (ids.value = next)
  const props = { find, optionLabel: labelOf, multiple: true }
  const page = mount(
    () => h(SearchSelect as Component, { ...props, value: ids.value, 'onUpdate:value': choose }),
    { attachTo: document.body },
  )
  answer.resolve()
  const input = page.get('input')
  input.element.focus()
  await input.setValue(text)
  if (key === 'Tab') await input.trigger('keydown', { key, which: 9, keyCode: 9 })
  input.element.blur()
  await flushPromises()
  await flushPromises()
  expect(ids.value).toEqual(expected)
  expect(input.element.value).toBe(left)
})

test('a form waits for the record that a typed code means, and for what follows from it', async () => {
  const model = reactive({ customer: null as unknown, price: null as number | null })
  const price = deferred<number>()
  const item = (name: string, field: VNode) =>
    h(FormItem, { name, rules: [{ required: true }] }, { default: () => field })
  const choose = (id: unknown) => (model.customer = id)
  // The price arrives by a second promise, which starts once the customer is chosen, so the form
  // has to wait twice.
  const fill = () => inputs.fills(price.promise.then((found) => (model.price = found)))
  let inputs!: InputScope
  const page = mount(
    defineComponent(() => {
      inputs = useInputScope()
      return () =>
        h(CheckedForm, { model }, () => [
          item(
            'customer',
            h(SearchSelect as Component, {
              find,
              optionLabel: labelOf,
              value: model.customer,
              'onUpdate:value': choose,
              onSelect: fill,
            }),
          ),
          item('price', h('span', String(model.price))),
        ])
    }),
    { attachTo: document.body },
  )
  page.get('input').element.focus()
  await flushPromises()
  await page.get('input').setValue('C2')
  await page.get('input').trigger('keydown', { key: 'Enter', ctrlKey: true })
  // Asked for while customer and price are both null: checking at once would fail the required
  // rules.
  const check = (page.getComponent(CheckedForm).vm as unknown as FormInstance).validate()
  answer.resolve()
  // Lets the customer be chosen and the price be asked for before the price is answered.
  await flushPromises()
  price.resolve(12)
  expect(await check).toEqual({ customer: 6, price: 12 })
})
