/*
 * Plays the sales funnel through the server's own routes: claiming from the pool, converting a
 * lead and ordering a won opportunity. Each test starts its own server, so ids and owners changed
 * in one don't reach the next.
 */
import { expect, it } from 'vitest'
import { auditBooks } from '../../books/audit.ts'
import { startServer } from '../../testing.ts'
import { customers } from '../scm/partners.ts'
import { leads, opportunities } from './tables.ts'

it('gives a customer of the pool to the first who claims it', async () => {
  const { server, call, signIn } = await startServer()
  await signIn('sales')
  expect((await call('POST /crm/customer/claim', [18])).data).toBe(1)
  await signIn('chenyue')
  // Customer 18 already belongs to the first user, so only 20 counts and the answer is 1 rather
  // than an error.
  expect((await call('POST /crm/customer/claim', [18, 20])).data).toBe(1)
  expect([18, 20].map((id) => server.db(customers).get(id).ownerId)).toEqual([3, 5])
  await signIn('buyer')
  expect((await call('POST /crm/customer/release', [18])).code).toBe(403)
})

it('converts a lead once, and not under a code that is taken', async () => {
  const { server, call, signIn } = await startServer()
  await signIn('sales')
  const lead = server.db(leads).rows.find(({ status }) => status === 'FOLLOWING')!
  const convert = (customerCode: string) =>
    call(`POST /crm/lead/${lead.id}/convert`, { customerCode, createOpportunity: false })
  expect((await convert('C0001')).code).toBe(400)
  // The earlier refusal must have left the lead open for this to work. The lead is the live row,
  // so its customerId is read after the conversion has set it.
  expect((await convert('C0900')).data).toEqual({ customerId: lead.customerId, opportunityId: null })
  // C0901 is free; the refusal comes from the lead being converted already.
  expect((await convert('C0901')).code).toBe(400)
})

it('allows one order after the win, and another only when that is deleted', async () => {
  const { server, call, signIn } = await startServer()
  await signIn('admin')
  const path = `/crm/opportunity/${server.db(opportunities).rows.at(-1)!.id}`
  const order = () => call<number>(`POST ${path}/order`, {})
  // Not won yet, so there is nothing to order.
  expect((await order()).code).toBe(400)
  await call(`PUT ${path}/stage`, { stage: 'WON', lostReason: '' })
  const { data: orderId } = await order()
  // While the order exists, both a second order and the deletion of the opportunity are refused.
  expect([(await order()).code, (await call(`DELETE ${path}`)).code]).toEqual([400, 400])
  await call(`DELETE /scm/sales/order/${orderId}`)
  expect((await order()).data).toBeGreaterThan(orderId)
  expect(auditBooks(server.db)).toEqual([])
})
