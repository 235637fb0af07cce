/*
 * Checks the life of a voucher against a started demo server. The first test goes through the
 * routes: approval, posting, reversal and the refusals on the way. The second approves many
 * vouchers in one request. The third works on the books directly and shows that a change to an
 * account stops new entries while a reversal and the month's close still pass.
 */
import { expect, it } from 'vitest'
import type { Voucher } from '../../../src/api/fin/voucher.ts'
import { actor } from '../../access.ts'
import { accountByCode } from '../../books/accounts.ts'
import { auditBooks } from '../../books/audit.ts'
import { firstOpenPeriod } from '../../books/periods.ts'
import { balanceOf, createVoucher, credit, debit, reverseVoucher, stepVoucher } from '../../books/vouchers.ts'
import { day, firstDayOf } from '../../clock.ts'
import { startServer } from '../../testing.ts'
import { approveFully } from '../workflow/start.ts'
import { closeMonth, vouchersOfPeriod } from './monthEnd.ts'

it('takes a voucher through approval into the books and reverses it, but keeps the voucher of a transfer', async () => {
  const { server, call, signIn } = await startServer()
  const { db } = server
  const entries = [debit(accountByCode(db, '1001').id, 80), credit(accountByCode(db, '100201').id, 80)]
  const voucher = createVoucher(actor(db, 'accountant'), { sourceType: 'TRANSFER', summary: '提现', entries })
  const read = async (id = voucher.id) => (await call<Voucher>(`GET /fin/voucher/${id}`)).data

  await signIn('sales')
  expect((await call(`POST /fin/voucher/audit/${voucher.id}`)).code).toBe(403)
  await signIn('admin')
  // Refused because of the source type: a voucher of a transfer goes only with its transfer, even
  // for the administrator.
  expect((await call(`DELETE /fin/voucher/${voucher.id}`)).code).toBe(400)
  await call(`POST /fin/voucher/submit/${voucher.id}`)
  expect((await read()).status).toBe('APPROVING')
  // Completing the workflow also audits the voucher, which is why it can be posted next without an
  // audit call.
  approveFully(db, voucher)
  await call(`POST /fin/voucher/post/${voucher.id}`)
  const { data: reversalId } = await call<number>(`POST /fin/voucher/${voucher.id}/reverse?date=${day()}`)

  expect(await read()).toMatchObject({ status: 'POSTED', reversed: 1, postByName: '沈嘉禾' })
  // A reversal keeps the sides and turns the sign, hence a debit of -80 rather than a credit of
  // 80. It starts as a draft and has to be audited and posted itself.
  expect(await read(reversalId)).toMatchObject({ status: 'DRAFT', totalDebit: -80, reversalOf: voucher.id })
  expect(auditBooks(db)).toEqual([])
})

it('decides about a hundred ticked vouchers together', async () => {
  const { server, call, signIn } = await startServer()
  const by = actor(server.db, 'accountant')
  const entries = [debit('BANK_FEE', 1), credit('CASH', 1)]
  const made = Array.from({ length: 100 }, () => createVoucher(by, { sourceType: 'MANUAL', entries }))
  await signIn('admin')
  await call(`POST /fin/voucher/audit/${made.map(({ id }) => id).join()}`)
  // Reads the rows held since their creation, so it relies on the step changing them in place.
  expect(new Set(made.map(({ status }) => status))).toEqual(new Set(['AUDITED']))
})

it.each([
  [{ status: 0 }, '已停用'],
  [{ auxItems: 'PROJECT' }, '需要选择项目'],
])('lets an account changed to %o refuse new entries, but no reversal or close', async (change, refusal) => {
  const { db } = (await startServer()).server
  const [by, month] = [actor(db, 'accountant'), firstOpenPeriod(db)]
  const [account, voucherDate] = [accountByCode(db, '660209'), firstDayOf(month)]
  const entries = [debit(account.id, 80), credit('CASH', 80)]
  const enter = () => createVoucher(by, { sourceType: 'MANUAL', voucherDate, entries }).id
  // Two vouchers of 80: the first is posted and later reversed, the second is still a draft when
  // the account changes.
  const [mistake] = [enter(), enter()]
  stepVoucher(by, mistake, 'audit', 'post')

  Object.assign(account, change)
  expect(enter).toThrow(refusal)
  reverseVoucher(by, mistake, voucherDate)
  // Both the second voucher and the reversal are drafts here and get posted before the close.
  for (const { id, status } of vouchersOfPeriod(db, month)) {
    if (status === 'DRAFT') stepVoucher(by, id, 'audit', 'post')
  }
  closeMonth(by, month)

  // The postings leave 80 + 80 - 80 = 80 on the account, and the close has to carry that forward
  // to reach 0.
  expect(balanceOf(db, account.code, month)).toBe(0)
})
