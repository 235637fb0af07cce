/*
 * Exercises the lookup of scanned codes with mocked requests: shelves of the chosen warehouse come
 * first, then goods, then the unknown result. The helper opens a lookup on a warehouse that the
 * tests can switch, and request counts show which answers are shared or asked for again. The last
 * test covers the separate check for serial numbers at a place.
 */
import { flushPromises } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import { effectScope, ref } from 'vue'
import { listLocationOptions, type LocationOption } from '@/api/wms/location'
import { getMaterialByBarcode, listMaterialOptions, type MaterialOption } from '@/api/wms/material'
import { listStockSerials } from '@/api/wms/stock'
import { listWarehouseOptions } from '@/api/wms/warehouse'
import { clearCache } from '@/utils/cache'
import { isHeld, useScanLookUp, type ScanLine, type UnknownScan } from './scan'

vi.mock('@/api/wms/location')
vi.mock('@/api/wms/material')
vi.mock('@/api/wms/stock')
vi.mock('@/api/wms/warehouse')

const shelf = (code: string) => ({ id: 1, code, name: '' }) as LocationOption

beforeEach(() => {
  // The cache outlives a single lookup, so lists of an earlier test would answer here without a
  // request.
  clearCache()
  vi.resetAllMocks()
  // Each warehouse gets one shelf named after its id, such as "2-01"; set after the reset, which
  // drops mock behaviour.
  vi.mocked(listLocationOptions).mockImplementation(async (id) => [shelf(`${id}-01`)])
  vi.mocked(listWarehouseOptions).mockResolvedValue([{ id: 1 }, { id: 2 }] as never)
  vi.mocked(listMaterialOptions).mockResolvedValue([])
  vi.mocked(getMaterialByBarcode).mockResolvedValue(null)
})

function open(lines: Partial<ScanLine>[] = []) {
  const warehouseId = ref<number | null>(1)
  // The lookup starts a watcher, which gets a scope of its own here as there is no component.
  const find = effectScope().run(() =>
    useScanLookUp(
      () => warehouseId.value,
      () => lines as ScanLine[],
    ),
  )!
  return { warehouseId, find }
}

test("a label without a barcode holds the material's code, and other texts are for the page", async () => {
  // The mocked search returns both whatever is asked, so a near match like MCU-0011 must not pass
  // for MCU-001, which the document's line supplies.
  const others = [
    { id: 3, code: 'MCU-0011' },
    { id: 4, code: 'RES-001' },
  ]
  vi.mocked(listMaterialOptions).mockResolvedValue(others as MaterialOption[])
  const { find } = open([{ materialId: 2, materialCode: 'MCU-001' }])
  expect(await find('MCU-001')).toMatchObject({ type: 'material', material: { id: 2 }, ratio: 1 })
  expect(await find('RES-001')).toMatchObject({ type: 'material', material: { id: 4 }, ratio: 1 })
  expect(await find('MCU-00')).toEqual({ type: 'unknown', code: 'MCU-00', isNoSerial: false })
})

test('the same goods are looked up once, unless that has failed', async () => {
  const request = vi.mocked(getMaterialByBarcode)
  request.mockRejectedValueOnce(new Error('504')).mockResolvedValue({ material: { id: 5 } } as never)
  const { find } = open()
  await expect(find('690')).rejects.toThrow('504')
  // The failed request is forgotten, so these two ask anew but share one request: two calls in
  // all.
  const found = await Promise.all([find('690'), find('690')])
  expect([found.map(({ type }) => type), request.mock.calls.length]).toEqual([['material', 'material'], 2])
})

test('a shelf is one of the chosen warehouse, and may be newer than the list', async () => {
  const { find, warehouseId } = open()
  expect(await find('1-01')).toMatchObject({ type: 'location' })
  warehouseId.value = 2
  await flushPromises()
  // "1-01" is missing in warehouse 2 but is found among the shelves of all warehouses, which rules
  // out a serial number.
  expect(await find('1-01')).toMatchObject({ type: 'unknown', isNoSerial: true })
  // Drops the recently fetched shelf list, which would otherwise still answer without "NEW".
  clearCache()
  vi.mocked(listLocationOptions).mockResolvedValue([shelf('NEW')])
  expect(await find('NEW')).toMatchObject({ type: 'location' })
  warehouseId.value = null
  expect(await find('NEW')).toMatchObject({ type: 'unknown' })
})

test('who may not see the shelves of another warehouse is told so only by choosing it', async () => {
  const told = vi.fn()
  vi.mocked(listLocationOptions).mockImplementation(async (id, config) => {
    if (id === 1) return [shelf('1-01')]
    if (!config?.silent) told()
    throw Object.assign(new Error(), { code: 403, handled: true })
  })
  const { find, warehouseId } = open()
  for (const code of ['S1', 'S2'])
    expect(await find(code)).toMatchObject({ type: 'unknown', isNoSerial: false })
  // The refusal counts as an empty list within the cached list of all shelves, so the second code
  // does not ask warehouse 2 again.
  expect(vi.mocked(listLocationOptions).mock.calls.filter(([id]) => id === 2)).toHaveLength(1)
  expect(told).not.toHaveBeenCalled()
  warehouseId.value = 2
  await flushPromises()
  expect(told).toHaveBeenCalledOnce()
})

test('a serial number that has just come is found there', async () => {
  // S2 is missing in the first, cached list and turns up in the repeated request; S3 is missing in
  // both.
  vi.mocked(listStockSerials).mockResolvedValueOnce(['S1']).mockResolvedValue(['S1', 'S2'])
  for (const [code, answer] of Object.entries({ S1: true, S2: true, S3: false })) {
    const scan: UnknownScan = { type: 'unknown', code }
    await isHeld(scan, { warehouseId: 1, materialId: 2 })
    // Location 0 and an empty batch make the same key as leaving them out, so the answer comes at
    // once and not as a promise.
    expect(isHeld(scan, { warehouseId: 1, materialId: 2, locationId: 0, batchNo: '' })).toBe(answer)
  }
})
