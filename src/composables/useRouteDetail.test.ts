/*
 * Opens an address in a router with real browser history, mounts `useRouteDetail` on it and
 * follows how the detail opens and closes. What differs between the tests is how the detail was
 * reached, because closing goes back when the entry before is the bare page and otherwise replaces
 * the address. `openPage` starts each test from a cleared history state.
 */
import { flushPromises } from '@vue/test-utils'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { ref } from 'vue'
import { createRouter, createWebHistory, type Router } from 'vue-router'
import { forms } from '@/stores/unsavedForms'
import { mountComposable } from './testing'
import { useRouteDetail } from './useRouteDetail'

const isId = (value: string) => /^[1-9]\d*$/.test(value)

async function openPage(
  address: string,
): Promise<{ router: Router; detail: ReturnType<typeof useRouteDetail> }> {
  const page = { render: () => null }
  // Tests share one browser history. Without this, the `back` entry of an earlier test could
  // decide how a detail closes. The router's first push replaces the entry, so `back` stays null.
  history.replaceState(null, '', '/')
  const router = createRouter({
    history: createWebHistory(),
    routes: [{ path: '/:rest(.*)*', component: page }],
  })
  await router.push(address)
  return { router, detail: mountComposable(() => useRouteDetail('id', isId, ['tab']), router).result }
}

afterEach(() => vi.restoreAllMocks())

// An id given twice arrives as an array, not as a string, and so names nothing.
test.each([
  ['/scm/order?id=12', '12'],
  ['/scm/order?id=0', undefined],
  ['/scm/order?id=abc', undefined],
  ['/scm/order?id=1&id=2', undefined],
  ['/scm/order', undefined],
])('%s opens %s', async (address, id) => {
  const { detail } = await openPage(address)
  expect(detail.detailId.value).toBe(id)
  expect(detail.detailOpen.value).toBe(id !== undefined)
})

test('a detail opened from the list closes by going back, once', async () => {
  const { router, detail } = await openPage('/scm/order?status=1#top')
  // The mock keeps the address as it is, so the second request to close comes while the first is
  // still under way.
  const back = vi.spyOn(router, 'back').mockImplementation(() => undefined)
  detail.openDetailId(7, { tab: 'lines' })
  await flushPromises()
  expect(router.currentRoute.value.fullPath).toBe('/scm/order?status=1&tab=lines&id=7#top')
  detail.detailOpen.value = false
  detail.detailOpen.value = false
  expect(back).toHaveBeenCalledTimes(1)
})

test('a detail opened from a link closes in place and can be closed again later', async () => {
  const { router, detail } = await openPage('/scm/order?id=7&tab=x&status=1')
  const back = vi.spyOn(router, 'back')
  // The second round works only if arriving has reset `closing`.
  for (let round = 0; round < 2; round++) {
    detail.detailOpen.value = false
    await flushPromises()
    expect(router.currentRoute.value.fullPath).toBe('/scm/order?status=1')
    await router.replace('/scm/order?id=8&status=1')
  }
  expect(back).not.toHaveBeenCalled()
})

test('a detail whose closing has failed can be closed once more', async () => {
  const { router, detail } = await openPage('/scm/order')
  detail.openDetailId(7)
  await flushPromises()
  // Registered after the composable's own error hook, so `closing` is already reset when this
  // resolves.
  const failed = new Promise<void>((resolve) => router.onError(() => resolve()))
  const stop = router.beforeEach(() => Promise.reject(new Error('The server is away')))
  detail.detailOpen.value = false
  await failed
  stop()
  detail.detailOpen.value = false
  // Going back works through a browser event that comes later, so flushing promises wouldn't be
  // enough.
  await vi.waitFor(() => expect(detail.detailOpen.value).toBe(false))
})

test('a page kept alive behind another one neither shows nor opens details', async () => {
  const { router, detail } = await openPage('/scm/order')
  // The composable stays mounted and keeps `/scm/order` as its path, so the `id=3` of the other
  // page isn't its own.
  await router.push('/fin/voucher?id=3')
  detail.openDetailId(5)
  detail.openDetailId(undefined)
  await flushPromises()
  expect(detail.detailId.value).toBeUndefined()
  expect(router.currentRoute.value.fullPath).toBe('/fin/voucher?id=3')
})

test('a page that was closed before discards nothing any more', async () => {
  const { router, detail } = await openPage('/scm/order')
  // Its router hooks must go with its scope; a guard left behind has not noted the form below as
  // one that stays.
  mountComposable(() => useRouteDetail('id', isId, ['tab']), router).wrapper.unmount()
  // Dirty before the detail opens, so it lies below the detail and needn't be given up when that
  // closes.
  const form = { dirty: ref(true), saving: ref(false), discard: vi.fn() }
  forms.add(form)
  onTestFinished(() => void forms.delete(form))
  detail.openDetailId(7)
  await flushPromises()
  expect(detail.detailOpen.value).toBe(true)
  // A plain navigation, unlike writing `detailOpen`, leaves `closing` false, so the guard looks at
  // the forms.
  void router.push('/scm/order')
  await flushPromises()
  expect(detail.detailOpen.value).toBe(false)
})
