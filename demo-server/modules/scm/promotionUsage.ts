// The promotions' page: their terms, and what they have given to the orders.
import type { Promotion, PromotionPayload, PromotionUsage } from '../../../src/api/scm/promotion.ts'
import { Refusal } from '../../answers.ts'
import { defineModule } from '../../module.ts'
import { sumOf } from '../../money.ts'
import type { Database } from '../../state.ts'
import { materials } from '../wms/catalogue.ts'
import { pricingGroup } from './menuGroups.ts'
import { orders } from './orderBook.ts'
import { promotions, type StoredPromotion } from './promotions.ts'

/** The newest first. */
const usagesOf = (db: Database, id: number): PromotionUsage[] =>
  db(orders.sales)
    .rows.flatMap((order) => {
      // Reads what the order recorded when the promotion was applied, so later changes to the
      // terms don't alter past figures.
      const use = order.promotionUses.find(({ promotionId }) => promotionId === id)
      // An empty list makes flatMap leave the order out.
      if (!use) return []
      const { id: orderId, orderNo, partnerName: customerName, orderDate, status } = order
      const { discountAmount, giftQty } = use
      return { orderId, orderNo, customerName, orderDate, status, discountAmount, giftQty }
    })
    .toReversed()

/**
 * The count and totals are worked out from the sales orders on each call and never stored, so they
 * can't drift from the orders.
 */
function showPromotion(db: Database, row: StoredPromotion): Promotion {
  // Either id may be null, depending on the type of promotion; the codes and names are then null
  // too.
  const [material, gift] = [db(materials).find(row.materialId), db(materials).find(row.giftMaterialId)]
  const usages = usagesOf(db, row.id)
  return {
    ...row,
    materialCode: material?.code ?? null,
    materialName: material?.name ?? null,
    giftMaterialCode: gift?.code ?? null,
    giftMaterialName: gift?.name ?? null,
    orderCount: usages.length,
    discountTotal: sumOf(usages, ({ discountAmount }) => discountAmount),
    giftTotal: sumOf(usages, ({ giftQty }) => giftQty),
  }
}

/**
 * Needs the complete terms, not only the changed fields, because most rules compare two or more of
 * them.
 */
function checkTerms(offer: PromotionPayload): void {
  const { promoType, discountRate, thresholdAmount, reduceAmount } = offer
  // The dates are compared as text. A promotion of a single day passes.
  if (offer.endDate < offer.beginDate) {
    throw new Refusal('结束日期不能早于开始日期', 'The promotion cannot end before it begins')
  }
  // The rate is the percentage still to be paid, so 90 takes 10% off. 100 would take nothing off
  // and is refused.
  if (promoType === 'DISCOUNT' && !(discountRate && discountRate >= 1 && discountRate < 100)) {
    throw new Refusal('请填写 1 到 99.99 的折扣率', 'Enter a rate from 1 to 99.99')
  }
  // Zero counts as not filled in. A reduction of 100 from 100 on is accepted, one of 101 is
  // refused, so it can't exceed the amount that earns it.
  if (promoType === 'REDUCE' && !(thresholdAmount && reduceAmount && reduceAmount <= thresholdAmount)) {
    throw new Refusal(
      '请填写满额和不超过满额的减免金额',
      'Enter the amount to spend and a reduction not above it',
    )
  }
  // A buying quantity of 0 is refused as well, since the number of gifts is found by dividing by
  // it.
  if (promoType === 'GIFT' && !(offer.buyQty && offer.giftMaterialId && offer.giftQty)) {
    throw new Refusal(
      '请填写购买数量、赠品和赠送数量',
      'Enter the quantity to buy, the gift and its quantity',
    )
  }
}

export default defineModule({
  name: 'scm',
  menus: {
    '/scm': [
      pricingGroup({
        id: 5204,
        name: ['促销活动', 'Promotions'],
        path: 'promotion',
        component: 'scm/promotion/index',
        icon: 'GiftOutlined',
        perms: 'scm:promotion:list',
        roles: ['sales', 'gm'],
        buttons: { 'scm:promotion:edit': ['维护促销', 'Edit promotions'] },
      }),
    ],
  },
  routes({ db, get, resource }) {
    resource('/scm/promotion', promotions, {
      perms: { read: 'scm:promotion:list', write: 'scm:promotion:edit' },
      labels: {
        name: ['名称', 'Name'],
        beginDate: ['开始日期', 'Start date'],
        endDate: ['结束日期', 'End date'],
      },
      required: ['name', 'beginDate', 'endDate'],
      search: ['name'],
      filters: { activeOn: (row, date) => row.status === 1 && row.beginDate <= date && date <= row.endDate },
      show: (row) => showPromotion(db, row),
      // `old` is absent for a new promotion, which starts out enabled.
      check(values, old) {
        if (!old) values.status = 1
        // The new values are laid over the old row, so an edit that sends only an end date is
        // still checked against the stored start date.
        checkTerms({ ...old, ...values } as StoredPromotion)
      },
      removing({ id }) {
        // Orders refer to the promotion by its id, so one use is enough to keep the row.
        if (usagesOf(db, id).length) {
          throw new Refusal(
            '已有订单使用该促销，只能停用',
            'Orders have used this promotion; disable it instead',
          )
        }
      },
    })
    get<PromotionUsage[]>('/scm/promotion/:id/usages', ({ id }) => usagesOf(db, id), {
      perm: 'scm:promotion:list',
    })
  },
})
