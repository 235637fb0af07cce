/*
 * Checks which lines a work order or a supplement proposes, and what is sent of them in the end.
 * One order with awkward figures serves the posting kinds and the payload; the returns at an
 * order's end build small orders of their own. Materials are compared by id, quantity and limit,
 * so a line that is left out shows as missing from the result.
 */
import { expect, it } from 'vitest'
import type { Supplement, WoPostKind, WorkOrder } from '@/api/mes/wo'
import { proposedLines, splitOff, toDocPayload } from './woDocFields'

/**
 * The figures cover a quantity given as text, a null, an issue beyond the need (12.5 of 10 + 2)
 * and sums such as 0.1 + 0.2 that need rounding.
 */
const wo = {
  materialId: 9,
  qty: 100,
  finishedQty: 40.1,
  materials: [
    { materialId: 1, requiredQty: 10, supplementQty: 2, issuedQty: 12.5 },
    { materialId: 2, requiredQty: '0.3', supplementQty: null, issuedQty: 0 },
    { materialId: 3, requiredQty: 10, supplementQty: 2, issuedQty: 6 },
  ],
  ops: [{ scrapQty: 0.1 }, { scrapQty: 0.2 }, { goodQty: 90.1 }],
} as unknown as WorkOrder

// For an issue, material 1 has 12 - 12.5 = -0.5 left and gets no line, while material 3 has 12 - 6
// = 6. Once all 0.3 of the scrap is received, nothing is proposed.
it.each<[WoPostKind, number, string]>([
  ['issue', 0, '2: 0.3 of 0.3, 3: 6 of 6'],
  ['return', 0, '1: undefined of 12.5, 3: undefined of 6'],
  ['finish', 0, '9: 50 of 59.9'],
  ['scrap', 0.1, '9: 0.2 of 0.2'],
  ['scrap', 0.3, ''],
])('proposes for %s, with %d scrap received: %s', (kind, scrapIn, expected) => {
  const lines = proposedLines({ kind, progress: { order: wo, scrapIn } })
  expect(lines.map(({ materialId, qty, limit }) => `${materialId}: ${qty} of ${limit}`).join(', ')).toBe(
    expected,
  )
})

it.each([
  ['all that the 40 of 100 have not taken', { issuedQty: 100 }, 40, [[40]], 60],
  ['nothing that was rounded up', { unitQty: 2.1, issuedQty: 53 }, 25, [[25]], undefined],
  ['a rest by weight', { unitQty: 0.01, issuedQty: 0.75 }, 25, [[25]], 0.5],
  [
    'nothing that went into scrap',
    { issuedQty: 42 },
    40,
    [
      [41, 1],
      [40, 1],
    ],
    undefined,
  ],
  ['nothing that was lost and issued again', { issuedQty: 43, supplementQty: 3 }, 40, [[40]], undefined],
  ['what is left for a scrapped piece', { issuedQty: 41, supplementQty: 1 }, 39, [[39, 1]], 1],
  ['nothing of what lies in unfinished pieces', { issuedQty: 100 }, 40, [[100], [40]], undefined],
])('proposes to return %s when an order ends', (_, material, endsWith, reports, expected) => {
  const order = {
    materials: [{ materialId: 1, unitQty: 1, supplementQty: 0, ...material }],
    ops: reports.map(([goodQty, scrapQty = 0]) => ({ goodQty, scrapQty })),
  } as unknown as WorkOrder
  const lines = proposedLines({ kind: 'return', progress: { order, scrapIn: 0 }, endsWith })
  // Undefined covers both a line that was dropped and one whose quantity is left open.
  expect(lines[0]?.qty).toBe(expected)
})

it('proposes only what is left of a supplement', () => {
  const items = [
    { materialId: 1, qty: 3, issuedQty: 3 },
    { materialId: 2, qty: 3, issuedQty: 1 },
  ]
  // Material 1 has 3 - 3 = 0 left and is dropped.
  const lines = proposedLines({ kind: 'supplement', supplement: { items } as Supplement })
  expect(lines).toMatchObject([{ materialId: 2, qty: 2 }])
})

it('splits a line without its place and quantity, and sends cost prices only where they are shown', () => {
  const entered = { locationId: 4, batchNo: 'B1', serialNos: 'S1', expiryDate: '2030-01-01', costPrice: 0 }
  const line = { ...proposedLines({ kind: 'scrap', progress: { order: wo, scrapIn: 0 } })[0]!, ...entered }
  // The split line keeps the expiry date and the cost price, as these belong to the material and
  // not to its place.
  const form = { warehouseId: 1, bizDate: '2026-01-05', remark: '', items: [line, splitOff(line)] }
  expect(toDocPayload(form, true).items).toMatchObject([
    entered,
    { ...entered, locationId: null, batchNo: null, serialNos: null, qty: undefined },
  ])
  // With cost shown, the entered price of 0 is sent as 0; without, it becomes null.
  expect(toDocPayload(form, false).items.map(({ costPrice }) => costPrice)).toEqual([null, null])
})
