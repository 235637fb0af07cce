import { flushPromises } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { modal } from '@/ui'
import { mountComposable } from './testing'
import { useDeletion } from './useDeletion'
import { useTable } from './useTable'

test('asks about one row or the selection, and forgets what is gone', async () => {
  const confirm = vi.spyOn(modal, 'confirm').mockImplementation((settings) => settings?.onOk?.())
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
  expect(fetchPage).toHaveBeenCalledTimes(3)
  expect(confirm.mock.calls.map(([settings]) => settings?.title)).toEqual(['删除甲？', '删除 2 个？'])
})
