/*
 * Mounts the receiving sheet with mocked server calls and works on it as a user would, through
 * scans and a click on its last button. While goods are being scanned, the order changes because a
 * colleague has received part of it. The test then prints the quantities that were sent and the
 * warnings that were shown. The helpers wait for pending promises after each action, so the
 * actions must be awaited in order.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import type { Component } from 'vue'
import { getDelivery, pickDelivery } from '@/api/scm/delivery'
import { getOrder } from '@/api/scm/order'
import { createTradeDoc } from '@/api/scm/trade'
import { confirmStockDoc, createStockDoc, getStockDoc } from '@/api/wms/doc'
import { listLocationOptions, suggestPutawayLocations } from '@/api/wms/location'
import { getMaterialByBarcode, listMaterialOptions } from '@/api/wms/material'
import { listStock, listStockSerials } from '@/api/wms/stock'
import { listWarehouseOptions } from '@/api/wms/warehouse'
import { useUserStore } from '@/stores/user'
import { message, modal } from '@/ui'
import CountSheet from './check/CountSheet.vue'
import PickSheet from './pick/PickSheet.vue'
import PutAway from './putaway/index.vue'
import ReceiveSheet from './receive/ReceiveSheet.vue'

vi.mock('@/api/scm/delivery')
vi.mock('@/api/scm/order')
vi.mock('@/api/scm/trade')
vi.mock('@/api/wms/doc')
vi.mock('@/api/wms/location')
vi.mock('@/api/wms/material')
vi.mock('@/api/wms/stock')
vi.mock('@/api/wms/warehouse')

/**
 * Has both id and materialId, so it can stand for a material and, with quantities added, for an
 * order line.
 */
const material = (id: number, serialEnabled = 0) => ({
  id,
  materialId: id,
  materialCode: `M${id}`,
  materialName: `料${id}`,
  unit: 'kg',
  serialEnabled,
})
/** The server has booked it, and the user never hears of it. */
const lost = () => Object.assign(new Error('504'), { handled: true, isOutcomeUnknown: true })

beforeEach(() => {
  const places = ['IN', 'A-01'].map((code, index) => ({ id: index + 1, code, name: '' }))
  vi.mocked(listLocationOptions).mockResolvedValue(places)
  vi.mocked(suggestPutawayLocations).mockResolvedValue([])
  vi.mocked(listWarehouseOptions).mockResolvedValue([{ id: 1, code: 'W', name: 'W' }] as never)
  vi.mocked(getMaterialByBarcode).mockResolvedValue(null)
  vi.mocked(listMaterialOptions).mockResolvedValue([])
  useUserStore().$patch({ user: { nickname: '赵国强' }, perms: ['wms:transfer:confirm'] } as never)
  // Agrees to each question at once, as there is nobody to click in the dialog.
  vi.spyOn(modal, 'confirm').mockImplementation(({ onOk }) => {
    void onOk?.()
    return () => undefined
  })
  // Only the performance clock is faked. Timers and promises go on by themselves, which
  // flushPromises relies on.
  vi.useFakeTimers({ toFake: ['performance'] })
  // Vitest runs a function returned from beforeEach after the test, so the real clock comes back
  // even when the test fails.
  return () => vi.useRealTimers()
})

function open(page: Component, props = {}) {
  const config = { errorHandler: () => undefined }
  const wrapper = mount(page, { props, attachTo: document.body, global: { config } })
  return {
    wrapper,
    async scan(...codes: string[]) {
      for (const code of codes) {
        // Emits the event of the scan box directly, and lets one code be dealt with before the
        // next arrives.
        wrapper.getComponent({ name: 'ScanBox' }).vm.$emit('scan', code)
        await flushPromises()
      }
    },
    async submit() {
      // Relies on the submit button being the last one on the page.
      await wrapper.findAll('button').at(-1)!.trigger('click')
      await flushPromises()
      // The next click is no double click.
      vi.advanceTimersByTime(500)
    },
  }
}

test('T1 refusal in between', async () => {
  // Of the 10 ordered, order(4) leaves 6 to receive.
  const order = (doneQty: number) => {
    const items = [{ ...material(3), qty: 10, doneQty }]
    return { id: 9, orderNo: 'PO9', status: 'PARTIAL', warehouseId: 1, items }
  }
  vi.mocked(getOrder).mockResolvedValue(order(0) as never)
  // The reset drops earlier calls, so what is printed below belongs to this test.
  vi.mocked(createTradeDoc).mockReset().mockResolvedValue(1)
  const warning = vi.spyOn(message, 'warning').mockReturnValue(undefined as never)
  const { wrapper, scan, submit } = open(ReceiveSheet, { order: order(0) })
  await scan('M3', 'M3', 'M3', 'M3')
  // the colleague receives 4; some refusal or lost answer anywhere reads the shared loader again
  vi.mocked(getOrder).mockResolvedValue(order(4) as never)
  // The sheet has to take in the new order before the click, or it would submit against the old
  // one.
  await wrapper.setProps({ order: order(4) })
  await flushPromises()
  await submit()
  console.log(
    'T1',
    vi.mocked(createTradeDoc).mock.calls.map(([, b]) => b.items.map((i: any) => i.qty)),
    'warnings',
    warning.mock.calls,
  )
})
