/*
 * Runs one count through the server's routes, from snapshot to confirmation, and compares the
 * stock before and after. It then drafts a second count to show that an open one blocks receipts.
 */
import { expect, test } from 'vitest'
import type { StockCheckLine } from '../../../src/api/wms/check.ts'
import { actor } from '../../access.ts'
import { auditBooks } from '../../books/audit.ts'
import { incoming } from '../../books/opening.ts'
import { moveStock } from '../../books/stock.ts'
import { stockAt } from '../../books/stockTables.ts'
import { day } from '../../clock.ts'
import { startServer } from '../../testing.ts'
import { stockChecks } from './checkBook.ts'
import { warehouseIds } from './places.ts'

test('a count freezes its warehouse, books its differences once and leaves uncounted slots alone', async () => {
  const { server, call, signIn } = await startServer()
  await signIn('admin')
  const { db } = server
  const warehouseId = warehouseIds.ofSupplier
  const [first, second] = (await call<StockCheckLine[]>(`GET /wms/check/snapshot?warehouseId=${warehouseId}`))
    .data
  // The second line keeps the snapshot's null quantity and so stays uncounted, which is not the
  // same as counted as 0.
  const items = [{ ...first!, actualQty: 0 }, second!]
  const { data: id } = await call<number>('POST /wms/check', {
    warehouseId,
    bizDate: day(),
    freeze: true,
    items,
  })
  // Reads the live stock, not the bookQty stored on the lines.
  const quantities = () =>
    db(stockChecks)
      .get(id)
      .items.map((line) => stockAt(db, line)!.qty)
  // Drafting alone moves nothing.
  expect(quantities()).toEqual([first!.bookQty, second!.bookQty])

  await call(`POST /wms/check/${id}/confirm`)
  expect(quantities()).toEqual([0, second!.bookQty])
  expect((await call(`POST /wms/check/${id}/confirm`)).msg).toContain('不是草稿')
  expect(auditBooks(db)).toEqual([])

  // The first count is DONE and no longer freezes, so the refusal below must come from this new
  // draft.
  await call('POST /wms/check', { warehouseId, bizDate: day(), freeze: true, items })
  const receipt = [incoming(db, first!.materialId, 1, { warehouseId })]
  expect(() => moveStock(actor(db, 'admin'), { bizType: 'IN', docNo: 'IN1' }, receipt)).toThrow(/正在盘点/)
})
