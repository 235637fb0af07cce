/*
 * Submits the price form for a part that the version has and for one that it lacks, and checks
 * that only the second has its price saved.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { listStdCostItems, updateStdCostItem, type StdCostItem } from '@/api/fin/stdCost'
import PriceForm from './PriceForm.vue'

vi.mock('@/api/fin/stdCost')
vi.mock('@/api/wms/material')

test('an added part takes the price of none that the version already has', async () => {
  // The search for part 8 also answers with part 7, so a hit alone doesn't prove a match.
  vi.mocked(listStdCostItems).mockResolvedValue({ records: [{ materialId: 7 } as StdCostItem], total: 1 })
  const form = mount(PriceForm, { props: { versionId: 1 }, attachTo: document.body }).vm
  for (const materialId of [7, 8]) {
    await form.openCreate({ materialId, price: 5 })
    await flushPromises()
    window.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', ctrlKey: true }))
    // Waits for one lookup per part: 7 - 6 = 1, then 8 - 6 = 2.
    await vi.waitFor(() => expect(listStdCostItems).toHaveBeenCalledTimes(materialId - 6))
    await flushPromises()
  }
  expect(vi.mocked(updateStdCostItem).mock.calls).toEqual([[1, { materialId: 8, price: 5 }]])
})
