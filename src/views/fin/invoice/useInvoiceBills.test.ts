/*
 * Mounts the composable with a mocked list of bills, then renews the stored data to see which
 * amounts survive a reload.
 */
import { flushPromises } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import type { Bill } from '@/api/fin/bill'
import { listInvoiceOpenBills } from '@/api/fin/invoice'
import { mountComposable } from '@/composables/testing'
import { renewShown } from '@/utils/stored'
import { useInvoiceBills } from './useInvoiceBills'

vi.mock('@/api/fin/invoice')

test('a typed amount outlasts what a colleague has invoiced meanwhile; one that was only proposed follows it', async () => {
  const bill = (id: number, invoicedAmount = 0) => ({ id, amount: 100, invoicedAmount }) as Bill
  vi.mocked(listInvoiceOpenBills).mockResolvedValue([bill(1), bill(2)])
  const { result } = mountComposable(() => useInvoiceBills(() => ({ kind: 'OUTPUT', partnerId: 1 })))
  await flushPromises()
  result.onCheckBills([1, 2])
  // 40 differs from the 100 that is open, which is what marks the amount as typed.
  result.bills.value[0]!.apply = 40

  // Both bills now have 70 open: the typed 40 stays, and the proposed 100 drops to 70.
  vi.mocked(listInvoiceOpenBills).mockResolvedValue([bill(1, 30), bill(2, 30)])
  await renewShown()
  expect(result.billItems.value).toEqual([
    { billId: 1, amount: 40 },
    { billId: 2, amount: 70 },
  ])
})
