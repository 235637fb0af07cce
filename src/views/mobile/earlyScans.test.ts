/*
 * Checks what becomes of codes that are scanned around the moment a document opens, on the pages
 * for picking, receiving and counting. The server modules are mocked, and `open` mounts a page
 * whose document read stays pending until the test settles it. Scans sent before that have to
 * wait, and the assertions look at the lines or at the tips of the scan box afterwards. The last
 * two tests resolve the read first and follow how tips replace or outlast each other.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import { getDelivery, listDeliveries } from '@/api/scm/delivery'
import { getOrder, listOrders } from '@/api/scm/order'
import { getStockCheck, listStockChecks } from '@/api/wms/check'
import { listLocationOptions } from '@/api/wms/location'
import { getMaterialByBarcode, listMaterialOptions } from '@/api/wms/material'
import { listWarehouseOptions } from '@/api/wms/warehouse'
import Count from './check/index.vue'
import Pick from './pick/index.vue'
import Receive from './receive/index.vue'

vi.mock('@/api/scm/delivery')
vi.mock('@/api/scm/order')
vi.mock('@/api/system/dict')
vi.mock('@/api/wms/check')
vi.mock('@/api/wms/location')
vi.mock('@/api/wms/material')
vi.mock('@/api/wms/warehouse')

const line = { id: 5, deliveryItemId: 5, materialId: 3, materialCode: 'M3', materialName: '料', qty: 4 }
const place = { locationId: 1, locationCode: 'A-01' }
/**
 * The same goods stand under `items` and `picks`, so that one fixture does for orders, counts and
 * deliveries alike.
 */
const doc = { id: 9, warehouseId: 1, items: [{ ...line, ...place }], picks: [{ ...line, ...place }] }
const listed = { ...doc, orderNo: 'N9', deliveryNo: 'N9', docNo: 'N9' }

beforeEach(() => {
  for (const list of [listDeliveries, listOrders, listStockChecks])
    vi.mocked(list).mockResolvedValue({ records: [listed], total: 1 } as never)
  vi.mocked(listLocationOptions).mockResolvedValue([{ id: 1, code: 'A-01', name: '' }])
  vi.mocked(listWarehouseOptions).mockResolvedValue([])
  vi.mocked(getMaterialByBarcode).mockResolvedValue(null)
  vi.mocked(listMaterialOptions).mockResolvedValue([])
})

function open(page: typeof Pick | typeof Receive | typeof Count, read: unknown) {
  // A promise runs its executor at once, so `settle` is filled before the page is mounted and asks
  // for the document.
  let settle!: { resolve: (found: unknown) => void; reject: (error: unknown) => void }
  vi.mocked(read as typeof getOrder).mockReturnValue(
    new Promise((resolve, reject) => (settle = { resolve, reject } as typeof settle)),
  )
  // Only an element that is attached to the document can take the focus, which one test looks at.
  const wrapper = mount(page, { attachTo: document.body })
  async function scan(...codes: string[]) {
    // The codes go out in one tick and are flushed together, so a later one arrives before an
    // earlier one is dealt with.
    for (const code of codes) wrapper.getComponent({ name: 'ScanBox' }).vm.$emit('scan', code)
    await flushPromises()
  }
  const tips = () => wrapper.findAll('.scan-box .tip').map((tip) => tip.text())
  return { wrapper, scan, tips, settle: () => settle }
}

test.each([
  ['picked', Pick, getDelivery, 'PENDING', 'picked'],
  ['received', Receive, getOrder, 'APPROVED', 'qty'],
  ['counted', Count, getStockCheck, 'DRAFT', 'actualQty'],
])('what is scanned while its document opens is %s', async (_, page, read, status, field) => {
  const { wrapper, scan, settle } = open(page, read)
  await flushPromises()
  if (page === Count) await wrapper.get('.scan-document').trigger('click')
  else await scan('N9', 'N9')
  await scan('A-01', 'M3', 'M3')
  settle().resolve({ ...listed, status })
  await flushPromises()
  // Both look-ups of materials find nothing, so M3 is known only from the document. Its two scans
  // make 2; the number N9, sent twice, adds nothing.
  expect(wrapper.getComponent({ name: 'ScanLine' }).props('line')).toMatchObject({ [field]: 2 })
})

test('a code that is scanned when the chosen document appears goes to the scan box as a whole', async () => {
  const { wrapper } = open(Receive, getOrder)
  await flushPromises()
  const card = wrapper.get<HTMLElement>('.scan-document')
  // A triggered click doesn't move the focus, so the card gets it by hand, as it would under a
  // finger.
  card.element.focus()
  await card.trigger('click')
  await flushPromises()
  expect(document.activeElement).toBe(wrapper.get('.scan-box input').element)
})

test('what was scanned for a document that fails to open is named until it is tapped away', async () => {
  const { wrapper, scan, tips, settle } = open(Receive, getOrder)
  await flushPromises()
  await scan('N9', 'M3', 'M4')
  settle().reject(Object.assign(new Error('no answer'), { handled: true }))
  await flushPromises()
  // The newest tip comes first, so the first button takes away M4 and leaves M3.
  expect(tips()).toEqual(['M4 未计入，请重新扫描', 'M3 未计入，请重新扫描'])
  await wrapper.get('.scan-box .tip button').trigger('click')
  expect(tips()).toEqual(['M3 未计入，请重新扫描'])
})

test('goods that are refused at a shelf stay in sight, and a question gives way to its answer', async () => {
  vi.mocked(listLocationOptions).mockResolvedValue([1, 2].map((id) => ({ id, code: `A-0${id}`, name: '' })))
  const { scan, tips, settle } = open(Receive, getOrder)
  await flushPromises()
  await scan('N9')
  const items = [line, { ...line, id: 6, materialId: 4, materialCode: 'M4' }]
  settle().resolve({ ...listed, items, status: 'APPROVED' })
  await flushPromises()
  // A-01 becomes the shelf of M3, so A-02 has no goods of its own and raises the question that M4
  // answers below.
  await scan('M3', 'A-01', 'A-02')
  expect(tips()).toEqual(['A-02：请先扫描物料，再扫描它的库位'])
  await scan('M4', 'A-02')
  expect(tips()).toEqual(['M4 料 → A-02'])
  await scan('M3', 'A-02', 'A-02', 'M4', 'A-02')
  const refusal = 'M3 料 已有其他库位，放在 A-02 的未计入：请先确认入库，再重新扫描'
  expect(tips()).toEqual(['M4 料 → A-02', refusal])
})

test('a refusal and a failed look-up outlast the good scans after them', async () => {
  const { scan, tips, settle } = open(Pick, getDelivery)
  await flushPromises()
  await scan('N9')
  settle().resolve({ ...listed, status: 'PENDING' })
  await flushPromises()
  // Only the first look-up fails, that of the first M3. The second M3 therefore reads 1 / 4 and
  // not 2 / 4.
  vi.mocked(getMaterialByBarcode).mockRejectedValueOnce(Object.assign(new Error('504'), { handled: true }))
  await scan('M3', 'XX', 'A-01', 'M3')
  expect(tips()).toEqual(['M3 料 +1，1 / 4', '未识别的条码 XX', 'M3 未计入，请重新扫描'])
})
