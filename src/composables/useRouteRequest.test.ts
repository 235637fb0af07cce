import { flushPromises } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { mountComposable, testRouter } from './testing'
import { useRouteRequest } from './useRouteRequest'

test('a request in the address is followed once, and leaves it even when it makes no sense', async () => {
  const router = testRouter()
  await router.push('/mes/wo?id=7&status=DRAFT')
  const show = vi.fn()
  mountComposable(() => useRouteRequest(['id'], ({ id }) => show(id)), router)
  await flushPromises()
  expect(router.currentRoute.value.fullPath).toBe('/mes/wo?status=DRAFT')
  for (const address of ['/mes/wo?id=abc', '/mes/wo?status=DRAFT', '/scm/sales?id=8']) {
    await router.push(address)
    await flushPromises()
  }
  // Another page's address is its own.
  expect(router.currentRoute.value.fullPath).toBe('/scm/sales?id=8')
  expect(show.mock.calls).toEqual([['7'], ['abc']])
})
