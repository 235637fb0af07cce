/*
 * Runs the warehouse module through its HTTP routes on a started demo server, signed in as the
 * warehouse user. Tests read the server's tables directly to pick their sample data and to check
 * what a call left behind. Refusals are recognised by their Chinese message.
 */
import { beforeEach, expect, it } from 'vitest'
import type { MaterialBarcodeHit, MaterialOption, MaterialVariants } from '../../../src/api/wms/material.ts'
import { stock } from '../../books/stockTables.ts'
import { startServer } from '../../testing.ts'
import { materials } from './catalogue.ts'
import { locations } from './places.ts'

let demo: Awaited<ReturnType<typeof startServer>>
beforeEach(async () => {
  demo = await startServer()
  await demo.signIn('warehouse')
})

const materialOf = (code: string) => demo.server.db(materials).rows.find((row) => row.code === code)!

it('finds a material by the barcode of the piece and of the pack', async () => {
  const { barcode, units } = materialOf('THB-200')
  // The type allows null for the barcode, and a null would be sent as the text "null".
  const find = async (code: string | null) =>
    (await demo.call<MaterialBarcodeHit | null>(`GET /wms/material/barcode?code=${code}`)).data
  expect(await find(barcode)).toMatchObject({ material: { code: 'THB-200' } })
  expect(await find(units[0]!.barcode)).toMatchObject({
    material: { code: 'THB-200' },
    unit: '箱',
    ratio: 20,
  })
  // A code that matches nothing answers with null data.
  expect(await find('690')).toBeNull()
  const { data } = await demo.call<MaterialOption[]>(`GET /wms/material/options?keyword=${barcode}`)
  expect(data.map(({ code }) => code)).toEqual(['THB-200'])
})

it('makes only the variants that are missing, and then keeps their values', async () => {
  // This material has stock and is no style yet, so the call is refused although no values are
  // chosen.
  const stocked = await demo.call(`POST /wms/material/${materialOf('RLM-404').id}/variants`, { valueIds: {} })
  expect(stocked.msg).toContain('还有库存')
  const { data: id } = await demo.call<number>('POST /wms/material', { code: 'RLM-505', name: '继电器' })
  const path = `/wms/material/${id}/variants`
  // Three values of one attribute times one of the other make 3 variants. The second call asks for
  // two of those again and so makes 0.
  const made = await demo.call<number>(`POST ${path}`, { valueIds: { 1: [100, 101, 102], 3: [300] } })
  expect(made.data).toBe(3)
  expect((await demo.call<number>(`POST ${path}`, { valueIds: { 1: [100, 102], 3: [300] } })).data).toBe(0)
  const { data } = await demo.call<MaterialVariants>(`GET ${path}`)
  expect(data.variants.map(({ code }) => code)).toContain('RLM-505-GD-AC')
  // Value 300 of this attribute is now used by the new variants, which blocks the deletion.
  expect((await demo.call('DELETE /wms/attribute/3')).msg).toBe('属性值「220V」已被 SKU 使用')
})

it('deletes an empty warehouse with its locations and keeps one with stock', async () => {
  const { db } = demo.server
  expect((await demo.call('DELETE /wms/warehouse/2')).msg).toContain('还有库存')
  const { data: id } = await demo.call<number>('POST /wms/warehouse', { code: 'WH09', name: '临时仓' })
  const place = { warehouseId: id, code: 'A-01-01' }
  await demo.call('POST /wms/location', place)
  // The same warehouse and code a second time is refused, so just one location exists when the
  // warehouse is deleted.
  expect((await demo.call('POST /wms/location', place)).msg).toBe('该仓库已有库位 A-01-01')
  expect((await demo.call(`DELETE /wms/warehouse/${id}`)).code).toBe(200)
  expect(db(locations).rows.filter(({ warehouseId }) => warehouseId === id)).toEqual([])
})

it('puts goods beside their like, else on an empty shelf, each on its own', async () => {
  const { db } = demo.server
  const held = db(stock).rows.find(({ warehouseId }) => warehouseId === 2)!
  // No stock row is expected to have this material id, so these lines must fall back to an empty
  // shelf.
  const unknown = { materialId: 99_999, batchNo: null }
  const lines = [{ materialId: held.materialId, batchNo: null }, unknown, unknown]
  const { data } = await demo.call<{ locationId?: number }[]>('POST /wms/location/putaway', {
    warehouseId: 2,
    lines,
  })
  expect(data[0]!.locationId).toBe(held.locationId)
  // Lines that got no location are dropped, so the checks below also hold when fewer than two
  // shelves are free.
  const empty = data.slice(1).flatMap(({ locationId }) => locationId ?? [])
  expect(new Set(empty).size).toBe(empty.length)
  expect(db(stock).rows.filter(({ locationId }) => empty.includes(locationId!))).toEqual([])
})
