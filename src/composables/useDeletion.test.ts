import { expect, test, vi } from 'vitest'
import { ref, shallowRef } from 'vue'
import { modal } from '@/ui'
import { useDeletion } from './useDeletion'

test('asks about one row or the selection, and forgets what is gone', async () => {
  const confirm = vi.spyOn(modal, 'confirm').mockImplementation((settings) => void settings?.onOk?.())
  const table = {
    list: shallowRef([{ id: 1, name: '甲' }]),
    selectedKeys: ref([1, 2, 3]),
    load: vi.fn(async () => undefined),
  }
  const request = vi.fn(async () => undefined)
  const remove = useDeletion(table, request, (row, n) => (row ? `删除${row.name}？` : `删除 ${n} 个？`))

  await remove(table.list.value[0])
  expect(request).toHaveBeenLastCalledWith([1])
  expect(table.selectedKeys.value).toEqual([2, 3])
  await remove()
  expect(request).toHaveBeenLastCalledWith([2, 3])
  expect(table.selectedKeys.value).toEqual([])
  expect(table.load).toHaveBeenCalledTimes(2)
  expect(confirm.mock.calls.map(([settings]) => settings?.title)).toEqual(['删除甲？', '删除 2 个？'])
})
