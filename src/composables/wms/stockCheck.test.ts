/*
 * Checks `movedSinceCount` against a mocked snapshot of the books, matched by location, material
 * and batch.
 */
import { expect, test, vi } from 'vitest'
import { getStockCheckSnapshot, type StockCheckLine } from '@/api/wms/check'
import { movedSinceCount } from './stockCheck'

vi.mock('@/api/wms/check')

test('a count has moved where its slot holds something else by now, or nothing', async () => {
  const line = (materialId: number, bookQty: number | null, actualQty: number | null = 1) =>
    ({ materialId, locationId: 2, batchNo: null, bookQty, actualQty }) as StockCheckLine
  const stock = [line(1, 5), line(2, 9), { ...line(3, 4), locationId: 8 }, line(4, 9), line(5, 9)]
  vi.mocked(getStockCheckSnapshot).mockResolvedValue(stock)
  const counted = [line(1, 5), line(2, 12), line(3, 4), line(4, 3, null), line(5, null), line(6, 0)]
  expect(await movedSinceCount(1, counted)).toMatchObject([
    { materialId: 2, bookBefore: 12, bookQty: 9 },
    { materialId: 3, bookBefore: 4, bookQty: 0 },
  ])
})
