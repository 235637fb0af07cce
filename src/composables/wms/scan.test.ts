import { flushPromises } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { effectScope, reactive, ref } from 'vue'
import {
  getMaterialByBarcode,
  listMaterialOptions,
  type MaterialBarcodeHit,
  type MaterialOption,
} from '@/api/wms/material'
import { resolveScan, useScanQueue } from './scan'

vi.mock('@/api/wms/material')
vi.mock('@/api/wms/location', () => ({
  listLocationOptions: async () => [{ id: 1, code: 'A-01', name: '' }],
}))

async function scanItemThenLocation() {
  let answer!: (hit: MaterialBarcodeHit) => void
  vi.mocked(getMaterialByBarcode).mockReturnValue(new Promise((resolve) => (answer = resolve)))
  const warehouseId = ref(1)
  const steps: string[] = []
  const queue = effectScope().run(() =>
    useScanQueue({
      warehouseId: () => warehouseId.value,
      lines: () => [],
      apply: ({ type }) => void steps.push(type),
      show() {},
    }),
  )!
  void queue.scan('690')
  void queue.scan('A-01')
  await flushPromises()
  async function answerItem() {
    answer({ material: { id: 1 } } as MaterialBarcodeHit)
    await flushPromises()
  }
  return { queue, steps, warehouseId, answerItem }
}

test('neither a location nor a save overtakes the item scanned before it', async () => {
  const { queue, steps, answerItem } = await scanItemThenLocation()
  void queue.inTurn(async () => steps.push('save'))
  await answerItem()
  expect(steps).toEqual(['material', 'location', 'save'])
})

test('scans for a warehouse that was left are dropped', async () => {
  const { queue, steps, warehouseId, answerItem } = await scanItemThenLocation()
  warehouseId.value = 2
  await answerItem()
  expect(steps).toEqual([])
  expect(queue.waiting.value).toBe(false)
})

test('no scan is counted while a quantity is refused', async () => {
  const applied = vi.fn()
  const show = vi.fn()
  const line = reactive({ materialCode: 'MCU', materialName: '芯片', qty: NaN })
  const queue = effectScope().run(() =>
    useScanQueue({ warehouseId: () => 1, lines: () => [line as never], apply: applied, show }),
  )!
  await queue.scan('A-01')
  expect(applied).not.toHaveBeenCalled()
  expect(show.mock.lastCall![0]).toMatchObject({ ok: false, text: expect.stringContaining('MCU') })
  line.qty = 3
  await queue.scan('A-01')
  expect(applied).toHaveBeenCalledOnce()
})

test("a label without a barcode holds the material's code, and other texts are for the page", async () => {
  vi.mocked(getMaterialByBarcode).mockResolvedValue(null)
  const others = [
    { id: 3, code: 'MCU-0011' },
    { id: 4, code: 'RES-001' },
  ]
  vi.mocked(listMaterialOptions).mockResolvedValue(others as MaterialOption[])
  const lines = [{ materialId: 2, materialCode: 'MCU-001' }] as Parameters<typeof resolveScan>[2]
  const find = (code: string) => resolveScan(code, [], lines)
  expect(await find('MCU-001')).toMatchObject({ type: 'material', material: { id: 2 }, ratio: 1 })
  expect(await find('RES-001')).toMatchObject({ type: 'material', material: { id: 4 }, ratio: 1 })
  expect(await find('MCU-00')).toEqual({ type: 'unknown', code: 'MCU-00' })
})
