/*
 * Mounts the dealer's order form on a mocked API, orders 3 pieces at 10, raises the price to 99
 * and presses the footer button. The form must then show 3 × 99 = 297.00 and must not have sent
 * the order.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import {
  createDealerOrder,
  getDealerRebateBalance,
  listDealerCatalog,
  type DealerCatalogItem,
} from '@/api/scm/dealer'
import { testRouter } from '@/composables/testing'
import CatalogLines from './CatalogLines.vue'
import DealerOrderForm from './DealerOrderForm.vue'

vi.mock('@/api/scm/dealer')

// The search for "M2" finds only the other product, so the new price must also reach an ordered
// product that the search did not find.
it.each(['', 'M2'])('shows a raised price before it is ordered, after a search for "%s"', async (word) => {
  const item = (materialId: number, price: number) =>
    ({ materialId, materialCode: `M${materialId}`, price, minOrderQty: 0 }) as DealerCatalogItem
  // The mocked catalogue reads this variable at each call, so assigning a new list later changes
  // the next answer.
  let goods = [item(1, 10), item(2, 5)]
  vi.mocked(getDealerRebateBalance).mockResolvedValue(0)
  vi.mocked(listDealerCatalog).mockImplementation(async (asked) =>
    goods.filter(({ materialCode }) => !asked || materialCode === asked),
  )
  // The footer and the total are looked up in the document, so their host has to exist before the
  // form is mounted.
  document.body.innerHTML = '<div id="subpage-host"></div>'
  const form = mount(DealerOrderForm, { global: { plugins: [testRouter()] } })
  await flushPromises()
  form.getComponent(CatalogLines).props('quantities').set(1, 3)
  if (word) {
    const search = form.getComponent({ name: 'ToolbarSearch' })
    search.vm.$emit('update:value', word)
    search.vm.$emit('search')
  }
  await flushPromises()

  goods = [item(1, 99), item(2, 5)]
  document.querySelector<HTMLElement>('.sub-page-footer button')!.click()
  const total = () => document.querySelector('.portal-total')!.textContent
  // The new price arrives asynchronously after the click, so the total is polled.
  await vi.waitFor(() => expect(total()).toContain('297.00'))
  expect(createDealerOrder).not.toHaveBeenCalled()
})
