import { expect, it } from 'vitest'
import { actor } from '../../access.ts'
import { accountByCode } from '../../books/accounts.ts'
import { auditBooks } from '../../books/audit.ts'
import { bills, openAmount, raiseBill } from '../../books/bills.ts'
import { day } from '../../clock.ts'
import { round2, sumOf } from '../../money.ts'
import { startServer } from '../../testing.ts'
import { approveFully } from '../workflow/start.ts'
import { advances } from './advanceBook.ts'
import { partnerStatement } from './partnerStatement.ts'
import { settlements } from './settlementBook.ts'

it('pays a foreign bill once, after approval, keeps the statement true and restores the bill on deletion', async () => {
  const { server, call, signIn } = await startServer()
  const { db } = server
  const partner = { kind: 'AP', partnerId: 3 } as const
  const owed = { ...partner, sourceType: 'MANUAL', amount: 10_000, currency: 'USD', exchangeRate: 7 } as const
  const bill = raiseBill(actor(db, 'accountant'), owed)
  const head = {
    partnerId: 3,
    settleDate: day(),
    method: 'TRANSFER',
    accountId: accountByCode(db, '100201').id,
  }
  const items = [{ billId: bill.id, amount: 9990, discount: 10 }]
  const pay = (change = {}) =>
    call<number>('POST /fin/settlement/payment', {
      ...head,
      items,
      exchangeRate: 7.1,
      totalAmount: 10_090,
      toAdvance: true,
      ...change,
    })
  await signIn('accountant')

  for (const fault of [{ exchangeRate: 0 }, { toAdvance: false }, { totalAmount: 9989.99 }]) {
    expect((await pay(fault)).code).toBe(400)
  }
  const { data: id } = await pay()
  expect((await pay()).msg).toContain('审批中')
  expect((await call(`DELETE /fin/settlement/payment/${id}`)).code).toBe(400)
  expect((await call(`POST /fin/settlement/payment/voucher/${id}`)).code).toBe(400)
  expect(bill.status).toBe('UNSETTLED')

  approveFully(db, db(settlements).get(id))
  expect([bill.status, db(advances).rows.at(-1)!.amount]).toEqual(['SETTLED', 710])
  const open = sumOf(db(bills).rows, (row) =>
    row.kind === 'AP' && row.partnerId === 3 ? openAmount(row) : 0,
  )
  const paidAhead = db(advances).rows.filter((row) => row.kind === 'PAYMENT' && row.partnerId === 3)
  expect(partnerStatement(db, { ...partner, begin: day(-30), end: day() }).closing).toBe(
    round2(open - sumOf(paidAhead, (row) => row.amount - row.usedAmount)),
  )

  await call(`DELETE /fin/settlement/payment/${id}`)
  expect([bill.status, db(advances).find(paidAhead.at(-1)!.id)]).toEqual(['UNSETTLED', undefined])
  expect(auditBooks(db)).toEqual([])
})
