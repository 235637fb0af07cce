/*
 * Checks that the shipping and the receiving dialog both warn when goods of the same order were
 * booked elsewhere while the dialog was open. The API client is replaced by a stub that answers
 * from a list the test extends after opening. The first submit must then stop and name the new
 * document, and the second one goes through.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { apiClient } from '@/api/client'
import type { Asn } from '@/api/scm/asn'
import type { DeliveryNotice } from '@/api/scm/delivery'
import FormModal from '@/components/form/FormModal.vue'
import { useLoader } from '@/composables/useLoader'
import { mountComposable } from '@/composables/testing'
import { useUserStore } from '@/stores/user'
import ReceiptDialog from './asn/ReceiptDialog.vue'
import ShipDialog from './delivery/ShipDialog.vue'

vi.mock('vue-router', async (load) => ({ ...(await load<object>()), useRouter: () => ({ push: vi.fn() }) }))

/**
 * Its creation time separates the documents below: D1 is older than the notice, the others are
 * newer.
 */
const notice = {
  id: 3,
  orderNo: 'O1',
  createTime: '2026-01-05 08:00:00',
  shipDate: '2026-01-05',
  warehouseId: 1,
  items: [{ id: 1, qty: 50 }],
}
const doc = (docNo: string, createTime: string, orderNo = 'O1') => ({
  docNo,
  createTime,
  orderNo,
  totalQty: 50,
})

it.each([
  ['shipped', 'salesOut', 'delivery', ShipDialog],
  ['received', 'purchaseIn', 'asn', ReceiptDialog],
])('goods that a colleague books by their order are not %s unseen', async (_, kind, noticeKind, dialog) => {
  // Neither may be shown: D1 precedes the notice, and D2 belongs to O12, which merely begins with
  // O1.
  const docs = [doc('D1', '2026-01-04 09:00:00'), doc('D2', '2026-01-06 09:00:00', 'O12')]
  vi.spyOn(apiClient, 'get').mockImplementation(async (path) => {
    // Hands out a copy, so that documents added later appear only with a new request and not in a
    // list the dialog already holds.
    if (path === `/scm/${kind}`) return { records: [...docs], total: docs.length } as never
    // D4 is known here as the document of a notice, so it must not count as booked by the order.
    if (path === `/scm/${noticeKind}`) return { records: [{ tradeDocNo: 'D4' }], total: 1 } as never
    // The path ending in /3 is the notice itself, cloned so that no change reaches the shared
    // constant. Other requests get an empty list.
    return (path.endsWith('/3') ? structuredClone(notice) : []) as never
  })
  const post = vi.spyOn(apiClient, 'post').mockResolvedValue(9)
  vi.spyOn(useUserStore(), 'hasPerm').mockReturnValue(true)
  const { result: shown } = mountComposable(() => useLoader(async () => structuredClone(notice)))
  await flushPromises()

  const wrapper = mount(dialog)
  // The result of open is not awaited; flushPromises lets the dialog load before the test goes on.
  void wrapper.vm.open(shown.data.value as unknown as Asn & DeliveryNotice)
  await flushPromises()
  const { drawer } = wrapper.getComponent(FormModal).props()
  expect(document.body.textContent).not.toMatch(/D[12]/)
  // A colleague's bookings arrive after the dialog has loaded: D3 directly by the order, D4
  // through a notice.
  docs.push(doc('D3', '2026-01-06 09:00:00'), doc('D4', '2026-01-06 09:00:00'))
  await drawer.submit()
  // The submit has to ask for the documents again, or it would miss D3 and post.
  expect(post).not.toHaveBeenCalled()
  expect(document.body.textContent).toContain('D3 (50)')
  expect(document.body.textContent).not.toContain('D4')
  // Submitting again after the warning counts as consent.
  await drawer.submit()
  expect(post).toHaveBeenCalledOnce()
})
