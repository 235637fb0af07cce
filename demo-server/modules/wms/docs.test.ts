/*
 * Runs the warehouse module end to end: each test starts its own server, signs in, sends requests
 * and compares the answers with the tables behind them. The tests follow a receipt from draft to
 * reversal, a transfer in transit, the reports against the stock, and the fields hidden from a
 * user without the cost right. `signIn` sets who the following calls come from, so its position
 * between the calls matters. Quantities are compared with a figure taken earlier or computed from
 * the books, since the demo data already holds stock.
 */
import { expect, test } from 'vitest'
import type { PageResult } from '../../../src/api/client.ts'
import type { AtpResult } from '../../../src/api/scm/planning.ts'
import type { StockInOutRow, StockLedger } from '../../../src/api/wms/stock.ts'
import { auditBooks } from '../../books/audit.ts'
import { plentiful } from '../../books/opening.ts'
import { movements, quantityOf, stock } from '../../books/stockTables.ts'
import { day } from '../../clock.ts'
import { round4 } from '../../money.ts'
import { startServer } from '../../testing.ts'
import { onOrderQty, usableQty } from '../mes/supply.ts'
import { processes } from '../workflow/models.ts'
import { approveFully } from '../workflow/start.ts'
import { stockDocs } from './docBook.ts'

test('a receipt moves stock once, when it is approved, and its reversal takes that back', async () => {
  const {
    server: { db },
    call,
    signIn,
  } = await startServer()
  // The approval process is declared `unpublished`, so it is deployed first; the rest of the test
  // counts on a confirmation that waits for approval.
  const process = db(processes).rows.find(({ modelKey }) => modelKey === 'wms_doc')!
  await signIn('admin')
  await call(`POST /workflow/model/${process.id}/deploy`)
  await signIn('warehouse')
  // A material without serial numbers, so the line can carry a quantity of 7 without listing
  // pieces.
  const { id: materialId } = plentiful(db, 'RAW').find(({ serialEnabled }) => !serialEnabled)!
  const before = quantityOf(db, materialId, 1)
  const gained = () => quantityOf(db, materialId, 1) - before
  const items = [{ materialId, qty: 7, batchNo: 'T1', costPrice: 3 }]
  const { data: id } = await call<number>('POST /wms/in', {
    bizType: 'OTHER',
    warehouseId: 1,
    bizDate: day(),
    items,
  })

  expect((await call(`POST /wms/in/${id}/confirm`)).data).toBe(true)
  // The confirmation was accepted, yet nothing has moved: the stock changes only once
  // `approveFully` has run.
  expect(gained()).toBe(0)
  approveFully(db, db(stockDocs).get(id))
  // A second confirmation is refused, and the gain of 7 rather than 14 shows that the receipt was
  // booked once.
  expect((await call(`POST /wms/in/${id}/confirm`)).msg).toContain('已不是草稿')
  expect(gained()).toBe(7)
  await call(`POST /wms/in/${id}/reverse`)
  // The second reversal is refused too, so the gain ends at 0 and not at -7.
  expect((await call(`POST /wms/in/${id}/reverse`)).msg).toContain('不能冲销')
  expect(gained()).toBe(0)
  expect(auditBooks(db)).toEqual([])
})

test('goods between two warehouses of the company are on their way, not gone', async () => {
  const { server, call, signIn } = await startServer()
  const { db } = server
  await signIn('admin')
  const { id: materialId } = plentiful(db, 'RAW').find(({ serialEnabled }) => !serialEnabled)!
  // The slot needs more than its frozen quantity, or there would be nothing free to send.
  const from = db(stock).rows.find((row) => row.materialId === materialId && row.qty > row.frozenQty)!
  const toWarehouseId = from.warehouseId === 1 ? 2 : 1
  // Gives two figures for the same supply, the one the API answers and the one worked out from
  // usable and ordered stock, so a transfer may disturb neither.
  const supply = async () => {
    const { atp } = (await call<AtpResult>(`GET /scm/atp?materialId=${materialId}`)).data
    return [atp, round4(usableQty(db, materialId) + onOrderQty(db, materialId))]
  }
  const before = await supply()
  const { warehouseId, locationId, batchNo } = from
  const items = [{ materialId, qty: 1, locationId, batchNo }]
  const transfer = { warehouseId, toWarehouseId, inTransit: true, bizDate: day(), items }
  const { data: id } = await call<number>('POST /wms/transfer', transfer)
  await call(`POST /wms/transfer/${id}/confirm`)
  // With `inTransit` set, confirming stops at TRANSIT and waits for the receipt. The goods on
  // their way must still count as supply, hence the unchanged figures.
  expect(db(stockDocs).get(id).status).toBe('TRANSIT')
  expect(await supply()).toEqual(before)
})

test('every movement has its document, and report and history end at the stock', async () => {
  const {
    server: { db },
    call,
    signIn,
  } = await startServer()
  await signIn('warehouse')
  const numbers = new Set(db(stockDocs).rows.map(({ docNo }) => docNo))
  // Movements of type CHECK are left out, as their numbers are not looked for among the stock
  // documents. Comparing with an empty list makes a failure show the offending rows.
  expect(db(movements).rows.filter((row) => row.bizType !== 'CHECK' && !numbers.has(row.docNo))).toEqual([])

  for (const warehouseId of [1, 2, 3]) {
    // Report and history get the same warehouse and dates, otherwise their closing balances could
    // not be compared.
    const query = `warehouseId=${warehouseId}&beginDate=${day(-90)}&endDate=${day()}`
    const { data } = await call<PageResult<StockInOutRow>>(`GET /wms/stock/in-out?size=500&${query}`)
    expect(data.total).toBeGreaterThan(0)
    for (const row of data.records) {
      const came = row.purchaseIn + row.productionIn + row.salesReturn + row.otherIn
      const went = row.salesOut + row.productionOut + row.purchaseReturn + row.otherOut
      const history = (
        await call<StockLedger>(`GET /wms/stock/history?materialId=${row.materialId}&${query}`)
      ).data
      // The sum of many quantities may carry a floating-point error, so it is compared loosely;
      // the two checks below are exact.
      expect(row.openQty + came - went).toBeCloseTo(row.closeQty)
      expect(row.closeQty).toBe(quantityOf(db, row.materialId, warehouseId))
      // A material without movements in the period has no last row, and then its opening quantity
      // is also the closing one.
      expect(history.rows.at(-1)?.balanceQty ?? history.openingQty).toBe(row.closeQty)
    }
  }
})

test('costs are not answered without the right to see them', async () => {
  const { call, signIn } = await startServer()
  await signIn('caiwen')
  for (const path of ['/wms/stock', '/wms/flow']) {
    const { data } = await call<PageResult<object>>(`GET ${path}`)
    // Looks at the names of the fields, not their values: a cost sent as null would fail as well.
    // The lists must have at least one record.
    expect(Object.keys(data.records[0]!).join()).not.toMatch(/cost|amount|price/i)
  }
})
