/*
 * Follows the quantities, batches and serial numbers of an assembly through its form. The bills of
 * materials and the materials are mocked, with some requests refused on purpose, to show that
 * loading a kit copes with that.
 */
import { expect, test, vi } from 'vitest'
import type { AssemblyDoc } from '@/api/wms/assembly'
import type { MaterialOption } from '@/api/wms/material'
import {
  applyMaterial,
  emptyFields,
  followKits,
  loadKitFromBom,
  partsBehind,
  toFields,
  toPayload,
} from './assemblyFields'

// Material 1 has two bills and the second is the default; for other materials the request fails.
vi.mock('@/api/mes/bom', () => ({
  listMaterialBoms: async (id: number) =>
    id === 1 ? [{ id: 7 }, { id: 8, isDefault: 1 }] : Promise.reject(new Error('refused')),
  getBom: async (id: number) => ({
    version: `V${id}`,
    items: [
      { materialId: 2, qty: 0.33333 },
      { materialId: 3, qty: 2, lossRate: 50 },
    ],
  }),
}))
// Only material 2 can be read, so the other component is left without its batch setting.
vi.mock('@/api/wms/material', () => ({
  getMaterial: async (id: number) => (id === 2 ? { batchEnabled: 1 } : Promise.reject(new Error('refused'))),
}))

test("another material doesn't inherit the batch and the serial numbers", () => {
  const form = { ...emptyFields(), materialCode: 'A', batchNo: 'B1', serialNos: 'S1' }
  applyMaterial(form, { id: 1, code: 'A' } as MaterialOption)
  // The same material was picked again, so what was typed stays.
  expect(toPayload(form)).toMatchObject({ batchNo: 'B1', serialNos: 'S1' })
  applyMaterial(form, { id: 2, code: 'B' } as MaterialOption)
  expect(toPayload(form)).toMatchObject({ materialId: 2, batchNo: null, serialNos: null })
})

test('components come from the default bill, rounded and without losses', async () => {
  // 0.33333 × 3 is 0.99999 and rounds to 1. The other is 2 × 3 = 6, where its loss rate of 50
  // would have asked for more.
  expect(await loadKitFromBom(1, 3)).toMatchObject({
    version: 'V8',
    components: [
      { qty: 1, batchEnabled: 1 },
      { qty: 6, batchEnabled: undefined },
    ],
  })
  expect(await loadKitFromBom(9, 3)).toBeNull()
})

test('the components follow the kits until somebody has typed their quantity', async () => {
  const { components } = (await loadKitFromBom(1, 5))!
  const form = { ...emptyFields(), qty: 10, items: components }
  // Typed by hand, so it must stay 11 although 10 kits would need 20.
  form.items[1]!.qty = 11
  followKits(partsBehind(form), 10)
  expect(form.items.map(({ qty }) => qty)).toEqual([3.3333, 11])
  expect(partsBehind(form)).toEqual([])

  // A stored document tells no quantity per kit, so it is worked out: 6 for 4 kits is 1.5 each,
  // which makes 9 for 6 kits.
  const stored = toFields({ ...form, qty: 4, items: [{ qty: 6 }] } as AssemblyDoc)
  expect(partsBehind(stored)).toEqual([])
  stored.qty = 6
  followKits(partsBehind(stored), 6)
  expect(stored.items[0]!.qty).toBe(9)
})
