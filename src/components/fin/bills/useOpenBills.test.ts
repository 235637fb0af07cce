/*
 * Runs the loading of a partner's open bills against mocked bill and settlement calls, in two
 * situations where a colleague changes something in between. One renews the shown data and looks
 * at what becomes of entries and ticks; the other asks `areAsShown` before and after payments turn
 * up in approval. Both let the first load finish with `flushPromises`, enter an amount, and then
 * change what the mocks answer.
 */
import { flushPromises } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { listUnsettledBills, type Bill } from '@/api/fin/bill'
import { getSettlement, listSettlements, type Settlement, type SettlementDetail } from '@/api/fin/settlement'
import { mountComposable } from '@/composables/testing'
import { useUserStore } from '@/stores/user'
import { renewShown } from '@/utils/stored'
import { useWriteOffs } from '../settlement/useWriteOffs'
import { useOpenBills } from './useOpenBills'

vi.mock('@/api/fin/bill', () => ({ listUnsettledBills: vi.fn() }))
vi.mock('@/api/fin/settlement')

const bill = (id: number, settledAmount: number) =>
  ({ id, amount: 500, settledAmount, currency: 'CNY' }) as Bill

test('after a refusal the bills show what is still open; ticks and amounts stay with theirs', async () => {
  const stored = vi.mocked(listUnsettledBills)
  stored.mockResolvedValueOnce([bill(1, 0), bill(2, 0), bill(3, 0)])
  const { bills, writeOffs } = mountComposable(() => {
    const open = useOpenBills(() => ({ kind: 'ar', partnerId: 9 }))
    return { bills: open.bills, writeOffs: useWriteOffs(open.bills) }
  }).result
  await flushPromises()
  writeOffs.tick([1, 2])
  for (const ticked of writeOffs.ticked.value) ticked.settle = 200

  // A colleague has received the second bill's money, and part of the first one's.
  stored.mockResolvedValueOnce([bill(1, 432), bill(3, 0)])
  await renewShown()
  // Bill 1 has only 500 - 432 = 68 left, yet its entry stays 200: entries are carried over as they
  // are, not cut to the rest.
  expect(bills.value.map(({ id, settledAmount, settle }) => [id, settledAmount, settle])).toEqual([
    [1, 432, 200],
    [3, 0, null],
  ])
  // Ticks are found again by object identity, so bill 1 must still be the same object; bill 2 left
  // the list and the payload with it.
  expect(writeOffs.payload().items).toEqual([{ billId: 1, amount: 200, discount: null }])
})

test('a payment that a colleague has sent to approval is seen, although the bill is as open as before', async () => {
  // Without this right `amountsInApproval` returns an empty map and asks for no payments.
  useUserStore().perms = ['fin:payment:list']
  vi.mocked(listUnsettledBills).mockImplementation(async () => [bill(1, 0), bill(2, 0)])
  const payments = vi.mocked(listSettlements).mockResolvedValue({ records: [], total: 0 })
  const { bills, areAsShown } = mountComposable(() =>
    useOpenBills(() => ({ kind: 'ap', partnerId: 9 })),
  ).result
  await flushPromises()
  bills.value[0]!.settle = 200
  expect(await areAsShown()).toBe(true)

  const records = [
    { id: 7, status: 'APPROVING' },
    { id: 6, status: 'APPROVED' },
    { id: 5, status: 'APPROVING' },
  ] as Settlement[]
  // The older ones stand on the second page, and one of them belongs to a bill that is gone.
  const newer = Array.from({ length: 500 }, (_, id) => ({ id: 100 + id, status: 'APPROVED' }) as Settlement)
  // Payments 7 and 5 are found only if the second page is asked for as well.
  payments.mockImplementation(async (_, { current }) => ({
    records: current === 1 ? newer : records,
    total: 503,
  }))
  vi.mocked(getSettlement).mockImplementation(async (_, id) => {
    // The error has no `isAxiosError`, so `readItems` warns and counts payment 5 as one without
    // items instead of failing the load.
    if (id === 5) throw Object.assign(new Error('单据不存在'), { code: 400, handled: true })
    return { id, items: [{ billId: 1, amount: 190, discount: 10 }] } as SettlementDetail
  })
  expect(await areAsShown()).toBe(false)
  // Payment 7 takes 190 + 10 discount = 200 from bill 1.
  expect(bills.value.map(({ inApproval, settle }) => [inApproval, settle])).toEqual([
    [200, 200],
    [0, null],
  ])
  // The call before has already brought the new amounts into the shown bills, so now nothing
  // differs.
  expect(await areAsShown()).toBe(true)
})
