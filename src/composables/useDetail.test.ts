/*
 * Joins a page that uses `useDetail` with a detail that uses `useRecord`, and checks that the
 * address, the open state and the loaded record move together. Both components hand what they got
 * in `setup` to the module variables `page` and `record`, through which the tests act as the list
 * or as the detail.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { defineComponent, h } from 'vue'
import { beforeEach, expect, test, vi } from 'vitest'
import type { Router } from 'vue-router'
import { markHandled } from '@/api/client'
import { testRouter } from './testing'
import { useDetail, useRecord } from './useDetail'

const loadList = vi.fn()
const fetch = vi.fn((id: number) => Promise.resolve({ id }))
let router: Router
let page: ReturnType<typeof useDetail>
let record: ReturnType<typeof useRecord<{ id: number }>>

const Detail = defineComponent({
  props: { open: Boolean, id: Number, saves: Number },
  emits: ['update:open', 'changed'],
  setup(props, { emit }) {
    record = useRecord(fetch, props, emit)
    return () => null
  },
})
const pageWith = (options: Parameters<typeof useDetail>[1]) =>
  defineComponent(() => {
    page = useDetail({ load: loadList }, options)
    return () => h(Detail, page.props)
  })

const shown = () => [router.currentRoute.value.fullPath, record.open.value, record.loader.data.value?.id]

beforeEach(async () => {
  router = testRouter()
  await router.push('/scm/quotation?id=7')
  mount(pageWith({}), { global: { plugins: [router] } })
  await flushPromises()
  // The record of the address has been fetched by now; clearing leaves the tests to count only
  // their own calls.
  vi.clearAllMocks()
})

test('the address opens its record', () => {
  expect(shown()).toEqual(['/scm/quotation?id=7', true, 7])
})

// 9007199254740993 is 2^53 + 1, which a number would round, so it has to reach `fetch` as a
// string. A number as large as 2^60 may already have been rounded and is not fetched at all.
test('an id that no number can hold opens its record, and one that has lost its last digits opens none', async () => {
  page.show('9007199254740993')
  await flushPromises()
  expect([fetch.mock.calls, shown()[0]]).toEqual([
    [['9007199254740993']],
    '/scm/quotation?id=9007199254740993',
  ])
  page.show(2 ** 60)
  await flushPromises()
  expect(fetch).toHaveBeenCalledOnce()
})

test('a form that saved the open record refreshes it and the list; another record opens', async () => {
  page.saved(7)
  await flushPromises()
  expect([fetch.mock.calls, loadList.mock.calls.length]).toEqual([[[7]], 1])
  page.saved(8)
  await flushPromises()
  expect([fetch.mock.calls, loadList.mock.calls.length]).toEqual([[[7], [8]], 2])
  expect(shown()).toEqual(['/scm/quotation?id=8', true, 8])
})

test('what hangs on the record outlasts a reading in vain, but neither the record nor its detail', async () => {
  const lastRead = () => record.loader.lastRead.value?.id
  // A passing failure empties `data` but keeps `lastRead` at 7. The 404 below says that the record
  // is gone, so `lastRead` is emptied too.
  fetch.mockImplementationOnce(() => markHandled(new Error('down')))
  await record.loader.reload()
  expect([record.loader.data.value, lastRead()]).toEqual([undefined, 7])
  fetch.mockImplementationOnce(() => markHandled(Object.assign(new Error('deleted'), { code: 404 })))
  await record.loader.reload()
  expect(lastRead()).toBeUndefined()
  await record.loader.reload()
  expect(lastRead()).toBe(7)
  page.show(8)
  await flushPromises()
  expect(lastRead()).toBe(8)
  record.open.value = false
  await flushPromises()
  expect(lastRead()).toBeUndefined()
})

test('only the deletion of the open record closes its detail; the list loads either way', async () => {
  record.removed(null, 6)
  await flushPromises()
  expect(shown()).toEqual(['/scm/quotation?id=7', true, 7])
  record.removed(null, 7)
  await flushPromises()
  expect(shown()).toEqual(['/scm/quotation', false, undefined])
  expect(loadList).toHaveBeenCalledTimes(2)
  // Closing takes the id out of the address without reading the deleted record once more.
  expect(fetch).not.toHaveBeenCalled()
})

test('without an address the detail opens and closes on the page alone', async () => {
  // This second page overwrites `page` and `record`, so the steps below act on it and no longer on
  // the one from `beforeEach`.
  mount(pageWith({ address: false }), { global: { plugins: [router] } })
  await flushPromises()
  expect(shown()).toEqual(['/scm/quotation?id=7', false, undefined])
  page.show('9')
  await flushPromises()
  // The string "9" fits a number and arrives as 9, while the address keeps its 7.
  expect(shown()).toEqual(['/scm/quotation?id=7', true, 9])
  record.open.value = false
  await flushPromises()
  expect(shown()).toEqual(['/scm/quotation?id=7', false, undefined])
})
