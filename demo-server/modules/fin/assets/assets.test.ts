/*
 * Runs the asset book and the consumables against demo servers, one started per test, and compares
 * cards, vouchers and statements. Direct calls to the book set up states and show refusals as
 * thrown errors, while calls over HTTP show them as answer codes and need a sign-in first. Two of
 * the tests fix today at 2026-06-20, because their expected messages and periods name months of
 * that year.
 */
import { expect, it } from 'vitest'
import { actor } from '../../../access.ts'
import { auditBooks } from '../../../books/audit.ts'
import { accountFor } from '../../../books/accounts.ts'
import { balanceOf, removeVoucher, stepVoucher } from '../../../books/vouchers.ts'
import { day, monthDay, period, periodOf } from '../../../clock.ts'
import { sumOf } from '../../../money.ts'
import { startServer } from '../../../testing.ts'
import { suppliers } from '../../scm/partners.ts'
import { cashFlow } from '../statements.ts'
import { addAsset, assets, disposeAsset, runDepreciation, showAsset } from './assetBook.ts'
import { consumableUses } from './consumables.ts'

it('keeps cards that agree with the ledger, take the remainder last and come back with their voucher', async () => {
  const { server, call, signIn } = await startServer({ now: '2026-06-20' })
  const { db } = server
  const by = actor(db, 'accountant')
  // Cards put to use this month and cards already disposed of stay out of the comparison with the
  // ledger.
  const held = db(assets)
    .rows.map((asset) => showAsset(db, asset))
    .filter(({ status, useDate }) => status !== 'DISPOSED' && periodOf(useDate) < period())
  expect(sumOf(held, ({ netValue }) => netValue)).toBeCloseTo(balanceOf(db, '1601') + balanceOf(db, '1602'))

  // Used since March, the card is charged for April, May and June. The opening covers two months
  // with 66.66, so June must take the remaining 33.34 rather than 33.33 for the net value to reach
  // 0.
  const values = { code: 'T', originalValue: 100, residualRate: 0, usefulMonths: 3, useDate: monthDay(-3, 1) }
  const opening = { openingMonths: 2, openingAccumulated: 66.66, supplierId: null, taxAmount: null }
  const { id: _id, ...card } = { ...held[0]!, ...values, ...opening }
  const { id } = addAsset(by, card)
  // Reads the row again at each call, so it shows the state after the latest step.
  const shown = () => showAsset(db, db(assets).get(id))
  const leave = () => disposeAsset(by, db(assets).get(id), { date: day(), remark: '' })
  expect(leave, 'before the month is charged').toThrow('请先计提 2026-06 的折旧')
  runDepreciation(by, period())
  // A second run in the same month finds nothing left to charge.
  expect(runDepreciation(by, period())).toBe(0)
  expect(shown()).toMatchObject({ depreciatedMonths: 3, netValue: 0 })

  await signIn('accountant')
  // Once depreciation is charged, neither the value can be changed nor the card deleted.
  expect((await call(`PUT /fin/asset/${id}`, { ...card, originalValue: 200 })).code).toBe(400)
  expect((await call(`DELETE /fin/asset/${id}`)).code).toBe(400)
  const cashLines = () =>
    cashFlow({ db, say: (zh) => zh }, { begin: period(), end: period() }).lines.filter(({ level }) => level)
  const before = cashLines()
  const settleAccountId = accountFor(db, 'CASH').id
  disposeAsset(by, db(assets).get(id), { date: day(), income: 30, settleAccountId, remark: '' })
  expect(shown().status).toBe('DISPOSED')
  const { voucherId } = db(assets).get(id).disposal!
  stepVoucher(by, voucherId, 'audit', 'post')
  // Compares line by line by position, which works because both statements list the same lines in
  // the same order.
  const changed = cashLines().filter(({ amount }, index) => amount !== before[index]!.amount)
  expect(changed.map(({ name }) => name)).toEqual(['取得投资收益、处置长期资产收到的现金'])
  // The steps are taken back in reverse, unposting before unauditing, and removing the voucher
  // then puts the asset back in use.
  stepVoucher(by, voucherId, 'unpost', 'unaudit')
  removeVoucher(by, voucherId)
  expect(shown().status).toBe('IN_USE')
})

// In all three cases May is the first month not charged. The third card, used since February, has
// March and April covered by its two opening months. A run for June alone does not make up for
// May, so the refusal still names May.
it.each([
  ['not at all', '2026-04-10', null, []],
  ['but for its first month', '2026-04-10', null, [202606]],
  ['but for the first month since it has a card', '2026-02-10', 2, [202606]],
])('an asset that was depreciated %s cannot leave before', async (_, useDate, openingMonths, runs) => {
  const { db } = (await startServer({ now: '2026-06-20' })).server
  const by = actor(db, 'accountant')
  const { id: _id, ...old } = showAsset(db, db(assets).rows[0]!)
  const opening = { openingMonths, openingAccumulated: null, supplierId: null, taxAmount: null }
  const asset = addAsset(by, { ...old, ...opening, code: 'T', useDate })
  for (const month of runs) runDepreciation(by, month)
  const leave = () => disposeAsset(by, asset, { date: day(), remark: '' })
  expect(leave).toThrow('请先计提 2026-05 的折旧')
  // June may have been charged already by the case's own runs; the check on the charges below
  // proves that it is not charged twice.
  for (const month of [202605, 202606]) runDepreciation(by, month)
  leave()
  expect(showAsset(db, asset).status).toBe('DISPOSED')
  // Sorted because June can be charged before May.
  expect(asset.charges.map(({ period }) => period).toSorted()).toEqual([202605, 202606])
})

it("keeps a bought asset's value with its payable, and takes issued consumables back with their voucher", async () => {
  const { server, call, signIn } = await startServer()
  const { db } = server
  const { expenseAccountId } = db(assets).rows[0]!
  const card = { code: 'T', name: 'T', status: 'IDLE', useDate: day(), usefulMonths: 3, expenseAccountId }
  await signIn('accountant')

  const supplierId = db(suppliers).rows[0]!.id
  const { data: id } = await call('POST /fin/asset', { ...card, originalValue: 100, supplierId })
  const edit = async (originalValue: number) =>
    (await call(`PUT /fin/asset/${id}`, { ...card, originalValue })).code
  // The payable fixes the value: changing it to 200 is refused, while saving the same 100 goes
  // through.
  expect([await edit(200), await edit(100)]).toEqual([400, 200])

  // This is the stored row itself, so the status read after the voucher is deleted shows what the
  // deletion did to it.
  const use = db(consumableUses).rows.findLast(({ status }) => status === 'CONFIRMED')!
  await call(`DELETE /fin/voucher/${use.voucherId}`)
  expect(use.status).toBe('DRAFT')
  // Confirming again proves that the returned draft is usable, and the audit after it that the
  // books still agree.
  expect(await call(`POST /fin/consumable/${use.id}/confirm`)).toMatchObject({ code: 200 })
  expect(auditBooks(db)).toEqual([])
})
