/*
 * Tests the list page together with the table composables that feed it, from loading and searching
 * to export. Paged lists ask a mocked fetch for each page, while whole lists are fetched once and
 * then sorted and paged in the browser. Tests of whole lists share one mounting helper, which
 * takes the columns, props and slots that make the case. The export is mocked, so what it would
 * write is read from the arguments of its last call.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { defineComponent, h, reactive } from 'vue'
import type { PageResult } from '@/api/client'
import { batchCustomFieldValues, listCustomFields } from '@/api/system/customField'
import { testRouter } from '@/composables/testing'
import { useTable, useUnpagedTable, type Table, type TableColumn } from '@/composables/useTable'
import { useUserStore } from '@/stores/user'
import { exportExcel } from '@/utils/excel'
import { writeStorage } from '@/utils/storage'
import { actionColumn, deleteAction, editAction, statusColumn } from './columns'
import ListPage from './ListPage.vue'

vi.mock('@/api/system/customField')
vi.mock('@/utils/excel', () => ({ exportExcel: vi.fn() }))

interface Row {
  id: number
  name: string
  status?: number
}

const columns: TableColumn<Row>[] = [
  { title: '名称', key: 'name', dataIndex: 'name' },
  { title: '操作', key: 'action' },
]

test('a list loads itself, searches, resets, and shows custom fields before the buttons', async () => {
  vi.mocked(listCustomFields).mockResolvedValue([
    { id: 1, bizType: 'x', fieldKey: 'grade', label: '等级', fieldType: 'TEXT', showInList: 1 },
  ])
  // The values are keyed by row id, so grade A+ belongs to row 7.
  vi.mocked(batchCustomFieldValues).mockResolvedValue({ 7: { grade: 'A+' } })
  const fetchPage = vi.fn<(request: object) => Promise<PageResult<Row>>>()
  fetchPage.mockResolvedValue({ records: [{ id: 7, name: '甲' }], total: 1 })
  const query = reactive<{ name?: string }>({})
  const page = mount(
    defineComponent(() => {
      // The table is made in setup, where its composable can tie itself to the component.
      const table = useTable(fetchPage, query)
      return () =>
        h(
          ListPage as never,
          { table, columns, query, customFields: 'x' },
          {
            search: () => h('input', { class: 'filter' }),
            'cell.action': () => h('button', '编辑'),
          },
        )
    }),
    { global: { plugins: [testRouter()] } },
  )
  await flushPromises()
  // The custom field isn't among the given columns; the page puts it between the name and the
  // buttons.
  expect(page.findAll('.ant-table-row td').map((cell) => cell.text())).toEqual(['甲', 'A+', '编辑'])

  query.name = '乙'
  await page.get('.search-form').trigger('submit')
  await flushPromises()
  expect(fetchPage).toHaveBeenLastCalledWith(expect.objectContaining({ name: '乙' }))
  // The second button resets the query and asks again at once, so no wait is needed before the
  // next check.
  await page.findAll('.search-form-buttons button')[1]!.trigger('click')
  expect(fetchPage).toHaveBeenLastCalledWith(expect.objectContaining({ name: undefined }))
  await page.get('[aria-label=隐藏搜索]').trigger('click')
  expect(page.find('.filter').exists()).toBe(false)
})

/**
 * Mounts a page over a list that is fetched whole, and waits until its rows are there.
 */
async function mountWhole(columnsOf: () => TableColumn<Row>[], props: object = {}, slots: object = {}) {
  const fetchAll = vi.fn(async () =>
    [10, 9, 30].map((id) => ({ id, name: `行${id}`, status: id === 9 ? 0 : 1 })),
  )
  const page = mount(
    defineComponent(() => {
      const given = { table: useUnpagedTable(fetchAll), columns: columnsOf(), ...props }
      return () => h(ListPage as never, given, slots as never)
    }),
    { global: { plugins: [testRouter()] } },
  )
  await flushPromises()
  const texts = (selector: string) => page.findAll(selector).map((found) => found.text())
  return { page, fetchAll, texts }
}

test('a cell shows what its slot draws, else its value or a dash, and a subtotal nothing', async () => {
  const { texts } = await mountWhole(
    () => [
      { title: '名称', dataIndex: 'name' },
      { title: '备注', dataIndex: 'remark' },
    ],
    { rowClass: ({ id }: Row) => id === 30 && 'total-row' },
    { 'cell.name': ({ record }: { record: Row }) => record.id === 9 && '第九行' },
  )
  // The slot returns false for rows 10 and 30, so their names show instead. No row has a remark:
  // that gives a dash, but nothing in row 30, which is marked as a subtotal.
  expect(texts('.ant-table-row td')).toEqual(['行10', '-', '第九行', '-', '行30', ''])
})

test('a whole list is sorted, paged and totalled without asking the server again', async () => {
  const { page, fetchAll, texts } = await mountWhole(
    () => [{ title: '编号', dataIndex: 'id', sortable: true, total: (rows) => rows.length }],
    { pageSize: 2 },
  )
  await page.get('th.ant-table-column-has-sorters').trigger('click')
  // Sorted across the whole list, with two rows to a page: 9 and 10 first, 30 on the next.
  expect(texts('.ant-table-row')).toEqual(['9', '10'])
  await page.get('.ant-pagination-next').trigger('click')
  expect(texts('.ant-table-row')).toEqual(['30'])
  // The total counts all three rows although this page shows one.
  expect(texts('.total-row')).toEqual(['3'])
  // Another order begins on its first page.
  await page.get('th.ant-table-column-has-sorters').trigger('keydown', { key: ' ' })
  // Descending gives 30, 10, 9; had the second page stayed open, 9 would show here.
  expect(texts('.ant-table-row')).toEqual(['30', '10'])
  expect(fetchAll).toHaveBeenCalledOnce()
})

test('rows open, take clicks outside their buttons and show only the permitted actions', async () => {
  // Only 'edit' is granted, so the delete action must not appear in any row.
  vi.spyOn(useUserStore(), 'hasPerm').mockImplementation((perm) => perm === 'edit')
  const [edit, onRowClick, onExpand] = [vi.fn(), vi.fn(), vi.fn()]
  // The last argument of the edit action hides it for row 9.
  const actions = () =>
    actionColumn<Row>([editAction('edit', edit, ({ id }) => id !== 9), deleteAction('remove', edit)])
  const { page, texts } = await mountWhole(
    () => [columns[0]!, actions()],
    { onRowClick, onExpand, rowClass: ({ id }: Row) => id === 9 && 'late' },
    { expanded: ({ record }: { record: Row }) => `${record.name}的明细` },
  )
  expect(texts('.ant-table-row')).toEqual(['行10编辑', '行9', '行30编辑'])
  await page.get('.row-actions button').trigger('click')
  await page.get('.late .ant-table-row-expand-icon').trigger('click')
  await page.get('.late').trigger('click')
  const idsOf = ({ mock }: typeof edit) => mock.calls.map(([row]) => row.id)
  // Each handler got only its own click: neither the button in row 10 nor the expand icon in row 9
  // counted as a click on the row.
  expect([edit, onExpand, onRowClick].map(idsOf)).toEqual([[10], [9], [9]])
  expect(texts('.ant-table-expanded-row')).toEqual(['行9的明细'])

  const readOnly = await mountWhole(() => [columns[0]!, actionColumn([deleteAction('remove', edit)])])
  // With no permitted action left, the whole column goes, heading included.
  expect(readOnly.texts('thead th')).toEqual(['名称'])
})

test.each([
  ['with a column chooser', { storageKey: 'rows' }, {}, ['名称']],
  ['that always shows all columns', { allColumns: true }, {}, ['编号', '名称']],
  ['drawn as a board', {}, { body: () => '看板' }, ['编号', '名称']],
])('a list %s exports the columns that show', async (_kind, props, slots, titles) => {
  // Hides the id column for lists stored under 'rows'; of the three cases only the first passes
  // that key.
  writeStorage('table-hidden-columns:rows', ['id'])
  const all = () => [
    { title: '编号', dataIndex: 'id' },
    { title: '名称', dataIndex: 'name' },
  ]
  const { page } = await mountWhole(all, { ...props, exportable: true }, slots)
  await page.get('[aria-label^=导出]').trigger('click')
  await vi.waitFor(() => expect(exportExcel).toHaveBeenCalled())
  const [, header, cells] = vi.mocked(exportExcel).mock.lastCall!
  expect(header.map(({ title }) => title)).toEqual(titles)
  // The cells must leave out the hidden column too, or they would no longer line up with the
  // header.
  expect(cells[0]).toHaveLength(titles.length)
  // A call left over from this case would satisfy the next wait before its own export has run.
  vi.mocked(exportExcel).mockClear()
})

test('each search and page is told to whoever does not see the rows, a reload is not', async () => {
  // Plays the server: one name fails, any other name finds nothing, and no name gives twelve
  // records with one row per page.
  const pages = vi.fn(async ({ name, current }: { name?: string; current: number }) => {
    if (name === '断') throw new Error('offline')
    return { records: name ? [] : [{ id: current, name: '甲' }], total: name ? 0 : 12 }
  })
  const query = reactive<{ name?: string }>({})
  let table!: Table<Row>
  const page = mount(
    defineComponent(() => {
      table = useTable(pages, query)
      // Both filters have a label, but only name is ever set in the query, so only its label may
      // appear in the message.
      const search = () => ['name', 'status'].map((name) => h('label', { name, label: `按 ${name}` }))
      return () => h(ListPage as never, { table, columns, query, chosen: '我的' }, { search })
    }),
    { global: { plugins: [testRouter()] } },
  )
  const status = page.get('.only-heard[role=status]')
  // The status element is there and empty before the first answer arrives.
  expect(status.text()).toBe('')
  let spoken: Element | null = null
  /** Only a new element is read aloud when the words are the same. */
  async function told(): Promise<string | undefined> {
    await flushPromises()
    const before = spoken
    spoken = status.element.firstElementChild
    // Undefined means that the element is still the same one, so nothing new was said.
    return spoken === before ? undefined : status.text()
  }
  expect(await told()).toBe('共 12 条')
  table.search()
  expect(await told()).toBe('共 12 条')
  await page.get('.ant-pagination-next').trigger('click')
  expect(await told()).toBe('共 12 条')
  await table.load()
  // Loading again without a search or a change of page keeps the old element.
  expect(await told()).toBeUndefined()
  query.name = '乙'
  table.search()
  // The message names the chosen group and the label of the filter in use.
  expect(await told()).toBe('「我的」中没有符合条件的记录，当前筛选：按 name')
  expect(page.get('tbody').text()).toBe(status.text())
  query.name = '断'
  await expect(table.load()).rejects.toThrow('offline')
  // After a failure the earlier result is withdrawn, while the error still reaches the caller of
  // load.
  expect(status.text()).toBe('')
})

test('a status is exported as the word on its switch', async () => {
  const columnsOf = () => [statusColumn<Row>({ update: vi.fn(), perm: 'edit' })]
  const { page } = await mountWhole(columnsOf, { exportable: true })
  // A switch holds the words for both states, so the one that applies is picked by its
  // aria-checked value.
  const shown = page.findAll('[role=switch]').map((found) => {
    const side = found.attributes('aria-checked') === 'true' ? 'checked' : 'unchecked'
    return found.get(`.ant-switch-inner-${side}`).text()
  })
  await page.get('[aria-label^=导出]').trigger('click')
  await vi.waitFor(() => expect(exportExcel).toHaveBeenCalled())
  // Each exported row has a single cell, holding the word and not the number 1 or 0.
  expect(vi.mocked(exportExcel).mock.lastCall![2]).toEqual(shown.map((word) => [word]))
  // Pins the words themselves, since two equally empty lists would pass the comparison above.
  expect(shown).toEqual(['启用', '停用', '启用'])
})
