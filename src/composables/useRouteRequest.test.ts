/*
 * Mounts `useRouteRequest` on a page and checks when a request in the address is followed and when
 * it stays there. The callback `show` records what was followed, and the router's full path shows
 * whether the key has gone.
 */
import { flushPromises } from '@vue/test-utils'
import { expect, onTestFinished, test, vi } from 'vitest'
import { ref } from 'vue'
import { forms } from '@/stores/unsavedForms'
import { modal } from '@/ui'
import { mountComposable, testRouter } from './testing'
import { useRouteRequest } from './useRouteRequest'

test('a request in the address is followed once and leaves it, unless it names no record', async () => {
  const router = testRouter()
  await router.push('/mes/wo?id=7&status=DRAFT')
  const show = vi.fn()
  mountComposable(() => useRouteRequest(['id'], ({ id }) => show(id)), router)
  await flushPromises()
  // Only the key of the request is taken out; the filter beside it stays.
  expect(router.currentRoute.value.fullPath).toBe('/mes/wo?status=DRAFT')
  // Another page's address is its own.
  for (const address of ['/mes/wo?id=abc', '/mes/wo?status=DRAFT', '/scm/sales?id=8']) {
    // The first has an id that is no number, the second has none, and the third belongs to another
    // path.
    await router.push(address)
    await flushPromises()
    expect(router.currentRoute.value.fullPath).toBe(address)
  }
  // One call for all four addresses, with the id as text.
  expect(show.mock.calls).toEqual([['7']])
})

test('a link on the open page asks before it takes the place of what was typed', async () => {
  const router = testRouter()
  await router.push('/mes/wo')
  const show = vi.fn()
  mountComposable(() => useRouteRequest(['id'], ({ id }) => show(id)), router)
  const form = { dirty: ref(true), saving: ref(false), discard: vi.fn() }
  forms.add(form)
  onTestFinished(() => void forms.delete(form))
  // Answers the question at once as somebody would who wants to stay.
  const confirm = vi.spyOn(modal, 'confirm').mockImplementation((settings) => settings.onCancel?.())
  await router.push('/mes/wo?id=7')
  await flushPromises()
  expect(confirm).toHaveBeenCalledOnce()
  expect(show).not.toHaveBeenCalled()
})
