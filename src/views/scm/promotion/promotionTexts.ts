/*
 * Words a promotion for display: its rule, the materials and customers it covers, and its current
 * state. Each text is computed from the promotion alone, plus dictionary items where a stored code
 * needs a label.
 */
import type { Promotion } from '@/api/scm/promotion'
import type { DictItem } from '@/api/system/dict'
import { findDictItem } from '@/composables/useDict'
import { PromotionType } from '@/enums'
import { STATUS_ENABLED } from '@/utils/constants'
import { isFutureDay, isPastDay } from '@/utils/date'
import { translate } from '@/utils/i18n'
import { formatDecimal, toNumber } from '@/utils/number'
import { materialText } from '@/utils/wms/helpers'

export function promotionRuleText(promotion: Promotion): string {
  const { promoType, discountRate, minQty } = promotion
  if (promoType === PromotionType.DISCOUNT) {
    // The same rate is offered in two readings, so that a translation can use either: 85 gives a
    // rate of 8.5 and 15 off.
    const rule = translate('scm.promotion.ruleDiscount', {
      rate: numberText(discountRate == null ? null : discountRate / 10),
      off: numberText(discountRate == null ? null : 100 - discountRate),
    })
    // A minimum of 0 or none leaves the rule without a condition.
    return toNumber(minQty)
      ? translate('scm.promotion.ruleDiscountMin', { rule, n: numberText(minQty) })
      : rule
  }
  if (promoType === PromotionType.REDUCE) {
    return translate('scm.promotion.ruleReduce', {
      threshold: numberText(promotion.thresholdAmount),
      reduce: numberText(promotion.reduceAmount),
    })
  }
  // Any type other than the two above is worded as a gift.
  return translate('scm.promotion.ruleGift', {
    buy: numberText(promotion.buyQty),
    gift: promotion.giftMaterialName ?? '',
    qty: numberText(promotion.giftQty),
  })
}

/**
 * A material wins over a category; with neither, the promotion covers all materials.
 */
export function promotionScopeText(promotion: Promotion, categories: readonly DictItem[]): string {
  const { materialId, materialCategory } = promotion
  if (materialId) return materialText(promotion)
  if (!materialCategory) return translate('scm.promotion.allMaterials')
  return translate('scm.promotion.categoryMaterials', { category: labelOf(categories, materialCategory) })
}

export function promotionCustomerText({ customerLevel }: Promotion, levels: readonly DictItem[]): string {
  if (!customerLevel) return translate('scm.promotion.allCustomers')
  return translate('scm.promotion.levelCustomer', { level: labelOf(levels, customerLevel) })
}

/**
 * The order matters: a disabled promotion reads as disabled whatever its dates, and the two date
 * checks leave only running ones for the last line.
 */
export function promotionState({ status, beginDate, endDate }: Promotion): { text: string; color?: string } {
  if (status !== STATUS_ENABLED) return { text: translate('scm.promotion.stDisabled') }
  if (isPastDay(endDate)) return { text: translate('scm.promotion.stEnded') }
  if (isFutureDay(beginDate)) return { text: translate('scm.promotion.stNotStarted'), color: 'blue' }
  return { text: translate('scm.promotion.stActive'), color: 'green' }
}

const numberText = (value: number | null) => (value == null ? '' : formatDecimal(value))

/**
 * A code that the dictionary lacks is shown as it is.
 */
const labelOf = (items: readonly DictItem[], value: string) => findDictItem(items, value)?.label ?? value
