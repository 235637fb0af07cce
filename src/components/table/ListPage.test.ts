import { flushPromises, mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { defineComponent, h, reactive } from 'vue'
import type { PageResult } from '@/api/client'
import { batchCustomFieldValues, listCustomFields } from '@/api/system/customField'
import { testRouter } from '@/composables/testing'
import { useTable, type TableColumn } from '@/composables/useTable'
import ListPage from './ListPage.vue'

vi.mock('@/api/system/customField')

interface Row {
  id: number
  name: string
}

const columns: TableColumn<Row>[] = [
  { title: '名称', key: 'name', dataIndex: 'name' },
  { title: '操作', key: 'action' },
]

test('a list loads itself, searches, resets, and shows custom fields before the buttons', async () => {
  vi.mocked(listCustomFields).mockResolvedValue([
    { id: 1, bizType: 'x', fieldKey: 'grade', label: '等级', fieldType: 'TEXT', showInList: 1 },
  ])
  vi.mocked(batchCustomFieldValues).mockResolvedValue({ 7: { grade: 'A+' } })
  const fetchPage = vi.fn<(request: object) => Promise<PageResult<Row>>>()
  fetchPage.mockResolvedValue({ records: [{ id: 7, name: '甲' }], total: 1 })
  const query = reactive<{ name?: string }>({})
  const page = mount(
    defineComponent(() => {
      const table = useTable(fetchPage, query)
      return () =>
        h(
          ListPage as never,
          { table, columns, query, customFields: 'x' },
          {
            search: () => h('input', { class: 'filter' }),
            cell: ({ column }: { column: TableColumn }) => column.key === 'action' && h('button', '编辑'),
          },
        )
    }),
    { global: { plugins: [testRouter()] } },
  )
  await flushPromises()
  expect(page.findAll('.ant-table-row td').map((cell) => cell.text())).toEqual(['甲', 'A+', '编辑'])

  query.name = '乙'
  await page.get('.search-form').trigger('submit')
  await flushPromises()
  expect(fetchPage).toHaveBeenLastCalledWith(expect.objectContaining({ name: '乙' }))
  await page.findAll('.search-form-buttons button')[1]!.trigger('click')
  expect(fetchPage).toHaveBeenLastCalledWith(expect.objectContaining({ name: undefined }))
  await page.get('[aria-label=隐藏搜索]').trigger('click')
  expect(page.find('.filter').exists()).toBe(false)
})
