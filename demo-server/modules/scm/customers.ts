/*
 * Answers how far a customer's credit is used, and guards the removal of customers. The credit
 * figures are worked out from bills and sales orders on each request, so no running balance has to
 * be kept in step. When a customer is about to be removed, a listener looks through the same
 * orders and bills, and through quotations and rebates, before it clears the customer's prices.
 */
import type { CustomerCredit } from '../../../src/api/scm/partner.ts'
import { Refusal } from '../../answers.ts'
import { bills, openAmount } from '../../books/bills.ts'
import { defineModule } from '../../module.ts'
import { round2, sumOf } from '../../money.ts'
import type { Database } from '../../state.ts'
import { pricingGroup } from './menuGroups.ts'
import { isUnderWay, orders } from './orderBook.ts'
import { customerRemoving, customers } from './partners.ts'
import { customerPrices } from './prices.ts'
import { priceList } from './pricing.ts'
import { quotations } from './quotationBook.ts'
import { rebates } from './rebates.ts'

const ordersOf = (db: Database, id: number) =>
  db(orders.sales).rows.filter(({ partnerId }) => partnerId === id)

/**
 * The bills table holds other kinds too, so the partner id alone does not pick out what this
 * customer owes.
 */
const billsTo = (db: Database, id: number) =>
  db(bills).rows.filter(({ kind, partnerId }) => kind === 'AR' && partnerId === id)

/** In CNY. */
export function customerCredit(db: Database, id: number): CustomerCredit {
  // Orders that are not under way count for nothing. Each line adds its undelivered amount at the
  // order's own rate: 100 with 40 done at a rate of 7 adds 420. Rounding waits until the sum is
  // complete.
  const undelivered = sumOf(ordersOf(db, id).filter(isUnderWay), ({ items, exchangeRate }) =>
    sumOf(items, ({ amount, doneAmount }) => (amount - doneAmount) * exchangeRate),
  )
  return {
    creditLimit: db(customers).get(id).creditLimit,
    receivable: sumOf(billsTo(db, id), openAmount),
    openOrders: round2(undelivered),
  }
}

export default defineModule({
  name: 'scm',
  menus: {
    '/scm': [
      pricingGroup({
        id: 5200,
        name: ['客户档案', 'Customers'],
        path: 'customer',
        component: 'scm/customer/index',
        icon: 'ContactsOutlined',
        perms: 'scm:customer:list',
        roles: ['sales', 'gm'],
        buttons: {
          'scm:customer:add': ['新增', 'Add'],
          'scm:customer:edit': ['修改', 'Edit'],
          'scm:customer:remove': ['删除', 'Delete'],
          'scm:customer:portal': ['门户账号', 'Portal accounts'],
        },
      }),
    ],
  },
  listeners: [
    customerRemoving.listen(({ db }, { id, name }) => {
      // Rows that belong to no customer have null here and never match, so they outlive the
      // removal.
      const isOwn = ({ customerId }: { customerId: number | null }) => customerId === id
      const hasAgreements = db(quotations).rows.some(isOwn) || db(rebates).rows.some(isOwn)
      // This check has to come before the prices are touched, so that a refusal leaves them as
      // they were.
      if (hasAgreements || ordersOf(db, id).length || billsTo(db, id).length) {
        throw new Refusal(`「${name}」已有业务单据，只能停用`, `"${name}" has documents; disable it instead`)
      }
      for (const prices of [db(customerPrices), db(priceList)]) {
        // The ids are gathered first and removed in one call, so the rows are not changed while
        // they are being walked through.
        prices.remove(prices.rows.flatMap((row) => (isOwn(row) ? row.id : [])))
      }
    }),
  ],
  routes({ db, get }) {
    get<CustomerCredit>('/scm/customer/:id/credit', ({ id }) => customerCredit(db, id), {
      perm: ['scm:customer:list', 'scm:sales:list', 'crm:customer:list'],
    })
  },
})
