/*
 * Checks how a target amount is spread over a partner's open bills, and that only the bills of the
 * partner chosen last count. The allocation is read from the latest `update:modelValue`.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { listUnsettledBills, type Bill } from '@/api/fin/bill'
import { deferred } from '@/composables/testing'
import BillSettleTable from './BillSettleTable.vue'

vi.mock('@/api/fin/bill')

const bill = (id: number, amount: number, currency?: string) =>
  ({ id, billNo: `AR${id}`, billDate: `2026-0${id}-01`, amount, amountFc: amount, currency }) as Bill

test("spreads over the chosen partner's bills in yuan, also when the previous partner's come late", async () => {
  const late = deferred<Bill[]>()
  // The first request, for partner 1, stays open until the bills of partner 2 are in.
  vi.mocked(listUnsettledBills)
    .mockReturnValueOnce(late.promise)
    .mockResolvedValueOnce([bill(1, 90, 'USD'), bill(2, 1000), bill(3, -200), bill(4, 500)])
  const wrapper = mount(BillSettleTable, {
    props: { kind: 'ar', partnerId: 1, target: 1000 },
    global: { stubs: { OpenBillsTable: true } },
  })
  const allocation = () => wrapper.emitted('update:modelValue')!.at(-1)![0]
  await wrapper.setProps({ partnerId: 2 })
  await flushPromises()
  // If it took effect, this single bill would use up the whole target.
  late.resolve([bill(5, 1000)])
  await flushPromises()

  await wrapper.get('button').trigger('click')
  // The dollar bill is left out. Bill 2 takes 1000, the credit of 200 frees as much again, and
  // bill 4 gets just 200 of its 500, so the sum is 1000.
  expect(allocation()).toEqual([
    { billId: 2, amount: 1000 },
    { billId: 3, amount: -200 },
    { billId: 4, amount: 200 },
  ])

  await wrapper.setProps({ partnerId: null })
  expect(allocation()).toEqual([])
})
