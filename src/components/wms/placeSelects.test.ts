/*
 * Tests the two selects for warehouses and locations against mocked requests. They cover which
 * options are offered, how requests are shared and repeated, and what becomes of answers that
 * arrive late. The scanning tests type a code and press Enter or Tab, as a scanner does, and then
 * look at what was emitted. Options are read from the props of the inner RecordSelect, so the list
 * need not be opened for that.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import { markHandled } from '@/api/client'
import { listLocationOptions, type LocationOption } from '@/api/wms/location'
import { listWarehouseOptions } from '@/api/wms/warehouse'
import RecordSelect from '@/components/form/RecordSelect.vue'
import { deferred } from '@/composables/testing'
import { clearCache } from '@/utils/cache'
import LocationSelect from './LocationSelect.vue'
import WarehouseSelect from './WarehouseSelect.vue'

vi.mock('@/api/wms/location')
vi.mock('@/api/wms/warehouse')

const requestLocations = vi.mocked(listLocationOptions)
/**
 * A-10 stands before A-1 and begins with it, so taking the first partial match would choose the
 * wrong one. Its empty name also shows that a label may be the bare code.
 */
const locations: LocationOption[] = [
  { id: 10, code: 'A-10', name: '' },
  { id: 1, code: 'A-1', name: '一排' },
]

// Loaded options outlive the component that asked for them. Without clearing, one test's locations
// would answer the next and the counted requests would be wrong.
beforeEach(() => {
  clearCache()
  requestLocations.mockReset().mockResolvedValue(locations)
})

const selectOf = (wrapper: ReturnType<typeof mount>) => wrapper.getComponent(RecordSelect)
const labelsOf = (wrapper: ReturnType<typeof mount>) =>
  selectOf(wrapper)
    .props('options')
    .map(({ label }) => label)

// The second warehouse has no type and counts as NORMAL: it is offered when NORMAL is asked for
// and left out when NORMAL is excluded.
test.each([
  [{}, '原料（R）,普通（N）,代管（C）'],
  [{ types: ['CONSIGN_IN' as const] }, '代管（C）'],
  [{ types: ['NORMAL' as const] }, '普通（N）'],
  [{ excludeTypes: ['NORMAL' as const, 'CONSIGN_IN' as const] }, '原料（R）'],
])('offers the warehouses of the types %o', async (props, labels) => {
  vi.mocked(listWarehouseOptions).mockResolvedValue([
    { id: 1, code: 'R', name: '原料', type: 'RAW' },
    { id: 2, code: 'N', name: '普通', type: null },
    { id: 3, code: 'C', name: '代管', type: 'CONSIGN_IN' },
  ])
  const wrapper = mount(WarehouseSelect, { props })
  await flushPromises()
  expect(labelsOf(wrapper).join()).toBe(labels)
})

test('asks once for the locations of all lines, and again after a minute or a failure', async () => {
  // The age of loaded options is measured by this clock, so a minute can pass without waiting.
  const clock = vi.spyOn(performance, 'now').mockReturnValue(0)
  // Only the first request fails. The ten selects mounted together afterwards share the second
  // one, and at 61,000 ms a third is due.
  requestLocations.mockImplementationOnce(() => markHandled(new Error()))
  const open = async (lines = 1) => {
    const selects = Array.from({ length: lines }, () => mount(LocationSelect, { props: { warehouseId: 3 } }))
    await flushPromises()
    return selects[0]!
  }
  expect(labelsOf(await open())).toEqual([])
  expect(labelsOf(await open(10))).toEqual(['A-10', 'A-1 一排'])
  expect(requestLocations).toHaveBeenCalledTimes(2)
  clock.mockReturnValue(61_000)
  await open()
  expect(requestLocations).toHaveBeenCalledTimes(3)
})

test('shows no locations of a warehouse that has been left', async () => {
  const slow = deferred<LocationOption[]>()
  // The request for warehouse 3 stays open, while the one for warehouse 4 answers at once with
  // A-10 alone.
  requestLocations.mockReturnValueOnce(slow.promise).mockResolvedValueOnce([locations[0]!])
  const wrapper = mount(LocationSelect, { props: { warehouseId: 3 } })
  await wrapper.setProps({ warehouseId: 4 })
  // The late answer holds both locations, so A-1 would show up if it were still accepted.
  slow.resolve(locations)
  await flushPromises()
  expect(labelsOf(wrapper)).toEqual(['A-10'])

  await wrapper.setProps({ warehouseId: undefined })
  expect(labelsOf(wrapper)).toEqual([])
  expect(wrapper.text()).toContain('请先选择仓库')
  expect(wrapper.get('input').element.disabled).toBe(true)
})

test('takes a scanned code before the list has followed, and names a choice that is gone', async () => {
  const wrapper = mount(LocationSelect, {
    props: { warehouseId: 3, value: 99, label: 'Z-9' },
    attachTo: document.body,
  })
  await flushPromises()
  // No location has the id 99, so the text can come only from the label.
  expect(wrapper.text()).toContain('Z-9')

  await wrapper.get('input').trigger('focus')
  await flushPromises()
  const input = wrapper.get('input')
  // In lower case, and still it has to find A-1 and not the longer A-10.
  await input.setValue('a-1')
  await input.trigger('keydown', { key: 'Enter' })
  expect(wrapper.emitted('update:value')).toEqual([[1, 'A-1']])

  // Enter without any text chooses nothing, so the count stays at one.
  await wrapper.get('input').trigger('focus')
  await wrapper.get('input').trigger('keydown', { key: 'Enter' })
  expect(wrapper.emitted('update:value')).toHaveLength(1)
})

test('takes a code that was scanned before the locations had come', async () => {
  const slow = deferred<LocationOption[]>()
  requestLocations.mockReturnValueOnce(slow.promise)
  const wrapper = mount(LocationSelect, { props: { warehouseId: 3 }, attachTo: document.body })
  await wrapper.get('input').trigger('focus')
  await flushPromises()
  const input = wrapper.get('input')
  await input.setValue('A-10')
  await input.trigger('keydown', { key: 'Enter' })
  // There is nothing to match yet, but the code must be kept until the locations arrive.
  expect(wrapper.emitted('update:value')).toBeUndefined()
  slow.resolve(locations)
  await flushPromises()
  expect(wrapper.emitted('update:value')).toEqual([[10, 'A-10']])
})

test('the code of the warehouse that is chosen already changes nothing', async () => {
  vi.mocked(listWarehouseOptions).mockResolvedValue([{ id: 1, code: 'R01', name: '原料', type: null }])
  const wrapper = mount(WarehouseSelect, { props: { value: 1 }, attachTo: document.body })
  await flushPromises()
  // The real select takes over when the field gets the focus.
  wrapper.get('input').element.focus()
  await flushPromises()
  const input = wrapper.get('input')
  await input.setValue('R01')
  // Tab leaves the field with the code of warehouse 1 in it, which is the value already. Nothing
  // is emitted, and the name is shown again.
  await input.trigger('keydown', { key: 'Tab', code: 'Tab' })
  await flushPromises()
  expect(wrapper.emitted('update:value')).toBeUndefined()
  expect(wrapper.text()).toContain('原料')
})
