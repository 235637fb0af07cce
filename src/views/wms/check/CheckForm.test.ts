/*
 * Saves a stock check whose goods move while it is being edited. The first attempt must ask and
 * not save; after the lines have been counted again, the second must save without asking.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { getStockCheck, getStockCheckSnapshot, updateStockCheck, type StockCheck } from '@/api/wms/check'
import FormDrawer from '@/components/form/FormDrawer.vue'
import { mountComposable } from '@/composables/testing'
import { useLoader } from '@/composables/useLoader'
import type { FormDrawer as Drawer } from '@/composables/useFormDrawer'
import { modal } from '@/ui'
import CheckForm from './CheckForm.vue'
import { noteCount, type FormLine } from './formLines'

vi.mock('@/api/wms/check')

test('after a look at what has moved, all that is counted goes by the books of then', async () => {
  // Stands for the server's books. Both mocks below read from it or from what was built with it.
  const books = [10, 20]
  const lines = (counts: (number | null)[]) =>
    books.map((bookQty, at) => ({ id: at + 1, materialId: at + 1, bookQty, actualQty: counts[at] }))
  const stored = { id: 5, status: 'DRAFT', warehouseId: 1, items: lines([8, null]) } as StockCheck
  // A copy for each call, so that nothing the form does can change what is stored.
  vi.mocked(getStockCheck).mockImplementation(async () => structuredClone(stored))
  // Built at the time of the call, so the snapshot shows the books as they are then.
  vi.mocked(getStockCheckSnapshot).mockImplementation(async () => lines([]) as StockCheck['items'])
  const { result: loader } = mountComposable(() => useLoader(() => getStockCheck(5)))
  await flushPromises()
  const page = mount(CheckForm, { shallow: true })
  await page.vm.openEdit(loader.data.value!)
  const { form, submit } = page.getComponent(FormDrawer).props('drawer') as unknown as Drawer<{
    items: FormLine[]
  }>

  // The goods move: the books go from 10 and 20 to 7 and 15 after the form was opened.
  books.splice(0, 2, 7, 15)
  // Whoever is asked cancels, to look at the changes first.
  const ask = vi.spyOn(modal, 'confirm').mockImplementation(({ onCancel }) => {
    onCancel?.()
    return () => {}
  })
  await submit()
  expect(ask).toHaveBeenCalledTimes(1)
  // Counts each line as one less than the new books, the way typing does it, with noteCount after
  // the quantity.
  for (const [at, line] of form.value.items.entries()) {
    line.actualQty = books[at]! - 1
    noteCount(line)
  }
  await submit()
  expect(ask).toHaveBeenCalledTimes(1)
  expect(updateStockCheck).toHaveBeenCalledTimes(1)
})
