import { expect, it } from 'vitest'
import type { Voucher } from '../../../src/api/fin/voucher.ts'
import { actor } from '../../access.ts'
import { accountByCode } from '../../books/accounts.ts'
import { auditBooks } from '../../books/audit.ts'
import { createVoucher, credit, debit } from '../../books/vouchers.ts'
import { day } from '../../clock.ts'
import { startServer } from '../../testing.ts'
import { approveFully } from '../workflow/start.ts'

it('takes a voucher through approval into the books and reverses it, but keeps the voucher of a loan', async () => {
  const { server, call, signIn } = await startServer()
  const { db } = server
  const entries = [debit(accountByCode(db, '1001').id, 80), credit(accountByCode(db, '100201').id, 80)]
  const voucher = createVoucher(actor(db, 'accountant'), { sourceType: 'LOAN', summary: '提现', entries })
  const read = async (id = voucher.id) => (await call<Voucher>(`GET /fin/voucher/${id}`)).data

  await signIn('sales')
  expect((await call(`POST /fin/voucher/audit/${voucher.id}`)).code).toBe(403)
  await signIn('admin')
  expect((await call(`DELETE /fin/voucher/${voucher.id}`)).code).toBe(400)
  await call(`POST /fin/voucher/submit/${voucher.id}`)
  expect((await read()).status).toBe('APPROVING')
  approveFully(db, voucher)
  await call(`POST /fin/voucher/post/${voucher.id}`)
  const { data: reversalId } = await call<number>(`POST /fin/voucher/${voucher.id}/reverse?date=${day()}`)

  expect(await read()).toMatchObject({ status: 'POSTED', reversed: 1, postByName: '沈嘉禾' })
  expect(await read(reversalId)).toMatchObject({ status: 'DRAFT', totalDebit: -80, reversalOf: voucher.id })
  expect(auditBooks(db)).toEqual([])
})
