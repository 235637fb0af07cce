import { flushPromises, mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { defineComponent, h } from 'vue'
import { getOpeningStock } from '@/api/fin/opening'
import { testRouter } from '@/composables/testing'
import InventoryTab from './InventoryTab.vue'
import { useOpeningStock } from './useOpeningStock'

vi.mock('@/api/fin/opening')
vi.mock('@/utils/confirmed', () => ({ confirmed: async () => true }))

test('another period brings its own stock, also when a quantity could not be read', async () => {
  vi.mocked(getOpeningStock).mockImplementation(
    async (period) =>
      ({
        checks: [],
        rows: [{ materialId: 1, qty: period === 202602 ? 22 : 11, amount: 5, bookQty: 1 }],
      }) as never,
  )
  let inventory!: ReturnType<typeof useOpeningStock>
  const Page = defineComponent(() => {
    inventory = useOpeningStock()
    return () => h(InventoryTab, { inventory, canEdit: true })
  })
  const page = mount(Page, { global: { plugins: [testRouter()] }, attachTo: document.body })
  await flushPromises()
  await inventory.showPeriod(202601)
  const quantity = page.findAll('input').find(({ element }) => element.value === '11')!
  await quantity.setValue('abc')
  await quantity.trigger('blur')

  await inventory.showPeriod(202602)
  expect([inventory.startPeriod.value, inventory.rows.value[0]!.qty]).toEqual([202602, 22])
})
