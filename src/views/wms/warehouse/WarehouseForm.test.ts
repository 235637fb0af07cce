/*
 * Takes one warehouse form through three types and checks the partner field after each change. The
 * label follows the type, a partner of the former kind is not carried over, and a normal warehouse
 * is saved without one. The API modules are mocked.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { createWarehouse } from '@/api/wms/warehouse'
import { useDictStore } from '@/stores/dict'
import WarehouseForm from './WarehouseForm.vue'

vi.mock('@/api/wms/warehouse')
vi.mock('@/api/scm/partner')

test('a warehouse keeps its partner only while it is on consignment', async () => {
  // The list may be empty because the test emits the chosen type itself and picks no option.
  useDictStore().cache.wms_warehouse_type = []
  const form = mount(WarehouseForm, {
    props: { partnerText: ({ partnerId }) => partnerId?.toString() },
    attachTo: document.body,
  })
  const label = () => document.querySelector('label[for$=partnerId]')?.textContent
  const save = async () => {
    document.querySelector<HTMLElement>('.ant-drawer-footer .ant-btn-primary')!.click()
    await flushPromises()
  }
  const choose = async (type: string) => {
    const select = form.getComponent({ name: 'DictSelect' }).getComponent({ name: 'ASelect' })
    select.vm.$emit('update:value', type)
    select.vm.$emit('change', type)
    await flushPromises()
  }
  await form.vm.openCreate({ code: 'WH9', name: '寄售仓', type: 'CONSIGN_OUT', partnerId: 2 })
  await flushPromises()
  expect(label()).toBe('寄售客户')

  // Partner 2 was a customer and is cleared here, but the message waits until saving.
  await choose('CONSIGN_IN')
  expect(label()).toBe('寄售供应商')
  expect(document.body.textContent).not.toContain('请选择寄售仓的往来单位')
  await save()
  expect(document.body.textContent).toContain('请选择寄售仓的往来单位')

  await choose('NORMAL')
  expect(label()).toBeUndefined()
  await save()
  // Exactly one call also proves that the refused save above sent nothing.
  expect(createWarehouse).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({ code: 'WH9', type: 'NORMAL', partnerId: null }),
  )
})
