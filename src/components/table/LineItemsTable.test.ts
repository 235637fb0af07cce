import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { nextTick, reactive } from 'vue'
import { testRouter } from '@/composables/testing'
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

function mountLines(count: number, props: object = {}) {
  const items = reactive<Line[]>(
    Array.from({ length: count }, (_, at) => ({ key: `k${at}`, name: `行${at}` })),
  )
  const table = mount(LineItemsTable<Line>, {
    props: { items, columns, ...props },
    slots: { cell: '<i>{{ params.record.name }}</i>' },
    global: { plugins: [testRouter()] },
  })
  return { items, table, buttons: () => table.findAll('.remove-line') }
}

test('lines above the minimum can be removed', async () => {
  const { items, table, buttons } = mountLines(2, { minRows: 1 })
  expect(table.findAll('i').map((cell) => cell.text())).toEqual(['行0', '行1'])
  await buttons()[0]!.trigger('click')
  expect(items.map(({ name }) => name)).toEqual(['行1'])
  expect(table.emitted('remove')).toEqual([[{ key: 'k0', name: '行0' }]])
  await nextTick()
  expect(buttons().map((button) => button.attributes('disabled'))).toEqual([''])
})

test('a line with a question goes only when the user agrees', async () => {
  const confirm = vi.spyOn(modal, 'confirm').mockReturnValue(undefined as never)
  const confirmRemove = (line: Line) => (line.name === '行0' ? '确定删除该行？' : undefined)
  const { items, buttons } = mountLines(2, { confirmRemove })
  await buttons()[0]!.trigger('click')
  expect(items).toHaveLength(2)
  const question = confirm.mock.calls[0]![0]!
  expect(question).toMatchObject({ title: '确定删除该行？', okType: 'danger' })
  await question.onOk?.()
  expect(items.map(({ name }) => name)).toEqual(['行1'])
  await nextTick()
  await buttons()[0]!.trigger('click')
  expect(items).toHaveLength(0)
  expect(confirm).toHaveBeenCalledOnce()
})

test('a long document shows all its lines, the first ones at once', async () => {
  const { items, table } = mountLines(45)
  expect(table.findAll('i').length).toBeLessThan(45)
  await vi.waitFor(() => expect(table.findAll('i')).toHaveLength(45))
  items.push({ key: 'new', name: '新行' })
  await vi.waitFor(() => expect(table.findAll('i').at(-1)!.text()).toBe('新行'))
})
