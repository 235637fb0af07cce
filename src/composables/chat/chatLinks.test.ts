/*
 * Mounts the two link composables on a test router and checks which query values reach their
 * callbacks. A flush between navigations lets pending promises settle first. The calls are
 * compared as a whole list at the end, so that a repeated one shows up as well as a missing one.
 */
import { flushPromises } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { mountComposable, testRouter } from '@/composables/testing'
import { useChatDocumentLink } from './useChatDocumentLink'
import { useChatKeywordSearch } from './useChatKeywordSearch'

it('opens the record that the address names, once', async () => {
  const router = testRouter()
  await router.push('/crm/customer?status=1&chatKind=crmCustomer&chatId=7')
  const open = vi.fn().mockRejectedValue(new Error('gone'))
  const page = mountComposable(() => useChatDocumentLink('crmCustomer', open), router)
  // Shares `open` with the list above, so a request taken by the wrong kind would show as an extra
  // call.
  mountComposable(() => useChatDocumentLink('salesOrder', open), router)
  await flushPromises()
  expect(router.currentRoute.value.fullPath).toBe('/crm/customer?status=1')
  page.wrapper.unmount()
  mountComposable(() => useChatDocumentLink('crmCustomer', open), router)
  await flushPromises()
  for (const next of [
    '/crm/customer?chatKind=crmCustomer&chatId=8',
    '/crm/customer?chatKind=crmCustomer&chatId=8',
    '/crm/customer?chatKind=crmCustomer&chatId=a/b',
    '/scm/sales?chatKind=crmCustomer&chatId=9',
  ]) {
    await router.push(next)
    await flushPromises()
  }
  // 7 comes once although opening it failed and the list was mounted again, for its query has left
  // the address. 8 comes twice because its link was followed twice. `a/b` fails the pattern for
  // ids.
  expect(open.mock.calls).toEqual([['7'], ['8'], ['8']])
})

it('searches for what the address names', async () => {
  const router = testRouter()
  await router.push('/fin/bill?chatKeyword=AR1')
  const form = { keyword: '' }
  const searched: string[] = []
  mountComposable(() => useChatKeywordSearch(form, () => searched.push(form.keyword)), router)
  await flushPromises()
  for (const next of ['AR2', 'x'.repeat(201), '']) {
    await router.push(`/fin/bill?chatKeyword=${next}`)
    await flushPromises()
  }
  await router.push('/crm/lead?chatKeyword=L1')
  await flushPromises()
  // The 201 letters are one more than the limit.
  expect(searched).toEqual(['AR1', 'AR2'])
})
