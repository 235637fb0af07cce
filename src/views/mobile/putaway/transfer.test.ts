import { expect, test, vi } from 'vitest'
import { confirmStockDoc, createStockDoc, getStockDoc, updateStockDoc } from '@/api/wms/doc'
import type { Moving } from './moves'
import { bookMoves } from './transfer'

vi.mock('@/api/wms/doc')

test('a second try goes on with the same transfer unless that is booked, and one in approval is not called put away', async () => {
  const moving = {
    warehouseId: 1,
    source: { id: 2 },
    lines: [{ materialId: 3, qty: 5, toLocationId: 4 }],
  } as Moving
  vi.mocked(createStockDoc).mockResolvedValue(42)
  vi.mocked(confirmStockDoc).mockRejectedValueOnce(new Error('short')).mockResolvedValue(true)
  await expect(bookMoves(moving, true)).rejects.toThrow('short')

  moving.lines[0]!.qty = 4
  expect(await bookMoves(moving, true)).toBe('wms.doc.submittedApproval')
  expect(createStockDoc).toHaveBeenCalledOnce()
  expect(vi.mocked(updateStockDoc).mock.calls).toMatchObject([['transfer', 42, { items: [{ qty: 4 }] }]])
  expect(moving.draft).toBeUndefined()

  vi.mocked(confirmStockDoc).mockRejectedValueOnce(new Error('answer lost'))
  await expect(bookMoves(moving, true)).rejects.toThrow('lost')
  moving.lines[0]!.qty = 3
  const refusal = Object.assign(new Error('refused'), { code: 400 })
  vi.mocked(updateStockDoc).mockRejectedValueOnce(refusal).mockRejectedValueOnce(refusal)
  vi.mocked(getStockDoc).mockResolvedValueOnce({ status: 'DRAFT' } as never)
  await expect(bookMoves(moving, true)).rejects.toThrow('refused')
  vi.mocked(getStockDoc).mockResolvedValueOnce({ status: 'DONE' } as never)
  vi.mocked(createStockDoc).mockResolvedValue(43)
  await bookMoves(moving, true)
  expect(confirmStockDoc).toHaveBeenLastCalledWith('transfer', 43)
})
