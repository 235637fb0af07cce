/*
 * Checks that the opener compares the path at the moment of the call with the one it was set up
 * on, `/scm/delivery`.
 */
import { expect, test } from 'vitest'
import { mountComposable, testRouter } from './testing'
import { useOpenMade } from './useOpenMade'

test('what was made opens only while its maker is still on the page', async () => {
  const router = testRouter()
  await router.push('/scm/delivery')
  const { result: openMade } = mountComposable(useOpenMade, router)
  await router.push('/scm/sales?id=8')
  await openMade('/scm/wave?id=1')
  expect(router.currentRoute.value.fullPath).toBe('/scm/sales?id=8')
  // The query differs from that at setup, but the path alone counts.
  await router.push('/scm/delivery?id=3')
  await openMade('/scm/wave?id=1')
  expect(router.currentRoute.value.fullPath).toBe('/scm/wave?id=1')
})
