import { flushPromises } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { mountComposable, testRouter } from '@/composables/testing'
import { useChatDocumentLink } from './useChatDocumentLink'
import { useChatKeywordSearch } from './useChatKeywordSearch'

it('opens the record that the address names, and the next one when only its id changes', async () => {
  const router = testRouter()
  await router.push('/crm/customer?chatKind=crmCustomer&chatId=7')
  const open = vi.fn().mockRejectedValue(new Error('gone'))
  mountComposable(() => useChatDocumentLink('crmCustomer', open), router)
  mountComposable(() => useChatDocumentLink('salesOrder', open), router)
  await flushPromises()
  await router.push('/crm/customer?chatKind=crmCustomer&chatId=8')
  await flushPromises()
  for (const elsewhere of [
    '/crm/customer',
    '/crm/customer?chatKind=crmCustomer&chatId=a/b',
    '/scm/sales?chatKind=crmCustomer&chatId=9',
  ]) {
    await router.push(elsewhere)
    await flushPromises()
  }
  expect(open.mock.calls).toEqual([['7'], ['8']])
})

it('searches for what the address names', async () => {
  const router = testRouter()
  await router.push('/fin/bill?chatKeyword=AR1')
  const form = { keyword: '' }
  const searched: string[] = []
  mountComposable(() => useChatKeywordSearch(form, () => searched.push(form.keyword)), router)
  expect(searched).toEqual(['AR1'])
  for (const next of ['AR2', 'x'.repeat(201), '']) {
    await router.push(`/fin/bill?chatKeyword=${next}`)
    await flushPromises()
  }
  await router.push('/crm/lead?chatKeyword=L1')
  await flushPromises()
  expect(searched).toEqual(['AR1', 'AR2'])
})
