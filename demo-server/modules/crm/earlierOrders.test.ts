/*
 * Checks that an order made from a quotation follows the quotation, even when the same opportunity
 * also has an active contract with a smaller quantity and another price. The records are drafted
 * directly through the book functions, and only the conversion to an order goes through the
 * server.
 */
import { expect, it } from 'vitest'
import { actor } from '../../access.ts'
import { startServer } from '../../testing.ts'
import { orders } from '../scm/orderBook.ts'
import { materialByCode } from '../scm/pricing.ts'
import { draftQuotation, submitQuotation } from '../scm/quotationBook.ts'
import { approveFully } from '../workflow/start.ts'
import { draftSalesContract } from './contractBook.ts'
import { openOpportunity } from './opportunityBook.ts'

it('orders a quotation beside a smaller contract of its opportunity', async () => {
  const { server, call, signIn } = await startServer()
  const { db } = server
  const by = actor(db, 'sales')
  const goods = { materialId: materialByCode(db, 'THB-200').id, taxRate: 13 }
  const deal = { customerId: 2, name: '二期' }
  const { id: opportunityId } = openOpportunity(by, { ...deal, items: [{ ...goods, qty: 10, price: 300 }] })
  const contract = draftSalesContract(by, {
    ...deal,
    opportunityId,
    items: [{ ...goods, qtyLimit: 10, price: 280 }],
  })
  // Set by hand to skip the contract's own approval; the case needs a contract that is in force.
  contract.status = 'ACTIVE'
  // Twenty pieces at 300 exceed the contract's limit of 10 at 280, so linking the two would show
  // in quantity or price.
  const items = [{ ...goods, qty: 20, price: 300 }]
  const quotation = draftQuotation(by, { customerId: 2, opportunityId, items })
  if (submitQuotation(by, quotation)) approveFully(db, quotation)

  await signIn('admin')
  const { data: id } = await call<number>(`POST /scm/quotation/${quotation.id}/to-order`, {})
  // A null salesContractId proves that the contract was not drawn in.
  expect(db(orders.sales).get(id)).toMatchObject({ salesContractId: null, items: [{ qty: 20, price: 300 }] })
})
