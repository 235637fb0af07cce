/*
 * Mounts the whole table inside a small page and checks what reaches the DOM or the page's
 * handlers. The tests share mountTable, except two that build their own page around refs, so that
 * a new total, column or list runs its render function again. Vue draws in a later tick, so a test
 * that changes such a ref awaits nextTick before it looks.
 */
import { mount } from '@vue/test-utils'
import { expect, onTestFinished, test, vi } from 'vitest'
import {
  defineComponent,
  h,
  nextTick,
  reactive,
  ref,
  shallowReactive,
  shallowRef,
  type VNodeChild,
} from 'vue'
import type { DictItem } from '@/api/system/dict'
import { useRefusal } from '@/components/form/refusal'
import ColleagueLink from '@/components/people/ColleagueLink.vue'
import type { TableColumn } from '@/composables/useTable'
import { testRouter } from '@/composables/testing'
import { useDictStore } from '@/stores/dict'
import ResponsiveTable from './ResponsiveTable'

interface Row {
  id: number
  name: string
  createBy?: number | null
  createByName?: string
  children?: Row[]
}

const columns: TableColumn<Row>[] = [
  { title: '名称', key: 'name', dataIndex: 'name' },
  { title: '创建人', key: 'creator', dataIndex: 'createByName' },
  { title: '操作', key: 'action' },
]

/**
 * Settings are spread after the defaults, so a test can replace the columns, and paging is off
 * unless it asks for it. The router serves the links that names of colleagues become. Entries of
 * cells are passed on as slots, such as cell.creator for the column with that key.
 */
function mountTable(settings: object, cells: Record<string, (cell: { record: Row }) => VNodeChild> = {}) {
  return mount(
    defineComponent(
      () => () =>
        h(ResponsiveTable as never, { rowKey: 'id', pagination: false, columns, ...settings }, cells),
    ),
    {
      global: { plugins: [testRouter()] },
    },
  )
}

const texts = (table: ReturnType<typeof mountTable>) =>
  table.findAll('tbody tr.ant-table-row').map((row) => row.findAll('td').map((cell) => cell.text()))

test('names of colleagues become links unless the page draws the cell or has no id', () => {
  const dataSource: Row[] = [
    { id: 1, name: '甲', createBy: 7, createByName: '张伟' },
    { id: 2, name: '乙', createBy: null, createByName: '王芳' },
    { id: 3, name: '丙', createBy: 8, createByName: '李娜' },
  ]
  // The slot answers false for the first two rows, which leaves them to the table's own drawing: 7
  // becomes a link, null stays plain text. The third has an id too, but the slot's text takes the
  // link's place.
  const table = mountTable({ dataSource }, { 'cell.creator': ({ record }) => record.id === 3 && '自定义' })
  expect(table.findAllComponents(ColleagueLink).map((link) => link.props('userId'))).toEqual([7])
  expect(texts(table).map(([, creator]) => creator)).toEqual(['张伟', '王芳', '自定义'])

  const render = (name: string) => `【${name}】`
  const own = mountTable({
    dataSource,
    columns: [{ key: 'creator', dataIndex: 'createByName', render }],
  })
  expect(own.findComponent(ColleagueLink).exists()).toBe(false)
  expect(texts(own)[0]).toEqual(['【张伟】'])
})

test('dictionary values show their label, and any cell may have a second line', () => {
  useDictStore().cache.unit = [{ value: 'PCS', label: '个', tagColor: 'blue' }] as DictItem[]
  // Answers false for the second row, so no second line is expected there. In the third column the
  // slot replaces the label but not the line below it.
  const below = ({ id }: Row) => id === 1 && `第 ${id} 行`
  const table = mountTable(
    {
      dataSource: [
        { id: 1, name: 'PCS' },
        { id: 2, name: 'PCS' },
      ],
      columns: [
        { dataIndex: 'name', dict: 'unit', below },
        { dataIndex: 'name', below },
        { key: 'own', dataIndex: 'name', dict: 'unit', below },
      ],
    },
    { 'cell.own': () => h('b', '自定义') },
  )
  expect(texts(table)).toEqual([
    ['个第 1 行', 'PCS第 1 行', '自定义第 1 行'],
    ['个', 'PCS', '自定义'],
  ])
})

test('the words of its columns are asked for together with the rows', () => {
  // Without rows no cell could ask for words, so both calls come from the columns alone: dictsOf
  // takes kind first, then goes into the group's children for unit.
  const load = vi.spyOn(useDictStore(), 'load').mockResolvedValue([])
  const group = { title: '数量', children: [{ dataIndex: 'name', dict: 'unit' }] }
  mountTable({ dataSource: [], columns: [{ dataIndex: 'id', dict: 'kind' }, group] })
  expect(load.mock.calls.flat()).toEqual(['kind', 'unit'])
})

test('only cells with actions are wrapped', () => {
  const dataSource = [
    { id: 1, name: '甲' },
    { id: 2, name: '乙' },
  ]
  const table = mountTable(
    { dataSource },
    { 'cell.action': ({ record }) => (record.id === 1 ? h('button', '删除') : ' ') },
  )
  expect(table.findAll('.row-actions')).toHaveLength(1)
  expect(table.find('.row-actions button').text()).toBe('删除')
})

test('selecting a row draws no other row again, and every click adds to what is selected now', async () => {
  const drawn = vi.fn()
  const selected = shallowRef<number[]>([])
  // The reactive object unwraps the shallow ref, so selectedRowKeys follows each click while the
  // object handed to the table stays the same. The page around it needn't draw again, and the
  // calls counted below come from the table itself.
  const rowSelection = reactive({
    selectedRowKeys: selected,
    onChange: (keys: number[]) => (selected.value = keys),
  })
  const table = mountTable(
    { dataSource: [1, 2, 3].map((id) => ({ id, name: `行${id}` })), rowSelection, columns: [columns[0]] },
    { 'cell.name': ({ record }) => drawn(record.id) },
  )
  const boxes = table.findAll('input[aria-label=选择]')
  for (const at of [0, 2]) {
    drawn.mockClear()
    await boxes[at]!.setValue(true)
    await nextTick()
    // Box 0 belongs to id 1 and box 2 to id 3. The set lets a cell be drawn more than once, but no
    // other row at all.
    expect(new Set(drawn.mock.calls.flat())).toEqual(new Set([at + 1]))
  }
  // The 1 is still there only if the second click starts from the keys of that moment, not from
  // those its row was first drawn with.
  expect(selected.value).toEqual([1, 3])
  expect(table.findAll('.ant-table-row-selected')).toHaveLength(2)
})

test('Shift and a click beside a box tick all rows since the last one', async () => {
  const onChange = vi.fn()
  // The given keys stay empty since the mock stores nothing, so the 1, 2, 3 of the second call
  // come from the range between the two labels, not from a selection that grew.
  const table = mountTable({
    dataSource: [1, 2, 3].map((id) => ({ id, name: `行${id}` })),
    rowSelection: { selectedRowKeys: [], onChange },
  })
  document.body.append(table.element)
  const labels = table.findAll('tbody .ant-checkbox-wrapper')
  await labels[0]!.trigger('click')
  await labels[2]!.trigger('click', { shiftKey: true })
  expect(onChange.mock.calls).toEqual([[[1]], [[1, 2, 3]]])
})

test('a total that changes alone shows', async () => {
  const total = shallowRef((): string => '3')
  const table = mount(
    defineComponent(
      () => () =>
        h(ResponsiveTable as never, {
          rowKey: 'id',
          dataSource: [{ id: 1 }],
          columns: [{ dataIndex: 'id', total: total.value }],
        }),
    ),
  )
  // The total is a heading setting, which isSameColumn ignores: the cells keep their old columns,
  // and the new function reaches the total row through leaves.
  total.value = () => '4'
  await nextTick()
  expect(table.get('.total-row').text()).toBe('4')
})

test('a changed row, other columns and a page of new rows show at once', async () => {
  const first = shallowReactive({ id: 1, name: '甲' })
  const dataSource = shallowRef<Row[]>([first])
  const shown = ref(columns.slice(0, 1))
  const table = mount(
    defineComponent(
      () => () =>
        h(ResponsiveTable as never, { rowKey: 'id', dataSource: dataSource.value, columns: shown.value }),
    ),
    { global: { plugins: [testRouter()] } },
  )
  first.name = '新名'
  await nextTick()
  expect(texts(table)).toEqual([['新名']])
  shown.value = columns.slice(0, 2)
  await nextTick()
  expect(texts(table)).toEqual([['新名', '']])
  const plain = { id: 2, name: '旧' }
  dataSource.value = [plain, first]
  await nextTick()
  plain.name = '乙'
  // A plain record can't tell of its change, so the new name waits for a new array, which listOf
  // hands to the row. The reactive record above needed none.
  dataSource.value = [...dataSource.value]
  await nextTick()
  expect(texts(table)).toEqual([
    ['乙', ''],
    ['新名', ''],
  ])
})

test('trees open row by row and details below their row', async () => {
  const tree = [{ id: 1, name: '总部', children: [{ id: 2, name: '采购部' }] }]
  const table = mountTable({ dataSource: tree, columns: [columns[0]] })
  await table.find('.ant-table-row-expand-icon').trigger('click')
  expect(texts(table)).toEqual([['总部'], ['采购部']])
  await table.find('.ant-table-row-expand-icon').trigger('click')
  expect(texts(table)).toEqual([['总部']])

  const expandedRowRender = (row: Row) => `${row.name}的明细`
  const details = mountTable({
    dataSource: [{ id: 1, name: '甲' }],
    columns: [columns[0]],
    expandable: { expandedRowRender },
  })
  expect(details.text()).not.toContain('甲的明细')
  await details.find('.ant-table-row-expand-icon').trigger('click')
  expect(details.find('.ant-table-expanded-row').text()).toBe('甲的明细')
})

test('row settings and an empty table follow the kit', async () => {
  const onClick = vi.fn()
  const table = mountTable({
    dataSource: [{ id: 1, name: '甲' }],
    onRow: () => ({ onClick, class: 'clickable' }),
  })
  await table.find('tr.clickable').trigger('click')
  expect(onClick).toHaveBeenCalledOnce()
  expect(mountTable({ dataSource: [] }).text()).toContain('No data')
  // While rows are loading, an empty list says nothing yet, so emptyRow puts a plain filling in
  // place of the kit's words.
  expect(mountTable({ dataSource: [], loading: true }).text()).not.toContain('No data')
})

test('what a column renders stands above its second line, in place of a colleague’s link and in a button that opens', async () => {
  const render = (name: string) => h('b', `【${name}】`)
  const open = vi.fn()
  const table = mountTable({
    dataSource: [{ id: 1, name: '甲', createBy: 7, createByName: '张伟' }],
    columns: [
      { dataIndex: 'name', render, below: () => 'A1', open },
      { dataIndex: 'createByName', render },
      { dataIndex: 'remark', open },
    ],
  })
  expect(texts(table)).toEqual([['【甲】A1', '【张伟】', '']])
  // The remark column has open but no value, so it gets no button, and the second line A1 stays
  // outside the button around the name.
  expect(table.findAll('[role=button]').map((button) => button.text())).toEqual(['【甲】'])
  await table.get('[role=button]').trigger('keydown', { key: 'Enter' })
  expect(open.mock.calls).toEqual([[expect.objectContaining({ id: 1 })]])
})

test('a long table draws the rows that it has been scrolled to, up to the last, and those that hold what nothing else knows', async () => {
  const count = 5000
  // Stands for a field that refuses its entry, which keeps its row drawn even far out of sight.
  const refusing = defineComponent(() => {
    useRefusal(() => '不是有效的数字')
    return () => h('button')
  })
  const table = mountTable(
    {
      dataSource: Array.from({ length: count }, (_, id) => ({ id, name: `行${id}` })),
      columns: [columns[0]],
    },
    {
      'cell.name': ({ record }) => [h('button', record.name), record.id === 4 && h(refusing)],
    },
  )
  await nextTick()
  // Focus is the other reason to keep a row: row 2 must still be drawn once the table is scrolled
  // to row 3000.
  await table.get('[data-row-key="2"] button').trigger('focusin')
  const body = table.get('tbody').element
  // The test DOM lays nothing out, so sizes are made up: rows of 50 pixels in a frame of 500 show
  // ten at a time. The getter is shared by all HTML elements and has to be restored.
  const height = vi.spyOn(HTMLElement.prototype, 'offsetHeight', 'get').mockReturnValue(50)
  onTestFinished(() => height.mockRestore())
  body.closest('table')!.parentElement!.getBoundingClientRect = () => new DOMRect(0, 0, 800, 500)
  const scrollTo = (row: number) => {
    // For row 3000 the body starts 150000 pixels above the frame, which leaves rows 3000 to 3009
    // in sight.
    body.getBoundingClientRect = () => new DOMRect(0, -row * 50, 800, count * 50)
    dispatchEvent(new Event('scroll'))
  }
  scrollTo(3000)
  await vi.waitFor(() => expect(texts(table).flat()).toContain('行3000'))
  expect(texts(table).flat()).toEqual(expect.arrayContaining(['行2', '行4', '行3009']))
  // Ten rows in sight and two held ones leave room for at most twelve more around them.
  expect(texts(table).length).toBeLessThan(25)
  scrollTo(count - 10)
  await vi.waitFor(() => expect(texts(table).flat().at(-1)).toBe(`行${count - 1}`))
})

// Of four buttons, two stay in the row and a third one without text opens a menu with the rest.
// Three are shown as they are.
test.each([
  { names: ['查看', '编辑', '删除'], inRow: ['查看', '编辑', '删除'], inMenu: [] },
  { names: ['查看', '编辑', '复制', '删除'], inRow: ['查看', '编辑', ''], inMenu: ['复制', '删除'] },
])('of the buttons $names, $inMenu are pressed through a menu', async ({ names, inRow, inMenu }) => {
  const pressed = vi.fn()
  const buttons = () =>
    names.map((name) => h('button', { disabled: name === '复制', onClick: () => pressed(name) }, name))
  const table = mountTable({ dataSource: [{ id: 1, name: '甲' }] }, { 'cell.action': buttons })
  await nextTick()
  const shown = table.findAll('.row-actions > button:not([data-spare])').map((button) => button.text())
  expect(shown).toEqual(inRow)
  if (!inMenu.length) return
  await table.get('.more-actions').trigger('click')
  const items = table.findAll('[role=menuitem]')
  expect(items.map((item) => [item.text(), 'disabled' in item.attributes()])).toEqual([
    ['复制', true],
    ['删除', false],
  ])
  await items[1]!.trigger('click')
  expect(pressed.mock.calls).toEqual([['删除']])
})

test.each([
  ['presses no button', () => h('button', '提交'), false],
  ['ticks nothing', () => h('input', { type: 'checkbox' }), false],
  ['is typed into a text', () => h('input'), true],
  ['is typed into a long text', () => h('textarea'), true],
  ['chooses in a select', () => h('input', { role: 'combobox', readonly: true }), true],
])('while a list loads, a key %s in its old rows', async (_, field, arrives) => {
  const heard = vi.fn()
  const open = vi.fn()
  // Loading puts a capturing key listener around the table, which runs before the listeners in the
  // cells and can stop the event there.
  const table = mountTable(
    { dataSource: [{ id: 1, name: '甲' }], loading: true, onRowClick: open },
    { 'cell.name': () => h('div', { onKeydown: heard }, [field()]) },
  )
  const { element } = table.get('tbody :is(button, input, textarea)')
  // Made by hand so that the events can be asked afterwards; unless they are cancelable,
  // preventDefault would leave defaultPrevented false.
  const pressed = ['Enter', ' '].map(
    (key) => new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }),
  )
  for (const event of pressed) element.dispatchEvent(event)
  // The row itself isn't typed into, so Enter on it is held back in each case and onRowClick isn't
  // called.
  await table.get('tbody tr').trigger('keydown', { key: 'Enter' })
  expect(pressed.map(({ defaultPrevented }) => defaultPrevented)).toEqual([!arrives, !arrives])
  expect([heard.mock.calls.length, open.mock.calls.length]).toEqual([arrives ? 2 : 0, 0])
})
