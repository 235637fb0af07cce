import { flushPromises } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import { message, modal } from '@/ui'
import { mountComposable } from './testing'
import { useDeletion } from './useDeletion'
import { useTable } from './useTable'

beforeEach(() => {
  vi.spyOn(modal, 'confirm').mockImplementation((settings) => settings?.onOk?.())
})

test('asks about one row or the selection, and forgets what is gone', async () => {
  const request = vi.fn(async (_ids: number[]) => undefined)
  const fetchPage = vi.fn(async () => ({ records: [{ id: 1, name: '甲' }], total: 3 }))
  const { table, remove } = mountComposable(() => {
    const list = useTable(fetchPage)
    const question = (row: { name: string } | undefined, n: number) =>
      row ? `删除${row.name}？` : `删除 ${n} 个？`
    return { table: list, remove: useDeletion(list, request, question) }
  }).result
  await table.load()
  table.selectedKeys.value = [1, 2, 3]

  await remove(table.list.value[0])
  expect(request).toHaveBeenLastCalledWith([1])
  expect(table.selectedKeys.value).toEqual([2, 3])
  await remove()
  await flushPromises()
  expect(request).toHaveBeenLastCalledWith([2, 3])
  expect(table.selectedKeys.value).toEqual([])
  expect(
    vi
      .mocked(modal.confirm)
      .mock.calls.map(([{ title }]) => (typeof title === 'function' ? (title as () => string)() : title)),
  ).toEqual(['删除甲？', '删除 2 个？'])
})

test('of several rows it names the one that a colleague was faster with, and leaves the others ticked', async () => {
  const told = vi.spyOn(message, 'error').mockReturnValue(undefined as never)
  const refusal = Object.assign(new Error('记录不存在'), { code: 404, handled: true })
  let records = ['甲', '乙', '丙'].map((name, index) => ({ id: index + 1, name }))
  const { table, remove } = mountComposable(() => {
    const list = useTable(async () => ({ records, total: records.length }))
    return {
      table: list,
      remove: useDeletion(
        list,
        () => Promise.reject(refusal),
        () => '删除？',
      ),
    }
  }).result
  await table.load()
  table.selectedKeys.value = [1, 2, 3]
  records = records.filter(({ name }) => name !== '乙')
  void remove()
  await flushPromises()
  expect(told).toHaveBeenCalledWith({ key: '记录不存在', content: expect.stringContaining('乙，') as string })
  expect(table.selectedKeys.value).toEqual([1, 3])
})
