// What the company does with a partner's order stands behind the bell of that partner's accounts.
import type { OrderKind } from '../../../src/utils/scm/kinds.ts'
import { isPartner, type Actor } from '../../access.ts'
import { notifyPartner } from '../../messages.ts'
import { defineModule } from '../../module.ts'
import {
  isApproved,
  orderApproved,
  orderClosed,
  orderRemoved,
  orders,
  orderSaved,
  orderUnapproved,
  type OrderNews,
  type StoredOrder,
} from '../scm/orderBook.ts'

/** The drafts of the company's own people are not the partners' to see. */
export const isShown: Record<OrderKind, (order: StoredOrder) => boolean> = {
  purchase: isApproved,
  // A draft that the dealer placed itself is visible to it; one that the company drew up appears
  // once it is no longer a draft.
  sales: ({ source, status }) => source === 'DEALER' || status !== 'DRAFT',
}

const PARTNERS = {
  purchase: { id: 'supplierId', page: '/portal/order' },
  sales: { id: 'customerId', page: '/dealer/order' },
} as const

/**
 * Builds a listener for one kind of event. wasShown is for events after which the order may no
 * longer be visible: withdrawing approval turns a purchase order back into one that isShown hides,
 * yet the supplier had seen it and has to hear of it.
 */
const tell =
  (what: string, wasShown = false) =>
  ({ db, user }: Actor, { kind, order }: OrderNews): void => {
    const { id, orderNo, partnerId, currency, totalAmount } = order
    // Partners aren't told of their own actions, and news of an order they can't see would give
    // its existence away.
    if (isPartner(user) || !(wasShown || isShown[kind](order))) return
    const { id: own, page } = PARTNERS[kind]
    // A removed order is no longer in the table and an unapproved one may be hidden again. The
    // link then leads to the list, since the order's own page would answer not found.
    const isThere = db(orders[kind]).find(id) && isShown[kind](order)
    notifyPartner(db, own, partnerId, {
      title: `订单 ${orderNo} ${what}`,
      content: `订单金额 ${currency} ${totalAmount.toFixed(2)}`,
      category: 'REMIND',
      link: isThere ? `${page}?id=${id}` : page,
      matter: orderNo,
    })
  }

export default defineModule({
  name: 'portal',
  partners: true,
  listeners: [
    orderSaved.listen(tell('已修改')),
    orderApproved.listen(tell('已审核')),
    orderUnapproved.listen(tell('已撤销审核', true)),
    orderClosed.listen(tell('已关闭，余下的不再执行')),
    orderRemoved.listen(tell('已删除')),
  ],
})
