/*
 * Opens the customer refund form on a credit bill and checks that money is not offered for refund
 * twice, neither while an earlier refund awaits approval nor after one has been made. Settlement
 * requests and messages are mocked.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { defineComponent, onMounted } from 'vue'
import type { Bill } from '@/api/fin/bill'
import { createReceiptRefund, getSettlement, listSettlements } from '@/api/fin/settlement'
import { useUserStore } from '@/stores/user'
import { message } from '@/ui'
import { noteSource } from '@/utils/stored'
import CustomerRefundForm from './CustomerRefundForm.vue'

vi.mock('@/api/fin/settlement')
vi.mock('@/api/system/dict')
vi.mock('@/ui')

/**
 * Stands in for the account picker and chooses account 9 as soon as it is mounted, so the form has
 * an account without any clicks.
 */
const AccountSelect = defineComponent({
  emits: ['update:value'],
  setup(_, { emit }) {
    onMounted(() => emit('update:value', 9))
    return () => null
  },
})

async function openFor(bill: Bill) {
  // Replacing the whole body also removes what an earlier test left there. The assertions search
  // the document, not the wrapper.
  document.body.innerHTML = '<div id="subpage-host"></div>'
  const form = mount(CustomerRefundForm, {
    global: { stubs: { AccountSelect } },
    attachTo: document.body,
  })
  noteSource(bill, { renew: async () => false, now: () => bill })
  await form.vm.open(bill)
  await flushPromises()
  return form
}

test('what waits for approval is not offered again', async () => {
  useUserStore().perms = ['fin:receipt:list']
  vi.mocked(listSettlements).mockResolvedValue({
    records: [{ id: 3, status: 'APPROVING' }],
    total: 1,
  } as never)
  vi.mocked(getSettlement).mockResolvedValue({ id: 3, items: [{ billId: 1, amount: -20 }] } as never)
  // Of the 50 to be paid back, 20 are waiting for approval, so 30 are proposed.
  await openFor({ id: 1, partnerId: 2, amount: -50, settledAmount: 0 } as Bill)
  expect(document.querySelector<HTMLInputElement>('input[role=spinbutton]')!.value).toBe('30.00')
  expect(document.body.textContent).toContain('¥20.00')
})

test.each([
  ['when it can not be read back', undefined, 0],
  ['when an earlier try had made it over another amount', { id: 3, amount: -20 }, 1],
])('a refund that was made is never offered again: %s', async (_, made, warnings) => {
  // The messages are counted below, so calls from the previous case have to go.
  vi.clearAllMocks()
  vi.mocked(createReceiptRefund).mockResolvedValue(3)
  // The rejection is created only when the mock is called, so no promise is left rejected without
  // a handler.
  vi.mocked(getSettlement).mockImplementation(async () => (made ?? Promise.reject(new Error('500'))) as never)
  const form = await openFor({ id: 1, amount: -50, settledAmount: 0 } as Bill)
  // Saves through the keyboard shortcut, with the proposed amount untouched.
  window.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', ctrlKey: true }))
  await vi.waitFor(() => expect(form.emitted('saved')).toHaveLength(1))
  expect(message.success).toHaveBeenCalledOnce()
  // The refund counts as saved in both cases. A warning is due only when the amount read back, 20,
  // differs from the 50 that were asked for.
  expect(message.warning).toHaveBeenCalledTimes(warnings)
})
