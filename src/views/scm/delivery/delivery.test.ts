/*
 * Checks the delivery helpers on small made-up notices: what can still be announced, what is wrong
 * with picks, how boxes share a line, and what the printouts contain. The API and `printDocuments`
 * are mocked, so the tests supply the answers themselves and read the printed documents from the
 * mock's calls. Several quantities are 0.7 and 0.1, whose binary sum is slightly below 0.8 and
 * shows whether rounding is in place.
 */
import { expect, test, vi } from 'vitest'
import {
  getDelivery,
  listDeliveries,
  type DeliveryItem,
  type DeliveryNotice,
  type DeliveryPackage,
} from '@/api/scm/delivery'
import { getOrder, type Order } from '@/api/scm/order'
import { printDocuments } from '@/composables/print/printDocuments'
import { normalizePrintDoc } from '@/composables/print/document'
import type { PrintDoc } from '@/composables/print/printDoc'
import { printTemplatesByKey } from '@/composables/print/registry'
import { loadOpenLines } from './noticeLines'
import { leftForBox, leftToPack, toBoxLabels, toPackLines } from './packing'
import { addPickRow, pickFault, type PickedLine } from './pickRows'
import { printPackingList, printPickList } from './printouts'

vi.mock('@/api/scm/delivery')
vi.mock('@/api/scm/order')
vi.mock('@/composables/print/printDocuments')

const item = (qty: number, more = {}) =>
  ({ id: 1, materialCode: 'M1', materialName: '阀', unit: '个', qty, ...more }) as DeliveryItem

/**
 * The item's id and `deliveryItemId` are both 1, so each box holds part of the line that `item`
 * makes.
 */
const box = (id: number, qty: number, weight: number | null = null) =>
  ({
    id,
    seq: id,
    boxNo: `B${id}`,
    weight,
    volume: null,
    items: [{ ...item(qty), deliveryItemId: 1 }],
  }) as unknown as DeliveryPackage

/**
 * Rows have a slot but no quantity unless a case overrides that, so each case names only what
 * matters to it.
 */
const picked = (line: DeliveryItem, ...rows: object[]): PickedLine => ({
  item: line,
  rows: rows.map((row) => ({ key: '', slot: '1|', locationId: 1, batchNo: null, qty: null, ...row })),
})

test('only what is open and on no open notice can be announced', async () => {
  const items = [
    { id: 1, qty: 10, doneQty: 4, replenishQty: 1 },
    { id: 2, qty: 0.8 },
  ]
  const statuses = ['PENDING', 'PICKED', 'SHIPPED', 'CANCELLED']
  vi.mocked(getOrder).mockResolvedValue({ items } as Order)
  vi.mocked(listDeliveries).mockResolvedValue({
    records: statuses.map((status, id) => ({ id, status })),
    total: 4,
  } as never)
  // Notice 0 has 0.7 of the second line and the others 0.1. Two open notices make 0.8, which
  // leaves nothing of that line; unrounded, a tiny rest would keep it in the result.
  vi.mocked(getDelivery).mockImplementation(
    async (id) =>
      ({
        items: [
          { orderItemId: 1, qty: 1.5 },
          { orderItemId: 2, qty: id ? 0.1 : 0.7 },
        ],
      }) as DeliveryNotice,
  )

  expect((await loadOpenLines(1)).lines).toMatchObject([{ orderItemId: 1, notified: 3, limit: 4, qty: 4 }])
})

// The cases also fix the order of the checks: a missing slot or a zero quantity is reported even
// though the other row already makes up the 10.
test.each([
  [picked(item(10), { qty: 6 }, { qty: 4 }), undefined],
  [picked(item(0.8), { qty: 0.7 }, { qty: 0.1 }), undefined],
  [picked(item(10), { qty: 6 }, { qty: 3.9999 }), 'M1 阀：拣货数量 9.9999 与通知数量 10 不一致'],
  [picked(item(10)), 'M1 阀：拣货数量 0 与通知数量 10 不一致'],
  [picked(item(10), { qty: 10 }, { slot: undefined }), 'M1 阀：请选择库位 / 批次'],
  [picked(item(10), { qty: 10 }, { qty: 0 }), 'M1 阀：请填写拣货数量'],
  [picked(item(2, { serialEnabled: 1 }), { qty: 2, serialNos: 'A' }), 'M1 阀：序列号个数与拣货数量不一致'],
])('picks must make up their line (%#)', (line, fault) => {
  expect(pickFault(line)).toBe(fault)
})

test('another location proposes what the line lacks', () => {
  const line = picked(item(10), { qty: 7 })
  addPickRow(line)
  addPickRow(line)
  // The first added row gets 10 - 7 = 3. By then the line is complete, so the second gets null and
  // not 0.
  expect(line.rows.map(({ qty }) => qty)).toEqual([7, 3, null])
})

test('boxes share a line without a remainder from binary fractions', () => {
  const boxes = [box(1, 0.7), box(2, 0.1)]
  expect(leftToPack(item(0.8), boxes)).toBe(0)
  expect(toPackLines([item(0.8)], boxes)).toEqual([])
  expect(toPackLines([item(0.8)], boxes.slice(0, 1))).toMatchObject([{ qty: 0.1 }])
  // Box 1 is edited here, so its own 0.7 is proposed and not the 0.9 that box 2 leaves of the
  // line.
  expect(toPackLines([item(1)], boxes, boxes[0])).toMatchObject([{ qty: 0.7 }])
  expect(leftForBox([item(1)], boxes, 1).get(1)).toBe(0.9)
  expect(toBoxLabels({} as DeliveryNotice, boxes)[1]).toMatchObject({
    seq: '2 / 2',
    contents: 'M1 × 0.1',
    weight: '',
  })
})

test("the printouts carry their templates' names and walk the shelves in order", async () => {
  const picks = ['B-01', null, 'A-02'].map((locationCode) => ({ deliveryItemId: 1, locationCode, qty: 1 }))
  const notice = { status: 'PENDING', items: [item(3)], picks } as DeliveryNotice
  const mixed = box(1, 1, 2.5)
  await printPickList(notice)
  // The same item twice in one box gives two rows, of which only the first may show the gross
  // weight.
  await printPackingList(notice, [{ ...mixed, items: [...mixed.items, ...mixed.items] }])

  const [pickList, packingList] = vi.mocked(printDocuments).mock.calls.map(([given, , key]) => {
    const [doc, template] = [normalizePrintDoc(given as PrintDoc, key), printTemplatesByKey[key!]!]
    // Fields, columns and signs must match the registered template in number and order, as whole
    // lists are compared.
    expect([doc.fields, doc.columns, doc.signs].map((part) => part.map((each) => each.key))).toEqual([
      template.fields,
      template.columns.map(({ title }) => title),
      template.signs,
    ])
    return doc
  })
  // The pick without a location comes first and is cut off, which leaves the two shelves in
  // ascending order.
  expect(pickList!.rows.map((row) => row['库位']).slice(1)).toEqual(['A-02', 'B-01'])
  expect(packingList!.rows.map((row) => row['毛重'])).toEqual(['2.5 kg', null])
})
