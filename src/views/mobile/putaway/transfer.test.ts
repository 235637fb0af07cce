import { beforeEach, expect, test, vi } from 'vitest'
import { confirmStockDoc, createStockDoc, getStockDoc, updateStockDoc } from '@/api/wms/doc'
import type { Moving } from './moves'
import { bookMoves } from './transfer'

vi.mock('@/api/wms/doc')

const line = (materialId: number, qty: number, toLocationId: number | null = 4) => ({
  materialId,
  qty,
  toLocationId,
})
const newMoving = () =>
  ({ warehouseId: 1, source: { id: 2 }, lines: [line(3, 5), line(6, 8, null)] }) as Moving
const sent = () =>
  vi
    .mocked(createStockDoc)
    .mock.calls.map(([, { items }]) => items.map(({ materialId, qty }) => `${materialId}: ${qty}`).join())

beforeEach(() => {
  vi.resetAllMocks()
  vi.mocked(createStockDoc).mockResolvedValueOnce(42).mockResolvedValueOnce(43)
  vi.mocked(confirmStockDoc).mockRejectedValueOnce(new Error('no answer')).mockResolvedValue(true)
})

test('a second try goes on with the same transfer, and one in approval is not called put away', async () => {
  const moving = newMoving()
  await expect(bookMoves(moving, true)).rejects.toThrow('no answer')
  vi.mocked(getStockDoc).mockResolvedValue({ status: 'DRAFT' } as never)
  moving.lines[0]!.qty = 4
  expect(await bookMoves(moving, true)).toBe('wms.doc.submittedApproval')
  expect(sent()).toEqual(['3: 5'])
  expect(vi.mocked(updateStockDoc).mock.calls).toMatchObject([['transfer', 42, { items: [{ qty: 4 }] }]])
  expect(moving.draft).toBeUndefined()
})

test('what was booked although the answer was lost is not moved again with the next goods', async () => {
  const moving = newMoving()
  await expect(bookMoves(moving, true)).rejects.toThrow('no answer')
  vi.mocked(getStockDoc).mockResolvedValue({ status: 'DONE' } as never)
  moving.lines[1]!.toLocationId = 9
  await bookMoves(moving, true)
  expect(sent()).toEqual(['3: 5', '6: 8'])
})

test('a transfer that somebody has deleted is made anew', async () => {
  const moving = newMoving()
  await expect(bookMoves(moving, true)).rejects.toThrow('no answer')
  vi.mocked(getStockDoc).mockRejectedValue(Object.assign(new Error('gone'), { code: 400 }))
  await bookMoves(moving, true)
  expect(sent()).toEqual(['3: 5', '3: 5'])
})
