/*
 * Runs three scenes on the form drawer and the table and prints what comes out of each instead of
 * asserting it. Records and answers are plain objects in closures, which a scene changes between
 * its steps to play a colleague or the server. The steps therefore have to stay in their order.
 */
import { flushPromises } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import { reactive } from 'vue'
import { message } from '@/ui'
import { noteSource } from '@/utils/stored'
import { mountComposable } from './testing'
import { useFormDrawer } from './useFormDrawer'
import { useTable } from './useTable'
interface Row { id: number; name: string; price: number; status: string }
beforeEach(() => { vi.clearAllMocks() })
const boom = (code: number) => Object.assign(new Error('no'), { code, handled: true })

test('A: refused, colleague stores the same, user takes it back', async () => {
  const warning = vi.spyOn(message, 'warning').mockReturnValue(undefined as never)
  const first = { id: 7, name: 'n', price: 1 }
  const record = { now: first }
  // Reads `record.now` anew at each call, so replacing that object below passes for a colleague's
  // save.
  noteSource(first, { renew: async () => true, now: () => record.now })
  const update = vi.fn<any>(async () => undefined)
  const { result: d } = mountComposable(() => useFormDrawer<any, any, any>({ emptyForm: () => ({ name: '', price: 0 }), update }))
  await d.openEdit(first)
  d.form.value.price = 9
  // Refuses the next save alone; the later one gets the resolving default.
  update.mockRejectedValueOnce(boom(400))
  await d.submit().catch(() => undefined)
  record.now = { ...first, price: 9 }
  // The price goes from 1 to 9 and back while the stored one has become 9.
  d.form.value.price = 1
  d.form.value.name = 'other'
  await d.submit().catch(() => undefined)
  console.log('A', JSON.stringify(update.mock.calls), warning.mock.calls.length, d.form.value)
})

test('B: the list has its own word for the status, or its reading fails', async () => {
  vi.spyOn(message, 'warning').mockReturnValue(undefined as never)
  let fail = false
  const { result } = mountComposable(() => ({
    table: useTable(async () => { if (fail) throw boom(500); return { records: [{ id: 1, name: 'n', price: 1, status: 'LATE' }], total: 1 } }, {}),
    d: useFormDrawer<any, any, any>({ emptyForm: () => ({ name: '' }), fetch: async () => ({ id: 1, name: 'n', status: 'OPEN' }), update: async () => 1 }),
  }))
  await result.table.load()
  // Set after the load: the row with LATE is listed, and only a further reading of the list fails.
  fail = true
  const o = await result.d.openEdit(result.table.list.value[0]!).then(() => 'ok', (e: any) => 'threw ' + e.message)
  console.log('B', o, result.d.open.value)
})

test('C: filtered list, ticked rows of other pages lost', async () => {
  let stored = Array.from({ length: 700 }, (_, i) => ({ id: i + 1, state: i % 10 ? 'open' : 'closed' }))
  const { result: table } = mountComposable(() => useTable(async ({ current, size }: any) => ({ records: stored.slice((current - 1) * size, current * size).map((r) => ({ ...r })), total: stored.length }), {}))
  await table.load()
  // With ten rows to a page, page 60 would hold the ids 591 to 600, and 595 with them.
  await table.onTableChange({ current: 60 })
  table.selectedKeys.value = [595]
  await table.onTableChange({ current: 1 })
  // The table holds copies, so it can't notice this change by itself.
  stored = stored.map((r) => (r.id === 595 ? { ...r, state: 'gone' } : r))
  await table.load()
  console.log('C', table.selectedKeys.value, table.selectedRows.value)
})
