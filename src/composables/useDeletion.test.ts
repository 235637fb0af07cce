/*
 * Runs a deletion from the question to the reloaded list, with a real table over the array
 * `stored` as its server. The dialog is a spy, so a test plays the user by calling the `onOk` it
 * was given, then looks at the request, the ticks and the warning.
 */
import { flushPromises } from '@vue/test-utils'
import { beforeEach, expect, test, vi, type MockInstance } from 'vitest'
import { message, modal } from '@/ui'
import { mountComposable } from './testing'
import { useDeletion } from './useDeletion'
import { useTable } from './useTable'

interface Row {
  id: number
  name: string
}

let stored: Row[]
const request = vi.fn(async (ids: number[]) => void (stored = stored.filter(({ id }) => !ids.includes(id))))
let dialog: MockInstance<typeof modal.confirm>
let told: MockInstance<typeof message.warning>
const withdraw = vi.fn()

beforeEach(() => {
  vi.clearAllMocks()
  dialog = vi.spyOn(modal, 'confirm').mockReturnValue(withdraw)
  told = vi.spyOn(message, 'warning').mockReturnValue(undefined as never)
  stored = ['甲', '乙', '丙'].map((name, index) => ({ id: index + 1, name }))
})

async function openList() {
  const { table, remove } = mountComposable(() => {
    // Hands out copies, so that a change to `stored` leaves the loaded rows as they were and can
    // be noticed as a colleague's edit.
    const list = useTable(async () => ({ records: stored.map((row) => ({ ...row })), total: stored.length }))
    const question = (row: Row | undefined, n: number) => (row ? `删除${row.name}？` : `删除 ${n} 个？`)
    return { table: list, remove: useDeletion(list, request, question) }
  }).result
  await table.load()
  table.selectedKeys.value = [1, 2, 3]
  return { table, remove }
}

const question = () => dialog.mock.lastCall![0].title

test('asks about one row or the ticked ones, and forgets what is gone', async () => {
  const { table, remove } = await openList()
  // Not awaited, since the dialog has yet to be answered below.
  void remove(table.list.value[0]!)
  expect(question()).toBe('删除甲？')
  await dialog.mock.lastCall![0].onOk!()
  expect([request.mock.lastCall, table.selectedKeys.value]).toEqual([[[1]], [2, 3]])
  await flushPromises()

  void remove(table.selectedRows.value)
  expect(question()).toBe('删除 2 个？')
  await dialog.mock.lastCall![0].onOk!()
  expect([request.mock.lastCall, table.selectedKeys.value]).toEqual([[[2, 3]], []])
})

// An edited row is named as it is now (丁) and stays ticked; a deleted one is named as the list
// knew it (乙), and its key 2 leaves the ticks. In both cases nothing is requested and the dialog
// is withdrawn.
test.each([
  ['changed', () => (stored[1]!.name = '丁'), '丁 刚刚被他人修改', [1, 2, 3]],
  ['deleted', () => stored.splice(1, 1), '乙 刚刚被他人处理或删除', [1, 3]],
])('ticked rows stay when a colleague has %s one of them', async (_case, act, text, ticked) => {
  const { table, remove } = await openList()
  act()
  void remove(table.selectedRows.value)
  await expect(dialog.mock.lastCall![0].onOk!()).rejects.toMatchObject({ handled: true })
  expect(told).toHaveBeenCalledWith(expect.stringContaining(text))
  expect([request.mock.calls.length, withdraw.mock.calls.length > 0]).toEqual([0, true])
  expect(table.selectedKeys.value).toEqual(ticked)
})
