/*
 * Checks the wording of each promotion type's rule against the real translated texts.
 */
import { expect, it } from 'vitest'
import type { Promotion } from '@/api/scm/promotion'
import { promotionRuleText } from './promotionTexts'

// A rate of 99.99 divided by 10 must read 9.999 unrounded, and a minimum of 0 adds no condition.
it.each<[Partial<Promotion>, string]>([
  [{ promoType: 'DISCOUNT', discountRate: 99.99, minQty: 0 }, '9.999 折'],
  [{ promoType: 'DISCOUNT', discountRate: 85, minQty: 10 }, '8.5 折（满 10 个）'],
  [{ promoType: 'REDUCE', thresholdAmount: 1000, reduceAmount: 100, discountRate: 90 }, '满 ¥1,000 减 ¥100'],
  [{ promoType: 'GIFT', buyQty: 20, giftMaterialName: '温控器', giftQty: 1 }, '每买 20 赠 温控器 × 1'],
])('words %o', (promotion, text) => {
  expect(promotionRuleText(promotion as Promotion)).toBe(text)
})
