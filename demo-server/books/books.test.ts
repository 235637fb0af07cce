/*
 * Drives stock, bills and vouchers by direct calls on a freshly seeded company and checks the
 * exact amounts they book. Nearly every test starts with `company`, which adds an unused material,
 * so quantities and average costs depend on the test's own moves alone. Most steps build on the
 * rows that earlier ones left, so their order matters. Many tests end with auditBooks, which must
 * find nothing even after refusals and reversals.
 */
import { describe, expect, it } from 'vitest'
import { actor } from '../access.ts'
import { addDays, day, monthDay, period, setClock } from '../clock.ts'
import { booksBegin } from '../history.ts'
import { blankMaterial, materials, type StoredMaterial } from '../modules/wms/catalogue.ts'
import { sumOf } from '../money.ts'
import { atomically } from '../state.ts'
import { startServer } from '../testing.ts'
import { accountByCode, chosenAccounts } from './accounts.ts'
import { auditBooks } from './audit.ts'
import {
  bills,
  cancelBill,
  makeBillVoucher,
  raiseBill,
  settleBills,
  unsettleBills,
  writeOffsOf,
  type BillInput,
  type BillShare,
  type SettleItem,
} from './bills.ts'
import { makeCostVoucher } from './costs.ts'
import { rejectHold, releaseHold } from './holds.ts'
import { outgoing } from './opening.ts'
import { firstOpenPeriod, lockPeriod, unlockPeriod } from './periods.ts'
import { reserveStock } from './reservations.ts'
import { moveStock, pickStock, reverseStock, type StockDocument, type StockLine } from './stock.ts'
import { freeQty, holds, movements, quantityOf, stock, unitCostOf } from './stockTables.ts'
import {
  balanceOf,
  createVoucher,
  credit,
  debit,
  removeVoucher,
  reverseVoucher,
  showVoucher,
  stepVoucher,
  voucherOf,
  type EntryInput,
  type StoredVoucher,
} from './vouchers.ts'

/** The seeded company, with a new material that no story has touched. */
async function company(own: Partial<StoredMaterial> = {}) {
  const { db } = (await startServer()).server
  const by = actor(db, 'admin')
  // `own` is spread last, so a test can switch on batches, serial numbers or inspection for its
  // material.
  const { id } = db(materials).insert({
    ...blankMaterial(),
    code: 'T',
    name: '试件',
    category: 'RAW',
    defaultWarehouseId: 1,
    ...own,
  })
  // Runs as one transaction, so a refused line also undoes those before it. The sign of the first
  // line decides between IN and OUT unless the document says otherwise, and each line may replace
  // the default warehouse.
  const move = (document: Partial<StockDocument>, ...lines: (Partial<StockLine> & { qty: number })[]) =>
    atomically(db, () =>
      moveStock(
        by,
        { bizType: lines[0]!.qty > 0 ? 'IN' : 'OUT', docNo: 'T0', ...document },
        lines.map((line) => ({ warehouseId: 1, materialId: id, ...line })),
      ),
    )
  const lines = (voucher: StoredVoucher) =>
    showVoucher(db, voucher).entries.map((entry) => [entry.accountCode, entry.debit, entry.credit])
  return { db, by, id, move, lines }
}

const purchase = { docBizType: 'PURCHASE' } as const

// Besides the default clock, this seeds at the turn of a year, on a leap day and just before
// midnight at the end of a month, where dates are most easily off by one.
it.each([undefined, '2027-01-01 00:05:00', '2028-02-29', '2027-03-31 23:50:00'])(
  'seeds a company that adds up (on %s)',
  async (now) => {
    const { db, unhandled } = (await startServer({ now })).server
    expect(unhandled).toEqual([])
    expect(auditBooks(db)).toEqual([])
    expect(db(movements).rows.filter(({ bizDate }) => bizDate > day())).toEqual([])
    // What moved before the books began is the opening stock, and its cost must be the opening
    // balance of the inventory accounts, to the cent.
    const opening = db(movements).rows.filter(({ bizDate }) => bizDate < db(booksBegin).date)
    expect(balanceOf(db, '14', 0)).toBe(sumOf(opening, ({ costAmount }) => costAmount))
  },
)

// Breaks one figure in each of three areas and expects one finding for each, in the order in which
// auditBooks runs its checks. Raising settledAmount alone upsets only the CNY comparison, as
// settledFc still agrees.
it('notices what was changed behind the books', async () => {
  const { db, by } = await company()
  db(stock).rows[0]!.qty += 1
  db(bills).rows[0]!.settledAmount += 1
  const voucher = createVoucher(by, { sourceType: 'MANUAL', entries: [debit('CASH', 1), credit('FX', 1)] })
  // Dropping the debit of 1 leaves a lone credit, which createVoucher would have refused.
  voucher.entries = voucher.entries.slice(1)
  expect(auditBooks(db)).toEqual([
    expect.stringContaining('stock and movements'),
    expect.stringContaining('write-offs'),
    expect.stringContaining('debit and credit'),
  ])
})

describe('stock', () => {
  it('keeps a moving average, and reverses at the old cost', async () => {
    const { db, by, id, move } = await company()
    move(purchase, { qty: 2, price: 10 })
    move(purchase, { qty: 1, price: 11 })
    // 2 at 10 and 1 at 11 are worth 31, so one piece leaves at 31 / 3 = 10.33 and 20.67 stays for
    // the other two.
    expect(move({ docNo: 'T1', bizDate: day(-1) }, { qty: -1 })[0]!.costAmount).toBe(-10.33)
    move(purchase, { qty: 2, price: 20 })
    // With 2 more at 20 the stock is worth 60.67 for 4 pieces, an average of 15.17. The reversal
    // still brings the piece back at its old 10.33, and is dated today although the issue was
    // dated yesterday.
    expect(reverseStock(by, 'T1')[0]).toMatchObject({ qty: 1, costAmount: 10.33, bizDate: day() })
    expect(() => reverseStock(by, 'T1')).toThrow('没有可冲销')
    move({ bizType: 'TRANSFER' }, { qty: -5 })
    // The value is now 71 for 5 pieces, or 14.20 each. It is read while the transfer is under way
    // and nothing is on hand, so the average must outlast an empty stock.
    expect(unitCostOf(db, id)).toBe(14.2)
    move({ bizType: 'TRANSFER' }, { qty: 5, warehouseId: 3 })
    // The cost of 1 on the line must not count: 5 pieces leave at 14.20, which is 71.
    expect(move({}, { qty: -5, warehouseId: 3, cost: 1 })[0]!.costAmount).toBe(-71)
    expect(auditBooks(db)).toEqual([])
  })

  it('refuses wrong lines and then has moved nothing', async () => {
    const { db, id, move } = await company({ batchEnabled: 1, serialEnabled: 1 })
    move({}, { qty: 2, batchNo: 'A', serials: ['1', '2'] }, { qty: 1, batchNo: 'B', serials: ['3'] })
    const cases: [Partial<StockLine>, string][] = [
      [{ qty: -2, serials: ['1', '2'] }, '库存不足'],
      [{ serials: ['3'] }, '不在所选库位或批次'],
      [{ serials: ['1'] }, '不在所选库位或批次'],
      [{ serials: [] }, '需要 1 个'],
      [{ qty: 2, serials: ['4', '4'] }, '不重复'],
      [{ qty: 1, serials: ['3'] }, '已在库'],
      [{ batchNo: ' ' }, '批次号'],
      [{ warehouseId: 2, locationId: 1 }, '库位不属于'],
      [{ qty: Number.NaN }, '数量'],
    ]
    // Every case sends this valid line first and then a copy with something wrong in it. Some
    // cases fail only because of the first line: it takes piece 1 and leaves 1 of batch A, so
    // asking for piece 1 again or for 2 more is refused. The final quantity of 3 shows that the
    // valid line was undone each time.
    const sound = { qty: -1, batchNo: 'A', serials: ['1'] }
    for (const [wrong, text] of cases) expect(() => move({}, sound, { ...sound, ...wrong })).toThrow(text)
    expect(quantityOf(db, id)).toBe(3)
    expect(auditBooks(db)).toEqual([])
  })

  it('holds what needs an inspection, and sends held goods back first', async () => {
    const { db, by, id, move } = await company({ iqcRequired: 1 })
    move({}, { qty: 5 })
    // Only the purchase is held for inspection; the 5 from the plain receipt stay free, so taking
    // 6 is refused.
    move({ ...purchase, docNo: 'T1' }, { qty: 10, price: 1 })
    const hold = db(holds).rows.at(-1)!
    expect(() => move({}, { qty: -6 })).toThrow('冻结')
    rejectHold(by, hold.id)
    // The return takes the 10 held pieces first and then 1 free one, which leaves 4 free.
    move({ docBizType: 'PURCHASE_RETURN', docNo: 'T2' }, { qty: -11, price: 1 })
    expect([hold.status, freeQty(db, id, 1)]).toEqual(['RETURNED', 4])
    reverseStock(by, 'T2')
    expect(hold).toMatchObject({ status: 'REJECTED', qty: 10 })
    // Reversing the return restored the hold of 10 and the 5 free pieces. Releasing 4 makes 9 free
    // and leaves 6 held.
    releaseHold(by, hold.id, '让步接收', 4)
    expect(freeQty(db, id, 1)).toBe(9)
    // Taking back the purchase removes all 10, the 6 still held and the 4 released, so the first 5
    // remain.
    reverseStock(by, 'T1')
    expect([hold.qty, freeQty(db, id, 1)]).toEqual([0, 5])
    expect(auditBooks(db)).toEqual([])
  })

  it('keeps reserved stock for its order', async () => {
    const { db, by, id, move } = await company()
    const order = { sourceType: 'SALES', sourceId: -1, sourceNo: 'SO' } as const
    const reserve = (qty: number) => reserveStock(by, order, { warehouseId: 1, materialId: id, qty })
    // In floating point 0.7 + 0.1 is slightly less than 0.8, yet reserving 0.8 must succeed.
    move({}, { qty: 0.7 }, { qty: 0.1 })
    reserve(0.8)
    expect(() => reserve(0.1)).toThrow('可预留')
    expect(() => move({}, { qty: -0.1 })).toThrow('预留')
    // A move within the warehouse may touch reserved goods, since the order can still be served
    // from the new location. Afterwards only the order itself may take them: 0.5 leave, and the
    // remaining 0.3 are all still reserved.
    move({ bizType: 'TRANSFER' }, { qty: -0.8 }, { qty: 0.8, locationId: 1 })
    move({ reservedFor: order }, { qty: -0.5, locationId: 1 })
    expect([quantityOf(db, id), freeQty(db, id, 1)]).toEqual([0.3, 0])
  })

  it('picks what expires first, and nothing expired or already picked', async () => {
    const { db, by, id, move } = await company({ batchEnabled: 1 })
    const expiries = { never: null, late: day(90), soon: day(), gone: day(-1) }
    move({}, ...Object.entries(expiries).map(([batchNo, expiryDate]) => ({ qty: 5, batchNo, expiryDate })))
    const wanted = { warehouseId: 1, materialId: id, qty: 8 }
    const first = pickStock(db, wanted)
    // Passing the first picks keeps the second round from offering the same goods. It finds only 7
    // of the 8 wanted and returns those without an error. The batch that expires today still
    // counts, the one from yesterday does not.
    const picks = [...first, ...pickStock(db, wanted, first)]
    expect(picks.map(({ batchNo, qty }) => `${batchNo} ${qty}`)).toEqual([
      'soon 5',
      'late 3',
      'late 2',
      'never 5',
    ])
    // Only 15 pieces are still usable, yet outgoing has to come up with all 20.
    expect(sumOf(outgoing(by, id, 20), ({ qty }) => qty)).toBe(20)
  })

  it("carries a month's costs into the ledger", async () => {
    const { by, move, lines } = await company()
    // Moves on to next month, which holds no seeded movements, so the voucher contains this test's
    // costs alone.
    setClock(monthDay(1, 10))
    move(purchase, { qty: 10, price: 3 })
    move({ docBizType: 'PRODUCTION' }, { qty: -4 })
    move({ bizType: 'CHECK' }, { qty: -1 })
    move({ docBizType: 'OTHER' }, { qty: 2 })
    // At a cost of 3, production takes 12, the count loses 3 and the other receipt brings in 6.
    // Inventory is credited with the net 12 + 3 - 6 = 9. The purchase itself is absent here.
    expect(lines(makeCostVoucher(by, day())!)).toEqual([
      ['500101', 12, 0],
      ['1901', 3, 0],
      ['2204', 0, 6],
      ['1403', 0, 9],
    ])
  })
})

describe('bills', () => {
  const receipt = { type: 'RECEIPT', docNo: 'T1', kind: 'AR', partnerId: 1 } as const
  const sale: BillInput = { kind: 'AR', partnerId: 1, sourceType: 'SALES_OUT', amount: 100 }

  it('closes a foreign bill in both currencies, and opens it again', async () => {
    const { db, by } = await company()
    const bill = raiseBill(by, { ...sale, taxAmount: 11.5, currency: 'USD', exchangeRate: 7.1234 })
    expect(bill).toMatchObject({ amount: 712.34, taxAmount: 81.92, dueDate: addDays(day(), 60) })
    const third = { billId: bill.id, amount: 33.33 }
    // The same bill may appear twice in one call, because each item is applied before the next is
    // checked. Each takes 33.33 × 7.1234 = 237.42.
    settleBills(by, receipt, [third, third])
    // 33.34 is open and is taken whole. By the rate that would be 237.49, but 712.34 - 474.84 =
    // 237.50 is left, so the last write-off takes the remainder and the bill closes in both
    // currencies.
    settleBills(by, { ...receipt, docNo: 'T2' }, [{ ...third, discount: 0.01 }])
    expect(bill).toMatchObject({ status: 'SETTLED', settledAmount: 712.34, discountAmount: 0.07 })
    unsettleBills(by, writeOffsOf(db, receipt))
    expect(bill).toMatchObject({ status: 'PARTIAL', settledFc: 33.34 })
    expect(() => cancelBill(by, bill.id)).toThrow('已有核销')
    settleBills(by, { ...receipt, docNo: 'T3' }, [third])
    expect(auditBooks(db)).toEqual([])
  })

  it('settles no more than is open, with the sign of the bill', async () => {
    const { by } = await company()
    // One bill for each rule: a plain one, a red one, one in another currency and one of another
    // partner.
    const [blue, red, foreign, others] = [{}, { amount: -30 }, { currency: 'EUR' }, { partnerId: 2 }].map(
      (own) => raiseBill(by, { ...sale, ...own }).id,
    ) as [number, number, number, number]
    const cases: [SettleItem[], string][] = [
      [[{ billId: blue, amount: 100, discount: 10 }], '超过'],
      [[{ billId: red, amount: -30.01 }], '超过'],
      [[{ billId: red, amount: 30 }], '无效'],
      [[{ billId: others, amount: 1 }], '不属于'],
      [[blue, foreign].map((billId) => ({ billId, amount: 1 })), '币种'],
    ]
    for (const [items, text] of cases) expect(() => settleBills(by, receipt, items)).toThrow(text)
    // The red bill can still be settled in full, so the refused attempts above took nothing off
    // it.
    expect(settleBills(by, receipt, [{ billId: red, amount: -30 }])).toMatchObject([{ amount: -30 }])
  })

  it('gets its voucher once, by the account rules', async () => {
    const { db, by, lines } = await company()
    // Three equal shares of 100 come to 33.33 each, and the last one takes the missing cent.
    const shares = ['RAW', 'FINISHED', 'PACKING'].map((category): BillShare => ({
      account: ['INVENTORY', category],
    }))
    const bill = raiseBill(by, {
      kind: 'AP',
      partnerId: 1,
      sourceType: 'PURCHASE_IN',
      amount: 113,
      taxAmount: 13,
      shares,
    })
    // Sends raw materials to another account, to show that a chosen account goes before the
    // default.
    db(chosenAccounts).set('INVENTORY', { accountId: null, items: { RAW: accountByCode(db, '1408').id } })
    const voucher = makeBillVoucher(by, bill.id)
    expect(lines(voucher)).toEqual([
      ['1408', 33.33, 0],
      ['1405', 33.33, 0],
      ['1411', 33.34, 0],
      ['22210101', 13, 0],
      ['2202', 0, 113],
    ])
    expect(() => makeBillVoucher(by, bill.id)).toThrow('已生成凭证')
    removeVoucher(by, voucher.id)
    expect(voucherOf(db, bill).voucherId).toBeNull()
    // The draft voucher could be removed and made anew. Once audited, it keeps its bill from being
    // cancelled.
    stepVoucher(by, makeBillVoucher(by, bill.id).id, 'audit')
    expect(() => cancelBill(by, bill.id)).toThrow('已审核')
  })
})

describe('vouchers', () => {
  it('refuses entries that the ledger cannot take', async () => {
    const { db, by } = await company()
    // Each entry is paired with a credit of 10. The debit of 0 therefore leaves only one real
    // entry, and the debit of 10.01 misses by a cent.
    const cases: [EntryInput, string][] = [
      [debit('BANK_FEE', 10.01), '差额 0.01'],
      [debit('BANK_FEE', 0), '两条分录'],
      [{ ...debit('BANK_FEE', 11), credit: 1 }, '一个金额'],
      [debit(accountByCode(db, '6602').id, 10), '末级'],
      [debit('AR', 10), '客户'],
    ]
    for (const [entry, text] of cases) {
      expect(() => createVoucher(by, { sourceType: 'MANUAL', entries: [entry, credit('CASH', 10)] })).toThrow(
        text,
      )
    }
  })

  it('leaves a closed month alone, and reverses in an open one', async () => {
    const { db, by } = await company()
    const before = balanceOf(db, '6603')
    // 0.1 + 0.2 is not exactly 0.3 in floating point, so the balance check has to round.
    const entries = [debit('BANK_FEE', 0.1), debit('INTEREST', 0.2), credit('CASH', 0.3)]
    const { id } = createVoucher(by, { sourceType: 'MANUAL', entries })
    stepVoucher(by, id, 'audit', 'post')
    expect(balanceOf(db, '6603')).toBeCloseTo(before + 0.3)
    expect(() => lockPeriod(by, period(1))).toThrow('请先结账')
    while (firstOpenPeriod(db) <= period()) lockPeriod(by, firstOpenPeriod(db))
    expect(() => stepVoucher(by, id, 'unpost')).toThrow('已结账')
    expect(() => reverseVoucher(by, id)).toThrow('已结账')
    // The original stays in its closed month while its reversal may be dated in the next, open
    // one. The reversal is removed again because a voucher can be reversed only once, and the test
    // does so for good below.
    removeVoucher(by, reverseVoucher(by, id, monthDay(1, 1)).id)
    // Closed months open again from the latest backwards, so the one before it is refused.
    expect(() => unlockPeriod(by, period(-1))).toThrow('最近')
    unlockPeriod(by, period())
    stepVoucher(by, reverseVoucher(by, id).id, 'audit', 'post')
    expect(() => reverseVoucher(by, id)).toThrow('已被冲销')
    // Compared exactly: after the reversal is posted, no rounding tail may remain in the balance.
    expect(balanceOf(db, '6603')).toBe(before)
  })
})
