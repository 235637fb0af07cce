/*
 * Tests the opening stock composable twice: through the mounted tab, where an unreadable entry
 * must not survive a change of period, and directly, where imports must save requests and leave
 * the rows alone when cancelled.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { defineComponent, h } from 'vue'
import { getOpeningStock } from '@/api/fin/opening'
import { listMaterialOptions, type MaterialOption } from '@/api/wms/material'
import { mountComposable, testRouter } from '@/composables/testing'
import InventoryTab from './InventoryTab.vue'
import { useOpeningStock } from './useOpeningStock'

vi.mock('@/api/fin/opening')
vi.mock('@/api/wms/material')
// Questions asked through this helper are answered with yes, so no dialog holds up the test.
vi.mock('@/utils/confirmed', () => ({ confirmed: async () => true }))

test('another period brings its own stock, also when a quantity could not be read', async () => {
  vi.mocked(getOpeningStock).mockImplementation(
    async (period) =>
      ({
        checks: [],
        rows: [{ materialId: 1, qty: period === 202602 ? 22 : 11, amount: 5, bookQty: 1 }],
      }) as never,
  )
  // Taken out of the page's setup, so that the test can drive the same instance that the tab
  // shows.
  let inventory!: ReturnType<typeof useOpeningStock>
  const Page = defineComponent(() => {
    inventory = useOpeningStock()
    return () => h(InventoryTab, { inventory, canEdit: true })
  })
  const page = mount(Page, { global: { plugins: [testRouter()] }, attachTo: document.body })
  await flushPromises()
  await inventory.showPeriod(202601)
  const quantity = page.findAll('input').find(({ element }) => element.value === '11')!
  // The text is no number, so the input and the draft may disagree when the period changes.
  await quantity.setValue('abc')
  await quantity.trigger('blur')

  await inventory.showPeriod(202602)
  expect([inventory.startPeriod.value, inventory.rows.value[0]!.qty]).toEqual([202602, 22])
})

test('an import finds materials that are numbered in turn by one request for ten', async () => {
  vi.mocked(listMaterialOptions).mockImplementation(async (keyword = '') =>
    Array.from({ length: 40 }, (_, at) => ({ id: at, code: `M${100 + at}` }) as MaterialOption).filter(
      ({ code }) => code.includes(keyword),
    ),
  )
  const { result } = mountComposable(useOpeningStock)
  const sheet = (codes: string[]) => ({
    rows: codes.map((code, at) => ({ rowNum: at + 2, data: { code, qty: 1 } })),
  })
  const progress = vi.fn()
  const codes = Array.from({ length: 20 }, (_, at) => `M${100 + at}`)
  const answer = await result.fill(sheet(codes), { onUploadProgress: progress })
  expect(answer).toEqual({ imported: 20, errors: [] })
  // M100 to M119 share the beginnings M10 and M11, so two requests cover all twenty.
  expect(listMaterialOptions).toHaveBeenCalledTimes(2)
  // Progress is reported before each row, so the last of twenty reports 19 / 20.
  expect(progress).toHaveBeenLastCalledWith(expect.objectContaining({ progress: 0.95 }))
  // M10 is only part of other codes. It costs two requests, one for M1 and one for M10, which
  // makes four so far.
  expect((await result.fill(sheet(['M10']))).errors).toMatchObject([{ rowNum: 2 }])

  const before = result.rows.value
  const cancelled = new AbortController()
  const rest = result.fill(sheet(['M130', 'M120']), { signal: cancelled.signal })
  cancelled.abort()
  await expect(rest).rejects.toThrow()
  expect(result.rows.value).toBe(before)
  // The fifth request is for M13; the cancelled import stops before it asks for M120.
  expect(listMaterialOptions).toHaveBeenCalledTimes(5)
})
