/*
 * Walks through the stock picker as a user would: tick on page one, turn the page, tick again,
 * filter, pick, then close and reopen. The mocked list answers by page and batch number, so each
 * step shows different rows while the ticks have to survive.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { listStock, type StockRow } from '@/api/wms/stock'
import { testRouter } from '@/composables/testing'
import StockPicker from './StockPicker.vue'

vi.mock('@/api/wms/location', () => ({ listLocationOptions: async () => [] }))
vi.mock('@/api/wms/stock')

const row = (id: number) => ({ id, materialCode: `M${id}`, qty: 5, frozenQty: 2, unit: '个' }) as StockRow

test('keeps what was ticked on other pages, in that order, until it opens anew', async () => {
  const request = vi.mocked(listStock)
  // Page n holds the ids 10n and 10n + 1, so page two starts at 20. Asking for a batch number
  // finds nothing.
  request.mockImplementation(async ({ current = 1, batchNo }) => ({
    records: batchNo ? [] : [row(current * 10), row(current * 10 + 1)],
    total: 12,
  }))
  const wrapper = mount(StockPicker, {
    props: { open: true, warehouseId: 3 },
    global: { plugins: [testRouter()] },
    attachTo: document.body,
  })
  const dialog = () => document.querySelector('.ant-modal')!
  const click = async (element: Element | null | undefined) => {
    ;(element as HTMLElement).click()
    await flushPromises()
  }
  const tick = (index: number) =>
    click(dialog().querySelectorAll('.ant-table-row .ant-checkbox-input')[index])
  await flushPromises()
  // Of 5 pieces 2 are frozen, which leaves 3 to take.
  expect(dialog().textContent).toContain('3 个冻结 2')

  await tick(1)
  await click(dialog().querySelector('.ant-pagination-item-2'))
  await tick(0)
  const batch = dialog().querySelectorAll<HTMLInputElement>('.filters input')[1]!
  batch.value = 'B1'
  // Setting the value alone tells Vue nothing; the event carries it into the component.
  batch.dispatchEvent(new Event('input'))
  await click(dialog().querySelectorAll('.filters .ant-input-search-btn')[1])
  expect(dialog().querySelector('.ant-table-row')).toBeNull()
  expect(dialog().textContent).toContain('已选 2 项')

  await click(dialog().querySelector('.ant-modal-footer .ant-btn-primary'))
  // Row 11 was ticked second on page one and row 20 first on page two; they come out in the order
  // of ticking.
  expect(wrapper.emitted('pick')).toEqual([[[row(11), row(20)]]])
  await wrapper.setProps({ open: false })
  await wrapper.setProps({ open: true })
  await flushPromises()
  // Reopening also drops the batch number and goes back to page one.
  expect(request).toHaveBeenLastCalledWith({ current: 1, size: 10, warehouseId: 3 })
  expect(dialog().textContent).toContain('已选 0 项')
})
