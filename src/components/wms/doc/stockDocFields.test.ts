/*
 * Checks the rules by which a stock document's form clears or keeps its fields when type,
 * warehouse or picked stock change. The functions alter the form they are given, so each test
 * starts from a fresh one.
 */
import { expect, test } from 'vitest'
import type { StockRow } from '@/api/wms/stock'
import {
  addLinesFromStock,
  changeType,
  changeWarehouse,
  emptyFields,
  newLine,
  toPayload,
  type StockDocFields,
} from './stockDocFields'

/**
 * The line lies at location 11, while its material's default is location 21 in warehouse 2. A move
 * to warehouse 2 can thus be told from a mere clearing.
 */
const filled = (): StockDocFields => ({
  ...emptyFields(),
  bizType: 'OTHER',
  ioCategory: 'GIFT',
  warehouseId: 1,
  items: [
    {
      ...newLine(),
      materialId: 5,
      qty: 2,
      costPrice: 9,
      locationId: 11,
      defaultWarehouseId: 2,
      defaultLocationId: 21,
    },
  ],
})

test('a receipt that becomes a consignment loses category, warehouse, locations and costs', () => {
  const form = filled()
  changeType('in', form, 'CONSIGN_IN')
  expect(toPayload('in', form)).toMatchObject({
    ioCategory: null,
    warehouseId: null,
    items: [{ costPrice: null, locationId: null }],
  })
})

test('an issue keeps its category as scrap, and its lines only in the same warehouse', () => {
  const form = filled()
  changeType('out', form, 'SCRAP')
  // The form is in warehouse 1 already, so nothing may be dropped.
  expect(changeWarehouse('out', form, 1)).toBe(false)
  expect(form).toMatchObject({ ioCategory: 'GIFT', items: [{ qty: 2 }] })
  expect(changeWarehouse('out', form, 2)).toBe(true)
  expect(form.items).toEqual([])
})

test("a receipt's lines take their default locations in another warehouse", () => {
  const form = filled()
  changeWarehouse('in', form, 2)
  expect(form.items[0]!.locationId).toBe(21)
})

test('a slot is picked once', () => {
  const form = filled()
  // The first row repeats the slot of the filled line. The second has location 0, which means none
  // and becomes null; 8 less 3 frozen leaves 5 available.
  const rows = [11, 0].map((locationId) => ({
    materialId: 5,
    locationId,
    batchNo: null,
    qty: 8,
    frozenQty: 3,
  }))
  expect(addLinesFromStock(form, rows as StockRow[])).toBe(1)
  expect(form.items[1]).toMatchObject({ locationId: null, available: 5 })
})
