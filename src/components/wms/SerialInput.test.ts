/*
 * Checks the serial number field in three respects: how it turns the select's list into one
 * comma-separated value, when it asks for the serials in stock, and what Enter takes. Most steps
 * emit the inner select's events by hand, which stands for typing, scanning or opening the list;
 * only the last test types into the real input.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { listStockSerials } from '@/api/wms/stock'
import SerialInput from './SerialInput.vue'

vi.mock('@/api/wms/stock')

function open(props: InstanceType<typeof SerialInput>['$props']) {
  const wrapper = mount(SerialInput, { props, attachTo: document.body })
  const select = wrapper.getComponent({ name: 'ASelect' })
  return { wrapper, select }
}

test('gives each serial number once, and nothing for none', async () => {
  const { wrapper, select } = open({ value: 'A1,A2', expected: 3 })
  expect(wrapper.get('.count').text()).toBe('2 / 3')
  expect(wrapper.get('.count').classes()).toContain('differs')
  // The last entry holds three numbers, split by a full-width comma and a space. A1 is there
  // already, so four remain. An empty list gives undefined, not an empty string.
  select.vm.$emit('update:value', ['A1', 'A2', 'A3，A4 A1'])
  select.vm.$emit('update:value', [])
  expect(wrapper.emitted('update:value')).toEqual([['A1,A2,A3,A4'], [undefined]])

  // The kit's answer to a number that is scanned again.
  const given = select.props('value')
  select.vm.$emit('search', 'A1')
  select.vm.$emit('update:value', ['A2'])
  expect(wrapper.emitted('update:value')).toHaveLength(2)
  await flushPromises()
  // toBe compares identity: the select must have been handed another array, although no new value
  // was emitted.
  expect(select.props('value')).not.toBe(given)

  // Afterwards it can be taken away.
  select.vm.$emit('update:value', ['A2'])
  expect(wrapper.emitted('update:value')!.at(-1)).toEqual(['A2'])
})

test('offers what is held in the slot, and asks again only for another one', async () => {
  // The first request fails and the later ones answer, so the two calls counted below are the
  // failure and its repeat.
  const request = vi.mocked(listStockSerials).mockRejectedValueOnce(new Error()).mockResolvedValue(['A1'])
  const { wrapper, select } = open({ source: { materialId: 7 } })
  wrapper.vm.$.appContext.config.errorHandler = () => undefined
  const openList = async () => {
    select.vm.$emit('openChange', true)
    await flushPromises()
  }
  // Without a warehouse there is no slot to ask about.
  await openList()
  expect(request).not.toHaveBeenCalled()

  await wrapper.setProps({ source: { materialId: 7, warehouseId: 1 } })
  await openList()
  await openList()
  // An empty batch number names the same slot as none, so the list that is loaded still serves.
  await wrapper.setProps({ source: { materialId: 7, warehouseId: 1, batchNo: '' } })
  await openList()
  expect(request).toHaveBeenCalledTimes(2)
  await wrapper.setProps({ source: { materialId: 7, warehouseId: 1, batchNo: 'B1' } })
  await openList()
  expect(request).toHaveBeenCalledTimes(3)
})

test('a scanned number is taken as it is, though a longer one is offered before it', async () => {
  vi.mocked(listStockSerials).mockReset().mockResolvedValue(['K2210', 'K221', 'K2219'])
  const { wrapper, select } = open({ source: { materialId: 7, warehouseId: 1 } })
  select.vm.$emit('openChange', true)
  await flushPromises()
  await wrapper.get('input').setValue('K221')
  await wrapper.get('input').trigger('keydown', { key: 'Enter', which: 13, keyCode: 13 })
  expect(wrapper.emitted('update:value')).toEqual([['K221']])
})
